/*
 * Shares one storage among all users of the same image content and derives further data from it
 * when first asked. With() searches a process-wide table by identifier, builds a storage from the
 * bytes when there is none, and enters it under the identifier that the content itself names. The
 * table has one lock, which the destructor takes too, and each storage has another for the data
 * that it makes late and keeps. The free functions read strikes and their placement from the image
 * properties, and choose the strike for a size.
 */
#include "fonts/images/AdaptiveImageGlyphStorage.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "fonts/images/EmojiImageAsset.h"
#include "platform/pixelmill/ImageCodecs.h"
#include "platform/plinth/PLNumber.h"

namespace {

// The living storages by their identifiers. It keeps none alive: each leaves when it goes.
struct StorageInstanceCache {
  // Made with new and not destroyed, so that a storage released while the process exits still
  // finds the table and its lock.
  static StorageInstanceCache& Shared() {
    static auto& cache = *new StorageInstanceCache;
    return cache;
  }

  // The caller holds the lock. A storage whose last reference has gone stays in the table until
  // its destructor gets that lock; such an entry counts as absent, since it can't be revived.
  TPLRef<__QLAdaptiveImageGlyphStorage> Find(const PLString* identifier) const {
    const auto found = storages.find(std::u16string(identifier->view()));
    return found != storages.end() && found->second->retainUnlessDying() ? PLAdopt(found->second) : nullptr;
  }

  std::mutex lock;
  std::unordered_map<std::u16string, const __QLAdaptiveImageGlyphStorage*> storages;
};

PLTypeRef TIFFProperty(const PLDictionary& properties, const PLString* key) {
  const auto* tiff = properties.value<PLDictionary>(kDRImagePropertyTIFFDictionary);
  return tiff ? tiff->value(key) : nullptr;
}

DRSize AlignmentInsetOf(const PLDictionary& properties) {
  return {PLDoubleOf(TIFFProperty(properties, kDRImagePropertyTIFFXPosition)).value_or(0),
          PLDoubleOf(TIFFProperty(properties, kDRImagePropertyTIFFYPosition)).value_or(0)};
}

DRSize PixelSizeOf(const PLDictionary& properties) {  // (0, 0) when it is not known
  return {PLDoubleOf(properties.value(kDRImagePropertyPixelWidth)).value_or(0),
          PLDoubleOf(properties.value(kDRImagePropertyPixelHeight)).value_or(0)};
}

}  // namespace

// Images that can't be decoded are left out, so a strike's place in the answer may differ from its
// index in the source.
TPLRef<PLArray> __QLEmojiImageSourceCopyImageStrikes(const DRImageSource& source) {
  const auto strikes = PLMake<PLMutableArray>();
  for (PLIndex i = 0; i < source.count(); ++i) {
    const PLDictionary& properties = source.properties(i);
    const auto* provenance = properties.value<PLDictionary>(kDRImagePropertyIPTCDictionary);
    if (const auto image = source.image(i))
      strikes->append(PLMake<QLEmojiImageStrike>(image, AlignmentInsetOf(properties), provenance));
  }
  return strikes;
}

// For heights of 40, 64, 96 and 160 pixels and a proposed height of 30 at scale 2, the target is
// 60: 40 is taken first, 64 replaces it, and 96 and 160 are no lower than 64, so index 1 stays.
std::optional<ChosenImage> __QLEmojiImageSourceGetImageIndex(const DRImageSource& source, DRSize proposed,
                                                             double scale) {
  const double target = std::ceil(scale * proposed.height);
  PLIndex index = kPLNotFound;
  DRSize best;
  for (PLIndex i = 0; i < source.count(); ++i) {
    const DRSize pixels = PixelSizeOf(source.properties(i));
    const bool isEnough = index != kPLNotFound && best.height >= target;
    const bool isBetter =
        isEnough ? pixels.height >= target && pixels.height < best.height : pixels.height > best.height;
    // With a target of 0 even an unknown height would pass as enough, and the height is a divisor
    // below.
    if (!isBetter || pixels.height == 0) continue;
    index = i;
    best = pixels;
  }
  if (index == kPLNotFound) return {};
  // Capped at 1, so that an inset is not enlarged when even the tallest image is too low. For 64
  // pixels at a proposed height of 32 the ratio is 0.5, and an inset of (3, 5) becomes the origin
  // (2, -3).
  const double ratio = std::min(proposed.height / best.height, 1.0);
  const DRSize inset = AlignmentInsetOf(source.properties(index));
  return ChosenImage{index,
                     {best.height > best.width ? best.width * ratio : proposed.width,
                      best.width > best.height ? best.height * ratio : proposed.height},
                     {std::floor(inset.width * ratio + 0.5), -std::floor(inset.height * ratio + 0.5)}};
}

// --- Storages

