// Makes the content of an adaptive image glyph (QLAdaptiveImageGlyph.h): one picture in several resolutions,
// the strikes, as a HEIC file. Any thread may read and set the properties.
#pragma once

#include <tracery/DRContext.h>
#include <tracery/DRImageProperties.h>

using QLEmojiImageStrikeRef = struct QLEmojiImageStrike*;
using QLEmojiImageAssetRef = struct QLEmojiImageAsset*;

extern "C" {
PL_EXPORT PLTypeID QLEmojiImageStrikeGetTypeID();
// The inset, in pixels, moves the image right and down in the line. The provenance may be null; it is written
// when it has both kDRImagePropertyIPTCCredit and kDRImagePropertyIPTCExtDigitalSourceType.
PL_EXPORT QLEmojiImageStrikeRef QLEmojiImageStrikeCreate(DRImageRef image, DRSize alignmentInset,
                                                         PLDictionaryRef provenance);
// Without an inset, and with the provenance under kDRImagePropertyIPTCDictionary.
PL_EXPORT QLEmojiImageStrikeRef QLEmojiImageStrikeCreateWithImageProperties(DRImageRef image,
                                                                            PLDictionaryRef properties);
PL_EXPORT DRImageRef QLEmojiImageStrikeGetImage(QLEmojiImageStrikeRef strike);
PL_EXPORT DRSize QLEmojiImageStrikeGetAlignmentInset(QLEmojiImageStrikeRef strike);
PL_EXPORT PLDictionaryRef QLEmojiImageStrikeCopyProvenance(QLEmojiImageStrikeRef strike);
PL_EXPORT void QLEmojiImageStrikeSetProvenance(QLEmojiImageStrikeRef strike, PLDictionaryRef provenance);

PL_EXPORT PLTypeID QLEmojiImageAssetGetTypeID();
// Null, with a message, when one of the three is empty. The array holds QLEmojiImageStrikes.
PL_EXPORT QLEmojiImageAssetRef QLEmojiImageAssetCreate(PLStringRef contentIdentifier,
                                                       PLStringRef shortDescription, PLArrayRef strikes);
PL_EXPORT QLEmojiImageAssetRef QLEmojiImageAssetCreateCopy(QLEmojiImageAssetRef asset);
// The file, encoded when it is first asked for. Null when that fails, as it does without libheif.
PL_EXPORT PLDataRef QLEmojiImageAssetCopyImageData(QLEmojiImageAssetRef asset);
PL_EXPORT PLStringRef QLEmojiImageAssetCopyPreferredFilenameForData(QLEmojiImageAssetRef asset);

PL_EXPORT PLStringRef QLEmojiImageAssetCopyContentIdentifier(QLEmojiImageAssetRef asset);
PL_EXPORT PLStringRef QLEmojiImageAssetCopyShortDescription(QLEmojiImageAssetRef asset);
PL_EXPORT PLArrayRef QLEmojiImageAssetCopyStrikes(QLEmojiImageAssetRef asset);
PL_EXPORT PLDataRef QLEmojiImageAssetCopyHEICData(QLEmojiImageAssetRef asset);  // null before it is encoded
// A file that is encoded already stays as it is: set it to null to have a new one. The others ignore null.
PL_EXPORT void QLEmojiImageAssetSetContentIdentifier(QLEmojiImageAssetRef asset, PLStringRef identifier);
PL_EXPORT void QLEmojiImageAssetSetShortDescription(QLEmojiImageAssetRef asset, PLStringRef description);
PL_EXPORT void QLEmojiImageAssetSetStrikes(QLEmojiImageAssetRef asset, PLArrayRef strikes);
PL_EXPORT void QLEmojiImageAssetSetHEICData(QLEmojiImageAssetRef asset, PLDataRef data);
}
