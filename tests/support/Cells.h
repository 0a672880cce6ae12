// Text in cells of 10 points, so that widths can be told by counting characters. Combining marks have no
// width.
#pragma once

#include <quillet/QLParagraphStyle.h>
#include <quillet/QLTypesetter.h>

#include "core/Containers.h"
#include "layout/typesetting/TTypesetter.h"
#include "support/Lines.h"

constexpr uint16_t kCellLetter = 2, kCellRightBracket = 3, kCellLeftBracket = 4, kCellMark = 5;

constexpr uint16_t kCellEllipsis = kCellRightBracket, kCellVerticalEllipsis = kCellLeftBracket;

inline TPLRef<QLFont> CellFont(double size = 10) {
  std::map<char32_t, uint16_t> characters;
  for (const auto& [first, last] : {std::pair(0x20, 0x7E),
                                    {0xA0, 0xA0},
                                    {0x2009, 0x2009},
                                    {0x5D0, 0x5EA},
                                    {0x620, 0x64A},
                                    {0x2010, 0x2019}})
    for (int c = first; c <= last; ++c) characters[char32_t(c)] = kCellLetter;
  for (const char32_t mark : {0x301, 0x5B8, 0x64E}) characters[mark] = kCellMark;
  characters['('] = kCellLeftBracket;
  characters[')'] = kCellRightBracket;
  characters[0x2026] = kCellEllipsis;
  characters[0xFE19] = kCellVerticalEllipsis;
  TableWriter metrics;
  for (int glyph = 0; glyph < 6; ++glyph) metrics.u16({glyph == kCellMark ? 0 : 1000, 0});
  const auto face = FixtureFace(
      "Plain.ttf", {{Tag("cmap"), CharacterMapTable(characters)}, {Tag("hmtx"), BytesOf(metrics)}});
  return FontOf(face, size);
}

inline TPLRef<PLMutableAttributedString> Cells(std::u16string_view text,
                                               std::initializer_list<PLDictionary::Pair> attributes = {}) {
  static const QLFont* const font = CellFont().detach();
  TPLMutableDictionary all;
  all->set(kQLFontAttributeName, font);
  for (const auto& [key, value] : attributes) all->set(key, value);
  return PLMake<PLMutableAttributedString>(PLString::Make(text), PLDictionaryImmutableCopy(all));
}

inline TPLRef<QLLine> LineOf(const PLAttributedString* text) {
  return PLAdopt(QLLineCreateWithAttributedString(text));
}

inline TPLRef<QLParagraphStyle> HangingStyle() {
  const uint64_t options = kQLLineBoundsHangingPunctuation;
  const QLParagraphStyleSetting setting{QLParagraphStyleSpecifier::LineBoundsOptions, sizeof options,
                                        &options};
  return PLAdopt(QLParagraphStyleCreate(&setting, 1));
}