__QLAdaptiveImageGlyphStorage::__QLAdaptiveImageGlyphStorage(const PLData* content)
    : fImageContent(content), fImageSource(content) {
  // The identifier stays null then, and With() answers null.
  if (fImageSource.count() == 0) return;
  const PLDictionary& first = fImageSource.properties(0);
  fContentIdentifier.Retain(PLCast<PLString>(TIFFProperty(first, kDRImagePropertyTIFFDocumentName)));
  fImageDescription.Retain(PLCast<PLString>(TIFFProperty(first, kDRImagePropertyTIFFImageDescription)));
}

__QLAdaptiveImageGlyphStorage::~__QLAdaptiveImageGlyphStorage() {
  if (!fContentIdentifier) return;
  StorageInstanceCache& cache = StorageInstanceCache::Shared();
  const std::lock_guard lock(cache.lock);
  const auto found = cache.storages.find(std::u16string(fContentIdentifier->view()));
  // The entry may already be a successor's, entered after Find() passed over this dying storage,
  // or be gone after a flush. Only an entry that points here is erased.
  if (found != cache.storages.end() && found->second == this) cache.storages.erase(found);
}

TPLRef<__QLAdaptiveImageGlyphStorage> __QLAdaptiveImageGlyphStorage::With(const PLString* identifier,
                                                                          const PLData* content) {
  StorageInstanceCache& cache = StorageInstanceCache::Shared();
  if (identifier) {
    const std::lock_guard lock(cache.lock);
    if (auto known = cache.Find(identifier)) return known;
  }
  // Made and given up outside the lock, which its destructor takes.
  const auto made = PLAdopt(new __QLAdaptiveImageGlyphStorage(content));
  if (!made->fContentIdentifier) return nullptr;
  // Declared after the new storage, so the lock is released first when a known one is returned;
  // the other way round, the destructor would wait for a lock that its own thread holds.
  const std::lock_guard lock(cache.lock);
  // Without a given identifier, the content's own is known only now, so this is the first search
  // for it.
  if (auto known = identifier ? nullptr : cache.Find(made->fContentIdentifier)) return known;
  cache.storages[std::u16string(made->fContentIdentifier->view())] = made;
  return made;
}

void __QLAdaptiveImageGlyphStorage::FlushInstanceCache() {
  StorageInstanceCache& cache = StorageInstanceCache::Shared();
  const std::lock_guard lock(cache.lock);
  // Holders keep their storages; these are just no longer found, and With() makes new ones.
  cache.storages.clear();
}

// Readers of documents show the first image of a file, and that should be one of the size of an icon.
TPLRef<PLData> __QLAdaptiveImageGlyphStorage::DocumentImageData() const {
  constexpr PLIndex kDocumentSide = 64;
  const std::lock_guard lock(fLock);
  if (fDocumentImageData) return fDocumentImageData;
  const auto strikes = __QLEmojiImageSourceCopyImageStrikes(fImageSource);
  std::vector<PLTypeRef> order;
  for (const PLTypeRef strike : *strikes) order.push_back(strike);
  const auto found = std::ranges::find_if(order, [](PLTypeRef strike) {
    const DRImage& image = *PLCast<QLEmojiImageStrike>(strike)->image;
    return image.width() == kDocumentSide && image.height() == kDocumentSide;
  });
  if (found != order.end() && found != order.begin()) {
    // Sides of 160, 96, 64 and 40 become 64, 160, 96 and 40. If the icon is absent or already
    // first, nothing is encoded again.
    std::rotate(order.begin(), found, found + 1);
    const auto reordered = PLArray::Make(std::span<const PLTypeRef>(order));
    const auto asset = PLAdopt(QLEmojiImageAssetCreate(fContentIdentifier, fImageDescription, reordered));
    if (asset) fDocumentImageData = asset->ImageData();
  }
  // Also reached when the asset is refused, as for a missing description, or can't be encoded.
  if (!fDocumentImageData) fDocumentImageData = fImageContent;
  return fDocumentImageData;
}

TPLRef<PLData> __QLAdaptiveImageGlyphStorage::FallbackImageData() const {
  const std::lock_guard lock(fLock);
  if (fFallbackImageData) return fFallbackImageData;
  const auto heightAt = [&](PLIndex index) { return PixelSizeOf(fImageSource.properties(index)).height; };
  PLIndex tallest = 0;
  for (PLIndex i = 1; i < fImageSource.count(); ++i) {
    // Of equal heights the last wins, unlike in the choice for a proposed size.
    if (heightAt(i) >= heightAt(tallest)) tallest = i;
  }
  if (const auto image = fImageSource.image(tallest)) fFallbackImageData = DRImageEncodePNG(*image);
  return fFallbackImageData;
}

PLTypeRef __QLAdaptiveImageGlyphStorage::NominalTextAttachment(
    const std::function<PLTypeRef()>& create) const {
  const std::lock_guard lock(fLock);
  // The first attachment made is kept, and later makers are not called. The storage takes over the
  // maker's reference and answers a borrowed one. After a null the next call tries again.
  if (!fNominalTextAttachment && create)
    fNominalTextAttachment = TPLRef<const PLObject>::Adopt(PLObjectOf(create()));
  return fNominalTextAttachment.get();
}
