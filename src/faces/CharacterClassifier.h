// Sets the character properties that layout needs, and deletes the glyphs of invisible characters.
#pragma once

#include <string_view>

#include "core/TInlineVector.h"
#include "faces/CharacterProps.h"
#include "faces/TBaseFont.h"

class CharacterClassifier {
 public:
  // Arrays with an entry for each UTF-16 unit, or for each character when pairs are joined. They come with
  // the font's glyphs and advances and with no properties.
  struct Slots {
    uint16_t* glyphs;
    double* advances;
    AdvanceStride stride;
    uint32_t* props;
  };
  enum class Pairs { Split, Joined };

  // Aware of emoji presentation, it leaves a variation selector for the other presentation unmapped, so that
  // a fallback font is sought.
  CharacterClassifier(const TBaseFont& font, const Slots& slots, Pairs pairs, bool presentationAware = false);

  // The first character is at the slot. Returns EncodingFlags.
  uint32_t Classify(std::u16string_view text, long slot);

  // The slots of low surrogates, which no glyph is left for.
  const TInlineVector<long, 30>& DeletedSlots() const { return fDeletedSlots; }

 private:
  struct Character;
  void KeepShown(const Character& character);
  void KeepSpace(const Character& character);
  void KeepUnknown(const Character& character);
  void DeleteIgnorable(const Character& character);
  void Delete(const Character& character);
  void FinishPair(const Character& character);
  bool AsksForOtherPresentation(char32_t character) const;

  double& Advance(long slot) { return fSlots.advances[slot * long(fSlots.stride)]; }

  const TBaseFont& fFont;
  const Slots fSlots;
  const Pairs fPairs;
  const bool fIsPresentationAware;
  const bool fIsTailguard;
  uint32_t fFlags = 0;
  TInlineVector<long, 30> fDeletedSlots;
};
