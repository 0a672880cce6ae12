// What another program reads in a PDF file.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <string>

inline std::string PathOfDocument() { return std::string(getenv("XDG_DATA_HOME")) + "/page.pdf"; }

// Without the marks of directions and the ends of lines and pages that the reader adds.
inline std::string TextOfDocument(const std::string& path) {
  std::string text;
  std::FILE* const reader = popen(("pdftotext " + path + " -").c_str(), "r");
  for (int c; (c = std::fgetc(reader)) != EOF;) text += char(c);
  pclose(reader);
  for (const std::string mark : {"\u202A", "\u202B", "\u202C", "\f", "\n"}) {
    for (size_t at; (at = text.find(mark)) != text.npos;) text.erase(at, mark.size());
  }
  return text;
}
