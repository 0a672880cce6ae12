// Writes 'morx' tables for a fixture font that has a glyph for each ASCII letter, and shapes text with them.
// Glyphs are written as their letters, deleted ones as dots.
#pragma once

#include <gtest/gtest.h>
#include <quillet/Quillet.h>

#include "platform/plinth/PLAttributedString.h"
#include "platform/plinth/PLLog.h"
#include "support/Lines.h"

namespace morx {

constexpr char kFixture[] = "Substitutions1.ttf";
constexpr int kNone = 0xFFFF, kDontAdvance = 0x4000, kNoSuchState = 900;
constexpr uint32_t kVertical = 0x80000000, kDescending = 0x40000000, kAnyOrientation = 0x20000000,
                   kLogical = 0x10000000;

inline uint16_t Glyph(char letter) {
  static const auto* const face = FixtureFace(kFixture).detach();
  const auto character = char16_t(letter);
  uint16_t glyph = kNoGlyph;
  if (letter != '.') face->GetGlyphsForCharacters(&character, &glyph, 1);
  return glyph;
}
inline char Letter(uint16_t glyph) {
  for (const char letter : std::string_view(".abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ"))
    if (Glyph(letter) == glyph) return letter;
  return '?';
}

inline TableWriter Lookup(const std::map<uint16_t, int>& values) {
  TableWriter table;
  table.u16({6, 4, int(values.size()), 0, 0, 0});
  for (const auto& [glyph, value] : values) table.u16({glyph, value});
  return table;
}
// "aAb." replaces a by A and deletes b. The font has no glyph for '?'.
inline TableWriter Replacements(std::string_view pairs) {
  std::map<uint16_t, int> values;
  for (size_t i = 0; i < pairs.size(); i += 2) values[Glyph(pairs[i])] = Glyph(pairs[i + 1]);
  return Lookup(values);
}

// What has no rule leads to state 0 and does nothing.
struct Rule {
  int state;
  std::string letters;  // '$' is the end of the text, '*' any letter that no rule names
  int newState, flags;
  int first = kNone, second = kNone;  // the indices of the entry
};
using Rules = std::vector<Rule>;

inline TableWriter StateTable(const Rules& rules, size_t indexCount) {
  std::string classes = "$*..";
  std::map<uint16_t, int> classOf;
  int states = 2;
  TableWriter entries;
  const auto addEntry = [&](const Rule& rule) {
    entries.u16({rule.newState, rule.flags});
    if (indexCount > 0) entries.u16({rule.first});
    if (indexCount > 1) entries.u16({rule.second});
  };
  addEntry({});
  for (const Rule& rule : rules) {
    addEntry(rule);
    states = std::max({states, rule.state + 1, rule.newState != kNoSuchState ? rule.newState + 1 : 0});
    for (const char letter : rule.letters) {
      if (classes.find(letter) != classes.npos) continue;
      classOf[Glyph(letter)] = int(classes.size());
      classes += letter;
    }
  }
  TableWriter cells;
  for (int state = 0; state < states; ++state) {
    for (const char letter : classes) {
      const auto rule = std::ranges::find_if(
          rules, [&](const Rule& r) { return r.state == state && r.letters.find(letter) != r.letters.npos; });
      cells.u16({rule != rules.end() ? int(rule - rules.begin()) + 1 : 0});
    }
  }
  return TableWriter()
      .u32(uint32_t(classes.size()))
      .offset32(Lookup(classOf))
      .offset32(cells)
      .offset32(entries);
}

struct Subtable {
  Subtable With(uint32_t bits) const { return {coverage | bits, body, flags}; }
  Subtable Under(uint32_t featureFlags) const { return {coverage, body, featureFlags}; }

