#include "platform/substitutes/SubstitutionTable.h"

#include <algorithm>

namespace {

using enum SubstituteFamily::Kind;

constexpr const ReportedMetrics *kDefault = &kDefaultDesignMetrics, *kCompact = &kCompactDesignMetrics;

constexpr SubstituteFamily kSubstituteFamilies[] = {
    // The designs of the interface.
    {".ZRKX", "Inter", kDefault},
    {".ZRKXFallback", "Inter", kDefault},
    {".ZRKXUltraCompressed", "Roboto Condensed", kDefault, SansSerif, 0, -0.5f},
    {".ZRKXExtraCompressed", "Roboto Condensed", kDefault, SansSerif, 0, -0.4f},
    {".ZRKXCompressed", "Roboto Condensed", kDefault, SansSerif, 0, -0.3f},
    {".ZRKXCondensed", "Roboto Condensed", kDefault, SansSerif, 0, -0.2f},
    {".ZRKXSemiCondensed", "Roboto Condensed", kDefault, SansSerif, 0, -0.1f},
    {".ZRKXCoreSemiCondensed", "Roboto Condensed", kDefault, SansSerif, 0, -0.1f},
    {".ZRKXSemiExpanded", "Inter", kDefault, SansSerif, 0, 0.1f},
    {".ZRKXExpanded", "Inter", kDefault, SansSerif, 0, 0.2f},
    {".ZRKXExtraExpanded", "Inter", kDefault, SansSerif, 0, 0.3f},
    {".ZRKXRounded", "Quicksand", kDefault},
    {".ZRKXSoft", "Quicksand", kDefault},
    {".ZRCompact", "Roboto", kCompact},
    {".ZRCompactRounded", "Quicksand", kCompact},
    {".ZRCompactSoft", "Quicksand", kCompact},
    {".ZRSerif", "Vollkorn", &kSerifDesignMetrics, Serif},
    {".ZRMono", "JetBrains Mono", kDefault, Monospaced},

    // Its fonts for other scripts.
    {".ZRArabic", "Noto Sans Arabic UI", &kArabicMetrics, SansSerif, U'ب'},
    {".ZRArmenian", "Noto Sans Armenian", nullptr, SansSerif, U'ա'},
    {".ZRGeorgian", "Noto Sans Georgian", nullptr, SansSerif, U'ა'},
    {".ZRHebrew", "Noto Sans Hebrew", nullptr, SansSerif, U'א'},
    {".ZRUrdu", "Noto Nastaliq Urdu", nullptr, SansSerif, U'ے'},
    {".ZRThai", "Noto Sans Thai UI", nullptr, SansSerif, U'ก'},
    {".ZRThaiVarnel", "Noto Looped Thai UI", nullptr, SansSerif, U'ก'},
    {".ZRDevanagari", "Noto Sans Devanagari UI", nullptr, SansSerif, U'क'},
    {".MorrowIndia", "Noto Sans Devanagari UI", nullptr, SansSerif, U'क'},
    {".MorrowTamil", "Noto Sans Tamil", nullptr, SansSerif, U'க'},
    {".MorrowMalayalam", "Noto Sans Malayalam", nullptr, SansSerif, U'ക'},
    {".ZRKhmer", "Noto Sans Khmer", &kKhmerMetrics, SansSerif, U'ក'},
    {".ZRJapanese", "Noto Sans CJK JP", &kJapaneseMetrics, SansSerif, U'あ'},
    {".ZRJapaneseAux", "Noto Sans CJK JP", &kJapaneseMetrics, SansSerif, U'あ'},
    {".ZRKorean", "Noto Sans CJK KR", &kKoreanMetrics, SansSerif, U'가'},

    // Symbols, and text fonts that the interface falls back on.
    {".ZRSymbols", "Noto Sans Math", kDefault, SansSerif, U'∀'},
    {".ZRSigns", "Noto Sans Symbols", kDefault, SansSerif, U'⚙'},
    {".ZRMoreSigns", "Noto Sans Symbols2", kDefault, SansSerif, U'☑'},
    {".ZRDingbats", "DejaVu Sans", kDefault, SansSerif, U'✁'},
    {".ZRBraille", "DejaVu Sans", nullptr, SansSerif, U'⠁'},
    {".ZRSerifText", "Liberation Serif", nullptr, Serif},
    {".Keyboard", "Inter", kDefault},
    {"Quarry", "DejaVu Sans Mono", nullptr, Monospaced},
};

// The Chinese families end in their region: ".TesseraSC", ".TesseraUITextHK".
constexpr std::string_view kChineseFamilies[] = {".Tessera", ".TesseraUIText", ".TesseraUIDisplay",
                                                 ".CJKSymbolsFallback"};
constexpr SubstituteFamily kChineseRegions[] = {
    {"SC", "Noto Sans CJK SC", nullptr, SansSerif, U'们'},
    {"TC", "Noto Sans CJK TC", nullptr, SansSerif, U'們'},
    {"HK", "Noto Sans CJK HK", nullptr, SansSerif, U'們'},
    {"MO", "Noto Sans CJK HK", nullptr, SansSerif, U'們'},
};

constexpr int kRegularWeight = 4;

const SubstituteFamily* FamilyNamed(std::string_view name) {
  for (const SubstituteFamily& family : kSubstituteFamilies) {
    if (family.name == name) return &family;
  }
  for (const SubstituteFamily& region : kChineseRegions) {
    if (!name.ends_with(region.name)) continue;
    name.remove_suffix(region.name.size());
    return std::ranges::count(kChineseFamilies, name) ? &region : nullptr;
  }
  return nullptr;
}

bool RemoveSuffix(std::string_view& text, std::string_view suffix) {
  if (!text.ends_with(suffix)) return false;
  text.remove_suffix(suffix.size());
  return true;
}

}  // namespace

std::string SubstituteFont::styleName() const {
  if (isItalic && weight == kRegularWeight) return "Italic";
  return std::string(kWeightWords[weight - 1]) + (isItalic ? " Italic" : "");
}

std::optional<SubstituteFont> FindSubstituteFont(std::string_view name) {
  if (!name.starts_with('.') && !name.starts_with("Quarry-")) return std::nullopt;
  if (const size_t last = name.find_last_not_of("0123456789"); last + 1 < name.size() && name[last] == 'G')
    name = name.substr(0, last);
  const size_t hyphen = name.find('-');
  const SubstituteFamily* family = FamilyNamed(name.substr(0, hyphen));
  if (!family) return std::nullopt;

  std::string_view style = hyphen == name.npos ? std::string_view() : name.substr(hyphen + 1);
  const bool isItalic = RemoveSuffix(style, "Italic");
  if (style.empty()) return SubstituteFont{family, kRegularWeight, isItalic};
  const auto word = std::ranges::find(kWeightWords, style == "Ultralight" ? kWeightWords[0] : style);
  if (word == std::end(kWeightWords)) return std::nullopt;
  return SubstituteFont{family, int(word - kWeightWords) + 1, isItalic};
}
