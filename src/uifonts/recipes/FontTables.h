// The physical fonts that system fonts are made of. The substitution table finds installed fonts for them.
#pragma once

#include "discovery/names/FontIndex.h"
#include "platform/plinth/PLFormat.h"
#include "platform/substitutes/SubstitutionTable.h"

// Names one physical font and the metrics to report for it. Nothing here tests whether such a font
// is installed.
struct TFontInfo {
  TPLRef<PLString> postScriptName;
  ReportedMetrics metrics;  // zeros where they are the file's own
};

// A family of physical fonts.
struct TFontTable {
  // The part of the PostScript name before the hyphen. The tables below point it at string
  // literals, so nothing has to own it.
  const char* family;
  ReportedMetrics metrics = {};

  // Builds the name from family, weight word and slant: kFontMono at bold italic gives
  // ".ZRMono-BoldItalic". It adds "Italic" for any italic index, also in tables without italics,
  // so callers must make the index upright for those. The metrics are the same for all weights and
  // both slants.
  TFontInfo operator[](TLocalTrait index) const {
    return {PLFormat("%s-%s%s", family, WeightWord(index.weight), index.isItalic() ? "Italic" : ""), metrics};
  }
};

// --- Designs

inline constexpr TFontTable kFont2XPro{".ZRKX", kDefaultDesignMetrics};
inline constexpr TFontTable kFont2XCompact{".ZRCompact", kCompactDesignMetrics};
// Serves twice: for text styles with the condensed trait, and as entry 4 of kFontWidths.
inline constexpr TFontTable kFontInfoSemiCondensed{".ZRKXSemiCondensed", kDefaultDesignMetrics};
inline constexpr TFontTable kFontInfoCoreSemiCondensed{".ZRKXCoreSemiCondensed", kDefaultDesignMetrics};
inline constexpr TFontTable kFontMono{".ZRMono", kDefaultDesignMetrics};
inline constexpr TFontTable kFontSerif{".ZRSerif", kSerifDesignMetrics};
// These have no italics.
inline constexpr TFontTable kFontProRounded{".ZRKXRounded", kDefaultDesignMetrics};
// Text styles index the two rounded tables with a weight alone, which drops a wished italic.
inline constexpr TFontTable kFontCompactRounded{".ZRCompactRounded", kCompactDesignMetrics};
inline constexpr TFontTable kFontSoftPro{".ZRKXSoft", kDefaultDesignMetrics};
inline constexpr TFontTable kFontSoftCompact{".ZRCompactSoft", kCompactDesignMetrics};
// The default design by width class. Only the standard width has italics.
inline constexpr TFontTable kFontWidths[] = {
    {".ZRKXUltraCompressed"}, {".ZRKXExtraCompressed"}, {".ZRKXCompressed"},
    {".ZRKXCondensed"},       kFontInfoSemiCondensed,   kFont2XPro,
    {".ZRKXSemiExpanded"},    {".ZRKXExpanded"},        {".ZRKXExtraExpanded"}};

// --- Fallback fonts

inline constexpr TFontTable kFontDefaultFallback{".ZRKXFallback", kDefaultDesignMetrics};
inline constexpr TFontTable kFontZRArabic{".ZRArabic", kArabicMetrics};
inline constexpr TFontTable kFontJapanese0{".ZRJapanese", kJapaneseMetrics};
// Without metrics here, an optical component of the font gets no cap height entry, since zeros are
// left out.
inline constexpr TFontTable kFontJapaneseAux{".ZRJapaneseAux"};
inline constexpr TFontTable kFontKorean0{".ZRKorean", kKoreanMetrics};
inline constexpr TFontTable kFontThai{".ZRThai"};
inline constexpr TFontTable kFontThaiVarnel{".ZRThaiVarnel"};
inline constexpr TFontTable kFontUrdu{".ZRUrdu"};
inline constexpr TFontTable kFontDevanagari{".ZRDevanagari"};
inline constexpr TFontTable kFontIndia{".MorrowIndia"};
inline constexpr TFontTable kFontTamil{".MorrowTamil"};
inline constexpr TFontTable kFontTamilAlt{".MorrowTamilAlt"};
inline constexpr TFontTable kFontMalayalam{".MorrowMalayalam"};
inline constexpr TFontTable kFontSerifText{".ZRSerifText"};