  uint32_t coverage;
  TableWriter body;
  uint32_t flags = 1;
};
inline Subtable Rearrangement(const Rules& rules) { return {0, StateTable(rules, 0)}; }
inline Subtable Contextual(const Rules& rules, const std::vector<std::string>& replacements) {
  TableWriter list;
  for (const std::string& pairs : replacements) list.offset32(Replacements(pairs));
  return {1, StateTable(rules, 2).offset32(list)};
}
// The index of a ligature is the sum of the values of its components.
inline Subtable Ligatures(const Rules& rules, const std::vector<uint32_t>& actions,
                          const std::map<char, int>& values, std::string_view ligatures) {
  TableWriter words, components, glyphs;
  for (const uint32_t action : actions) words.u32(action);
  for (uint16_t glyph = 0; glyph < 64; ++glyph)
    components.u16({values.contains(Letter(glyph)) ? values.at(Letter(glyph)) : 0});
  for (const char letter : ligatures) glyphs.u16({Glyph(letter)});
  return {2, StateTable(rules, 1).offset32(words).offset32(components).offset32(glyphs)};
}
inline Subtable Noncontextual(std::string_view pairs) { return {4, Replacements(pairs)}; }
inline Subtable Insertion(const Rules& rules, std::string_view letters) {
  TableWriter glyphs;
  for (const char letter : letters) glyphs.u16({Glyph(letter)});
  return {5, StateTable(rules, 2).offset32(glyphs)};
}

struct Feature {
  int type, setting;
  uint32_t enable, disable = ~0u;
};
inline std::string Chain(const std::vector<Subtable>& subtables, const std::vector<Feature>& features = {},
                         const std::string& bitmaps = {}) {
  std::string rest;
  for (const Feature& f : features)
    rest += BytesOf(TableWriter().u16({f.type, f.setting}).u32(f.enable).u32(f.disable));
  for (const Subtable& subtable : subtables) {
    const std::string body = BytesOf(subtable.body);
    rest +=
        BytesOf(TableWriter().u32(uint32_t(12 + body.size())).u32(subtable.coverage).u32(subtable.flags)) +
        body;
  }
  rest += bitmaps;
  TableWriter header;
  header.u32(1)
      .u32(uint32_t(16 + rest.size()))
      .u32(uint32_t(features.size()))
      .u32(uint32_t(subtables.size()));
  return BytesOf(header) + rest;
}
inline std::string Table(const std::vector<std::string>& chains, int version = 2) {
  std::string table = BytesOf(TableWriter().u16({version, 0}).u32(uint32_t(chains.size())));
  for (const std::string& chain : chains) table += chain;
  return table;
}

inline TPLRef<TBaseFont> FaceWith(const std::string& table, std::map<uint32_t, std::string> others = {}) {
  others.insert({{Tag("morx"), table}, {Tag("GSUB"), ""}, {Tag("GPOS"), ""}, {Tag("GDEF"), ""}});
  return FixtureFace(kFixture, others);
}
inline TPLRef<QLFont> FontWith(const std::vector<Subtable>& subtables) {
  return FontOf(FaceWith(Table({Chain(subtables)})), 1000);
}

// --- Shaping

inline TPLRef<PLMutableAttributedString> TextIn(const QLFont* font, const std::string& text) {
  return PLMake<PLMutableAttributedString>(
      *PLAdopt(PLAttributedStringCreateMutable(String(text), InFont(font))));
}
// Tells the runs apart by an attribute that means nothing.
inline void SplitIntoRuns(PLMutableAttributedString& text, PLIndex length) {
  for (PLIndex i = 0; i + length <= PLAttributedStringGetLength(&text); i += 2 * length)
    text.setAttribute({i, length}, PLSTR("odd"), kPLBooleanTrue);
}
inline auto TypesetterOf(const PLAttributedString* text, bool isRightToLeft) {
  const auto options = PLDictionary::Make(
      {{kQLTypesetterOptionForcedEmbeddingLevel, PLNumber::Make(int32_t(isRightToLeft)).get()}});
  return PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(text, options));
}

// From left to right. Checks on the way that each glyph has its own advance.
inline std::string Letters(const QLLine* line) {
  std::string letters;
  double width = 0;
  for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
    const TRun& run = line->object.RunAt(i);
    for (PLIndex k = 0; k < run.GlyphCount(); ++k) {
      const uint16_t glyph = run.storageRange.GlyphAt(k);
      letters += Letter(glyph);
      if (glyph == kNoGlyph) continue;
      EXPECT_FALSE(run.storageRange.IsDeleted(k)) << letters;
      const double advance = QLFontGetAdvancesForGlyphs(run.attributes.FontObject(),
                                                        kQLFontOrientationDefault, &glyph, nullptr, 1);
      EXPECT_EQ(run.storageRange.AdvanceWidthAt(k), advance) << letters;
      width += advance;
    }
  }
  EXPECT_NEAR(QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr), width, 1e-6) << letters;
  return letters;
}
inline std::string Shaped(const PLAttributedString* text, bool isRightToLeft = false) {
  return Letters(PLAdopt(QLTypesetterCreateLine(TypesetterOf(text, isRightToLeft), {0, 0})));
}

// The glyphs of a client that has no line.
struct ClientText {
  explicit ClientText(const std::string& text)
      : characters(text.begin(), text.end()), advances(text.size()), positions(text.size()) {
    for (const char letter : text) {
      indices.push_back(std::ssize(glyphs));
      glyphs.push_back(Glyph(letter));
    }
  }

  std::u16string characters;
  std::vector<uint16_t> glyphs;
  std::vector<PLIndex> indices;
  std::vector<DRSize> advances;
  std::vector<DRPoint> positions;
};
inline std::string ShapedForClient(const QLFont* font, const std::string& text, bool isRightToLeft = false,
                                   const PLString* language = nullptr) {
  auto [characters, glyphs, indices, advances, positions] = ClientText(text);
  const auto resize = [&](PLIndex at, PLIndex count, uint16_t** g, DRSize** a, DRPoint** p, PLIndex** i) {
    const auto grown = [&](auto& values) {
      values.insert(values.begin() + at, size_t(count), {});
      return values.data();
    };
    std::tie(*g, *a, *p, *i) = std::tuple(grown(glyphs), grown(advances), grown(positions), grown(indices));
  };
  QLFontShapeGlyphs(font, glyphs.data(), advances.data(), positions.data(), indices.data(), characters.data(),
                    std::ssize(text), isRightToLeft ? uint32_t(kQLFontShapingRightToLeft) : 0, language,
                    resize);
  std::string letters;
  for (const uint16_t glyph : glyphs) letters += Letter(glyph);
  return letters;
}

// What is logged while it lives.
struct Messages : std::vector<std::string> {
  Messages() {
    PLLogSetSink([this](PLLogLevel, const std::string& message) { push_back(message); });
  }
  ~Messages() { PLLogSetSink({}); }
};

}  // namespace morx
