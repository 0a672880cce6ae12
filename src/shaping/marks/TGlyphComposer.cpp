#include "shaping/marks/TGlyphComposer.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "core/locale/Scripts.h"
#include "faces/TBaseFont.h"
#include "platform/plinth/PLCharacterSet.h"
#include "shaping/engines/universal/UniversalClassTable.h"
#include "shaping/marks/MarkPlacement.h"

namespace {

// Marks of these scripts are only positioned by their fonts' own tables.
bool IsShapedByScript(char32_t character) {
  if (u_hasBinaryProperty(UChar32(character), UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) return true;
  if (character < 0x700) return character >= 0x590;
  const int32_t script = ScriptCodeForLongCharacter(character);
  switch (script) {
    case USCRIPT_COMMON:
      return false;
    case USCRIPT_HEBREW:
    case USCRIPT_ARABIC:
    case USCRIPT_THAANA:
    case USCRIPT_THAI:
    case USCRIPT_LAO:
    case USCRIPT_MYANMAR:
    case USCRIPT_KHMER:
    case USCRIPT_HANGUL:
      return true;
    default:
      return UniversalClassTable::FirstBlockForScript(ScriptTagForScriptCode(script));
  }
}

bool IsMonospaced(const TFont& font) {
  return font.GetBaseFont()->GetSymbolicTraitsInternal() & kQLTraitMonospaced;
}

bool MayCompose(const TFont& font) {
  const TBaseFont* const face = font.GetBaseFont();
  return face && !face->IsKestrelColorEmoji() && !face->IsTailguard();
}

double Right(DRRect box) { return box.origin.x + box.size.width; }
double Top(DRRect box) { return box.origin.y + box.size.height; }
DRRect Moved(DRRect box, DRPoint by) { return {{box.origin.x + by.x, box.origin.y + by.y}, box.size}; }

// Between a mark and what it stands above or below.
double DistanceOf(const TFont& font, DRRect letter, DRRect mark) {
  const StrikeMetrics& metrics = font.InitStrikeMetrics();
  const double xHeight = font.GetBaseFont()->GetXHeight(font.GetScaledMatrix());
  if (xHeight != 0 && metrics.capHeight > Top(letter)) return xHeight / 5;
  if (metrics.capHeight != 0) return metrics.capHeight * 0.125;
  return 0.125 * (metrics.ascent != 0 ? metrics.ascent : mark.size.height);
}

// A double diacritic is centred between its two bases.
DRPoint OffsetOfDouble(const TRun& run, DRRect letters, double advance, DRRect mark, bool isAbove,
                       double distance) {
  double kern = 0;
  run.attributes.GetKernSetting(&kern);
  const double middle = advance + 0.5 * kern;
  const double x = middle > 0 ? middle - mark.origin.x - 0.5 * mark.size.width : -middle;
  return {x, isAbove ? Top(letters) - mark.origin.y + distance : letters.origin.y - Top(mark) - distance};
}

}  // namespace

// --- Finding the glyphs

TGlyphComposer::Place TGlyphComposer::PlaceOf(PLIndex character) const {
  TRun& run = fLine.RunAt(fLine.FindRunWithCharIndex(character));
  const PLIndex glyph = run.GetGlyphIndexForCharIndex<false>(character);
  const bool isOwn = glyph >= 0 && glyph < run.GlyphCount() && !run.storageRange.IsDeleted(glyph) &&
                     run.storageRange.StringIndexAt(glyph) == character;
  return {isOwn ? &run : nullptr, glyph};
}

DRRect TGlyphComposer::BoxOf(const Place& place) const {
  return Slant(place.run->Font()).UprightInkOf(place.run->storageRange.GlyphAt(place.glyph));
}

TGlyphComposer::Marks TGlyphComposer::FindMarks(const TInlineVector<char16_t, 30>& characters,
                                                const TInlineVector<PLIndex, 30>& indices,
                                                PLIndex& end) const {
  Marks marks;
  char32_t character;
  size_t next = 0;
  U16_NEXT(characters.data(), next, characters.size(), character);
  while (next < characters.size()) {
    const size_t start = next;
    U16_NEXT(characters.data(), next, characters.size(), character);
    end = indices[start];
    if (IsShapedByScript(character)) return marks;
    const Place place = PlaceOf(indices[start]);
    if (place.run) marks.push_back({place, character, {}});
  }
  end = indices.back() + 1;
  return marks;
}

DRRect TGlyphComposer::BoxOfNextLetter(const TRun& run, PLIndex character) const {
  if (character >= fLine.StringRange().end()) return {};
  const Place next = PlaceOf(character);
  const bool isAlike =
      next.run &&
      (next.run == &run || (next.run->storageRange.Level() == run.storageRange.Level() &&
                            next.run->attributes.verticalForms == run.attributes.verticalForms &&
                            next.run->attributes.BaselineOffset() == run.attributes.BaselineOffset()));
  return isAlike ? BoxOf(next) : DRRect();
}

// --- Positioning them

bool TGlyphComposer::ComposeGlyphs(const TInlineVector<char16_t, 30>& characters,
                                   const TInlineVector<PLIndex, 30>& indices) {
  const Place base = PlaceOf(indices[0]);
  if (!base.run) return false;
  TStorageRange& glyphs = base.run->storageRange;
  const uint32_t props = glyphs.PropsAt(base.glyph);
  glyphs.SetProps(base.glyph, (props & ~uint32_t(kGlyphWhitespace)) | kGlyphUnsafeToBreakAfter);
  if (!MayCompose(base.run->Font())) return false;
  PLIndex end = 0;
  Marks marks = FindMarks(characters, indices, end);
  if (marks.empty()) return false;
  if (base.run->attributes.verticalForms) return ComposeVertically(base, marks);
  return !(props & kGlyphInsertionGroup) && ComposeHorizontally(base, marks, end);
}

// A mark without an advance is drawn behind the pen, which in vertical text is beside the base.
double TGlyphComposer::WayToColumn(const Place& mark) const {
  const uint16_t glyph = mark.run->storageRange.GlyphAt(mark.glyph);
  double width = 0;
  mark.run->Font().GetUnsummedAdvancesForGlyphs(&glyph, &width, AdvanceStride::Widths, 1,
                                                kQLFontOrientationHorizontal);
  const DRRect ink = BoxOf(mark);
  return width == 0 ? -(ink.origin.y + ink.size.height / 2) : 0;
}

// Only enclosing marks go with their base.
bool TGlyphComposer::ComposeVertically(const Place& base, const Marks& marks) {
  const double advance = base.run->storageRange.AdvanceWidthAt(base.glyph);
  bool changed = false;
  for (const Mark& mark : marks) {
    const auto& [run, glyph] = mark.place;
    if (u_charType(UChar32(mark.character)) != U_ENCLOSING_MARK || !run->attributes.verticalForms) break;
    run->storageRange.SetAdvance(glyph, {});
    run->storageRange.SetOrigin(glyph, {-advance, WayToColumn(mark.place)});
    changed = true;
  }
  return changed;
}

bool TGlyphComposer::ComposeHorizontally(const Place& base, Marks& marks, PLIndex end) {
  TStorageRange& glyphs = base.run->storageRange;
  const DRPoint origin = glyphs.OriginAt(base.glyph);
  Cluster cluster{*base.run, Moved(BoxOf(base), origin),      glyphs.AdvanceAt(base.glyph),
                  0,         BoxOfNextLetter(*base.run, end), 0};
  if (cluster.box.size.width == 0) cluster.box.size.width = cluster.advance.width;

  const Slant slant(base.run->Font());
  const auto originOf = [&](const Place& place) {
    return slant.Undo(place.run->storageRange.OriginAt(place.glyph));
  };
  // From left to right the pen is behind the base when it comes to the marks.
  const auto passed = [&] { return glyphs.IsRightToLeft() ? DRSize() : cluster.advance; };
  const DRSize before = passed();
  bool hasPlaces = true;  // from the font
  size_t placed = 0;
  for (; placed < marks.size(); ++placed) {
    TRun& run = *marks[placed].place.run;
    const bool isAlike =
        MayCompose(run.Font()) && !run.attributes.verticalForms && run.storageRange.Level() == glyphs.Level();
    if (!isAlike) break;
    Mark& mark = marks[placed];
    const DRRect box = BoxOf(mark.place);
    const uint32_t markProps = run.storageRange.PropsAt(mark.place.glyph);
    const DRPoint place = originOf(mark.place);
    mark.offset = {place.x + before.width, place.y + before.height};
    // Where all letters are equally wide, other forms of marks, such as those for capitals, are drawn where
    // they belong. The font may have put later marks on one for which it has no place itself.
    const bool isDrawnInPlace = markProps & kGlyphFormerMark && IsMonospaced(run.Font()) &&
                                !HideEachOther(cluster.box, Moved(box, mark.offset));
    hasPlaces = hasPlaces && (!(markProps & kGlyphCombiningMark) || isDrawnInPlace);
    if (!hasPlaces && placed > 0 && markProps & kGlyphOnMark) {
      const Mark& lower = marks[placed - 1];
      const DRPoint from = originOf(lower.place);
      mark.offset = {lower.offset.x + place.x - from.x, lower.offset.y + place.y - from.y};
    } else if (!hasPlaces) {
      PlaceMark(mark, box, cluster);
    }
    cluster.box = DRRectUnion(cluster.box, Moved(box, mark.offset));
  }
  marks.resize(placed);
  if (placed == 0) return false;

  if (end >= fLine.StringRange().end())
    cluster.advance.width = std::max(cluster.advance.width, cluster.rightmost);
  glyphs.SetAdvance(base.glyph, cluster.advance);
  glyphs.SetOrigin(base.glyph, {origin.x + cluster.shift, origin.y});
  const DRSize behind = passed();
  for (const Mark& mark : marks) {
    const auto& [run, glyph] = mark.place;
    TStorageRange& range = run->storageRange;
    const DRPoint place{mark.offset.x - behind.width + cluster.shift, mark.offset.y - behind.height};
    range.SetOrigin(glyph, slant.Apply(place));
    if (&mark != &marks.back()) range.SetProps(glyph, range.PropsAt(glyph) | kGlyphUnsafeToBreakAfter);
  }
  return true;
}

void TGlyphComposer::PlaceMark(Mark& mark, DRRect box, Cluster& cluster) {
  const auto& [run, glyph] = mark.place;
  const TFont& font = run->Font();
  const MarkPlacement* const placement = MarkPlacement::OfCharacter(mark.character);
  if (!placement) {
    if (u_getIntPropertyValue(UChar32(mark.character), UCHAR_GRAPHEME_CLUSTER_BREAK) == U_GCB_SPACING_MARK) {
      // A spacing mark: it stands behind the base with its own advance.
      mark.offset = {cluster.advance.width, cluster.advance.height};
      const DRSize advance = run->storageRange.AdvanceAt(glyph);
      cluster.advance = {cluster.advance.width + advance.width, cluster.advance.height + advance.height};
      run->storageRange.SetAdvance(glyph, {});
      return;
    }
    const bool isOnLetter = PLCharacterSetGetPredefined(PLPredefinedSet::NonBase)->contains(mark.character);
    mark.offset = isOnLetter ? cluster.box.origin : DRPoint{Right(cluster.box), 0};
  } else {
    const double distance = placement->keepsDistance ? DistanceOf(font, cluster.box, box) : 0;
    if (placement->across == MarkPlacement::Double) {
      if (!DRRectIsEmpty(cluster.next)) {
        const double bottom = std::min(cluster.box.origin.y, cluster.next.origin.y);
        cluster.box.size.height = std::max(Top(cluster.box), Top(cluster.next)) - bottom;
        cluster.box.origin.y = bottom;
      }
      mark.offset = OffsetOfDouble(cluster.run, cluster.box, cluster.advance.width, box,
                                   placement->up == MarkPlacement::Above, distance);
    } else {
      mark.offset = placement->OffsetOn(cluster.box, cluster.advance.width, box, distance);
    }
  }
  run->storageRange.SetAdvance(glyph, {});
  run->NoteCrossStreamPosition(mark.offset.y);
  if (!placement || placement->up != MarkPlacement::Through)
    cluster.rightmost = std::max(cluster.rightmost, mark.offset.x);

  // Marks that stick out make room for themselves, unless they stand in the middle.
  const DRRect ink = Moved(box, mark.offset);
  const bool mayStickOut =
      placement && (placement->IsCentered() || placement->across == MarkPlacement::Double);
  if (!mayStickOut) {
    cluster.advance.width += std::max(0.0, Right(ink) - Right(cluster.box));
    const double missing = -(ink.origin.x + cluster.shift);
    if (missing > 0) {
      cluster.advance.width += missing;
      cluster.shift += missing;
    }
  }
}
