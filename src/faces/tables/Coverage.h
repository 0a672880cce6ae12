// The OpenType Coverage table, formats 1 and 2: the glyphs that a subtable applies to, each with its index.
#pragma once

#include "faces/tables/GlyphFilters.h"
#include "faces/tables/GlyphRecords.h"
#include "platform/facereader/TableView.h"

namespace OTL {

class Coverage {
 public:
  Coverage() = default;  // covers nothing
  // The bounds and filters take a walk over the table. Where few glyphs are looked up they don't pay.
  enum class Init : bool { SearchOnly, All };
  explicit Coverage(TableView table, Init init = Init::All);

  // The coverage index + 1, or 0 when the glyph is not covered.
  uint32_t Search(uint16_t glyph) const {
    switch (fKind) {
      case Kind::Glyphs:
        return SearchGlyphs(glyph);
      case Kind::Ranges:
        return SearchRanges(glyph);
      default:
        return 0;
    }
  }

  // Calls visit(first glyph, last glyph, coverage index of the first) for each record until it answers
  // false. True when all were visited.
  template <class Visit>
  bool Iterate(Visit&& visit) const {
    if (fKind == Kind::Glyphs) {
      uint16_t index = 0;
      for (const BE16& glyph : Glyphs()) {
        if (!visit(uint16_t(glyph), uint16_t(glyph), index++)) return false;
      }
    } else {
      for (const GlyphRangeRecord& range : Ranges()) {
        if (!visit(uint16_t(range.first), uint16_t(range.last), uint16_t(range.value))) return false;
      }
    }
    return fKind != Kind::Unknown;
  }
  size_t RecordCount() const { return fCount; }
  const GlyphFilters& Filters() const { return fFilters; }

 private:
  enum class Kind : uint8_t { Unknown, Glyphs, Ranges };

  Array<BE16> Glyphs() const { return {static_cast<const BE16*>(fRecords), fCount}; }
  Array<GlyphRangeRecord> Ranges() const { return {static_cast<const GlyphRangeRecord*>(fRecords), fCount}; }
  uint32_t SearchGlyphs(uint16_t glyph) const;
  uint32_t SearchRanges(uint16_t glyph) const;
  void InitFilters();

  const void* fRecords = nullptr;
  uint16_t fCount = 0;
  Kind fKind = Kind::Unknown;
  bool fIsShort = false;  // searched one by one, so that unsorted records are found too
  GlyphFilters fFilters;
};

}  // namespace OTL
