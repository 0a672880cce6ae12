// Writes GSUB tables for the fixture with a glyph for each letter. Its figures are marks.
#pragma once

#include "support/MorphTables.h"

namespace gsub {

using morx::Glyph;
using Rules = std::vector<std::pair<std::string, std::string>>;  // from glyphs to glyphs

// Takes the table by value and returns it longer, so calls can be chained in one expression.
inline TableWriter Glyphs(TableWriter table, const std::string& letters) {
  for (const char letter : letters) table.u16({Glyph(letter)});
  return table;
}
// Format 1 lists the glyphs one by one and has to ascend for readers that search it by halves. The
// letters are a copy, sorted by glyph and not by letter; repeated ones stay repeated.
inline TableWriter Coverage(std::string letters) {
  std::ranges::sort(letters, {}, Glyph);
  return Glyphs(TableWriter().u16({1, int(letters.size())}), letters);
}
// Puts the count and an offset for each table behind whatever the header already holds, so it
// serves plain lists as well as subtables that begin with a format and a coverage.
inline TableWriter List(const std::vector<TableWriter>& tables, TableWriter header = {}) {
  header.u16({int(tables.size())});
  for (const TableWriter& table : tables) header.offset16(table);
  return header;
}

struct Lookup {
  int type;
  std::vector<TableWriter> subtables;
  int flag = 0;
};

// The rules of these are in the order of their first glyphs.
inline Lookup Single(const std::string& from, const std::string& to) {
  // Coverage sorts its letters while the substitutes stay as given, so the glyphs of from must
  // already ascend. Were b above a, "ba" to "xy" would turn a into x.
  return {1, {Glyphs(TableWriter().u16({2}).offset16(Coverage(from)).u16({int(to.size())}), to)}};
}
// Types 2 and 3 are laid out alike: a coverage, then a counted list for each covered glyph. Each
// from has to be one letter, or the coverage would have more entries than there are lists.
inline Lookup WithLists(int type, const Rules& rules) {
  std::string covered;
  std::vector<TableWriter> lists;
  for (const auto& [from, to] : rules) {
    covered += from;
    lists.push_back(Glyphs(TableWriter().u16({int(to.size())}), to));
  }
  return {type, {List(lists, TableWriter().u16({1}).offset16(Coverage(covered)))}};
}
inline Lookup Multiple(const Rules& rules) { return WithLists(2, rules); }
inline Lookup Alternates(const Rules& rules) { return WithLists(3, rules); }
inline Lookup Ligatures(const Rules& rules, int flag = 0) {
  std::string covered;
  std::vector<std::vector<TableWriter>> ligatures;
  for (const auto& [from, to] : rules) {
    // A set begins where the first letter differs from the last one covered, so rules with the
    // same first letter must be neighbours. "ab", "ac" and "bc" give the coverage "ab" and sets of
    // two and one.
    if (!covered.ends_with(from[0])) covered += from[0], ligatures.emplace_back();
    // The count includes the first component, which only the coverage names: "abc" to "x" is
    // written as x, 3, b, c.
    ligatures.back().push_back(Glyphs(TableWriter().u16({Glyph(to[0]), int(from.size())}), from.substr(1)));
  }
  std::vector<TableWriter> sets;
  for (const auto& set : ligatures) sets.push_back(List(set));
  return {4, {List(sets, TableWriter().u16({1}).offset16(Coverage(covered)))}, flag};
}

struct ChainRule {
  std::vector<std::string> backtrack, input, lookahead;
  int nested;  // -1 for none
};
// Each rule becomes a subtable of its own in format 3, with a coverage for each place. The first
// subtable that matches is the last one tried at a glyph, so the order of the rules matters.
inline Lookup Chain(const std::vector<ChainRule>& rules, int flag = 0) {
  Lookup lookup{6, {}, flag};
  for (const ChainRule& rule : rules) {
    TableWriter table = TableWriter().u16({3});
    for (const auto& sets : {rule.backtrack, rule.input, rule.lookahead}) {
      table.u16({int(sets.size())});
      for (const std::string& set : sets) table.offset16(Coverage(set));
    }
    // A rule without a nested lookup still matches and so shields its glyph from the rules after
    // it. Otherwise one record applies the nested lookup at place 0, the first input glyph.
    lookup.subtables.push_back(rule.nested < 0 ? table.u16({0}) : table.u16({1, 0, rule.nested}));
  }
  return lookup;
}

// Reads the first four characters as one big-endian number, so a tag needs its padding spaces.
inline uint32_t TagOf(const std::string& tag) { return TableView(std::as_bytes(std::span(tag))).u32(0); }

struct Feature {
  std::string tag;
  std::vector<int> lookups;
  std::string language = "";  // the only one that has it, or all
};

// Every script has all features and languages.
inline std::string Table(const std::vector<Feature>& features, const std::vector<Lookup>& lookups,
                         const std::vector<std::string>& scripts = {"DFLT", "latn"}, int required = 0xFFFF) {
  // A set keeps the languages sorted and free of repeats, as their records have to be.
  std::set<std::string> languages;
  TableWriter featureList = TableWriter().u16({int(features.size())});
  for (const Feature& feature : features) {
    TableWriter table = TableWriter().u16({0, int(feature.lookups.size())});
    for (const int lookup : feature.lookups) table.u16({lookup});
    featureList.u32(TagOf(feature.tag)).offset16(table);
    if (!feature.language.empty()) languages.insert(feature.language);
  }
  // The empty language matches only features without one, which makes the default. A named
  // language gets these and its own.
  const auto langSys = [&](const std::string& language) {
    const auto has = [&](const Feature& f) { return f.language.empty() || f.language == language; };
    TableWriter table = TableWriter().u16({0, required, int(std::ranges::count_if(features, has))});
    for (size_t i = 0; i < features.size(); ++i) {
      if (has(features[i])) table.u16({int(i)});
    }
    return table;
  };
  TableWriter script = TableWriter().offset16(langSys("")).u16({int(languages.size())});
  for (const std::string& language : languages) script.u32(TagOf(language)).offset16(langSys(language));
  // They share one table, as compilers have it.
  TableWriter scriptList = TableWriter().u16({int(scripts.size())});
  // The count takes 2 bytes and each record 6, so with two scripts the shared table starts at 14.
  for (const std::string& tag : scripts) scriptList.u32(TagOf(tag)).u16({2 + 6 * int(scripts.size())});
  const std::string scriptBytes = BytesOf(script);
  // The table consists of 16- and 32-bit values, so its bytes pair up evenly. Its inner offsets
  // count from its own start and survive the copying.
  for (size_t i = 0; i < scriptBytes.size(); i += 2)
    scriptList.u16({uint8_t(scriptBytes[i]) << 8 | uint8_t(scriptBytes[i + 1])});

  std::vector<TableWriter> tables;
  for (const Lookup& lookup : lookups)
    tables.push_back(List(lookup.subtables, TableWriter().u16({lookup.type, lookup.flag})));
  return BytesOf(TableWriter().u16({1, 0}).offset16(scriptList).offset16(featureList).offset16(List(tables)));
}

}  // namespace gsub
