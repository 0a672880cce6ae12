/*
 * Holds the one constant table of system fonts, whose rows come from an included list, and answers
 * look-ups in it. An index over the table is built on first use: dictionaries lead from names and
 * text styles to row numbers, and an array leads from types to rows. Look-ups by family, weight
 * and slant search the table itself. The remaining functions are thin steps on top of these
 * look-ups and turn a missing font into null, an empty optional or kQLUIFontDocument.
 */
#include "discovery/names/SystemFontTable.h"

#include <array>

#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontTraits.h"
#include "platform/plinth/PLFormat.h"

namespace {

// Looks for each word anywhere in the text, so words may be run together in any order:
// "ShortEmphasized" gives tight leading and bold.
constexpr uint32_t TraitsOfVariantWords(std::string_view words) {
  const auto trait = [&](std::string_view word, uint32_t bit) {
    return words.find(word) != words.npos ? bit : 0;
  };
  return trait("Short", kQLTraitTightLeading) | trait("Tall", kQLTraitLooseLeading) |
         trait("Emphasized", kQLTraitBold) | trait("Italic", kQLTraitItalic) |
         trait("Condensed", kQLTraitCondensed);
}

// clang-format off
#define STYLE_ROW(style, base, traits) \
  {SystemFamily::TextStyle, PLString(u".KestrelSystemUIFont" #style), {}, kQLUIFont##style, \
   PLString(u"UIQLFontTextStyle" #style), kQLUIFont##base, traits}
// Only the words before the base become traits. TEXT_STYLE(Short, Headline) makes a row of type
// kQLUIFontShortHeadline with kQLUIFontHeadline as its base and tight leading as its variant.
#define TEXT_STYLE(words, base) STYLE_ROW(words##base, base, TraitsOfVariantWords(#words))
#define BOLD_TEXT_STYLE(style, base) STYLE_ROW(style, base, kQLTraitBold)
// Rows made by this macro and by NAMED leave baseStyle and variant at their defaults, so they are
// no variants of a text style.
#define TYPED(type, family, weight, slant, style, suffix) \
  {SystemFamily::family, PLString(u".KestrelSystemUIFont" suffix), {TWeight::weight, TSlant::slant}, \
   kQLUIFont##type, PLString(u"" style)}
#define NAMED(family, weight, slant, name) \
  {SystemFamily::family, PLString(u"" name), {TWeight::weight, TSlant::slant}}
// clang-format on

constinit const SystemFont kSystemFonts[] = {
#include "discovery/names/SystemFontTable.inc"
};
// A row's position is its stash index, so a row put in or taken out renumbers those after it. The
// count notices that, but not two rows that change places.
static_assert(std::size(kSystemFonts) == 388);

#undef STYLE_ROW
#undef TEXT_STYLE
#undef BOLD_TEXT_STYLE
#undef TYPED
#undef NAMED

// These also go by their names with a "1" at the end.
constexpr QLFontUIFontType kTypesWithAlias[] = {kQLUIFontHeadline,          kQLUIFontShortHeadline,
                                                kQLUIFontEmphasizedSubhead, kQLUIFontSubhead,
                                                kQLUIFontItalicSubhead,     kQLUIFontShortEmphasizedSubhead,
                                                kQLUIFontShortSubhead,      kQLUIFontShortItalicSubhead};

struct SystemFontIndex {
  SystemFontIndex() {
    for (const SystemFont& font : kSystemFonts) {
      // Rows of no family only hold a place, so that the indexes after them stay put.
      if (font.family != SystemFamily::None) add(font, &font.name, &font.textStyle);
      if (font.type != kQLUIFontNone) byType[font.type] = &font;
    }
    // This must follow the loop above, which fills byType. Each type in the list needs a row,
    // because the pointer is used unchecked.
    for (const QLFontUIFontType type : kTypesWithAlias) {
      const SystemFont& font = *byType[type];
      // The alias gets the same stash index as the plain name, so both lead to one row.
      add(font, PLFormat("%@1", &font.name), PLFormat("%@1", &font.textStyle));
    }
  }
  void add(const SystemFont& font, const PLString* name, const PLString* style) {
    const auto index = PLNumber::Make(font.stashIndex());
    byName.set(name, index);
    if (style->length()) byTextStyle.set(style, index);
  }

  // The index is never destroyed, so pointers into it stay good while the program exits. The
  // static makes sure that it is built once, even if several threads ask first.
  static const SystemFontIndex& Shared() {
    static const auto& index = *new SystemFontIndex;
    return index;
  }
  static const SystemFont* Find(const PLDictionary& indexes, const PLString* key) {
    const auto* index = indexes.value<PLNumber>(key);
    return index ? &kSystemFonts[index->integer()] : nullptr;
  }

  PLMutableDictionary byName, byTextStyle;  // to stash indexes
  // A type is used as a position here, so no type in the table may be greater than
  // kQLUIFontPreferredSizeBold.
  std::array<const SystemFont*, kQLUIFontPreferredSizeBold + 1> byType{};
};

// Fonts whose names don't lead back to their text styles. A descriptor of such a name has no text style.
bool NameHidesTextStyle(const SystemFont& font) {
  return font.baseStyle == kQLUIFontExtraLargeTitle || font.baseStyle == kQLUIFontExtraLargeTitle2 ||
         font.type == kQLUIFontCompactBold || font.type == kQLUIFontCompactBoldItalic ||
         font.type == kQLUIFontCoreBoldItalic;
}

}  // namespace

// Works only on an element of kSystemFonts itself. A copy of a row has no meaningful distance from
// the start of the table.
uint32_t SystemFont::stashIndex() const { return uint32_t(this - kSystemFonts); }

std::span<const SystemFont> AllSystemFonts() { return kSystemFonts; }

// Every look-up of a font by name comes by here.
const SystemFont* SystemFontNamed(const PLString* name) {
  // Hidden names begin with a dot, so other names are turned away before the index is touched or
  // built.
  if (!name || !name->view().starts_with(u'.')) return nullptr;
  return SystemFontIndex::Find(SystemFontIndex::Shared().byName, name);
}

const SystemFont* SystemFontOfType(uint32_t type) {
  const auto& fonts = SystemFontIndex::Shared().byType;
  // Any number may come in: one past the end of the array and one without a row both give null.
  return type < fonts.size() ? fonts[type] : nullptr;
}

const SystemFont* SystemFontOfTextStyle(const PLString* style) {
  return style ? SystemFontIndex::Find(SystemFontIndex::Shared().byTextStyle, style) : nullptr;
}

// The emphasized fonts are as heavy as the bold ones, but are not what a weight means.
const SystemFont* SystemFontIn(SystemFamily family, TLocalTrait fontIndex) {
  // Takes the first match, so the order of the table decides if rows share a family, weight and
  // slant.
  const auto* found = std::ranges::find_if(kSystemFonts, [&](const SystemFont& font) {
    return font.family == family && font.fontIndex == fontIndex && font.type != kQLUIFontSystemEmphasized &&
           font.type != kQLUIFontSystemEmphasizedItalic;
  });
  return found != std::end(kSystemFonts) ? found : nullptr;
}

QLFontUIFontType MapTextStyleValue(const PLString* style) {
  const SystemFont* font = SystemFontOfTextStyle(style);
  return font ? font->type : kQLUIFontDocument;
}

const PLString* UIFontNameForUIType(uint32_t type) { return NameOf(SystemFontOfType(type)); }

std::optional<uint32_t> StashIndexForFontName(const PLString* name) {
  const SystemFont* font = SystemFontNamed(name);
  return font ? std::optional(font->stashIndex()) : std::nullopt;
}

const PLString* TextStyleForUIFontName(const PLString* name) {
  const SystemFont* font = SystemFontNamed(name);
  // Rows without a type, such as those made by NAMED, give null.
  return font && font->type != kQLUIFontNone && !NameHidesTextStyle(*font) ? &font->textStyle : nullptr;
}
