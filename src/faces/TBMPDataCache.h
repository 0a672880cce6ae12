// A cache of glyph, advance and properties for every character of a face, for layout at any size.
#pragma once

#include <array>
#include <memory>

#include "core/TCompactArray.h"
#include "faces/CharacterProps.h"
#include "faces/TBaseFont.h"
#include "platform/plinth/TPublished.h"

// What layout reads of a character: its glyph, if it shows at all, and the glyph's advance in font units.
struct CachedCharacter {
  uint16_t glyph = 0;
  double advance = 0;
  uint32_t props = 0;  // CharacterProps
};

// 256 characters that follow each other.
class TUnicodeDataCachePage {
 public:
  TUnicodeDataCachePage(const TBaseFont& font, char32_t first);

  CachedCharacter GetDataForCharacter(char32_t character) const {
    const size_t index = character % kCount;
    return {fGlyphs[index], fAdvances[index], fProps[index]};
  }

  static constexpr size_t kCount = 256;

 private:
  std::array<uint16_t, kCount> fGlyphs;
  std::array<float, kCount> fAdvances;
  TCompactArray<uint16_t> fProps;
};

// Pages are made when they are first needed and stay. Reading takes no lock: two threads that need the same
// page may both make it, and the first one counts. Despite its name it has the other planes too.
class TBMPDataCache final : public FaceCache {
 public:
  explicit TBMPDataCache(const TBaseFont& font) : fFont(font) {}  // which holds the cache

  const TUnicodeDataCachePage& PageForCharacter(char32_t character) const;

  // Remembers the page it was on, for characters of one script.
  class Iterator {
   public:
    explicit Iterator(const TBMPDataCache& cache) : fCache(cache) {}

    CachedCharacter GetDataForCharacter(char32_t character) {
      const char32_t number = character / TUnicodeDataCachePage::kCount;
      if (number != fNumber) [[unlikely]] {
        if (character > kLastCharacter) return {};
        fPage = &fCache.PageForCharacter(character);
        fNumber = number;
      }
      return fPage->GetDataForCharacter(character);
    }

   private:
    static constexpr char32_t kLastCharacter = 0x10FFFF;

    const TBMPDataCache& fCache;
    const TUnicodeDataCachePage* fPage = nullptr;
    char32_t fNumber = ~char32_t(0);
  };

 private:
  static constexpr size_t kPlanes = 17, kPagesOfPlane = 256;
  using Plane = std::array<TPublished<std::unique_ptr<TUnicodeDataCachePage>>, kPagesOfPlane>;

  const TBaseFont& fFont;
  std::array<TPublished<std::unique_ptr<Plane>>, kPlanes> fPlanes;
};
