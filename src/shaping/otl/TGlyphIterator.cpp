#include "shaping/otl/TGlyphIterator.h"

#include <algorithm>

namespace {

bool IsLigature(uint32_t props) { return props & kGlyphInLigature; }
// How many ligature components a glyph stands for.
uint32_t ComponentCount(uint32_t props) { return IsLigature(props) ? ComponentNumber(props) : 1; }

uint32_t WithComponent(uint32_t props, uint32_t number, uint32_t ligatureID) {
  return (props & ~uint32_t(kGlyphComponentMask | kGlyphLigatureMask)) |
         ((number << kGlyphComponentShift) & kGlyphComponentMask) | ligatureID << kGlyphLigatureShift;
}

// Ligature IDs run from 1 to 7 and begin again.
uint32_t NextLigatureID(TRunGlue& glyphs) {
  if (++glyphs.ligatureCounter % 8 == 0) ++glyphs.ligatureCounter;
  return glyphs.ligatureCounter % 8;
}

// Counts the components of a ligature while its marks get their component numbers.
class MarkNumbers {
 public:
  explicit MarkNumbers(uint32_t firstProps) : fTotal(ComponentCount(firstProps)), fLatest(fTotal) {}

  void PassComponent(uint32_t props) {
    fLatest = ComponentCount(props);
    fTotal += fLatest;
  }
  // A mark on a component of an earlier ligature, which is now a component itself, stays with it.
  uint32_t NumberFor(uint32_t props) const {
    const uint32_t own = IsLigature(props) ? 0 : ComponentNumber(props);
    return fTotal - fLatest + (own ? std::min(own, fLatest) : fLatest);
  }

 private:
  uint32_t fTotal;
  uint32_t fLatest;  // components of the glyph that was passed last
};

}  // namespace

// Most glyphs of most texts are passed over here, for each lookup again.
bool TGlyphIterator::NextCoveredBy(const OTL::Lookup& lookup) {
  constexpr PLIndex kLongSearch = 8;  // for which an unrolled loop pays
  if (IsAtBound(fDirection, fRangeEnd)) return false;
  const OTL::GlyphSet::View covered = lookup.Covered();
  const int direction = fDirection;
  for (current += direction; current != fRangeEnd;) {
    const TRunGlue::Window window = fView.WindowAt(current);
    const PLIndex bound =
        direction > 0 ? std::min(fRangeEnd, window.end) : std::max(fRangeEnd, window.start - 1);
    PLIndex index = current;
    if (direction > 0 && bound - index >= kLongSearch) {
      const auto isCovered = [=](uint16_t glyph) { return covered.Has(glyph); };
      index = std::find_if(window.glyphs + index, window.glyphs + bound, isCovered) - window.glyphs;
    } else {
      while (index != bound && !covered.Has(window.glyphs[index])) index += direction;
    }
    current = index;
    if (index == bound) continue;
    if (!CurrentGlyphIsIgnored()) return true;
    current += direction;
  }
  return false;
}

bool TGlyphIterator::ExtendPositions(Positions& positions, size_t index) {
  const PLIndex start = current;
  bool found = true;
  while (found && positions.size() <= index) {
    current = positions.back();
    found = Next();
    if (found) positions.push_back(current);
  }
  current = start;
  return found;
}

bool TGlyphIterator::DoGlyphInsertion(Array<BE16> glyphs) {
  TInlineVector<uint16_t, 30> inserted(glyphs.begin(), glyphs.end());
  if (fDirection < 0) std::reverse(inserted.begin(), inserted.end());
  const auto count = PLIndex(inserted.size());
  if (!fView.DoGlyphInsertion(inserted.data(), count,
                              {.at = current, .source = current, .before = fDirection < 0}))
    return false;
  if (fDirection > 0) {
    fRangeEnd += count;
    fContextEnd += count;
  } else {
    fRangeStart += count;
    fContextStart += count;
    current += count;
  }
  return true;
}

bool TGlyphIterator::ReplaceWithGlyphs(Array<BE16> glyphs, PLRange& replaced) {
  replaced = {current, 0};
  if (glyphs.empty()) return false;
  fView.SetGlyphID(current, glyphs[0]);
  const auto added = PLIndex(glyphs.size()) - 1;
  if (added == 0) return true;
  if (DeletedGlyphsBehind() < added) {
    replaced.length = 1;
    return DoGlyphInsertion({glyphs.begin() + 1, size_t(added)});
  }
  fView.ClearGlyphSafeToBreakAfter(current);
  for (PLIndex i = 1; i <= added; ++i) {
    const PLIndex place = current + fDirection * i;
    fView.SetGlyphID(place, glyphs[size_t(i)]);
    fView.SetGlyphProps(place, fView.GetGlyphProps(place) & ~uint32_t(kGlyphDeleted | kGlyphFormerMark));
  }
  replaced = {fDirection > 0 ? current : current - added, added + 1};
  return true;
}

