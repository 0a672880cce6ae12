// The fonts of the generic families of CSS.
#include <quillet/QLSystemFont.h>

#include "core/locale/Languages.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontTraits.h"
#include "fonts/TFont.h"
#include "fonts/fallback/TFontFallbacks.h"
#include "platform/faceledger/FaceLedger.h"

namespace {

struct CSSFamily {
  const PLStringRef* name = nullptr;
  // Its own font: the one that the user has configured, or a system font.
  std::optional<XTGenericFamily> configured = std::nullopt;
  QLFontUIFontType type = kQLUIFontNone;
  UIFontFlag ui = UIFontFlag::Document;
  uint32_t requiredTraits = 0;  // of fonts for other languages
};

constexpr CSSFamily kCSSFamilies[] = {
    {.name = &kQLFontCSSFamilySansSerif, .configured = XTGenericFamily::SansSerif},
    {.name = &kQLFontCSSFamilySerif, .configured = XTGenericFamily::Serif},
    {.name = &kQLFontCSSFamilyMonospace,
     .configured = XTGenericFamily::Monospaced,
     .requiredTraits = kQLTraitMonospaced},
    {.name = &kQLFontCSSFamilyCursive, .configured = XTGenericFamily::Cursive},
    {.name = &kQLFontCSSFamilyFantasy, .configured = XTGenericFamily::Fantasy},
    {.name = &kQLFontCSSFamilySystemUI, .type = kQLUIFontSystem, .ui = UIFontFlag::UserInterface},
    {.name = &kQLFontCSSFamilySerifUI, .type = kQLUIFontSerifRegular, .ui = UIFontFlag::UserInterface},
    {.name = &kQLFontCSSFamilyMonospaceUI,
     .type = kQLUIFontMonospacedRegular,
     .ui = UIFontFlag::UserInterface,
     .requiredTraits = kQLTraitMonospaced},
    {.name = &kQLFontCSSFamilyRoundedUI, .type = kQLUIFontRoundedRegular},
};

CSSFamily CSSFamilyNamed(const PLString* name) {
  for (const CSSFamily& family : kCSSFamilies) {
    if (PLEqual(*family.name, name)) return family;
  }
  return {};
}

TPLRef<QLFontDescriptor> CopyNamedFont(const PLString* name, const CSSFamily& family) {
  if (!name) return nullptr;
  return TDescriptorSource().CopySystemFontDescriptorByName(name, family.ui, kNameLookupKeepHiddenNames);
}

// Whether ideographs take two columns of Latin letters. Such fonts have no monospaced trait.
bool HasTwoWidths(const TBaseFont& face) {
  constexpr char16_t kCharacters[] = {'i', 'W', u'\u4E00'};
  uint16_t glyphs[3];
  double widths[3];
  return face.GetGlyphsForCharacters(kCharacters, glyphs, 3) &&
         face.GetUnscaledAdvances(glyphs, widths, AdvanceStride::Widths, 3) && widths[0] == widths[1] &&
         2 * widths[0] == widths[2];
}

bool HasRequiredSymbolicTraits(const CSSFamily& family, const TBaseFont* face) {
  if (!face) return false;
  const bool isForText = family.ui == UIFontFlag::Document;
  const uint32_t missing = family.requiredTraits & ~face->GetSymbolicTraitsInternal();
  return !missing || (isForText && missing == kQLTraitMonospaced && HasTwoWidths(*face));
}

// The first installed font that the family's cascade list has for the language.
TPLRef<QLFontDescriptor> CopyListedFont(const CSSFamily& family, const PLArray& list,
                                        const PLString* language) {
  if (!TDescriptorSource::CanLanguageAffectCascadeList(language)) return nullptr;
  for (PLTypeRef entry : list) {
    const auto* byLanguage = PLCast<PLDictionary>(entry);
    if (auto font = CopyNamedFont(byLanguage ? byLanguage->value<PLString>(language) : nullptr, family))
      return font;
  }
  return nullptr;
}

// The font's fallback for the letters of the language; null when it has them itself.
TPLRef<QLFont> CreateFallbackForLanguage(const QLFontDescriptor* descriptor, const PLString* language) {
  const auto sample = PLAdopt(QLCopySampleStringForLanguage(language, QLFontSampleString::VeryShort));
  if (!sample || !sample->length()) return nullptr;
  const auto font = PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 0, nullptr));
  auto fallback = PLAdopt(QLFontCreateForStringWithLanguage(font, sample, {0, sample->length()}, language));
  return PLEqual(fallback, font) || QLFontIsTailguard(fallback) ? nullptr : fallback;
}

}  // namespace

TPLRef<QLFontDescriptor> CreateDescriptorForCSSFamily(const PLString* name, const PLString* givenLanguage) {
  if (!name) return nullptr;
  if (PLEqual(name, kQLFontCSSFamilyEmoji)) return CopyNamedFont(_QLGetEmojiFontName(false), {});
  if (PLEqual(name, kQLFontCSSFamilyFangSong)) return CopyNamedFont(PLSTR("cwTeXFangSong"), {});

  const PLString* key = PLEqual(name, kQLFontCSSFamilySystemUI) ? PLSTR("default") : name;
  const auto* list = TFontFallbacks::GetDefaultFontFallbacks()->value<PLArray>(key);
  if (!list || !list->count()) return nullptr;
  const CSSFamily family = CSSFamilyNamed(name);
  const auto language = givenLanguage ? LanguageIdentifierByNormalizing(
                                            givenLanguage, LanguageIdentifierNormalizationUsage::Fonts)
                                      : nullptr;

  const auto listed = CopyListedFont(family, *list, language);
  if (HasRequiredSymbolicTraits(family, BaseFontOf(listed))) return listed;

  auto ownName = family.configured ? TDescriptorSource::CopyDefaultFontName(*family.configured)
                                   : PLShare(UIFontNameForUIType(family.type));
  if (!ownName) ownName.Retain(list->at<PLString>(0));
  const auto own = CopyNamedFont(ownName, family);
  if (!own || !language || listed) return own;
  const auto fallback = CreateFallbackForLanguage(own, language);
  if (!HasRequiredSymbolicTraits(family, BaseFontOf(fallback))) return own;
  const auto found = CopyNamedFont(BaseFontOf(fallback)->GetPostScriptName(), family);
  return found ? found : own;
}

QLFontDescriptorRef QLFontDescriptorCreateForCSSFamily(PLStringRef family, PLStringRef language) {
  return CreateDescriptorForCSSFamily(family, language).detach();
}
