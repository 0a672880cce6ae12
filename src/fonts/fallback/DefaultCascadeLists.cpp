// The default cascade lists, as programs see them. They get plain lists: those inside the library must not
// outlive the font that they belong to.
#include <quillet/QLFont.h>
#include <quillet/QLUIFontType.h>

#include "core/Generations.h"
#include "core/TRequestCache.h"
#include "core/locale/Languages.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "fonts/TFont.h"
#include "fonts/fallback/DefaultListOfFace.h"
#include "fonts/fallback/TFontFallbacks.h"

namespace {

PLArrayRef PlainCopy(const PLArray* list) {
  return list ? PLArrayImmutableCopy(PLMake<PLMutableArray>(list)).detach() : nullptr;
}

}  // namespace

PLArrayRef QLFontCopyDefaultCascadeList() {
  const auto descriptor = CreateDescriptorForUIType(kQLUIFontDocument, 0, nullptr);
  const TFont font(descriptor, 0, nullptr, 0u, nullptr);
  return PlainCopy(font.CopyDefaultFallbacks());
}

PLArrayRef QLFontCopyDefaultCascadeListForLanguages(QLFontRef font, PLArrayRef languages) {
  return font ? PlainCopy(font->object.CreateDefaultCascadeList(languages)) : nullptr;
}

PLCharacterSetRef QLFontCopyCharacterSetOfDefaultCascadeListForSystemUIFonts(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  if (!own || !own->IsSystemUIFontAndForShaping()) return nullptr;
  return PLShare(GetDefaultComposite(*own->GetBaseFont(), UIFontFlag::UserInterface, kQLFallbackToAllFonts))
      .detach();
}

PLArrayRef QLFontDescriptorCopyDefaultCascadeListForLanguages(QLFontDescriptorRef descriptor,
                                                              PLArrayRef languages) {
  return QLFontDescriptorCopyDefaultCascadeListForLanguagesWithOption(descriptor, languages, -1);
}

PLArrayRef QLFontDescriptorCopyDefaultCascadeListForLanguagesWithOption(QLFontDescriptorRef descriptor,
                                                                        PLArrayRef languages,
                                                                        int32_t option) {
  const TBaseFont* face = BaseFontOf(descriptor);
  if (!face) return nullptr;
  if (option == kQLFallbackOptionOfFont) {
    const auto own = descriptor->object.CopyAttribute(kIDFallbackOption, kQLFontFallbackOptionAttribute);
    option = int32_t(PLIntegerOf(own).value_or(kQLFallbackToAllFonts));
  }
  const auto ui = descriptor->object.IsSystemUIFont() ? UIFontFlag::UserInterface : UIFontFlag::Document;
  return PlainCopy(CreateFallbacks(*face, ui, uint32_t(option), CreateCanonicalLanguages(languages)));
}

PLDictionaryRef _QLCopyDefaultFontFallbacksDictionary() {
  // Programs expect names: those that are limited to some characters are left out.
  auto families = PLMake<PLMutableDictionary>();
  for (const auto& family : TFontFallbacks::GetDefaultFontFallbacks()->entries()) {
    auto names = PLMake<PLMutableArray>();
    for (PLTypeRef entry : *PLCast<PLArray>(family.value.get())) {
      const auto* dictionary = PLCast<PLDictionary>(entry);
      if (!dictionary || !dictionary->contains(kQLFontNameAttribute)) names->append(entry);
    }
    families->set(family.key.get(), PLArrayImmutableCopy(names).get());
  }
  return PLDictionaryImmutableCopy(families).detach();
}

void _QLClearFontFallbacksCache() {
  TRequestCache().RemoveAll();
  AdvanceLocaleChangedCount();
  TGenerationSeed::Advance();
  TGenerationSeed::Advance();
}
