// The sizes, line heights and weights of text styles.
#pragma once

#include <quillet/QLTextStyle.h>
#include <quillet/QLUIFontType.h>

#include <array>
#include <optional>

#include "discovery/names/FontIndex.h"
#include "platform/plinth/PLString.h"

inline constexpr size_t kSizeCategoryCount = 12;
inline constexpr size_t kDefaultSizeCategory = 3;  // kQLFontContentSizeCategoryL

// An index that names no category reads as the default one.
constexpr size_t ValidSizeCategory(int64_t index) {
  return uint64_t(index) < kSizeCategoryCount ? size_t(index) : kDefaultSizeCategory;
}

// A text style on one platform.
struct THIUsageSpec {
  struct Row {
    double size, leading;  // in points; the leading is the height of a line
    double tracking = 0;   // in thousandths of an em
  };

  QLFontUIFontType type;
  TWeight weight;  // what names and traits say; that of the font may differ by platform
  TLeading leading;
  TLocalTrait fontIndex;
  std::array<Row, kSizeCategoryCount> rows;
  // In points at the default size category, for the groups 2, 3 and 4 of tall scripts; 0 for none.
  std::array<double, 3> tallLineHeights;

  double lineSpacingRatio(const PLString* language) const;  // for tall scripts, else 0
};

TLeading LeadingOfTraits(uint32_t symbolicTraits);
constexpr double ExtraLeading(TLeading leading) { return -2.0 * int(leading); }  // in points

// None for fonts that are not of a text style.
std::optional<THIUsageSpec> FindTextStyle(uint32_t stashIndex, QLFontTextStylePlatform platform);
