// The default cascade list of a face: its fallback fonts, unless a font's user names others.
#include <quillet/QLFontDescriptor.h>
#include <tracery/DRPath.h>

#include "core/Containers.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontTraits.h"
#include "faces/KnownFonts.h"
#include "fonts/fallback/TFallbacksArray.h"
#include "fonts/fallback/TFontFallbacks.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/facereader/OS2.h"

const PLArray* TBaseFont::GetDefaultFallbacks(UIFontFlag ui, uint32_t fallbackOption) const {
  if (!(fallbackOption & kQLFallbackToDefaultFonts)) return nullptr;
  return fDefaultFallbacks[size_t(ui)].get([&] { return CreateFallbacks(ui, fallbackOption, nullptr); });
}

TPLRef<PLArray> TBaseFont::CreateFallbacks(UIFontFlag ui, uint32_t fallbackOption,
                                           const PLArray* languages) const {
  if (!(fallbackOption & kQLFallbackToDefaultFonts)) return nullptr;
  if (ui == UIFontFlag::UserInterface) {
    auto preset = TDescriptorSource::CreatePresetFallbacks(GetPresetFallbacksKey(), languages);
    if (preset && preset->count()) return preset;
  }
  return CreateSystemDefaultFallbacks(GetCSSFamily(ui), languages, ui);
}

TPLRef<PLArray> TBaseFont::CreateSystemDefaultFallbacks(const PLString* family, const PLArray* languages,
                                                        UIFontFlag ui) const {
  const auto fonts = TFontFallbacks::CopyFontFallbacksForLanguages(family, languages);
  return fonts ? PLMake<TFallbacksArray>(*this, *fonts, ui) : nullptr;
}

// All characters that the default fallbacks have. A search that would find nothing is spared.
const PLCharacterSet* TBaseFont::GetDefaultComposite(UIFontFlag ui, uint32_t fallbackOption) const {
  const PLArray* fonts = GetDefaultFallbacks(ui, fallbackOption);
  if (!fonts) return nullptr;
  return fDefaultComposites[size_t(ui)].get([&] {
    if (ui == UIFontFlag::UserInterface && TFontFallbacks::GetPresetList(GetPresetFallbacksKey())) {
      const PLString* name = PLSTR("QLFontDefaultFallbacksComboCharacterSet");
      if (auto preset = TDescriptorSource::CopyPredefinedCharacterSet(name, false)) return preset;
    }
    const TPLMutableCharacterSet composite;
    for (PLTypeRef font : *fonts) {
      const TBaseFont* face = PLCast<QLFontDescriptor>(font)->object.GetBaseFont();
      if (!face) continue;
      const auto repertoire = face->CopyRepertoireRange();
      if (const auto characters = repertoire ? repertoire : face->CopyLogicalCharacterSet())
        composite->add(*characters);
    }
    return PLCharacterSetImmutableCopy(composite);
  });
}

bool TBaseFont::ShouldSkipCascadeList(UIFontFlag ui, uint32_t fallbackOption, const char16_t* characters,
                                      long count) const {
  return !CharacterSetCoversCharacters(GetDefaultComposite(ui, fallbackOption), characters, count);
}

// --- The generic family of a face, as style sheets name it

namespace {

const PLString* FamilyOfDesign(const PLString* design) {
  if (PLEqual(design, kQLFontUIFontDesignSerif)) return PLSTR("ui-serif");
  if (PLEqual(design, kQLFontUIFontDesignMonospaced)) return PLSTR("ui-monospace");
  const bool isRounded =
      PLEqual(design, kQLFontUIFontDesignRounded) || PLEqual(design, kQLFontUIFontDesignCompactRounded);
  return isRounded ? PLSTR("ui-rounded") : PLSTR("default");
}

constexpr bool IsSerifClass(uint32_t familyClass) {
  return (familyClass >= kQLTraitClassOldStyleSerif && familyClass <= kQLTraitClassSlabSerif) ||
         familyClass == kQLTraitClassFreeformSerif;
}

// Whether the letter T is wider at its foot than above it. The I has serifs in some sans-serif fonts too.
bool HasFeet(const TBaseFont& face) {
  constexpr char16_t kLetter = 'T';
  constexpr int kSteps = 100;
  uint16_t glyph;
  if (!face.GetGlyphsForCharacters(&kLetter, &glyph, 1)) return false;
  const auto outline = DRFontCreateGlyphPath(face.GetInitializedGraphicsFont(), glyph, nullptr);
  const DRRect box = DRPathGetBoundingBox(outline);
  const auto widthAt = [&](double height) {
    int width = 0;
    for (int i = 0; i < kSteps; ++i) {
      const DRPoint point{box.origin.x + box.size.width * i / kSteps,
                          box.origin.y + box.size.height * height};
      width += DRPathContainsPoint(outline, point, false);
    }
    return width;
  };
  return widthAt(0.02) > 1.5 * widthAt(0.3);
}

// Most free fonts have no class. They tell the shape of their serifs by PANOSE, are known to fontconfig or
// show it.
bool HasSerifs(const TBaseFont& face) {
  constexpr uint8_t kLatinText = 2, kFirstSerif = 2, kLastSerif = 10;
  const OS2 table(face.CopyTable(Tag("OS/2")));
  const uint8_t kind = table.panose[0], serifs = table.panose[1];
  if (kind == 0 || (kind == kLatinText && serifs < kFirstSerif))
    return XTIsSerifFamily(face.CopyName(kQLFontFamilyNameKey)) || HasFeet(face);
  return kind == kLatinText && serifs <= kLastSerif;
}

}  // namespace

const PLString* TBaseFont::GetCSSFamily(UIFontFlag ui) const {
  const bool isForInterface = ui == UIFontFlag::UserInterface;
  if (const auto design = isForInterface ? GetDesignUITrait() : nullptr) return FamilyOfDesign(design);

  const PLString* const standard = isForInterface ? PLSTR("default") : PLSTR("sans-serif");
  const TTraitsValues* traits = CreateTraitsValues();
  if (!traits) return standard;
  if (traits->symbolic & kQLTraitMonospaced)
    return isForInterface ? PLSTR("ui-monospace") : PLSTR("monospace");
  const uint32_t familyClass = traits->symbolic & kQLTraitClassMask;
  if (IsSerifClass(familyClass) || (!familyClass && HasSerifs(*this)))
    return isForInterface ? PLSTR("ui-serif") : PLSTR("serif");
  switch (familyClass) {
    case kQLTraitClassSansSerif:
      return isForInterface && IsRoundedPostScriptName(fPostScriptName) ? PLSTR("ui-rounded") : standard;
    case kQLTraitClassOrnamental:
      return PLSTR("fantasy");
    case kQLTraitClassScript:
      return PLSTR("cursive");
    default:
      return standard;
  }
}
