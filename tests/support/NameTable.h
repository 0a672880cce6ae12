// 'name' tables with records as Windows has them.
#pragma once

#include <string>
#include <vector>

enum Language : uint16_t {
  kGerman = 0x407,
  kEnglish = 0x409,
  kJapanese = 0x411,
  kTaiwanese = 0x404,
  kChinese = 0x804,
};
struct Name {
  Language language;
  uint16_t nameID;
  std::u16string text;
};

inline std::string NameTable(const std::vector<Name>& names) {
  const auto append = [](std::string& table, std::initializer_list<size_t> numbers) {
    for (size_t number : numbers) table += {char(number >> 8), char(number)};
  };
  std::string table, texts;
  append(table, {0, names.size(), 6 + 12 * names.size()});
  for (const Name& name : names) {
    append(table, {3, 1, name.language, name.nameID, 2 * name.text.size(), texts.size()});
    for (char16_t unit : name.text) append(texts, {unit});
  }
  return table + texts;
}
