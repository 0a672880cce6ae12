// The names and supported languages of a font: its face answers.
#include <quillet/QLFont.h>

#include "core/locale/Languages.h"
#include "faces/FontNameTable.h"
#include "faces/features/FeatureNames.h"
#include "fonts/TFont.h"

namespace {

// The language is set to null before anything is tested, so a caller who passes a variable finds
// no stale pointer in it when the font has no face or the key is null. Both the name and the
// language leave through detach(), so the caller owns each of them and has to release it.
PLStringRef CopyLocalized(QLFontRef font, PLStringRef key, PLArrayRef languages, PLStringRef* language) {
  if (language) *language = nullptr;
  const TBaseFont* face = BaseFontOf(font);
  if (!face || !key) return nullptr;
  TPLRef<PLString> found;
  auto name = face->CopyLocalizedName(key, languages, &found);
  if (language) *language = found.detach();
  return name.detach();
}

}  // namespace

PLStringRef QLFontCopyPostScriptName(QLFontRef font) {
  return QLFontCopyName(font, kQLFontPostScriptNameKey);
}
PLStringRef QLFontCopyFamilyName(QLFontRef font) { return QLFontCopyName(font, kQLFontFamilyNameKey); }
PLStringRef QLFontCopyFullName(QLFontRef font) { return QLFontCopyName(font, kQLFontFullNameKey); }

// Passes no list of languages and doesn't ask which language was chosen, which is where it parts
// from QLFontCopyFullName: that one goes through CopyName without localization.
PLStringRef QLFontCopyDisplayName(QLFontRef font) {
  return CopyLocalized(font, kQLFontFullNameKey, nullptr, nullptr);
}

PLStringRef QLFontCopyName(QLFontRef font, PLStringRef key) {
  const TBaseFont* face = BaseFontOf(font);
  return face && key ? face->CopyName(key).detach() : nullptr;
}

PLStringRef QLFontCopyLocalizedName(QLFontRef font, PLStringRef key, PLStringRef* language) {
  return CopyLocalized(font, key, nullptr, language);
}

PLStringRef QLFontCopyLocalizedNameWithLanguages(QLFontRef font, PLStringRef key, PLArrayRef languages,
                                                 PLStringRef* language) {
  // CopyLocalized takes a null list to mean that the caller named no languages. Here the list is
  // required, so a null one is turned into a null key, which CopyLocalized refuses after it has
  // cleared the language.
  return CopyLocalized(font, languages ? key : nullptr, languages, language);
}

PLStringRef QLFontCopyLocalizedNameByIDWithLanguages(QLFontRef font, uint32_t nameID, PLArrayRef languages,
                                                     PLStringRef* language) {
  if (language) *language = nullptr;
  const TBaseFont* face = BaseFontOf(font);
  if (!face || !languages) return nullptr;
  // An empty list becomes null and is not normalized. A null list doesn't get this far.
  const auto wanted = languages->count() ? CreateNormalizedLanguages(languages) : nullptr;
  auto name = CopyLocalizedFontNameInternal(face->GetGraphicsFontForNames(), nullptr, int(nameID), wanted);
  if (language) *language = name.language.detach();
  return name.text.detach();
}

PLStringRef QLFontCopyOTName(QLFontRef font, int32_t code, uint32_t* entryIndex) {
  // Only negative codes are looked up. For 0 and above the result is null, and entryIndex is left
  // as the caller had it.
  return BaseFontOf(font) && code < 0 ? CopyStaticOTFeatureName(code, entryIndex).detach() : nullptr;
}

PLArrayRef QLFontCopySupportedLanguages(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CopyLocales().detach() : nullptr;
}

bool QLFontSupportsConnectedLanguage(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face && face->SupportsConnectedLanguage();
}
