// The texts that stand for fonts: "file:///fonts/Text.ttf#postscript-name=Text-Bold".
#include <algorithm>
#include <charconv>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "platform/facereader/Fixed.h"
#include "platform/plinth/PLPercentEscapes.h"
#include "platform/tracery/DRFont.h"

namespace {

constexpr std::string_view kMemoryMarker = "iNmEmOrYdRfOnT_";
constexpr std::string_view kNameKey = "postscript-name=";
constexpr std::string_view kAxisKey = "var:";

// Items are divided by ";", so a value has "/" in its place.
std::string ItemText(const PLString* text) {
  std::string value = text->utf8();
  std::replace(value.begin(), value.end(), ';', '/');
  return PLEscapeBytes(value, "%#");
}

// Few enough digits to read well, enough to give back every coordinate of a font file.
std::string NumberText(double value) {
  char text[32];
  const auto end = std::to_chars(text, std::end(text), value, std::chars_format::fixed, 5).ptr;
  std::string number(text, end);
  number.erase(number.find_last_not_of('0') + 1);
  if (number.ends_with('.')) number.pop_back();
  return number == "-0" ? "0" : number;
}

struct Fragment {
  std::string postScriptName;
  std::vector<std::pair<std::string, double>> axisValues;
};

Fragment ReadFragment(const PLString* escaped) {
  Fragment fragment;
  if (!escaped) return fragment;
  const std::string text = PLUnescapeBytes(escaped->utf8());
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find(';', at), text.size());
    const std::string_view item = std::string_view(text).substr(at, end - at);
    at = end + 1;
    const size_t equals = item.find('=');
    if (equals == std::string_view::npos) continue;
    if (item.starts_with(kNameKey)) {
      fragment.postScriptName = item.substr(kNameKey.size());
    } else if (item.starts_with(kAxisKey)) {
      double value;
      const auto read = std::from_chars(item.data() + equals + 1, item.data() + item.size(), value);
      if (read.ec == std::errc()) {
        fragment.axisValues.emplace_back(item.substr(kAxisKey.size(), equals - kAxisKey.size()), value);
      }
    }
  }
  return fragment;
}

}  // namespace
