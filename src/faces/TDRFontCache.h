// The graphics fonts that the process has open, so that no two base fonts open the same face.
#pragma once

#include <functional>

#include "core/TPurgeableCache.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/tracery/DRFont.h"

class TDRFontCache {
 public:
  static const TPurgeableCache& GetCache();

  // Opens the font when it is not there. The path and the name, when both are known, save reading the URL.
  static TPLRef<DRFont> CopyFont(const PLURL* url, const PLString* path = nullptr,
                                 const PLString* postScriptName = nullptr);
  // The instance of the font for an optical size; null when the variation names none.
  static TPLRef<DRFont> CopyFontWithOpticalSizeVariation(const DRFont* font, const PLURL* url,
                                                         const PLDictionary* variation);
  static void RemoveFont(const PLURL* url);
  static void RemoveFonts(const std::function<bool(const PLURL* url)>& isRemoved);
  static void RemoveAllValues();
};

// The instance of a font for an optical size, as a key of the cache.
struct _DRFontCacheKey final : PLTyped<_DRFontCacheKey> {
  static constexpr PLType kType{"_DRFontCacheKey"};

  _DRFontCacheKey(const PLURL* url, double opticalSize);

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override { return fHash; }
  TPLRef<PLString> describe() const override;

  const TPLRef<PLURL> url;
  const double opticalSize;

 private:
  const uint64_t fHash;
};
