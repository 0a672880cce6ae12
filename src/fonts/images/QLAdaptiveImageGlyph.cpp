#include <quillet/QLAdaptiveImageGlyph.h>
#include <quillet/QLFontImages.h>
#include <quillet/QLStringAttributes.h>

#include "fonts/TFont.h"
#include "fonts/images/AdaptiveImageGlyphStorage.h"
#include "fonts/images/EmojiImageAsset.h"
#include "platform/bedrock/KXArchive.h"
#include "platform/bedrock/KXArchivedClass.h"
#include "platform/bedrock/KXException.h"
#include "platform/kindtags/Kindtags.h"
#include "platform/plinth/PLPreferences.h"

struct QLAdaptiveImageGlyph final : PLTyped<QLAdaptiveImageGlyph> {
  static constexpr PLType kType{"QLAdaptiveImageGlyph"};

  explicit QLAdaptiveImageGlyph(TPLRef<__QLAdaptiveImageGlyphStorage> storage)
      : storage(std::move(storage)) {}

  const TPLRef<__QLAdaptiveImageGlyphStorage> storage;
};

namespace {

const PLString* ContentIdentifierKey() { return PLSTR("KX.contentIdentifier"); }
const PLString* ImageContentKey() { return PLSTR("KX.imageContent"); }
const PLString* ArchivedGlyphKey() { return PLSTR("root"); }

void RegisterAdaptiveImageGlyphClass();

TPLRef<QLAdaptiveImageGlyph> GlyphWith(const PLString* identifier, const PLData* content) {
  RegisterAdaptiveImageGlyphClass();
  auto storage = __QLAdaptiveImageGlyphStorage::With(identifier, content);
  return storage ? PLMake<QLAdaptiveImageGlyph>(std::move(storage)) : nullptr;
}

void EncodeAdaptiveImageGlyph(PLTypeRef object, KXCoder& coder) {
  const auto& storage = *PLCast<QLAdaptiveImageGlyph>(object)->storage;
  coder.encode(ContentIdentifierKey(), storage.ContentIdentifier());
  coder.encode(ImageContentKey(), storage.ImageContent());
}

TPLRef<const PLObject> DecodeAdaptiveImageGlyph(const KXCoder& coder) {
  return GlyphWith(coder.decode<PLString>(ContentIdentifierKey()), coder.decode<PLData>(ImageContentKey()));
}

void RegisterAdaptiveImageGlyphClass() {
  static std::once_flag once;
  std::call_once(once, [] {
    KXRegisterArchivedClass({QLAdaptiveImageGlyph::kType.name, &QLAdaptiveImageGlyph::kType,
                             EncodeAdaptiveImageGlyph, DecodeAdaptiveImageGlyph});
  });
}

// An image that is no square stands in the middle of one.
DRPoint OffsetOfImage(const ChosenImage& chosen) {
  auto [x, y] = chosen.origin;
  const auto [width, height] = chosen.size;
  if (height > width) x += (height - width - x) / 2;
  if (width > height) y += (width - height - y) / 2;
  return {x, y};
}

struct AttachmentSwitches {
  static AttachmentSwitches& Shared() {
    static AttachmentSwitches switches;
    return switches;
  }
  static void Set(std::atomic<bool>& which, bool value) {
    if (which.exchange(value) != value) __QLAdaptiveImageGlyphStorage::FlushInstanceCache();
  }
  static bool ReadsFromDocumentFormats() {
    const PLString* const key = PLSTR("_KXReadsEmojiImageTextAttachmentFromDocumentFormats");
    return !PLPreferencesCopyValue(key) ||
           (PLPreferencesGetBoolean(key) &&
            !PLPreferencesGetBoolean(PLSTR("_KXAdaptiveImageGlyphDisableUnarchivingFromDocumentFormats")));
  }

  std::atomic<bool> prefersTextAttachment =
      PLPreferencesGetBoolean(PLSTR("_KXAdaptiveImageGlyphPrefersTextAttachment"));
  std::atomic<bool> prefersEmojiImageTextAttachment =
      PLPreferencesGetBoolean(PLSTR("_KXAdaptiveImageGlyphPrefersEmojiImageTextAttachment"));
  const bool readsFromDocumentFormats = ReadsFromDocumentFormats();
};

}  // namespace

PLTypeID QLAdaptiveImageGlyphGetTypeID() { return QLAdaptiveImageGlyph::kType.identifier(); }
PLStringRef QLAdaptiveImageGlyphGetContentType() { return kKTTypeHEIC; }

QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateWithImageContent(PLDataRef content) {
  return GlyphWith(nullptr, content).detach();
}

QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateWithContentIdentifier(PLStringRef identifier) {
  return GlyphWith(identifier, nullptr).detach();
}

QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateWithFileWrapper(KXFileWrapperRef file) {
  if (KTGetTypeOfFileName(KXFileWrapperGetPreferredFilename(file)) != kKTTypeHEIC) return nullptr;
  return QLAdaptiveImageGlyphCreateWithImageContent(KXFileWrapperGetContents(file));
}

QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateCopy(QLAdaptiveImageGlyphRef glyph) {
  return glyph ? PLMake<QLAdaptiveImageGlyph>(glyph->storage).detach() : nullptr;
}

void QLAdaptiveImageGlyphFlushInstanceCache() { __QLAdaptiveImageGlyphStorage::FlushInstanceCache(); }

PLDataRef QLAdaptiveImageGlyphGetImageContent(QLAdaptiveImageGlyphRef glyph) {
  return glyph ? glyph->storage->ImageContent() : nullptr;
}

