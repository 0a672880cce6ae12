#include "uifonts/ExternalNames.h"

#include <quillet/QLSystemFont.h>

#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"
#include "fonts/TFont.h"

// --- The system font

namespace {

struct PublicName {
  QLFontUIFontType type;
  PLString name;
};

// A name that stands twice leads to the first of its types.
constinit const PublicName kPublicNames[] = {
    {kQLUIFontSystemUltraLight, PLString(u"KestrelSystemUIFontUltraLight")},
    {kQLUIFontSystemThin, PLString(u"KestrelSystemUIFontThin")},
    {kQLUIFontSystemLight, PLString(u"KestrelSystemUIFontLight")},
    {kQLUIFontSystem, PLString(u"KestrelSystemUIFont")},
    {kQLUIFontSystemMedium, PLString(u"KestrelSystemUIFontMedium")},
    {kQLUIFontSystemSemibold, PLString(u"KestrelSystemUIFontDemi")},
    {kQLUIFontSystemBold, PLString(u"KestrelSystemUIFontBold")},
    {kQLUIFontSystemHeavy, PLString(u"KestrelSystemUIFontHeavy")},
    {kQLUIFontSystemBlack, PLString(u"KestrelSystemUIFontBlack")},
    {kQLUIFontSystemUltraLightItalic, PLString(u"KestrelSystemUIFontUltraLightItalic")},
    {kQLUIFontSystemThinItalic, PLString(u"KestrelSystemUIFontThinItalic")},
    {kQLUIFontSystemLightItalic, PLString(u"KestrelSystemUIFontLightItalic")},
    {kQLUIFontSystemItalic, PLString(u"KestrelSystemUIFontItalic")},
    {kQLUIFontSystemMediumItalic, PLString(u"KestrelSystemUIFontMediumItalic")},
    {kQLUIFontSystemSemiboldItalic, PLString(u"KestrelSystemUIFontDemiItalic")},
    {kQLUIFontSystemBoldItalic, PLString(u"KestrelSystemUIFontBoldItalic")},
    {kQLUIFontSystemHeavyItalic, PLString(u"KestrelSystemUIFontHeavyItalic")},
    {kQLUIFontSystemBlackItalic, PLString(u"KestrelSystemUIFontBlackItalic")},
    {kQLUIFontSystemEmphasized, PLString(u"KestrelSystemUIFontBold")},
    {kQLUIFontSystemEmphasizedItalic, PLString(u"KestrelSystemUIFontBoldItalic")},
};

const SystemFont* SystemFontWithPublicName(const PLString* name) {
  for (const PublicName& row : kPublicNames) {
    if (PLEqual(&row.name, name)) return SystemFontOfType(row.type);
  }
  return nullptr;
}

const PLString* OrdinaryFontLike(const SystemFont& font) {
  const bool isBold = font.fontIndex.weight >= TWeight::Semibold;
  if (font.fontIndex.isItalic()) return isBold ? PLSTR("NotoSans-BoldItalic") : PLSTR("NotoSans-Italic");
  return isBold ? PLSTR("NotoSans-Bold") : PLSTR("NotoSans-Regular");
}

}  // namespace

bool HasSystemFontPrefix(const PLString* name) {
  return name && name->view().starts_with(u"KestrelSystemUIFont");
}

const PLString* FullNameForSynthetic(const PLString* name) {
  return PLEqual(name, kSystemUISynthetic) ? PLSTR(".KestrelSystemUIFontRegular") : name;
}

const PLString* FallbackFontNameForName(const PLString* publicName, bool visible) {
  const SystemFont* font = SystemFontWithPublicName(publicName);
  return font && !visible ? OrdinaryFontLike(*font) : NameOf(font);
}

const PLString* ExternalFontNameForTextStyle(const PLString* style, bool visible) {
  const auto* row = std::ranges::find(kPublicNames, MapTextStyleValue(style), &PublicName::type);
  if (row == std::end(kPublicNames)) return nullptr;
  return visible ? &row->name : FallbackFontNameForName(&row->name, false);
}

// --- Its fonts for other scripts

