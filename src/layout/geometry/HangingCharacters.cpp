#include "layout/geometry/HangingCharacters.h"

#include <algorithm>
#include <iterator>

namespace {

struct Hanger {
  char16_t character;
  bool left;
  bool right;
};
constexpr Hanger kHangers[] = {
    {u'"', true, true},      {u'\'', true, true},      {u',', false, true},      {u'-', false, true},
    {u'.', false, true},     {u'\u00AB', true, true},  {u'\u00BB', true, true},  {u'\u2010', false, true},
    {u'\u2018', true, true}, {u'\u2019', true, true},  {u'\u201A', true, false}, {u'\u201B', true, false},
    {u'\u201C', true, true}, {u'\u201D', false, true}, {u'\u201E', true, false}, {u'\u201F', true, false},
    {u'\u2039', true, true}, {u'\u203A', true, true},
};

}  // namespace

bool IsHangingCharacter(char32_t character, LeftOrRight margin) {
  const auto hanger = std::find_if(std::begin(kHangers), std::end(kHangers),
                                   [=](const Hanger& h) { return h.character == character; });
  if (hanger == std::end(kHangers)) return false;
  return margin == LeftOrRight::Left ? hanger->left : hanger->right;
}