PLStringRef QLAdaptiveImageGlyphGetContentIdentifier(QLAdaptiveImageGlyphRef glyph) {
  return glyph ? glyph->storage->ContentIdentifier() : nullptr;
}

PLStringRef QLAdaptiveImageGlyphGetContentDescription(QLAdaptiveImageGlyphRef glyph) {
  return glyph ? glyph->storage->ImageDescription() : nullptr;
}

PLArrayRef QLAdaptiveImageGlyphCopyStrikes(QLAdaptiveImageGlyphRef glyph) {
  return glyph ? __QLEmojiImageSourceCopyImageStrikes(glyph->storage->ImageSource()).detach() : nullptr;
}

// --- Images

DRImageRef QLAdaptiveImageGlyphCopyImageForProposedSize(QLAdaptiveImageGlyphRef glyph, DRSize proposedSize,
                                                        double scale, DRPoint* offset, DRSize* size) {
  if (!glyph) return nullptr;
  const DRImageSource& source = glyph->storage->ImageSource();
  const auto chosen = __QLEmojiImageSourceGetImageIndex(source, proposedSize, scale);
  if (!chosen) return nullptr;
  if (size) *size = chosen->size;
  auto image = source.image(chosen->index);
  if (image && offset) *offset = OffsetOfImage(*chosen);
  return image.detach();
}

DRImageRef QLAdaptiveImageGlyphCopyImageForPointSize(QLAdaptiveImageGlyphRef glyph, double pointSize,
                                                     double scale, DRPoint* offset, DRSize* size) {
  return QLAdaptiveImageGlyphCopyImageForProposedSize(glyph, {pointSize, pointSize}, scale, offset, size);
}

DRSize _QLAdaptiveImageGlyphGetImageSizeForProposedSize(QLAdaptiveImageGlyphRef glyph, DRSize proposedSize,
                                                        double scale) {
  if (!glyph) return {};
  const auto chosen = __QLEmojiImageSourceGetImageIndex(glyph->storage->ImageSource(), proposedSize, scale);
  return chosen ? chosen->size : DRSize();
}

DRSize _QLAdaptiveImageGlyphGetImageSizeForAttributes(QLAdaptiveImageGlyphRef glyph,
                                                      PLDictionaryRef attributes) {
  auto font = PLShare(attributes ? attributes->value<QLFont>(kQLFontAttributeName) : nullptr);
  if (!font) font = PLAdopt(QLFontCreateWithName(_QLGetEmojiFontName(false), 12, nullptr));
  const double height = QLFontGetTypographicBoundsForAdaptiveImageProvider(font, glyph).size.height;
  return _QLAdaptiveImageGlyphGetImageSizeForProposedSize(glyph, {height, height}, 1);
}

// --- Stored forms

PLDataRef QLAdaptiveImageGlyphCreateArchive(QLAdaptiveImageGlyphRef glyph) try {
  return KXArchive(ArchivedGlyphKey(), glyph).detach();
} catch (const KXException&) {
  return nullptr;
}

QLAdaptiveImageGlyphRef QLAdaptiveImageGlyphCreateWithArchive(PLDataRef archive) try {
  if (!archive) return nullptr;
  RegisterAdaptiveImageGlyphClass();
  const std::string_view allowed[] = {QLAdaptiveImageGlyph::kType.name};
  return PLShare(PLCast<QLAdaptiveImageGlyph>(KXUnarchive(archive->bytes(), ArchivedGlyphKey(), allowed)))
      .detach();
} catch (const KXException&) {
  return nullptr;
}

KXFileWrapperRef _QLAdaptiveImageGlyphCreateConfiguredFileWrapper(QLAdaptiveImageGlyphRef glyph,
                                                                  PLDictionaryRef attributes) {
  if (!glyph) return nullptr;
  const auto& storage = *glyph->storage;
  return KXFileWrapperCreate(FileNameOfImageContent("AdaptiveImageGlyph-", storage.ContentIdentifier()),
                             attributes ? storage.DocumentImageData().get() : storage.ImageContent());
}

KXFileWrapperRef _QLAdaptiveImageGlyphCreateFallbackFileWrapper(QLAdaptiveImageGlyphRef glyph) {
  return glyph ? KXFileWrapperCreate(PLSTR("Attachment.png"), glyph->storage->FallbackImageData()) : nullptr;
}

PLTypeRef _QLAdaptiveImageGlyphGetNominalTextAttachment(QLAdaptiveImageGlyphRef glyph,
                                                        const std::function<PLTypeRef()>& create) {
  return glyph ? glyph->storage->NominalTextAttachment(create) : nullptr;
}

// --- Switches

bool _QLAdaptiveImageGlyphReadsFromDocumentFormats() {
  return AttachmentSwitches::Shared().readsFromDocumentFormats;
}

bool QLAdaptiveImageGlyphPrefersTextAttachment() {
  return AttachmentSwitches::Shared().prefersTextAttachment;
}

bool QLAdaptiveImageGlyphPrefersEmojiImageTextAttachment() {
  return AttachmentSwitches::Shared().prefersEmojiImageTextAttachment;
}

void QLAdaptiveImageGlyphSetPrefersTextAttachment(bool prefers) {
  AttachmentSwitches::Set(AttachmentSwitches::Shared().prefersTextAttachment, prefers);
}

void QLAdaptiveImageGlyphSetPrefersEmojiImageTextAttachment(bool prefers) {
  AttachmentSwitches::Set(AttachmentSwitches::Shared().prefersEmojiImageTextAttachment, prefers);
}
