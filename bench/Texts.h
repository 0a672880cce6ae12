// Texts and fonts that several benchmarks lay out.
#pragma once

#include <fstream>
#include <string>
#include <vector>

#include "fonts/TFont.h"
#include "platform/plinth/PLURL.h"
#include "platform/plinth/PLUnicode.h"

inline TPLRef<QLFont> FontInFile(const char* path, double size) {
  const auto url = PLURL::MakeWithPath(path);
  const auto face = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  return TPLBase_NEW<QLFont>(TPLBase_NEW<QLFontDescriptor>(face.get()).get(), size, nullptr, nullptr);
}

inline TPLRef<QLFont> DejaVuSans(double size) {
  return FontInFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", size);
}

// Each line is decoded by itself and comes without its line end. A file that can't be opened gives
// no lines, as getline fails at once.
inline std::vector<std::u16string> LinesOf(const std::string& fileName) {
  std::ifstream file(BENCH_TEXTS "/" + fileName);
  std::vector<std::u16string> lines;
  for (std::string line; std::getline(file, line);) PLDecodeUTF8(line, lines.emplace_back());
  return lines;
}

inline std::vector<std::u16string> LatinLines() { return LinesOf("latin.txt"); }

// As many characters of the text as are asked for, again and again from its start.
inline TPLRef<PLString> LatinText(size_t length) {
  std::u16string text;
  for (const std::u16string& line : LatinLines()) text += line + u' ';
  // The size is taken before the loop, so each round adds one copy of the original text and not of
  // what has grown so far. With 300 characters and a length of 1000 the text grows to 600, 900 and
  // 1200, then is cut.
  const size_t all = text.size();
  while (text.size() < length) text += text.substr(0, all);
  return PLString::Make(std::u16string_view(text).substr(0, length));
}
