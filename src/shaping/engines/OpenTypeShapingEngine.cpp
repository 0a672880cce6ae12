#include "shaping/engines/OpenTypeShapingEngine.h"

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "shaping/engines/CharacterGlyph.h"

namespace {

using Kind = OpenTypeReorderingOutput::Kind;

// Where glyphs are while they are brought into their new order from the first place on. Those that wait for
// their place lie behind the others, still in the order of the text.
class GlyphPlaces {
 public:
  explicit GlyphPlaces(size_t count) : fPlaces(count, kWaits) {}

  // `next` is the place that is filled next.
  PLIndex Find(PLIndex glyph, PLIndex next) const {
    if (fPlaces[size_t(glyph)] != kWaits) return fPlaces[size_t(glyph)];
    return next + std::count(fPlaces.begin() + fFirstWaiting, fPlaces.begin() + glyph, kWaits);
  }
  void Settle(PLIndex glyph, PLIndex place) {
    fPlaces[size_t(glyph)] = place;
    while (fFirstWaiting < PLIndex(fPlaces.size()) && fPlaces[size_t(fFirstWaiting)] != kWaits)
      ++fFirstWaiting;
  }

 private:
  static constexpr PLIndex kWaits = -1;
  TInlineVector<PLIndex, 30> fPlaces;
  PLIndex fFirstWaiting = 0;
};

}  // namespace

bool OpenTypeShapingEngine::ApplyScriptShaping() {
  if (fGlyphs.Direction() < 0) return false;
  ReadCharacters();
  if (fCharacters.empty()) return false;
  TGlyphAuxDataList& auxData = *fGlyphs.auxData;
  auxData.resize(fCharacters.size());

  OpenTypeReorderingOutput output(PLIndex(fCharacters.size()));
  SetFeatures(output);
  const bool changed = ApplyOrder(output);
  for (PLIndex i = 0; i < output.size(); ++i)
    auxData[size_t(i)] = {output[i].features, output[i].charClass, output[i].syllable};
  return changed;
}

void OpenTypeShapingEngine::ReadCharacters() {
  fGlyphs.FilterSurrogates(fText, nullptr);
  TCharStreamIterator text(fText);
  fCharacters.resize(size_t(fGlyphs.length()));
  for (size_t i = 0; i < fCharacters.size(); ++i) {
    PLIndex index = fGlyphs.GetStringIndex(PLIndex(i));
    fCharacters[i] = text.GetFullChar(index);
  }
}

bool OpenTypeShapingEngine::ApplyOrder(OpenTypeReorderingOutput& output) {
  const TRunGlue::ManyInsertions insertions(fGlyphs);
  GlyphPlaces places(fCharacters.size());
  bool changed = false;
  for (PLIndex i = 0; i < output.size();) {
    const OpenTypeReorderingOutput::Character& character = output[i];
    const PLIndex from = places.Find(character.source, i);
    if (character.kind >= Kind::Inserted) {
      if (Insert(character, i, from)) {
        changed = true;
        ++i;
      } else {
        fInsertedAll = false;
        output.Erase(i);
      }
      continue;
    }
    if (from > i) {
      fGlyphs.Rotate(i, from, from + 1, nullptr);
      changed = true;
    } else {
      fGlyphs.ClearGlyphCombiningMark(i);
    }
    // It has lost a part to a glyph beside it, which must be there.
    if (character.kind == Kind::Replaced && fInsertedAll)
      fGlyphs.SetGlyphID(i, GlyphForCharacter(fGlyphs.BaseFont(), character.character));
    places.Settle(character.source, i++);
  }
  return changed;
}

bool OpenTypeShapingEngine::Insert(const OpenTypeReorderingOutput::Character& character, PLIndex at,
                                   PLIndex source) {
  const uint16_t glyph = GlyphForCharacter(fGlyphs.BaseFont(), character.character);
  const bool isBefore = source >= at;
  const uint32_t markOfSource = fGlyphs.GetGlyphProps(source) & (kGlyphCombiningMark | kGlyphFormerMark);
  if (!fGlyphs.DoGlyphInsertion(
          &glyph, 1,
          {.at = isBefore ? at : at - 1, .source = source, .before = isBefore, .keepsComponents = true}))
    return false;
  if (character.kind == Kind::InsertedMark) {
    fGlyphs.OrGlyphProps(at, kGlyphFormerMark);
    fGlyphs.OrGlyphProps(source + isBefore, markOfSource);  // it is a mark still
  }
  return true;
}

void OpenTypeShapingEngine::InsertDottedCircle(PLIndex source, OpenTypeReorderingOutput& output,
                                               const uint32_t* features, uint32_t charClass) const {
  if (source > 0 && fCharacters[size_t(source - 1)] == kDottedCircle) return;
  output.writeChar(kDottedCircle, source, features, charClass, Kind::Inserted);
}

void OpenTypeShapingEngine::SetSafeToBreakAfterEachSyllable() {
  if (!fGlyphs.HasLine() || !fGlyphs.auxData) return;
  fGlyphs.auxData->ForEachSyllable([this](PLRange glyphs) { fGlyphs.ClearSafeToBreakAfter(glyphs); });
}

void OpenTypeShapingEngine::TieSyllables() {
  fGlyphs.auxData->ForEachSyllable([this](PLRange glyphs) { fGlyphs.Tie(glyphs); });
  fGlyphs.tiesContexts = true;
}
