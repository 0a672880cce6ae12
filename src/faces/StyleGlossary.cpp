// Derives weight, width and slant from the words of a style name.
#include <span>

#include "faces/FontTraits.h"
#include "platform/plinth/PLText.h"

namespace {

// Words are in lower case because names are folded before the search; one with a capital would
// never match.
struct StyleWord {
  std::u16string_view word;
  float value;
};

// The first word that occurs in the name counts, so a longer one stands before those that it contains.
constexpr StyleWord kWeightGlossary[] = {
    {u"ultra light", -0.8f}, {u"ultra black", 0.75f}, {u"extra light", -0.5f}, {u"ultralight", -0.8f},
    {u"ultrablack", 0.75f},  {u"extrablack", 0.8f},   {u"extralight", -0.5f},  {u"heavy face", 0.56f},
    {u"semi light", -0.2f},  {u"extra bold", 0.5f},   {u"ultra bold", 0.7f},   {u"heavyface", 0.56f},
    {u"extrabold", 0.5f},    {u"ultrabold", 0.7f},    {u"semilight", -0.2f},   {u"demi bold", 0.25f},
    {u"semi bold", 0.3f},    {u"demibold", 0.25f},    {u"semibold", 0.3f},     {u"hairline", -0.7f},
    {u"medium", 0.23f},      {u"poster", 0.8f},       {u"light", -0.4f},       {u"heavy", 0.56f},
    {u"extra", 0.5f},        {u"black", 0.62f},       {u"super", 0.62f},       {u"obese", 0.85f},
    {u"lite", -0.4f},        {u"book", -0.23f},       {u"demi", 0.25f},        {u"semi", 0.3f},
    {u"thin", -0.6f},        {u"bold", 0.4f},         {u"nord", 0.8f},         {u"fat", 0.75f},
    {u"w1", -0.7f},          {u"w2", -0.5f},          {u"w3", -0.23f},         {u"w4", 0},
    {u"w5", 0.23f},          {u"w6", 0.3f},           {u"w7", 0.44f},          {u"w8", 0.54f},
    {u"w9", 0.62f},
};

// "semi condensed" has to stand before "condensed", or such a name would get -0.2 in place of
// -0.1.
constexpr StyleWord kWidthGlossary[] = {
    {u"semi condensed", -0.1f}, {u"extra expanded", 0.3f}, {u"ultra expanded", 0.4f},
    {u"semicondensed", -0.1f},  {u"extraexpanded", 0.3f},  {u"ultraexpanded", 0.4f},
    {u"semi expanded", 0.1f},   {u"semiexpanded", 0.1f},   {u"extra narrow", -0.5f},
    {u"extranarrow", -0.5f},    {u"extra wide", 0.8f},     {u"condensed", -0.2f},
    {u"extrawide", 0.8f},       {u"extended", 0.2f},       {u"expanded", 0.2f},
    {u"narrow", -0.4f},         {u"wide", 0.6f},
};

// Both spellings of "back slant" stand before "slant", which they contain. After it, their names
// would get its positive value and lean the wrong way.
constexpr StyleWord kSlantGlossary[] = {
    {u"extra slant", 0.1388889f}, {u"back slant", -0.0694444f}, {u"extraslant", 0.1388889f},
    {u"backslant", -0.0694444f},  {u"oblique", 0.06944444f},    {u"upright", 0},
    {u"bookit", 0.06944444f},     {u"italic", 0.06944444f},     {u"slant", 0.06944444f},
};

// The order of the list decides, not that of the name: "thin black" gives 0.62, as "black" is
// listed before "thin". Words match inside others too, so "bolditalic" needs no space. Without a
// match the result is empty, which is not the same as the 0 of "w4" or "upright".
std::optional<double> ValueOfFirstWord(std::span<const StyleWord> words, std::u16string_view name) {
  for (const auto& [word, value] : words) {
    if (name.find(word) != name.npos) return value;
  }
  return std::nullopt;
}

}  // namespace

// Each list is searched in the whole name, independently of the others: "Extra Bold Italic" gives
// weight 0.5 and slant 0.069, but no width.
StyleValues StyleValuesOfName(const PLString* styleName) {
  if (!styleName) return {};
  // Has to live as long as the view below, which only points into it.
  const auto folded = PLStringFoldCase(styleName);
  const std::u16string_view name = folded->view();
  return {ValueOfFirstWord(kWeightGlossary, name), ValueOfFirstWord(kWidthGlossary, name),
          ValueOfFirstWord(kSlantGlossary, name)};
}

// Takes each known word out of the folded name once and looks at what is left. "Semi Bold
// Condensed" loses "semi bold", then "condensed", and the remaining space does not count. An empty
// name passes too.
bool IsStyleName(const PLString* name) {
  std::u16string rest(PLStringFoldCase(name)->view());
  // Here too longer words must go first: if "heavy" were erased before "heavy face", "face" would
  // be left and the name would fail.
  for (const std::span<const StyleWord> words :
       {std::span<const StyleWord>(kWeightGlossary), {kWidthGlossary}, {kSlantGlossary}})
    for (const auto& [word, value] : words)
      if (const size_t start = rest.find(word); start != rest.npos) rest.erase(start, word.size());
  // "BoldMT" leaves "mt", which is accepted as well.
  return rest.find_first_not_of(u' ') == rest.npos || rest == u"mt";
}
