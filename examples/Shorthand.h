// What most programs write once: shorthand for strings, dictionaries and text in a font.
#pragma once

#include <quillet/Quillet.h>

#include <initializer_list>
#include <utility>
#include <vector>

inline auto String(const char* utf8) { return PLAdopt(PLStringCreateWithUTF8(utf8)); }

inline auto Dictionary(std::initializer_list<std::pair<PLTypeRef, PLTypeRef>> entries) {
  std::vector<PLTypeRef> keys, values;
  for (const auto& [key, value] : entries) {
    keys.push_back(key);
    values.push_back(value);
  }
  return PLAdopt(PLDictionaryCreate(keys.data(), values.data(), PLIndex(keys.size())));
}

inline auto Text(const char* utf8, QLFontRef font) {
  return PLAdopt(PLAttributedStringCreateMutable(String(utf8), Dictionary({{kQLFontAttributeName, font}})));
}
