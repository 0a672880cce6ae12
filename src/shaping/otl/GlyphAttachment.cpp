// GPOS lookup types 3 to 6: cursive and mark attachment by anchors.
#include "shaping/otl/PositioningPass.h"

namespace OTL {
namespace {

struct Anchor {
  BE16 format;
  BEI16 x, y;
};
struct VaryingAnchor : Anchor {  // format 3
  BE16 xDeviceOffset, yDeviceOffset;
};
static_assert(sizeof(Anchor) == 6 && sizeof(VaryingAnchor) == 10);

TableView AnchorAt(TableView parent, size_t offset) {
  const TableView anchor = offset ? parent.from(offset) : TableView();
  return anchor.record<Anchor>() ? anchor : TableView();
}

// An anchor for each mark class, or for each class and ligature component, as offsets from their table.
TableView AnchorInRow(TableView parent, size_t row, size_t classCount, size_t markClass) {
  if (markClass >= classCount) return {};
  return AnchorAt(parent, parent.u16(sizeof(BE16) * (1 + row * classCount + markClass)));  // behind the count
}

// The header that mark-to-base, mark-to-ligature and mark-to-mark subtables share.
struct MarkSubtable {
  struct Header : SubtableHeader {
    BE16 attachmentCoverageOffset, markClassCount;
    BE16 markArrayOffset, attachmentArrayOffset;
  };
  static_assert(sizeof(Header) == 12);

  explicit MarkSubtable(TableView table) : MarkSubtable(table, table.header<Header>()) {}
  MarkSubtable(TableView table, const Header& header)
      : attachments(table.from(header.attachmentCoverageOffset), Coverage::Init::SearchOnly),
        classCount(header.markClassCount),
        marks(table.from(header.markArrayOffset)),
        anchors(table.from(header.attachmentArrayOffset)) {}

  struct MarkRecord {
    BE16 markClass;
    BE16 anchor;
  };
  MarkRecord MarkAt(size_t coverageIndex) const { return CountedArray<MarkRecord>(marks)[coverageIndex]; }
  // Of a base or another mark, and of the mark on it. Null where the font has none.
  struct Anchors {
    TableView attachment, mark;
  };
  Anchors AnchorsOn(uint16_t glyph, size_t coverageIndex) const {
    const uint32_t covered = attachments.Search(glyph);
    if (!covered || covered > CountOf(anchors)) return {};
    const auto mark = MarkAt(coverageIndex);
    return {AnchorInRow(anchors, covered - 1, classCount, mark.markClass), AnchorAt(marks, mark.anchor)};
  }

