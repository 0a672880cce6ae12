// What another program reads in a PDF file.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <sstream>
#include <string>
#include <vector>

inline std::string PathOfDocument() { return std::string(getenv("XDG_DATA_HOME")) + "/page.pdf"; }

inline std::string OutputOf(const std::string& command) {
  std::string text;
  std::FILE* const output = popen(command.c_str(), "r");
  for (int c; (c = std::fgetc(output)) != EOF;) text += char(c);
  pclose(output);
  return text;
}

// Without the marks of directions and the ends of lines and pages that the reader adds.
inline std::string TextOfDocument(const std::string& path) {
  std::string text = OutputOf("pdftotext " + path + " -");
  for (const std::string mark : {"\u202A", "\u202B", "\u202C", "\f", "\n"}) {
    for (size_t at; (at = text.find(mark)) != text.npos;) text.erase(at, mark.size());
  }
  return text;
}

inline PLIndex CountOfFontsInDocument(const std::string& path) {
  const std::string table = OutputOf("pdffonts " + path);
  return std::count(table.begin(), table.end(), '\n') - 2;  // its head
}

// Many viewers know only the characters that the fonts of the document give for each glyph.
inline bool HasGlyphsFor(const std::string& character, const std::string& path) {
  const std::string read =
      "import re, zlib; "
      "streams = re.findall(b'stream\\n(x.*?)endstream', open('" +
      path +
      "', 'rb').read(), re.S); "
      "print(any(b'<" +
      character + ">' in zlib.decompress(stream) for stream in streams))";
  return OutputOf("python3 -c \"" + read + "\"") != "False\n";
}
inline bool HasGlyphsWithoutCharacters(const std::string& path) { return HasGlyphsFor("fffd", path); }

// Those that follow the first such key.
inline std::vector<double> NumbersInDocument(const std::string& key, const std::string& path) {
  const std::string read =
      "import re, zlib; "
      "file = open('" +
      path +
      "', 'rb').read(); "
      "streams = re.findall(b'stream\\n(x.*?)endstream', file, re.S); "
      "file += b''.join(map(zlib.decompress, streams)); "
      "print(re.search(rb'/" +
      key + " ?\\[? ?([0-9. ]+)', file)[1].decode())";
  std::istringstream numbers(OutputOf("python3 -c \"" + read + "\""));
  return {std::istream_iterator<double>(numbers), {}};
}
// Its sides, from the left and the lower edge of the page on.
inline std::vector<double> AreaOfFirstLink(const std::string& path) {
  return NumbersInDocument("Rect", path);
}

// How dark another program paints each point of the page, from the upper left.
inline std::vector<uint8_t> InkOfDocument(const std::string& path) {
  std::FILE* const painter = popen(("pdftoppm -r 72 -gray -singlefile " + path).c_str(), "r");
  int width = 0, height = 0;
  const bool isPicture = std::fscanf(painter, "P5 %d %d 255%*c", &width, &height) == 2;
  std::vector<uint8_t> ink(isPicture ? size_t(width) * size_t(height) : 0);
  ink.resize(std::fread(ink.data(), 1, ink.size(), painter));
  pclose(painter);
  for (uint8_t& point : ink) point = uint8_t(0xFF - point);
  return ink;
}

// The share of the expected ink that is not there, or too much.
inline double Difference(const std::vector<uint8_t>& drawn, const std::vector<uint8_t>& expected) {
  EXPECT_EQ(drawn.size(), expected.size());
  double ink = 0, difference = 0;
  for (size_t i = 0; i < std::min(drawn.size(), expected.size()); ++i) {
    ink += expected[i];
    difference += std::abs(drawn[i] - expected[i]);
  }
  EXPECT_GT(ink, 255 * 100);
  return difference / ink;
}
