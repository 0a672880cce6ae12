// Lines for tests, and what they are made of.
#pragma once

#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>

#include <algorithm>
#include <functional>
#include <vector>

#include "platform/plinth/PLUnicode.h"
#include "support/Fonts.h"
#include "text/TLine.h"

inline TPLRef<QLFont> DejaVuSans(double size) {
  return FontOf(FaceInFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"), size);
}

inline TPLRef<PLDictionary> InFont(const QLFont* font) {
  return PLDictionary::Make({{kQLFontAttributeName, font}});
}

inline TPLRef<QLLine> LineOf(std::u16string_view text, const PLDictionary* attributes) {
  return PLAdopt(QLLineCreateWithString(PLString::Make(text), attributes));
}

// Each run as its characters and glyphs: "0-2: 36 37 | 2-3: 12". Deleted glyphs are "x".
inline std::string GlyphsOf(const TLine& line) {
  std::string text;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TRun& run = line.RunAt(i);
    const PLRange range = run.StringRange();
    text += (i ? " | " : "") + std::to_string(range.location) + "-" + std::to_string(range.end()) + ":";
    for (PLIndex glyph = 0; glyph < run.GlyphCount(); ++glyph) {
      const uint16_t id = run.storageRange.GlyphAt(glyph);
      text += id == kNoGlyph ? " x" : " " + std::to_string(id);
    }
  }
  return text;
}

// The names of the glyphs that are seen, or their numbers, with a bar between runs.
inline std::string NamesOf(const TLine& line) {
  std::string names;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TRun& run = line.RunAt(i);
    if (i) names += " |";
    for (PLIndex glyph = 0; glyph < run.GlyphCount(); ++glyph) {
      if (run.storageRange.IsDeleted(glyph)) continue;
      const uint16_t id = run.storageRange.GlyphAt(glyph);
      const auto name = run.Font().CopyNameForGlyph(id);
      names += (names.empty() ? "" : " ") + (name ? PLEncodeUTF8(name->view()) : std::to_string(id));
    }
  }
  return names;
}

// Whether each character of the text has one glyph that stands for it, if only a deleted one. Inserted glyphs
// don't count.
inline bool CoversAllCharacters(const TLine& line, size_t length) {
  std::vector<int> counts(length);
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TStorageRange& glyphs = line.RunAt(i).storageRange;
    for (PLIndex glyph = 0; glyph < glyphs.Length(); ++glyph) {
      if (glyphs.PropsAt(glyph) & kGlyphInserted) continue;
      for (PLIndex extra = 0; extra <= glyphs.AttachmentCountAt(glyph); ++extra)
        ++counts.at(size_t(glyphs.StringIndexAt(glyph) + extra));
    }
  }
  return std::ranges::count(counts, 1) == std::ssize(counts);
}