namespace {

constexpr std::string_view kExternalPrefix = "KestrelExternalUIFont";

// The families of a script. Names go on with "-" and a weight word.
struct ScriptFamilies {
  std::string_view hidden;
  std::string_view external;  // after the prefix
  std::string_view ordinary;  // has a regular and a bold face
};

constexpr ScriptFamilies kScriptFamilies[] = {
    {".ZRArabic", "Arabic", "NotoSansArabic"},
    {".ZRArmenian", "Armenian", "NotoSansArmenian"},
    {".ZRHebrew", "Hebrew", "NotoSansHebrew"},
    {".ZRGeorgian", "Georgian", "NotoSansGeorgian"},
    {".TesseraSC", "SimplifiedChinese", "NotoSansCJKsc"},
    {".TesseraTC", "TraditionalChinese", "NotoSansCJKtc"},
    {".TesseraHK", "HongKongChinese", "NotoSansCJKhk"},
    {".TesseraMO", "MacaoChinese", "NotoSansCJKhk"},
    {".ZRJapanese", "Japanese", "NotoSansCJKjp"},
    {".ZRKorean", "Korean", "NotoSansCJKkr"},
    {".ZRUrdu", "Nastaliq", "NotoNastaliqUrdu"},
    {".KestrelUrduFont", "Nastaliq", "NotoNastaliqUrdu"},
    {".TesseraUITextSC", "SimplifiedChinese", "NotoSansCJKsc"},
    {".TesseraUITextTC", "TraditionalChinese", "NotoSansCJKtc"},
    {".TesseraUITextHK", "HongKongChinese", "NotoSansCJKhk"},
    {".TesseraUITextMO", "MacaoChinese", "NotoSansCJKhk"},
    {".TesseraUIDisplaySC", "SimplifiedChinese", "NotoSansCJKsc"},
    {".TesseraUIDisplayTC", "TraditionalChinese", "NotoSansCJKtc"},
    {".TesseraUIDisplayHK", "HongKongChinese", "NotoSansCJKhk"},
    {".TesseraUIDisplayMO", "MacaoChinese", "NotoSansCJKhk"},
    {".MorrowIndia", "Indic", "NotoSansDevanagari"},
};

// "-Regular" or "-Bold" for a hyphen and a weight word; null for other text.
const char* OrdinaryStyle(std::string_view style) {
  if (style.empty() || style == "-Ultralight") return "-Regular";
  for (uint32_t index = 0; index < uint32_t(TWeight::Black); ++index) {
    const TWeight weight = TLocalTrait::WeightAt(index);
    if (style.substr(1) == WeightWord(weight)) return weight >= TWeight::Semibold ? "-Bold" : "-Regular";
  }
  return nullptr;
}

}  // namespace

bool HasExternalFontPrefix(const PLString* name) {
  return name && name->view().starts_with(u"KestrelExternalUIFont");
}

bool IsExternalFontName(const PLString* name) {
  return HasExternalFontPrefix(name) || SystemFontWithPublicName(name);
}

TPLRef<PLString> CopyExternalFontNameForName(const PLString* name, bool fromExternal, bool visible) {
  if (!name) return nullptr;
  const std::string text = name->utf8();
  const std::string family = text.substr(0, text.find('-')), style = text.substr(family.size());
  for (const ScriptFamilies& script : kScriptFamilies) {
    const std::string hidden(script.hidden), external = std::string(kExternalPrefix).append(script.external);
    if (family != (fromExternal ? external : hidden)) continue;
    if (visible) return PLString::MakeUTF8((fromExternal ? hidden : external) + style);
    if (const char* ordinary = OrdinaryStyle(style))
      return PLString::MakeASCII(std::string(script.ordinary) + ordinary);
  }
  return PLShare(name);
}

// --- Public functions

PLStringRef QLFontCopyExternalFontName(QLFontRef font, bool visible) {
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return nullptr;
  const auto attribute = PLAdopt(PLObjectOf(QLFontCopyAttribute(font, kQLFontDescriptorTextStyleAttribute)));
  const PLString* style = PLCast<PLString>(attribute);
  if (!style) style = TextStyleForUIFontName(face->GetPostScriptName());
  if (style) return PLShare(ExternalFontNameForTextStyle(style, visible)).detach();
  auto name = CopyExternalFontNameForName(face->GetPostScriptName(), false, visible);
  // A hidden name without a public one: the installed font that stands for it.
  if (name && name->view().starts_with(u'.'))
    name = FRFontCopyPostScriptName(DRFontGetParserFont(face->GetInitializedGraphicsFont()));
  return name.detach();
}

bool QLFontIsExternalFontName(PLStringRef name) { return IsExternalFontName(name); }
