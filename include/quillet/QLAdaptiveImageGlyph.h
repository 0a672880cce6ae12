// A picture that stands in text like an emoji, under kQLAdaptiveImageProviderAttributeName. Its content is a
// HEIC file with the picture in several resolutions (QLEmojiImageAsset.h); reading it needs libheif.
//
// As long as a glyph lives, all glyphs that are made with its content identifier share its content.
#pragma once

#include <plinth/KXFileWrapper.h>
#include <tracery/DRContext.h>

#include <functional>

using QLAdaptiveImageGlyphRef = const struct QLAdaptiveImageGlyph*;

extern "C" {
PL_EXPORT PLTypeID QLAdaptiveImageGlyphGetTypeID();
PL_EXPORT PLStringRef QLAdaptiveImageGlyphGetContentType();  // "public.heic"

// Null unless the first image of the file has an identifier: its TIFF DocumentName.
PL_EXPORT QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateWithImageContent(PLDataRef content);
// Null unless a living glyph has the identifier.
PL_EXPORT QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateWithContentIdentifier(PLStringRef identifier);
PL_EXPORT QLAdaptiveImageGlyphRef
QLAdaptiveImageGlyphCreateWithFileWrapper(KXFileWrapperRef file);  // "*.heic"
PL_EXPORT QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateCopy(QLAdaptiveImageGlyphRef glyph);
// Forgets the identifiers of the living glyphs.
PL_EXPORT void QLAdaptiveImageGlyphFlushInstanceCache();

PL_EXPORT PLDataRef QLAdaptiveImageGlyphGetImageContent(QLAdaptiveImageGlyphRef glyph);
PL_EXPORT PLStringRef QLAdaptiveImageGlyphGetContentIdentifier(QLAdaptiveImageGlyphRef glyph);
PL_EXPORT PLStringRef
QLAdaptiveImageGlyphGetContentDescription(QLAdaptiveImageGlyphRef glyph);             // may be null
PL_EXPORT PLArrayRef QLAdaptiveImageGlyphCopyStrikes(QLAdaptiveImageGlyphRef glyph);  // QLEmojiImageStrikes

// The lowest image that has enough pixels for the height at the scale, else the tallest. Offset and size,
// which may be null, are its place in points.
PL_EXPORT DRImageRef QLAdaptiveImageGlyphCopyImageForProposedSize(QLAdaptiveImageGlyphRef glyph,
                                                                  DRSize proposedSize, double scale,
                                                                  DRPoint* offset, DRSize* size);
PL_EXPORT DRImageRef QLAdaptiveImageGlyphCopyImageForPointSize(QLAdaptiveImageGlyphRef glyph,
                                                               double pointSize, double scale,
                                                               DRPoint* offset, DRSize* size);
// That size alone, without decoding; and the one for the line height of the font in string attributes.
PL_EXPORT DRSize _QLAdaptiveImageGlyphGetImageSizeForProposedSize(QLAdaptiveImageGlyphRef glyph,
                                                                  DRSize proposedSize, double scale);
PL_EXPORT DRSize _QLAdaptiveImageGlyphGetImageSizeForAttributes(QLAdaptiveImageGlyphRef glyph,
                                                                PLDictionaryRef attributes);

// --- For text systems that store the glyph

// A keyed archive with the identifier and the content. A damaged one gives null.
PL_EXPORT PLDataRef QLAdaptiveImageGlyphCreateArchive(QLAdaptiveImageGlyphRef glyph);
PL_EXPORT QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateWithArchive(PLDataRef archive);
// The HEIC file. With string attributes it is meant for a document, and has its image of 64 x 64 pixels
// first.
PL_EXPORT KXFileWrapperRef _QLAdaptiveImageGlyphCreateConfiguredFileWrapper(QLAdaptiveImageGlyphRef glyph,
                                                                            PLDictionaryRef attributes);
// The tallest image as a PNG file, for readers that know no HEIC.
PL_EXPORT KXFileWrapperRef _QLAdaptiveImageGlyphCreateFallbackFileWrapper(QLAdaptiveImageGlyphRef glyph);
// An object of the text system's own, which the function creates the first time and the glyph's content then
// keeps.
PL_EXPORT PLTypeRef _QLAdaptiveImageGlyphGetNominalTextAttachment(QLAdaptiveImageGlyphRef glyph,
                                                                  const std::function<PLTypeRef()>& create);

// Switches of the user's settings, which the library itself does not heed. A change flushes the instance
// cache.
PL_EXPORT bool _QLAdaptiveImageGlyphReadsFromDocumentFormats();
PL_EXPORT bool QLAdaptiveImageGlyphPrefersTextAttachment();
PL_EXPORT bool QLAdaptiveImageGlyphPrefersEmojiImageTextAttachment();
PL_EXPORT void QLAdaptiveImageGlyphSetPrefersTextAttachment(bool prefers);
PL_EXPORT void QLAdaptiveImageGlyphSetPrefersEmojiImageTextAttachment(bool prefers);
}
