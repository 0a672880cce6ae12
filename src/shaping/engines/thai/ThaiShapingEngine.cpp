#include "shaping/engines/thai/ThaiShapingEngine.h"

using namespace ThaiClass;

namespace {

bool IsMarkAbove(uint32_t charClass) {
  const uint32_t category = charClass & kCategory;
  return category >= kAboveVowel && category <= kSilencer;
}

}  // namespace

bool ThaiShapingEngine::MarksLeadToSaraAm(size_t mark) const {
  while (mark < fCharacters.size() && IsMarkAbove(fClasses.ClassOf(fCharacters[mark]))) ++mark;
  return mark < fCharacters.size() && fClasses.ClassOf(fCharacters[mark]) == kSaraAm;
}

void ThaiShapingEngine::SetFeatures(OpenTypeReorderingOutput& output) {
  using Kind = OpenTypeReorderingOutput::Kind;
  const uint32_t nikhahitPlace = fClasses.ClassOf(fClasses.nikhahit) & kPlaces;
  uint32_t takenPlaces = 0;  // above and below the base
  bool hasNikhahit = false;  // that of a SARA AM which is still to come
  for (size_t i = 0; i < fCharacters.size(); ++i) {
    const char32_t character = fCharacters[i];
    const uint32_t charClass = fClasses.ClassOf(character);
    const auto write = [&](char32_t written, Kind kind) {
      output.writeChar(written, PLIndex(i), kNoFeatures, charClass, kind);
    };
    const auto writeNikhahit = [&] {
      if (!hasNikhahit)
        output.writeChar(fClasses.nikhahit, PLIndex(i), kNoFeatures, kSaraAm, Kind::InsertedMark);
      hasNikhahit = true;
    };

    if (charClass & kPlaces) {
      const bool isFirstAbove =
          IsMarkAbove(charClass) && (i == 0 || !IsMarkAbove(fClasses.ClassOf(fCharacters[i - 1])));
      if (isFirstAbove && MarksLeadToSaraAm(i)) writeNikhahit();
      write(character, Kind::Own);
      takenPlaces |= charClass & kPlaces;
      continue;
    }
    if (charClass == kSaraAm) {
      if (takenPlaces & nikhahitPlace) InsertDottedCircle(PLIndex(i), output, kNoFeatures, kConsonant);
      writeNikhahit();
      write(fClasses.saraAa, Kind::Replaced);
      hasNikhahit = false;
    } else {
      write(character, Kind::Own);
    }
    takenPlaces = 0;
  }
}
