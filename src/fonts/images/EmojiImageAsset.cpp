/*
 * Builds emoji image assets from strikes and encodes them into one image file with their metadata.
 * Creation checks its arguments and stores immutable copies; the encoding waits until ImageData()
 * is first called and is then kept in the asset's content. The identifier, description, inset and
 * provenance are written as image properties, the same ones that AdaptiveImageGlyphStorage.cpp
 * reads back. The public functions are thin wrappers that accept null objects, and strikes and
 * assets guard their changeable parts with locks of their own.
 */
#include "fonts/images/EmojiImageAsset.h"

#include "platform/kindtags/Kindtags.h"
#include "platform/pixelmill/DRImageDestination.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLText.h"

namespace {

// The alignment inset travels as the TIFF position, which AlignmentInsetOf() reads. Each image
// repeats the identifier and description, since a reader takes them from whichever image comes
// first.
TPLRef<PLDictionary> TIFFDictionaryOf(const EmojiImageContent& content, DRSize inset) {
  return PLDictionary::Make({{kDRImagePropertyTIFFDocumentName, content.contentIdentifier},
                             {kDRImagePropertyTIFFImageDescription, content.shortDescription},
                             {kDRImagePropertyTIFFSoftware, PLSTR("Kestrel Scribeworks")},
                             {kDRImagePropertyTIFFXPosition, PLNumber::Make(inset.width)},
                             {kDRImagePropertyTIFFYPosition, PLNumber::Make(inset.height)}});
}

TPLRef<PLDictionary> IPTCDictionaryOf(const PLDictionary& provenance) {
  const PLTypeRef credit = provenance.value(kDRImagePropertyIPTCCredit);
  const PLTypeRef sourceType = provenance.value(kDRImagePropertyIPTCExtDigitalSourceType);
  // Credit and source type are written together or not at all: a provenance with only one of them
  // gives an empty dictionary. Its other keys are left out in both cases.
  if (!credit || !sourceType) return PLMake<PLDictionary>();
  return PLDictionary::Make(
      {{kDRImagePropertyIPTCCredit, credit}, {kDRImagePropertyIPTCExtDigitalSourceType, sourceType}});
}

// ImageData() calls this with the asset's lock held, and Provenance() takes each strike's lock
// inside it. Code that holds a strike's lock must therefore not ask for the asset's.
TPLRef<PLData> EncodeStrikes(const EmojiImageContent& content) {
  // The properties of the file as a whole have a zero inset, as insets belong to single strikes.
  DRImageDestination file(
      PLDictionary::Make({{kDRImagePropertyTIFFDictionary, TIFFDictionaryOf(content, {})}}));
  const auto exif = PLDictionary::Make({{kDRImagePropertyExifImageUniqueID, content.contentIdentifier}});
  for (const PLTypeRef object : *content.strikes) {
    const auto* strike = PLCast<QLEmojiImageStrike>(object);
    // One object of another type makes the whole encoding fail; creation doesn't look at the
    // elements.
    if (!strike) return nullptr;
    file.add(strike->image,
             *PLDictionary::Make(
                 {{kDRImagePropertyExifDictionary, exif},
                  {kDRImagePropertyTIFFDictionary, TIFFDictionaryOf(content, strike->alignmentInset)},
                  {kDRImagePropertyIPTCDictionary, IPTCDictionaryOf(*strike->Provenance())}}));
  }
  return file.finalize();
}

}  // namespace

// The reference is taken under the lock, so that SetProvenance() in another thread can't release
// the dictionary in between.
TPLRef<PLDictionary> QLEmojiImageStrike::Provenance() const {
  const std::lock_guard lock(fLock);
  return fProvenance;
}

void QLEmojiImageStrike::SetProvenance(const PLDictionary* provenance) {
  const std::lock_guard lock(fLock);
  // Null is stored as an empty dictionary. The copy keeps later changes to the caller's dictionary
  // out.
  fProvenance = provenance ? PLDictionaryImmutableCopy(provenance) : PLMake<PLDictionary>();
}

// Encodes under the lock, so that callers at the same time wait for one result instead of each
// making their own. A failure leaves null, and the next call tries again.
TPLRef<PLData> QLEmojiImageAsset::ImageData() {
  const std::lock_guard lock(fLock);
  if (!fContent.heicData) fContent.heicData = EncodeStrikes(fContent);
  return fContent.heicData;
}

// A slash would split the name into a path: the prefix "x-" and the identifier "a/b" give "x-a_b"
// and the extension for HEIC.
TPLRef<PLString> FileNameOfImageContent(const char* prefix, const PLString* contentIdentifier) {
  return PLFormat("%s%@.%@", prefix, PLStringReplaceAll(contentIdentifier, u"/", u"_").get(),
                  KTGetPreferredExtension(kKTTypeHEIC));
}

// --- Public functions

PLTypeID QLEmojiImageStrikeGetTypeID() { return QLEmojiImageStrike::kType.identifier(); }

// Null without an image. Otherwise the caller owns the strike, as detach() gives up the reference;
// the same holds for the other functions here that create or copy.
QLEmojiImageStrikeRef QLEmojiImageStrikeCreate(DRImageRef image, DRSize alignmentInset,
                                               PLDictionaryRef provenance) {
  return image ? PLMake<QLEmojiImageStrike>(image, alignmentInset, provenance).detach() : nullptr;
}