  Coverage attachments;
  size_t classCount;
  TableView marks;
  TableView anchors;
};

}  // namespace

DRPoint PositioningPass::PointOf(TableView anchor) const {
  const auto& [format, x, y] = anchor.header<Anchor>();
  DRPoint point{double(x), double(y)};
  if (format == 3 && !fCoordinates.empty()) {
    const auto& varying = anchor.header<VaryingAnchor>();
    const ItemVariationStore& variations = fGPOS.GlyphDefinitions().Variations();
    point.x += variations.ValueForDevice(anchor, varying.xDeviceOffset, fCoordinates);
    point.y += variations.ValueForDevice(anchor, varying.yDeviceOffset, fCoordinates);
  }
  return point;
}

bool PositioningPass::IsMark(uint16_t glyph) const {
  const ClassDefTable& classes = fGPOS.GlyphDefinitions().GlyphClasses();
  return classes && classes.ClassOf(glyph) == kMarkGlyph;
}

// --- Cursive attachment

bool PositioningPass::ApplyCursivePos(TableView subtable, bool rightToLeft, const Place& place) {
  struct EntryExit {
    BE16 entry, exit;
  };
  TGlyphIterator& glyphs = place.glyphs;
  const PLIndex current = glyphs.current;
  const bool hasPrevious = glyphs.Prev();
  const PLIndex previous = std::exchange(glyphs.current, current);
  if (!hasPrevious) return false;
  const Coverage coverage(subtable.from(subtable.header<SubtableHeader>().coverageOffset),
                          Coverage::Init::SearchOnly);
  const uint32_t previousIndex = coverage.Search(fGlyphs.GetGlyphID(previous));
  if (!previousIndex) return false;
  const auto records = CountedArray<EntryExit>(subtable, sizeof(SubtableHeader));
  const EntryExit& left = records[previousIndex - 1];
  const EntryExit& right = records[place.coverageIndex - 1];
  const TableView exitAnchor = AnchorAt(subtable, (rightToLeft ? right : left).exit);
  const TableView entryAnchor = AnchorAt(subtable, (rightToLeft ? left : right).entry);
  if (!exitAnchor || !entryAnchor) return false;

  const DRPoint exit = PointOf(exitAnchor), entry = PointOf(entryAnchor);
  const PLIndex exitOwner = rightToLeft ? current : previous, entryOwner = rightToLeft ? previous : current;
  const bool isForward = (rightToLeft ? -glyphs.Direction() : glyphs.Direction()) > 0;
  const PLIndex owner = isForward ? exitOwner : entryOwner;
  const double distance = isForward ? exit.x - entry.x : entry.x - exit.x;
  // Kerning may have moved either of them before.
  const double advance = distance + fGlyphs.GetUnscaledPosition(owner).x -
                         fGlyphs.GetUnscaledPosition(isForward ? entryOwner : exitOwner).x;
  Widen(owner, advance - fGlyphs.GetUnscaledAdvance(owner).width);

  // Glyphs that were attached before move along.
  const double rise = (rightToLeft ? entry.y - exit.y : exit.y - entry.y) +
                      fGlyphs.GetUnscaledPosition(previous).y - fGlyphs.GetUnscaledPosition(current).y;
  const bool goesBack = glyphs.Direction() != fGlyphs.Direction();
  fAreJoined.resize(size_t(fGlyphs.length()));
  fAreJoined[size_t(goesBack ? current : previous)] = true;
  for (bool goesOn = true; goesOn;) {
    TRunGlue::TGlyph(fGlyphs, glyphs.current).AdjustYPositionBy(rise);
    fGlyphs.OrGlyphProps(glyphs.current, kGlyphNotCombining);
    const PLIndex moved = glyphs.current;
    goesOn = fBudget.Spend(1) && glyphs.Next() && fAreJoined[size_t(goesBack ? glyphs.current : moved)];
  }
  glyphs.current = current;
  fGlyphs.NoteContext(previous, current);
  fGlyphs.ClearGlyphSafeToBreakAfter(exitOwner);
  return true;
}

// --- Mark attachment

// Puts the mark's anchor on that of the other glyph.
bool PositioningPass::AlignMarkAnchor(PLIndex attachment, PLIndex mark, TableView attachmentAnchor,
                                      TableView markAnchor) {
  if (!attachmentAnchor || !markAnchor) return false;
  const DRPoint to = PointOf(attachmentAnchor), from = PointOf(markAnchor);
  DRPoint distance{to.x - from.x, to.y - from.y};
  if (fFont.IsVertical()) {  // whose glyphs hang from their vertical origin
    const uint16_t ids[] = {fGlyphs.GetGlyphID(attachment), fGlyphs.GetGlyphID(mark)};
    DRSize translations[2];
    fFont.GetUnscaledVerticalTranslationsForGlyphs(ids, translations, 2);
    const double scale = fFont.GetScaleFactor();
    distance.x += (translations[0].width - translations[1].width) / scale;
    distance.y += (translations[0].height - translations[1].height) / scale;
  }
  if (fGlyphs.IsVertical()) distance = {-distance.y, distance.x};
  fGlyphs.AttachMark(mark, attachment, distance);

  const int direction = mark > attachment ? 1 : -1;
  fGlyphs.ClearGlyphCombiningMark(mark);
  const bool isOnMark = fGlyphs.GetGlyphProps(attachment) & (kGlyphCombiningMark | kGlyphFormerMark);
  if (isOnMark && mark == attachment + direction) fGlyphs.OrGlyphProps(mark, kGlyphOnMark);
  fGlyphs.NoteContext(attachment, attachment + direction);
  fGlyphs.ClearGlyphSafeToBreakAfter(attachment);
  return true;
}

// The nearest glyph before a mark that is none itself, or -1. Marks in a row share it, so that it is looked
// for once. In fonts without 'GDEF' glyph classes, those that were attached before count as such.
PLIndex PositioningPass::FindBeforeMarks(TGlyphIterator& glyphs) {
  const bool hasClasses = bool(fGPOS.GlyphDefinitions().GlyphClasses());
  const auto isPassedOver = [&] {
    return hasClasses ? IsMark(glyphs.CurrentGlyphID()) : glyphs.current == glyphs.lastMark;
  };
  const PLIndex mark = glyphs.current;
  while (glyphs.current != glyphs.lastMark) {
    const bool hasPrevious = glyphs.Prev() && fBudget.Spend(1);
    if (hasPrevious && isPassedOver()) continue;
    glyphs.beforeLastMark = hasPrevious ? glyphs.current : -1;
    break;
  }
  glyphs.current = glyphs.lastMark = mark;
  return glyphs.beforeLastMark;
}

// The base of a mark, or -1. Of a glyph that a multiple substitution split, parts outside the base coverage
// are skipped.
PLIndex PositioningPass::FindLetter(TGlyphIterator& glyphs, const Coverage& partsWithPlaces) {
  const auto isPassedOver = [&] {
    const uint16_t glyph = glyphs.CurrentGlyphID();
    const uint32_t props = fGlyphs.GetGlyphProps(glyphs.current);
    const bool isPart = ComponentNumber(props) != 0 && !(props & kGlyphInLigature);
    return IsMark(glyph) || (isPart && !partsWithPlaces.Search(glyph));
  };
  const PLIndex mark = glyphs.current;
  glyphs.current = FindBeforeMarks(glyphs);
  bool isFound = glyphs.current >= 0;
  while (isFound && isPassedOver()) isFound = glyphs.Prev() && fBudget.Spend(1);
  const PLIndex letter = std::exchange(glyphs.current, mark);
  return isFound ? letter : -1;
}

// Some fonts, such as DejaVu, have their mark-to-mark lookups first. A later one would put all marks of a
// letter on the same anchor. Contextual lookups mean it: they move the second vowel of a letter to its side.
bool PositioningPass::StandsOnMark(const Place& place) const {
  if (place.nesting > 1) return false;
  const PLIndex lower = fGlyphs.AttachmentOf(place.glyphs.current);
  return lower >= 0 && IsMark(fGlyphs.GetGlyphID(lower));
}

bool PositioningPass::ApplyMarkBasePos(TableView subtable, const Place& place) {
  const MarkSubtable table(subtable);
  const PLIndex base = FindLetter(place.glyphs, table.attachments);
  if (base < 0 || StandsOnMark(place)) return false;
  const auto anchors = table.AnchorsOn(fGlyphs.GetGlyphID(base), place.coverageIndex - 1);
  return AlignMarkAnchor(base, place.glyphs.current, anchors.attachment, anchors.mark);
}

bool GPOS::AttachesMark(const PlannedLookups& lookups, uint16_t mark, uint16_t base) const {
  return std::ranges::any_of(lookups, [&](const PlannedLookup& planned) {
    const Lookup* const lookup = NthLookup(planned.lookup);
    if (!lookup || lookup->Type() != kMarkToBaseAttachment) return false;
    return std::ranges::any_of(lookup->Subtables(), [&](const Lookup::Subtable& subtable) {
      const uint32_t coverageIndex = subtable.coverage.Search(mark);
      if (!coverageIndex || FormatOf(subtable.table) != 1) return false;
      const auto anchors = MarkSubtable(subtable.table).AnchorsOn(base, coverageIndex - 1);
      return anchors.attachment && anchors.mark;
    });
  });
}

// A mark knows its ligature component; one that doesn't attaches to the last.
bool PositioningPass::ApplyMarkLigPos(TableView subtable, const Place& place) {
  const MarkSubtable table(subtable);
  const PLIndex ligature = FindLetter(place.glyphs, Coverage());
  const uint32_t covered = ligature < 0 ? 0 : table.attachments.Search(fGlyphs.GetGlyphID(ligature));
  if (!covered || StandsOnMark(place)) return false;
  const uint16_t offset = CountedArray<BE16>(table.anchors)[covered - 1];
  const TableView components = offset ? table.anchors.from(offset) : TableView();
  const uint32_t count = CountOf(components);
  if (count == 0) return false;

  const uint32_t ligatureProps = fGlyphs.GetGlyphProps(ligature);
  const uint32_t markProps = fGlyphs.GetGlyphProps(place.glyphs.current);
  const bool isPart = LigatureID(ligatureProps) != 0 && !(markProps & kGlyphInLigature) &&
                      LigatureID(ligatureProps) == LigatureID(markProps) && ComponentNumber(markProps) != 0;
  const uint32_t component = isPart ? std::min(ComponentNumber(markProps), count) : count;
  const auto mark = table.MarkAt(place.coverageIndex - 1);
  return AlignMarkAnchor(ligature, place.glyphs.current,
                         AnchorInRow(components, component - 1, table.classCount, mark.markClass),
                         AnchorAt(table.marks, mark.anchor));
}

// The mark that this one attaches to. Other glyphs are only skipped when they are marks too.
PLIndex PositioningPass::FindMarkBefore(const Lookup& lookup, TGlyphIterator& glyphs) {
  const uint16_t flag = lookup.Table().Flag();
  const GDEF& gdef = fGPOS.GlyphDefinitions();
  const Coverage set =
      flag & kUseMarkFilteringSet ? gdef.MarkFilteringSet(lookup.Table().MarkFilteringSet()) : Coverage();
  const auto isMeant = [&](uint16_t glyph) {
    if (flag & kUseMarkFilteringSet) return set.Search(glyph) != 0;
    return !(flag & kMarkAttachmentType) || gdef.MarkAttachmentClasses().ClassOf(glyph) == flag >> 8;
  };
  const PLIndex mark = glyphs.current;
  const AllGlyphBits* const ignored = std::exchange(glyphs.ignored, nullptr);
  PLIndex found = -1;
  while (found < 0 && glyphs.Prev() && fBudget.Spend(1)) {
    if (isMeant(glyphs.CurrentGlyphID())) {
      found = glyphs.current;
    } else if (!IsMark(glyphs.CurrentGlyphID())) {
      break;
    }
  }
  glyphs.ignored = ignored;
  glyphs.current = mark;
  return found;
}

// Whether two marks belong to the same base or ligature component.
static bool StandTogether(uint32_t props, uint32_t others) {
  const auto componentOf = [](uint32_t p) { return p & kGlyphInLigature ? 0 : ComponentNumber(p); };
  const auto isLigature = [](uint32_t p) { return LigatureID(p) != 0 && p & kGlyphInLigature; };
  if (LigatureID(props) != LigatureID(others)) return isLigature(props) || isLigature(others);
  return LigatureID(props) == 0 || componentOf(props) == componentOf(others);
}

bool PositioningPass::ApplyMarkMarkPos(const Lookup& lookup, TableView subtable, const Place& place) {
  const MarkSubtable table(subtable);
  const PLIndex other = FindMarkBefore(lookup, place.glyphs), current = place.glyphs.current;
  if (other < 0 || !StandTogether(fGlyphs.GetGlyphProps(current), fGlyphs.GetGlyphProps(other))) return false;
  const auto anchors = table.AnchorsOn(fGlyphs.GetGlyphID(other), place.coverageIndex - 1);
  return AlignMarkAnchor(other, current, anchors.attachment, anchors.mark);
}

}  // namespace OTL
