// Functions of faces and descriptors that are declared but not written yet: each answers "none", or does
// what tests of others need. They are weak, so the real ones take their place as they come. When all have
// come, this file goes.
#include "fontdiscovery/DescriptorSorting.h"
#include "fontdiscovery/FontTraits.h"
#include "fontdiscovery/TDescriptorSource.h"
#include "fonts/face/FontNameTable.h"
#include "fonts/sized/TASCIIDataCache.h"
#include "fonts/sized/TFont.h"

#define UNWRITTEN [[gnu::weak]]

// BaseFontNames.cpp
UNWRITTEN TPLRef<PLString> TBaseFont::CopyName(const PLString*) const { return nullptr; }
UNWRITTEN TPLRef<PLString> TBaseFont::CopyOTName(int, uint32_t*) const { return nullptr; }
UNWRITTEN TPLRef<PLString> TBaseFont::CopyLocalizedName(const PLString*, const PLArray*,
                                                        TPLRef<PLString>*) const {
  return nullptr;
}
UNWRITTEN TPLRef<PLString> TBaseFont::CopyLocalizedNameID(uint32_t, const PLArray*, TPLRef<PLString>*) const {
  return nullptr;
}
UNWRITTEN LocalizedName CopyLocalizedFontNameInternal(const DRFont*, const FRNameTable*, int, const PLArray*,
                                                      const PLString*) {
  return {};
}
UNWRITTEN bool TBaseFont::HasPostScriptNameAlias(const PLString*) const { return false; }

// BaseFontTraits.cpp
UNWRITTEN TPLRef<QLFontDescriptor> TBaseFont::CreateVariantWithSymbolicTraits(uint32_t*, uint32_t,
                                                                              const QLFontDescriptor*) const {
  return nullptr;
}
UNWRITTEN uint32_t GetSymbolicTraitsFromTraits(const PLDictionary*) { return 0; }
UNWRITTEN double WeightOfClass(uint16_t) { return 0; }
UNWRITTEN TPLRef<PLDictionary> TBaseFont::CopyTraitsInternal() const { return nullptr; }
UNWRITTEN uint32_t TBaseFont::GetSymbolicTraitsInternal() const { return 0; }
UNWRITTEN const TTraitsValues* TBaseFont::CreateTraitsValues() const { return nullptr; }
UNWRITTEN TPLRef<PLDictionary> TBaseFont::CreateTraitsValuesPerFontInfo(bool*) const { return nullptr; }
UNWRITTEN TPLRef<QLFontDescriptor> TBaseFont::CreateVariantMatchingFamily(const PLString*) const {
  return nullptr;
}
UNWRITTEN TPLRef<PLNumber> TBaseFont::CopyCSSWeight() const { return nullptr; }
UNWRITTEN TPLRef<PLNumber> TBaseFont::CopyCSSWidth() const { return nullptr; }

// BaseFontLanguages.cpp
UNWRITTEN TPLRef<PLArray> TBaseFont::CopyLocales() const { return nullptr; }
UNWRITTEN bool TBaseFont::SupportsLanguages(const PLArray*) const { return false; }
UNWRITTEN bool TBaseFont::HasDesignLanguages(const PLArray*) const { return false; }
UNWRITTEN TPLRef<PLArray> TBaseFont::CopyDesignLanguages() const { return nullptr; }
UNWRITTEN bool TBaseFont::SupportsConnectedLanguage() const { return false; }
UNWRITTEN TPLRef<PLURL> TBaseFont::CopyLanguagePropertiesCacheKey() const { return nullptr; }
UNWRITTEN TPLRef<PLDictionary> TBaseFont::CopyLanguageProperties() const { return nullptr; }

// BaseFontShaping.cpp
UNWRITTEN TPLRef<PLArray> TBaseFont::CopyFeatures(bool) const { return nullptr; }
UNWRITTEN TPLRef<PLData> TBaseFont::CopyOTFontFeatureTable() const { return nullptr; }

