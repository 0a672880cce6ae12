// The fonts that the library counts on under names of its own, and the installed families that stand for
// them.
//
// Such a name is a family of SubstitutionTable.cpp, "-" and a style: ".ZRKX-Regular", ".ZRMono-BoldItalic".
// The style is one of the nine weight words, "UltraLight" to "Black", and then perhaps "Italic". A grade
// after it, "G" and digits, changes nothing: no installed font has grades. Every such name leads to a font
// as long as any font is installed.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What a font says of its lines in place of the values in its file. Leadings of text styles are worked out
// from the same numbers, so both must agree.
struct ReportedMetrics {
  int32_t unitsPerEm, ascender, descender;  // the descender is negative
  int32_t capHeight;                        // 0: the file's own
};
inline constexpr ReportedMetrics kDefaultDesignMetrics{2048, 1980, -432, 1443};
inline constexpr ReportedMetrics kCompactDesignMetrics{2048, 1950, -494, 1365};
inline constexpr ReportedMetrics kSerifDesignMetrics{2048, 1950, -494, 1444};
inline constexpr ReportedMetrics kArabicMetrics{2048, 2050, -494, 0};
inline constexpr ReportedMetrics kKhmerMetrics{1000, 970, -570, 0};  // the file has those of Latin
inline constexpr ReportedMetrics kKoreanMetrics{1000, 900, -300, 0};
inline constexpr ReportedMetrics kJapaneseMetrics{1000, 880, -120, 0};

inline constexpr std::string_view kWeightWords[] = {"UltraLight", "Thin", "Light", "Regular", "Medium",
                                                    "Semibold",   "Bold", "Heavy", "Black"};
// The weight traits of "UltraLight" to "Black".
inline constexpr double kQLFontDefaultWeights[] = {-0.8f, -0.6f, -0.4f, 0, 0.23f, 0.3f, 0.4f, 0.56f, 0.62f};

inline constexpr double kItalicAngleOfInterface = 12.5;  // degrees

struct SubstituteFamily {
  enum class Kind : uint8_t { SansSerif, Serif, Monospaced };

  std::string_view name;
  std::string_view installed;                // the family that stands for it
  const ReportedMetrics* metrics = nullptr;  // null: the file's own
  // Without the installed family: that of a font with this character, else the user's default of the kind.
  Kind kind = Kind::SansSerif;
  char32_t character = 0;
  float width = 0;  // the trait
};

struct SubstituteFont {
  const SubstituteFamily* family;
  int weight;  // 1, ultra light, to 9, black
  bool isItalic;

  int weightClass() const { return 100 * weight; }  // on the 'wght' axis too
  std::string styleName() const;
};

std::optional<SubstituteFont> FindSubstituteFont(std::string_view name);  // none for the names of other fonts
