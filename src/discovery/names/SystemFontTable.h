// A font of the user interface has four identities: its type, its text style, its hidden name, which begins
// with "." and is in no list of fonts, and its stash index. One table ties them together.
#pragma once

#include <quillet/QLUIFontType.h>

#include <span>

#include "discovery/names/FontIndex.h"
#include "platform/plinth/PLString.h"

// Fonts of one family are made by one recipe.
enum class SystemFamily : uint8_t {
  None,
  TextStyle,
  // The designs.
  Default,
  Compact,
  Core,
  Rounded,
  CompactRounded,
  Condensed,
  CoreCondensed,
  Serif,
  Monospaced,
  Soft,
  CompactSoft,
  // Fallback fonts.
  SimplifiedChinese,
  TraditionalChinese,
  HongKongChinese,
  MacaoChinese,
  Japanese,
  Korean,
  Arabic,
  Thai,
  Urdu,
  Indic,
  Symbols,
  SerifFallback,
  SystemFallback,
};

struct SystemFont {
  SystemFamily family = SystemFamily::None;
  PLString name{u""};
  TLocalTrait fontIndex;  // that of a text style depends on the platform: see FindTextStyle
  QLFontUIFontType type = kQLUIFontNone;
  PLString textStyle{u""};  // of fonts that have a type

  // A text style is a base style with symbolic traits: bold, italic, condensed, tight or loose leading.
  QLFontUIFontType baseStyle = kQLUIFontNone;
  uint32_t variant = 0;

  uint32_t stashIndex() const;
  double width() const {  // the trait
    return family == SystemFamily::Condensed || family == SystemFamily::CoreCondensed ? -0.2 : 0;
  }
  bool isFallback() const { return family >= SystemFamily::SimplifiedChinese; }
  // It keeps its light weight whatever the language.
  bool isAlwaysLight() const { return type == kQLUIFontThinAlways || type == kQLUIFontUltraLightAlways; }
};

std::span<const SystemFont> AllSystemFonts();  // by stash index; some indexes have no font

// Null when there is none.
const SystemFont* SystemFontNamed(const PLString* name);
const SystemFont* SystemFontOfType(uint32_t type);
const SystemFont* SystemFontOfTextStyle(const PLString* style);
const SystemFont* SystemFontIn(SystemFamily family, TLocalTrait fontIndex);

inline const PLString* NameOf(const SystemFont* font) { return font ? &font->name : nullptr; }

QLFontUIFontType MapTextStyleValue(const PLString* style);  // kQLUIFontDocument for unknown styles

const PLString* FamilyName(SystemFamily family);        // hidden, like the names of its fonts
SystemFamily FamilyOfUIDesign(const PLString* design);  // None for unknown designs
const PLString* UIDesignOfFamily(SystemFamily family);  // null for families of no design of their own
