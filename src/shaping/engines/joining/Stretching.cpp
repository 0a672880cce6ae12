// The 'stch' feature: glyphs that stretch over the letters after them, such as the Syriac abbreviation mark.
//
// The font decomposes such a mark into an odd number of parts. Every second one may be repeated.
// https://learn.microsoft.com/typography/script-development/syriac
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "core/TCharStreamIterator.h"
#include "shaping/engines/joining/JoiningScriptShapingEngine.h"

namespace {

constexpr PLIndex kMaxGlyphs = 256;  // of a stretching mark and the letters below it

class StretchedSign {
 public:
  // The parts are numbered alike in the view's side data. They end before `next`, in the order of the text.
  StretchedSign(TRunGlue& glyphs, PLIndex first, PLIndex next)
      : fGlyphs(glyphs), fParts{std::min(first, next + 1), std::abs(next - first)}, fLetters{next, 0} {
    if (glyphs.Direction() < 0) fLetters.location = next + 1;
  }

  void AddLetter(PLIndex letter) {
    fLetters = {std::min(letter, fLetters.location), fLetters.length + 1};
    fLettersWidth += fGlyphs.GetAdvance(letter).width;
  }
  PLIndex LetterCount() const { return fLetters.length; }
  PLIndex NextInText() const { return fGlyphs.Direction() > 0 ? fLetters.end() : fLetters.location - 1; }

  void LayOut();

 private:
  double WidthOf(PLIndex glyph) const { return fGlyphs.GetAdvance(glyph).width; }
  PLIndex RepetitionsToFill(PLIndex part, double width) const {
    const double advance = WidthOf(part);
    return advance > 0 ? PLIndex(std::min(width / advance, double(kMaxGlyphs))) : 0;
  }
  double FixedWidth() const;
  bool HasRoomToFill(double width) const;
  void PlaceAt(double x, PLIndex glyph);
  bool Repeat(PLIndex part, PLIndex count);

  TRunGlue& fGlyphs;
  PLRange fParts;
  PLRange fLetters;
  double fLettersWidth = 0;
};

double StretchedSign::FixedWidth() const {
  double width = 0;
  for (PLIndex i = fParts.location; i < fParts.end(); i += 2) width += WidthOf(i);
  return width;
}

bool StretchedSign::HasRoomToFill(double width) const {
  PLIndex count = fParts.length + fLetters.length;
  for (PLIndex i = fParts.location + 1; i < fParts.end(); i += 2) count += RepetitionsToFill(i, width);
  return count <= kMaxGlyphs;
}

// The pen stays where the mark begins, so that the letters come below it.
void StretchedSign::PlaceAt(double x, PLIndex glyph) {
  fGlyphs.SetOrigin(glyph, {x, 0});
  fGlyphs.SetAdvance(glyph, {});
}

bool StretchedSign::Repeat(PLIndex part, PLIndex count) {
  const TInlineVector<uint16_t, 30> copies(size_t(count), fGlyphs.GetGlyphID(part));
  if (!fGlyphs.DoGlyphInsertion(copies.data(), count, {.at = part, .source = part})) return false;
  fParts.length += count;
  if (fGlyphs.Direction() > 0) fLetters.location += count;
  return true;
}

void StretchedSign::LayOut() {
  const double fixedWidth = FixedWidth();
  double missing = fLettersWidth - fixedWidth;  // for each part that may be repeated
  double x = fGlyphs.Direction() > 0 ? std::max(fixedWidth, fLettersWidth) : 0;  // the right end
  if (missing <= 0) {
    x += missing * fGlyphs.Direction() / 2;
    missing = 0;
  } else if (fParts.length >= 2) {
    missing /= double(fParts.length / 2);
  }
  const bool mayRepeat = HasRoomToFill(missing);

  PLIndex part = fParts.end() - 1;
  const auto placeFixedPart = [&] {
    x -= WidthOf(part);
    PlaceAt(x, part--);
  };
  placeFixedPart();
  while (part > fParts.location) {
    const PLIndex copies = mayRepeat ? RepetitionsToFill(part, missing) : 0;
    if (copies > 0 && !Repeat(part, copies)) return;
    for (PLIndex i = part + copies; i >= part; --i) {
      x -= missing / double(copies + 1);
      PlaceAt(x, i);
    }
    --part;
    placeFixedPart();
  }
  const PLIndex start = std::min(fParts.location, fLetters.location);
  fGlyphs.ClearSafeToBreakAfter({start, std::max(fParts.end(), fLetters.end()) - start});
}

}  // namespace

bool JoiningScriptShapingEngine::ApplyStretching(const OTL::GSUB& gsub) {
  const OTL::PlannedLookups& lookups = gsub.LookupsOf({Tag("stch")});
  if (lookups.empty()) return false;
  OTL::GlyphLookups plan;
  plan.SetLookupsInRange(lookups, {0, -1});
  TGlyphAuxDataList& auxData = *fGlyphs.auxData;
  auxData.resize(size_t(fGlyphs.length()));

  SyncState sync;
  uint32_t sign = 0;
  const auto numberParts = [&](PLRange replaced, PLIndex count) {
    if (count % 2 == 0 || replaced.location + count > PLIndex(auxData.size())) return;
    ++sign;
    for (PLIndex i = 0; i < count; ++i) auxData[size_t(replaced.location + i)].classWord = sign;
  };
  return gsub.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync, numberParts) && sync.changed;
}

void JoiningScriptShapingEngine::FinishStretching(const TCharStream& stream, TRunGlue& glyphs) {
  glyphs.UpdateAdvancesIfNeeded();
  const TGlyphAuxDataList& auxData = *glyphs.auxData;
  if (PLIndex(auxData.size()) != glyphs.length()) return;

  const TRunGlue::ManyInsertions insertions(glyphs);
  TCharStreamIterator text(stream);
  const int direction = glyphs.Direction();
  const auto isInside = [&](PLIndex i) { return i >= 0 && i < glyphs.length(); };
  const auto signAt = [&](PLIndex i) { return isInside(i) ? auxData[size_t(i)].classWord : 0; };
  const auto isLetterOrDigit = [&](PLIndex i) {
    PLIndex index = glyphs.GetStringIndex(i);
    return (U_GET_GC_MASK(text.GetFullChar(index)) & (U_GC_L_MASK | U_GC_N_MASK)) != 0;
  };
  for (PLIndex i = direction > 0 ? 0 : glyphs.length() - 1; isInside(i);) {
    PLIndex next = i + direction;
    if (const uint32_t sign = signAt(i)) {
      while (signAt(next) == sign) next += direction;
      if (isInside(next) && signAt(next) == 0) {
        StretchedSign stretched(glyphs, i, next);
        for (; isInside(next) && isLetterOrDigit(next) && stretched.LetterCount() < kMaxGlyphs;
             next += direction) {
          stretched.AddLetter(next);
        }
        if (stretched.LetterCount() > 0) stretched.LayOut();
        next = stretched.NextInText();
      }
    }
    i = next;
  }
}
