// The output of a reordering engine: the new order of the glyphs, and the features of each.
#pragma once

#include <plinth/PLBase.h>

#include "core/TInlineVector.h"

class OpenTypeReorderingOutput {
 public:
  enum class Kind : uint8_t {
    Own,           // the glyph that stands for the character in the text
    Replaced,      // that glyph shows another character
    Inserted,      // a further glyph beside it
    InsertedMark,  // one without a width, also in fonts that don't class their glyphs
  };
  struct Character {
    char32_t character;
    PLIndex source;  // the glyph, counted as they are before anything is moved
    const uint32_t* features;
    uint32_t charClass;
    uint32_t syllable;
    Kind kind;
  };

  // With room for the parts of some split vowels.
  explicit OpenTypeReorderingOutput(PLIndex glyphCount) {
    fCharacters.reserve(size_t(glyphCount + glyphCount / 8));
  }

  // Starts a syllable, of which 32 glyphs at most are told apart.
  void reset(PLIndex source) {
    ++fSyllable;
    fSyllableStart = source;
    fWritten = 0;
  }
  // All glyphs of the text must be written, each once. The features are a static list of tags up to a 0.
  void writeChar(char32_t character, PLIndex source, const uint32_t* features, uint32_t charClass,
                 Kind kind = Kind::Own) {
    if (kind < Kind::Inserted) {
      fWritten |= BitOf(source);
      if (source > fHighestWritten) fHighestWritten = source;
    }
    fCharacters.push_back({character, source, features, charClass, fSyllable, kind});
  }

  bool IsWritten(PLIndex source) const { return fWritten & BitOf(source); }  // in this syllable
  PLIndex HighestWritten() const { return fHighestWritten; }                 // -1: none
  PLIndex size() const { return PLIndex(fCharacters.size()); }
  const Character& operator[](PLIndex index) const { return fCharacters[size_t(index)]; }
  void Erase(PLIndex index) { fCharacters.erase(fCharacters.begin() + index); }

 private:
  uint32_t BitOf(PLIndex source) const { return uint32_t(1) << (source - fSyllableStart) % 32; }

  TInlineVector<Character, 30> fCharacters;
  PLIndex fSyllableStart = 0;
  PLIndex fHighestWritten = -1;
  uint32_t fSyllable = 0;
  uint32_t fWritten = 0;
};
