// Combining marks: composes them with their base where the font has the precomposed glyph, and does fallback
// mark positioning for those that nothing else has positioned.
#pragma once

#include "core/TCharStream.h"
#include "shaping/marks/MarkedText.h"
#include "text/glue/TRunGlue.h"

class TCombiningEngine {
 public:
  struct Result {
    bool changed = false;
    bool resolvedAll = true;    // no mark is left to be positioned
    bool needsShaping = false;  // a base was decomposed
  };

  TCombiningEngine(TRunGlue& glyphs, const TCharStream& text) : fGlyphs(glyphs), fText(text) {}

  // First of all: gives Korean letters the glyph of their syllable. Fonts may lack the letters, or the
  // 'GSUB' table to join them. Whether any changed.
  bool ComposeSyllables();
  // Before shaping: composes, decomposes and reorders characters. Only for a client's glyphs the direction
  // must be told.
  Result ResolveCombiningMarks(bool isRightToLeft = false);
  // After that: gives letters that the font lacks the glyphs of their parts. Whether any changed.
  bool BuildMissingLetters();
  // After positioning: moves glyphs of a line. Whether any changed.
  bool PlaceCombiningMarks();

  // What the first of these will make of a letter and its marks, in a font that has the characters. Empty
  // when it leaves them as they are.
  static MarkedText::Characters ComposedForm(const TFont& font, std::u16string_view cluster);
  // What the second of these will make of it. Empty when the letter can't be built, or has no need to.
  static MarkedText::Characters BuiltForm(const QLFont* font, std::u16string_view cluster);
  static bool CanBuild(const QLFont* font, char32_t letter);

 private:
  // A base with its marks, or marks without one.
  struct Cluster {
    PLRange characters;
    bool hasBase;
    int direction;
  };
  template <class Visit>
  void ForEachCluster(int direction, Visit&& visit, const bool* needsThoseOfEngines = nullptr);
  const char16_t* CharactersWithGlyphs(const Cluster& cluster, TCharStream::Buffer& buffer,
                                       MarkedText::Sources& indices, bool keepsJoiners);
  const QLFont* FontOf(const Cluster& cluster);
  bool HasGlyphs(PLRange characters) const;
  static bool Compose(int direction, const TFont& font, MarkedText& text, bool& needsShaping);
  static bool ComposeArabic(MarkedText& text, bool& needsShaping);
  static bool ComposeHebrew(const TFont& font, MarkedText& text, bool& needsShaping);
  static bool Build(const QLFont* font, MarkedText& text);
  bool Apply(const Cluster& cluster, const QLFont* font, const MarkedText& text);
  bool PlaceLoneMark(PLIndex character);

  TRunGlue& fGlyphs;
  const TCharStream& fText;
};
