/*
 * Keeps opened graphics fonts in one cache for the whole process, under two kinds of key: a plain
 * URL for a base font, and a _DRFontCacheKey of URL and optical size for a varied one. Both copy
 * methods look their key up first, and create and store a font only on a miss. RemoveFont reaches
 * just the plain URL key, while RemoveFonts shows its predicate the URL of both kinds.
 */
#include "faces/TDRFontCache.h"

#include <bit>

#include "faces/FontURLs.h"
#include "faces/FontVariation.h"
#include "platform/plinth/PLFormat.h"

const TPurgeableCache& TDRFontCache::GetCache() {
  // Base fonts keep theirs anyway, so what is forgotten here costs little; optical sizes come without end.
  constexpr size_t kFonts = 256;
  // Allocated and never deleted, so the cache can still be used while the process runs its static
  // destructors.
  static const TPurgeableCache& cache = *new TPurgeableCache("kestrelhq.Quillet.TDRFontCache", kFonts);
  return cache;
}

TPLRef<DRFont> TDRFontCache::CopyFont(const PLURL* url, const PLString* path,
                                      const PLString* postScriptName) {
  if (!url) return nullptr;
  if (const auto known = GetCache().RetainedValueForKey(url)) return PLShare(PLCast<DRFont>(known));
  TPLRef<DRFont> font = CreateFontWithFontURL(url, path, postScriptName);
  GetCache()->set(url, font.get());
  return font;
}

TPLRef<DRFont> TDRFontCache::CopyFontWithOpticalSizeVariation(const DRFont* font, const PLURL* url,
                                                              const PLDictionary* variation) {
  const auto* opticalSize = variation ? variation->value<PLNumber>(&kOpticalSizeAxis) : nullptr;
  // A variation without the size axis gives null here, not the plain font, since the key needs
  // both a URL and a size.
  if (!font || !url || !opticalSize) return nullptr;
  const auto key = PLMake<_DRFontCacheKey>(url, opticalSize->real());
  if (const auto known = GetCache().RetainedValueForKey(key)) return PLShare(PLCast<DRFont>(known));
  TPLRef<DRFont> varied = CreateFontWithVariation(font, variation);
  GetCache()->set(key.get(), varied.get());
  return varied;
}

void TDRFontCache::RemoveFont(const PLURL* url) {
  if (url) GetCache()->remove(url);
}

void TDRFontCache::RemoveFonts(const std::function<bool(const PLURL* url)>& isRemoved) {
  GetCache()->removeIf([&](PLTypeRef key) {
    // The cast gives null for a plain URL key, which is then passed on as it is.
    const auto* instance = PLCast<_DRFontCacheKey>(key);
    return isRemoved(instance ? instance->url.get() : PLCast<PLURL>(key));
  });
}

void TDRFontCache::RemoveAllValues() { GetCache()->removeAll(); }

namespace {

uint64_t HashOf(const PLURL* url, double opticalSize) {
  // -0.0 has its sign bit set, so its raw bits would hash apart from those of 0.0 although equal()
  // takes the two sizes as the same, and a lookup could miss.
  const uint64_t bits = opticalSize == 0 ? 0 : std::bit_cast<uint64_t>(opticalSize);  // 0 and -0 are equal
  return (bits + 0x9E3779B9) ^ PLHash(url);
}

}  // namespace

_DRFontCacheKey::_DRFontCacheKey(const PLURL* url, double opticalSize)
    : url(url), opticalSize(opticalSize), fHash(HashOf(url, opticalSize)) {}

bool _DRFontCacheKey::equal(const PLObject& other) const {
  const auto& key = static_cast<const _DRFontCacheKey&>(other);
  return fHash == key.fHash && opticalSize == key.opticalSize && PLEqual(url, key.url);
}

TPLRef<PLString> _DRFontCacheKey::describe() const { return PLFormat("%@/%g", url.get(), opticalSize); }
