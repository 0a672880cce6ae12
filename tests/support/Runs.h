// Runs for tests, made of glyphs that are written down.
#pragma once

#include <quillet/QLStringAttributes.h>

#include <sstream>
#include <string>
#include <string_view>

#include "support/Fonts.h"
#include "text/TRun.h"

// Glyphs in the order of the storage, each as its character and how many more it stands for: "0 1+2 4".
// Behind it may stand x for a deleted glyph, m for a mark, i for an inserted one and u when the text can't be
// cut there.
inline std::vector<GlyphEntry> GlyphsOf(std::string_view text) {
  std::vector<GlyphEntry> glyphs;
  std::istringstream words{std::string(text)};
  for (std::string word; words >> word;) {
    size_t used = 0;
    GlyphEntry glyph{2, {6, 0}, 0, std::stol(word, &used), 0, {}};
    if (word[used] == '+') {
      word.erase(0, used + 1);
      glyph.attachmentCount = std::stol(word, &used);
    }
    for (const char mark : word.substr(used)) {
      if (mark == 'x') glyph.glyph = kNoGlyph, glyph.advance = {}, glyph.props |= kGlyphDeleted;
      if (mark == 'm') glyph.props |= kGlyphCombiningMark;
      if (mark == 'i') glyph.props |= kGlyphInserted;
      if (mark == 'b') glyph.props |= kGlyphBesideInsertion;
      if (mark == 'u') glyph.props |= kGlyphUnsafeToBreakAfter;
    }
    glyphs.push_back(glyph);
  }
  return glyphs;
}

inline std::string Text(const TStorageRange& glyphs) {
  std::string text;
  for (PLIndex i = 0; i < glyphs.Length(); ++i) {
    const GlyphEntry glyph = glyphs.GetGlyphEntry(i);
    text += (i ? " " : "") + std::to_string(glyph.stringIndex);
    if (glyph.attachmentCount) text += "+" + std::to_string(glyph.attachmentCount);
    if (glyph.glyph == kNoGlyph) text += "x";
    if (glyph.props & kGlyphCombiningMark) text += "m";
    if (glyph.props & kGlyphInserted) text += "i";
    if (glyph.props & kGlyphUnsafeToBreakAfter) text += "u";
  }
  return text;
}

// In a font whose letters are 0.6 em wide, 10 points large.
inline const TAttributes& PlainAttributes() {
  static const TAttributes& attributes = *[] {
    const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
    const auto dictionary = PLDictionary::Make({{kQLFontAttributeName, font.get()}});
    return new TAttributes(dictionary, nullptr, {}, false);
  }();
  return attributes;
}

inline TPLRef<QLRun> RunOf(const std::vector<GlyphEntry>& glyphs, PLRange characters,
                           TRun::GlyphOrder order = TRun::GlyphOrder::Plain, uint8_t level = 0) {
  const auto count = PLIndex(glyphs.size());
  const auto storage = _QLNativeGlyphStorage::newWithCount(count, count);
  const auto run = TPLBase_NEW<QLGlyphRun>(storage.get(), PLRange{0, count}, PlainAttributes());
  for (PLIndex i = 0; i < count; ++i) run->object.storageRange.SetGlyphEntry(i, glyphs[size_t(i)]);
  run->object.stringRange = characters;
  run->object.glyphOrder = order;
  run->object.storageRange.SetLevel(level);
  return run;
}