// fontdiscovery/
UNWRITTEN TPLRef<PLArray> TDescriptorSource::CopyDescriptorsForRequest(const PLDictionary*, const PLSet*,
                                                                       PLComparison, uint32_t) const {
  return nullptr;
}
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CopyDescriptorForRequest(const PLDictionary*,
                                                                               const PLSet*,
                                                                               const PLDictionary*,
                                                                               uint32_t) const {
  return nullptr;
}
UNWRITTEN TPLRef<PLArray> TDescriptorSource::CopyAllDescriptorsInternal(uint32_t, PLComparison) const {
  return nullptr;
}
UNWRITTEN TPLRef<PLArray> TDescriptorSource::CopyAllDescriptorsSorted(uint32_t) const { return nullptr; }
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CopyFontDescriptorPerPostScriptName(
    const PLString*, uint32_t, uint32_t, const SystemFontWishes&) const {
  return nullptr;
}
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CopyFontDescriptorWithOptions(
    TPLRef<QLFontDescriptor> descriptor, uint32_t, const PLNumber*) const {
  return descriptor;
}
UNWRITTEN std::pair<const PLString*, const PLString*> TDescriptorSource::GetPostScriptNameAndAttribute(
    const PLDictionary*) {
  return {};
}
UNWRITTEN bool TDescriptorSource::ShouldSubstituteInvisibleFontName(const PLString*) { return false; }
UNWRITTEN TPLRef<PLArray> TDescriptorSource::CopyMatchingDescriptorsForFamily(const PLString*, uint32_t,
                                                                              PLComparison) const {
  return nullptr;
}
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CreateVariantWithTraitsMatchingDescriptors(
    const PLArray*, const PLDictionary*) const {
  return nullptr;
}
UNWRITTEN int CompareDescriptorsByTraitsAndPrecedence(PLTypeRef, PLTypeRef, void*) { return 0; }
UNWRITTEN TPLRef<PLCharacterSet> TDescriptorSource::CopyPredefinedCharacterSet(const PLString*, bool) {
  return nullptr;
}
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CopyTailguard() const { return nullptr; }
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CreateDefaultDescriptor(UIFontFlag) const {
  return nullptr;
}

// fonts/sized/
struct TFont::ShapingGlyphs {};
struct TFont::EngineData {};
UNWRITTEN TFont::TFont(const QLFontDescriptor* match, double size, const DRAffineTransform* matrix,
                       const QLFontDescriptor* requested)
    : fDescriptor(match), fSize(size), fBaseFont(match->object.GetBaseFont()) {
  if (matrix) fMatrix = *matrix;
  if (!requested) return;
  fExtras = PLShare(requested->object.GetAttributes(false));
  fHasFixedAdvance = fExtras->contains(kQLFontFixedAdvanceAttribute);
  if (PLIntegerOf(fExtras->value(kQLFontOrientationAttribute)) == 2) fFlags |= kFontVertical;
}
UNWRITTEN TFont::~TFont() {}
UNWRITTEN TFont::Likeness TFont::Compare(const TFont& other, bool) const {
  return fSize == other.fSize && fBaseFont->Equal(*other.fBaseFont) ? kSame : kDifferent;
}
UNWRITTEN bool TFont::ShouldPropagateFeatureSetting(const TFontFeatureSettingList&, uint16_t,
                                                    uint16_t) const {
  return false;
}
UNWRITTEN bool TFont::operator==(const TFont&) const { return false; }
UNWRITTEN uint64_t TFont::Hash() const { return 0; }
UNWRITTEN TPLRef<PLString> TFont::DebugDescription() const { return nullptr; }
UNWRITTEN void TFont::InitShapingGlyphs() const {}
UNWRITTEN void TFont::IterateShapingGlyphs(const uint16_t*, long count, bool,
                                           const std::function<void(long index)>& visit) const {
  for (long i = 0; i < count; ++i) visit(i);
}

// FontTraits.h, FontNameTable.h
UNWRITTEN TPLRef<PLString> XTCopyDefaultFamilyName(XTDefaultFamily) { return nullptr; }