// Slots that new glyphs can take. Behind the last glyph of the range there are none.
PLIndex TGlyphIterator::DeletedGlyphsBehind() {
  const PLIndex start = current;
  const auto* const lookupIgnores = std::exchange(ignored, nullptr);
  const PLIndex count = Next() ? (current - start) * fDirection - 1 : 0;
  ignored = lookupIgnores;
  current = start;
  return count;
}

uint16_t TGlyphIterator::ClassOf(PLIndex index, const OTL::GDEF* gdef) const {
  return gdef ? gdef->GlyphClasses().ClassOf(fView.GetGlyphID(index)) : uint16_t(OTL::kMarkGlyph);
}

void TGlyphIterator::DoLigature(PLIndex first, uint16_t ligature, std::span<const PLIndex> components,
                                const OTL::GDEF* gdef) {
  const uint16_t firstClass = ClassOf(first, gdef);
  fView.SetGlyphID(first, ligature);
  const uint32_t firstProps = fView.GetGlyphProps(first);

  bool hasOnlyMarksAfterFirst = true;
  uint32_t count = ComponentCount(firstProps);
  uint32_t lastProps = firstProps;
  for (const PLIndex component : components) {
    hasOnlyMarksAfterFirst &= ClassOf(component, gdef) == OTL::kMarkGlyph;
    lastProps = fView.GetGlyphProps(component);
    count += ComponentCount(lastProps);
    fView.Delete(component, kGlyphFormerMark);
  }

  uint32_t props =
      (firstProps & ~uint32_t(kGlyphUnsafeToBreakAfter)) | (lastProps & kGlyphUnsafeToBreakAfter);
  const auto write = [&] {
    if (props != firstProps) fView.SetGlyphProps(first, props);
  };
  // A ligature of marks, or of a base with its marks, has no components that other marks could attach to.
  if (hasOnlyMarksAfterFirst && firstClass == OTL::kMarkGlyph) return write();
  const bool isComposedLetter = hasOnlyMarksAfterFirst && firstClass == OTL::kBaseGlyph;
  props &= ~uint32_t(kGlyphFormerMark);
  if (!isComposedLetter) props = WithComponent(props, count, NextLigatureID(fView)) | kGlyphInLigature;
  write();
  NumberMarks(first, firstProps, components, LigatureID(props), !isComposedLetter, gdef);
}

void TGlyphIterator::NumberMarks(PLIndex first, uint32_t firstProps, std::span<const PLIndex> components,
                                 uint32_t ligatureID, bool numbersMarksBetween, const OTL::GDEF* gdef) {
  MarkNumbers numbers(firstProps);
  const auto number = [&](PLIndex index, uint32_t props) {
    uint32_t numbered = WithComponent(props, numbers.NumberFor(props), ligatureID);
    // A mark may be a ligature too, such as a below-base form. From now on it counts as part of this one.
    if (IsLigature(props) && ClassOf(index, gdef) == OTL::kMarkGlyph) numbered &= ~uint32_t(kGlyphInLigature);
    if (numbered != props) fView.SetGlyphProps(index, numbered);
  };
  uint32_t lastProps = firstProps;
  PLIndex index = first;
  const auto isInRange = [&] { return fDirection > 0 ? index < fRangeEnd : index > fRangeEnd; };
  for (const PLIndex component : components) {
    for (index += fDirection; isInRange() && index != component; index += fDirection) {
      const uint32_t props = fView.GetGlyphProps(index);
      if (numbersMarksBetween && !(props & kGlyphDeleted)) number(index, props);
    }
    if (!isInRange()) return;
    lastProps = fView.GetGlyphProps(index);
    numbers.PassComponent(lastProps);
  }

  // The last component was a ligature itself: its marks follow it.
  if (!LigatureID(lastProps)) return;
  for (index += fDirection; isInRange(); index += fDirection) {
    const uint32_t props = fView.GetGlyphProps(index);
    if (props & kGlyphDeleted) continue;
    if (LigatureID(props) != LigatureID(lastProps) || IsLigature(props)) return;
    number(index, props);
  }
}