// Only the provenance is taken from the properties. The inset is zero, even if they have a TIFF
// position.
QLEmojiImageStrikeRef QLEmojiImageStrikeCreateWithImageProperties(DRImageRef image,
                                                                  PLDictionaryRef properties) {
  return QLEmojiImageStrikeCreate(
      image, {}, properties ? properties->value<PLDictionary>(kDRImagePropertyIPTCDictionary) : nullptr);
}

// The image is borrowed and belongs to the strike.
DRImageRef QLEmojiImageStrikeGetImage(QLEmojiImageStrikeRef strike) {
  return strike ? strike->image.get() : nullptr;
}

DRSize QLEmojiImageStrikeGetAlignmentInset(QLEmojiImageStrikeRef strike) {
  return strike ? strike->alignmentInset : DRSize();
}

PLDictionaryRef QLEmojiImageStrikeCopyProvenance(QLEmojiImageStrikeRef strike) {
  return strike ? strike->Provenance().detach() : nullptr;
}

void QLEmojiImageStrikeSetProvenance(QLEmojiImageStrikeRef strike, PLDictionaryRef provenance) {
  if (strike) strike->SetProvenance(provenance);
}

PLTypeID QLEmojiImageAssetGetTypeID() { return QLEmojiImageAsset::kType.identifier(); }

// Null and empty arguments are refused alike, and only the first bad one is logged. The null among
// the fields is the encoded data, which ImageData() fills in.
QLEmojiImageAssetRef QLEmojiImageAssetCreate(PLStringRef contentIdentifier, PLStringRef shortDescription,
                                             PLArrayRef strikes) {
  if (!contentIdentifier || contentIdentifier->length() == 0) {
    PLLog(PLLogLevel::Error, "Invalid identifier %@", contentIdentifier);
  } else if (!shortDescription || shortDescription->length() == 0) {
    PLLog(PLLogLevel::Error, "Invalid description %@", shortDescription);
  } else if (!strikes || strikes->count() == 0) {
    PLLog(PLLogLevel::Error, "Empty images");
  } else {
    return PLMake<QLEmojiImageAsset>(EmojiImageContent{PLStringImmutableCopy(contentIdentifier),
                                                       PLStringImmutableCopy(shortDescription), nullptr,
                                                       PLArrayImmutableCopy(strikes)})
        .detach();
  }
  return nullptr;
}

// The new asset starts from the content as it is now, including encoded data if there is any.
QLEmojiImageAssetRef QLEmojiImageAssetCreateCopy(QLEmojiImageAssetRef asset) {
  return asset ? PLMake<QLEmojiImageAsset>(asset->Content()).detach() : nullptr;
}

// Encodes if that has not happened yet, so the first call may be slow.
PLDataRef QLEmojiImageAssetCopyImageData(QLEmojiImageAssetRef asset) {
  return asset ? asset->ImageData().detach() : nullptr;
}

PLStringRef QLEmojiImageAssetCopyPreferredFilenameForData(QLEmojiImageAssetRef asset) {
  return asset ? FileNameOfImageContent("", asset->Content().contentIdentifier).detach() : nullptr;
}

PLStringRef QLEmojiImageAssetCopyContentIdentifier(QLEmojiImageAssetRef asset) {
  return asset ? asset->Content().contentIdentifier.detach() : nullptr;
}

PLStringRef QLEmojiImageAssetCopyShortDescription(QLEmojiImageAssetRef asset) {
  return asset ? asset->Content().shortDescription.detach() : nullptr;
}

PLArrayRef QLEmojiImageAssetCopyStrikes(QLEmojiImageAssetRef asset) {
  return asset ? asset->Content().strikes.detach() : nullptr;
}

// Answers only what is already there: null until ImageData() has encoded the strikes or data has
// been set.
PLDataRef QLEmojiImageAssetCopyHEICData(QLEmojiImageAssetRef asset) {
  return asset ? asset->Content().heicData.detach() : nullptr;
}

// A null identifier is ignored and the old one stays; the setters for description and strikes do
// likewise.
void QLEmojiImageAssetSetContentIdentifier(QLEmojiImageAssetRef asset, PLStringRef identifier) {
  if (asset && identifier)
    asset->Set(&EmojiImageContent::contentIdentifier, PLStringImmutableCopy(identifier));
}

void QLEmojiImageAssetSetShortDescription(QLEmojiImageAssetRef asset, PLStringRef description) {
  if (asset && description)
    asset->Set(&EmojiImageContent::shortDescription, PLStringImmutableCopy(description));
}

void QLEmojiImageAssetSetStrikes(QLEmojiImageAssetRef asset, PLArrayRef strikes) {
  if (asset && strikes) asset->Set(&EmojiImageContent::strikes, PLArrayImmutableCopy(strikes));
}

// Unlike in the other setters, null is passed on, since an asset may be without encoded data;
// ImageData() encodes the strikes when it finds none.
void QLEmojiImageAssetSetHEICData(QLEmojiImageAssetRef asset, PLDataRef data) {
  if (asset) asset->Set(&EmojiImageContent::heicData, PLShare(data));
}
