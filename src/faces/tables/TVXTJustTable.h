// A font's 'just' table: how far glyphs may grow and shrink, and what becomes of them when they do.
#pragma once

#include <span>

#include "faces/tables/TVXTLookupTable.h"

// A 16.16 number of ems.
struct JustFixed {
  BEI32 bits;
  double ems() const { return float(int32_t(bits)) * 0x1p-16f; }
};

struct JustWidthDelta {
  enum Flags : uint16_t { kPriorityMask = 0x3, kUnlimited = 0x1000 };

  BE32 category;
  JustFixed beforeGrowLimit;
  JustFixed beforeShrinkLimit;
  JustFixed afterGrowLimit;
  JustFixed afterShrinkLimit;
  BE16 growFlags;
  BE16 shrinkFlags;
};
static_assert(sizeof(JustWidthDelta) == 24);

// The part of the table for one direction of writing.
class TVXTJustTable {
 public:
  TVXTJustTable() = default;
  TVXTJustTable(TableView table, bool vertical);

  bool IsDamaged() const { return fIsDamaged; }
  explicit operator bool() const { return bool(fWidthDeltas); }  // whether it has data for the direction

  bool HasCategories() const { return bool(fStates); }
  // Runs the category state machine over glyphs, of which deleted ones are 0xFFFF. There is a category for
  // each, 0 at first. False when the machine leaves the table or does not move on.
  bool AssignCategories(std::span<const uint16_t> glyphs, std::span<uint16_t> categories) const;

  const JustWidthDelta* WidthDeltaFor(uint16_t glyph, uint16_t category) const;  // null when there is none
  TableView Postcompensation() const { return fPostcompensation; }               // up to the table's end

 private:
  bool Read(TableView table, bool vertical);
  bool ReadStateTable(TableView subtable);
  uint8_t ClassOf(uint16_t glyph) const;

  bool fIsDamaged = false;
  TVXTLookupTable fClusterOffsets;
  TableView fWidthDeltas;
  TableView fPostcompensation;
  TableView fStates;  // from the header of the state table on
  bool fIsDescending = false;
  uint16_t fFirstClassified = 0;
  Array<uint8_t> fClasses;
};

// --- Postcompensation

struct PostcompAction {
  enum Type : uint16_t {
    kDecomposition = 0,
    kUnconditionalAddGlyph = 1,
    kConditionalAddGlyph = 2,
    kStretchGlyph = 3,
    kDuctileGlyph = 4,
    kRepeatedAddGlyph = 5,
  };
  struct Header {
    BE16 category;
    BE16 type;
    BE32 length;  // with the header
  };
  struct Decomposition {
    JustFixed lowerLimit;
    JustFixed upperLimit;
    BE16 order;
    BE16 glyphCount;  // the glyphs follow
  };
  struct UnconditionalAddGlyph {
    BE16 glyph;
  };
  struct ConditionalAddGlyph {
    JustFixed threshold;
    BE16 addGlyph;  // 0xFFFF: none
    BE16 substitute;
  };
  struct RepeatedAddGlyph {
    BE16 flags;
    BE16 glyph;
  };
  static_assert(sizeof(Header) == 8 && sizeof(Decomposition) == 12 && sizeof(ConditionalAddGlyph) == 8);

  uint16_t type;
  TableView data;  // from behind the header to the end of the subtable
};

class TVXTPostcompTable {
 public:
  explicit TVXTPostcompTable(TableView subtable) : fSubtable(subtable), fListOffsets(subtable) {}

  // Visits the glyph's actions for a category until the visitor answers false. False when its list of actions
  // lies outside the subtable.
  template <class Visit>
  bool ForEachAction(uint16_t glyph, uint16_t category, const Visit& visit) const {
    constexpr uint16_t kNoList = 0xFFFF;
    const uint16_t list = fListOffsets.ValueForGlyph(glyph).u16(0);
    if (list == 0 || list == kNoList) return true;
    const auto* const count = fSubtable.record<BE32>(list);
    if (!count) return false;
    TableView rest = fSubtable.from(list + sizeof *count);
    for (uint32_t left = *count; left > 0; --left) {
      const auto* const header = rest.record<PostcompAction::Header>();
      if (!header) break;
      if (header->category == category && !visit(PostcompAction{header->type, rest.from(sizeof *header)}))
        break;
      if (header->length < sizeof *header) break;
      rest = rest.from(header->length);
    }
    return true;
  }

 private:
  TableView fSubtable;
  TVXTLookupTable fListOffsets;
};
