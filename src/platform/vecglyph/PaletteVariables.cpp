#include "platform/vecglyph/PaletteVariables.h"

#include <charconv>
#include <cmath>
#include <cstdio>

#include "platform/tracery/DRColor.h"

namespace {

constexpr std::string_view kSpace = " \t\r\n";

std::string_view Trimmed(std::string_view text) {
  const size_t first = text.find_first_not_of(kSpace);
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(kSpace) + 1 - first);
}

// The end of what begins behind an opening bracket: the place of the closing one.
size_t ClosingBracket(std::string_view text, size_t from) {
  for (int depth = 1; from < text.size(); ++from) {
    if (text[from] == '(') ++depth;
    if (text[from] == ')' && --depth == 0) return from;
  }
  return text.npos;
}

// In digits that are the same in every locale.
std::string TextOf(const DRColor& color) {
  const auto byte = [](double component) { return int(std::lround(component * 255)); };
  char text[10];
  std::snprintf(text, sizeof text, "#%02x%02x%02x%02x", byte(color.red), byte(color.green), byte(color.blue),
                byte(color.alpha));
  return text;
}

// For "--color1, red": the colour of the palette, else what follows the comma, else black.
std::string ValueOf(std::string_view variable, const PLArray& colors) {
  constexpr std::string_view kName = "--color";
  const size_t comma = variable.find(',');
  const std::string_view name = Trimmed(variable.substr(0, comma));
  const std::string_view otherwise = comma == variable.npos ? "black" : Trimmed(variable.substr(comma + 1));
  PLIndex index = -1;
  if (name.starts_with(kName)) std::from_chars(name.data() + kName.size(), name.data() + name.size(), index);
  const auto* const color = index >= 0 && index < colors.count() ? colors.at<DRColor>(index) : nullptr;
  return color ? TextOf(*color) : std::string(otherwise);
}

}  // namespace

std::string WithPaletteColors(std::string_view document, const PLArray& colors) {
  constexpr std::string_view kVariable = "var(";
  std::string result;
  size_t done = 0;
  for (size_t at; (at = document.find(kVariable, done)) != document.npos;) {
    const size_t begin = at + kVariable.size(), end = ClosingBracket(document, begin);
    if (end == document.npos) break;
    result += document.substr(done, at - done);
    result += ValueOf(document.substr(begin, end - begin), colors);
    done = end + 1;
  }
  return result += document.substr(done);
}
