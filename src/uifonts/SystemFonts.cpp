#include "uifonts/SystemFonts.h"

#include <quillet/QLFontDescriptor.h>

#include "fontdiscovery/TDescriptorSource.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"

PL_STRING_CONSTANT(kSystemUISynthetic, ".KestrelSystemUIFont");

// Not built yet: the types beyond these two, and a font of the interface's own.
TPLRef<QLFontDescriptor> TDescriptorSource::CreateDescriptorForUIType(uint32_t type, double size,
                                                                      const PLString* language) {
  enum { kUserFont = 0, kSystemFont = 2 };
  if (type != kUserFont && type != kSystemFont) return nullptr;
  const auto name = CopyDefaultFontName(XTDefaultFamily::SansSerif);
  if (!name) return nullptr;
  if (size == 0) size = type == kUserFont ? 12 : 13;
  const uint32_t options = type == kUserFont ? 0x14 : uint32_t(kDescriptorSystemUIRequest);
  if (!language) return TPLBase_NEW<QLFontDescriptor>(name.get(), size, options);
  const auto attributes = PLDictionary::Make({{kQLFontNameAttribute, name.get()},
                                              {kQLFontSizeAttribute, PLNumber::Make(size).get()},
                                              {kQLFontDescriptorLanguageAttribute, language}});
  return TPLBase_NEW<QLFontDescriptor>(attributes.get(), options);
}

TPLRef<QLFontDescriptor> TDescriptorSource::CopyPossibleSystemUIFontDescriptor(
    TPLRef<QLFontDescriptor> descriptor, UIFontFlag ui) {
  if (!descriptor || ui != UIFontFlag::UserInterface) return descriptor;
  return TPLBase_NEW<QLFontDescriptor>(descriptor->object, uint32_t(kDescriptorSystemUI));
}

void QLFontLogSystemFontNameRequest(PLStringRef name) {
  PLLog(PLLogLevel::Notice,
        "Quillet note: Client requested name \"%@\", it will get %@ rather than the intended font. All "
        "system UI font access should be through proper APIs such as QLFontCreateUIFontForLanguage().",
        name, TDescriptorSource::CopyDefaultFontName(XTDefaultFamily::Serif).get());
  [[maybe_unused]] static const bool hintGiven = [] {
    PLLog(PLLogLevel::Notice, "Quillet note: Set a breakpoint on %s to debug.",
          "QLFontLogSystemFontNameRequest");
    return true;
  }();
}

// Not built yet: the fonts of the interface, each put together of several faces by a recipe.
const PLString* TDescriptorSource::TextStyleForUIFontName(const PLString*) { return nullptr; }
TPLRef<QLFontDescriptor> TDescriptorSource::CopySplicedDescriptorForName(const PLString*,
                                                                         const SystemFontWishes&) {
  return nullptr;
}
TPLRef<PLArray> TDescriptorSource::CopySplicedDescriptorsForRequest(const PLDictionary*, uint32_t,
                                                                    const SystemFontWishes&) {
  return nullptr;
}
TPLRef<QLFontDescriptor> TDescriptorSource::CreateDescriptorForUIFontDesign(const PLString*,
                                                                            const PLDictionary*, uint32_t,
                                                                            const SystemFontWishes&) {
  return nullptr;
}
const PLString* TDescriptorSource::FindFontNameForTextStyle(const PLString*, const PLDictionary*,
                                                            TPLRef<PLString>*) {
  return nullptr;
}
const PLString* TDescriptorSource::FindFontNameForNameAndTrait(const PLString*, uint32_t, uint32_t,
                                                               uint32_t) {
  return nullptr;
}
const PLString* TDescriptorSource::GetUIFontFamilyNameForDesign(const PLString*) { return nullptr; }
TPLRef<PLArray> TDescriptorSource::FontNamesForFamily(const PLString*) { return nullptr; }
TPLRef<PLCharacterSet> TDescriptorSource::CopyPredefinedCharacterSet(const PLString*, bool) {
  return nullptr;
}
bool SystemUIFontAttributesForSymbolicTraits(PLMutableDictionary&, uint32_t, uint32_t, const TDescriptor&) {
  return false;
}

// Not built yet: the recipes, and the faces that they are made of.
TPLRef<TBaseFont> CreateSplicedFont(const PLURL*) { return nullptr; }
TPLRef<TBaseFont> CopyOpticalSizeComponent(const TBaseFont*, double) { return nullptr; }
const TBaseFont* GetTenuousComponentFont(const TBaseFont*) { return nullptr; }
TPLRef<TBaseFont> CreateTenuousComponentFont(const TBaseFont&, const PLDictionary*) { return nullptr; }
TPLRef<TBaseFont> CreateTenuousComponentFont(const TBaseFont&, double) { return nullptr; }

// Not built yet: restrictions. The whole font stands in.
TPLRef<TBaseFont> CreateComponentFont(const TBaseFont* font, const PLDictionary*) { return PLShare(font); }
