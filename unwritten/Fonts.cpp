// Functions of faces and descriptors that are declared but not written yet: each answers "none", or does
// what tests of others need. They are weak, so the real ones take their place as they come. When all have
// come, this file goes.
#include "fontdiscovery/DescriptorSorting.h"
#include "fontdiscovery/FontTraits.h"
#include "fontdiscovery/TDescriptorSource.h"
#include "fonts/face/FontNameTable.h"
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

// BaseFontCharacters.cpp
UNWRITTEN TPLRef<PLCharacterSet> TBaseFont::CopyCharacterSet() const { return nullptr; }
UNWRITTEN long TBaseFont::GetGlyphsForCharacters(const char16_t*, uint16_t*, long) const { return 0; }
UNWRITTEN void TBaseFont::GetGlyphsForCharacterRange(PLRange, uint16_t*) const {}
UNWRITTEN TPLRef<PLString> TBaseFont::CopyStringForGlyph(uint16_t) const { return nullptr; }
UNWRITTEN int TBaseFont::GetUnicodeEncoding() const { return 0; }
UNWRITTEN int TBaseFont::GetStringEncoding() const { return 0; }
UNWRITTEN TPLRef<PLNumber> TBaseFont::CopyStringEncoding() const { return nullptr; }
UNWRITTEN TPLRef<PLNumber> TBaseFont::CopyHaldenwareEncodings() const { return nullptr; }
UNWRITTEN long TBaseFont::CharactersCovered(const char16_t*, long, bool*) const { return 0; }
UNWRITTEN PLRange TBaseFont::CharacterRangeCovered(const char16_t*, long) const { return {}; }

// BaseFontMetrics.cpp
UNWRITTEN StrikeMetrics TBaseFont::CalculateFontMetrics(bool, double) const { return {}; }
UNWRITTEN DRRect TBaseFont::ModifyRawBoundingBox(DRRect box) const { return box; }
UNWRITTEN bool TBaseFont::GetUnscaledAdvances(const uint16_t*, double*, AdvanceStride, long) const {
  return false;
}
UNWRITTEN int TBaseFont::GetUnscaledTrackAmount(const PLDictionary*, double, bool, uint32_t) const {
  return 0;
}
UNWRITTEN double TBaseFont::GetUnderlinePosition(const DRAffineTransform&) const { return 0; }
UNWRITTEN double TBaseFont::GetUnderlineThickness(const DRAffineTransform&) const { return 0; }
UNWRITTEN double TBaseFont::GetCapHeight(const DRAffineTransform&) const { return 0; }
UNWRITTEN double TBaseFont::GetXHeight(const DRAffineTransform&) const { return 0; }
UNWRITTEN double TBaseFont::GetSlantAngle(const DRAffineTransform&) const { return 0; }
UNWRITTEN double TBaseFont::GetMaxAdvance(const DRAffineTransform&, bool) const { return 0; }
UNWRITTEN bool TBaseFont::HasScriptSpecificMetrics() const { return false; }
UNWRITTEN bool TBaseFont::GetLanguageAwareOutsets(double, double&, double&, double&, double&,
                                                  const PLString*) const {
  return false;
}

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
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CopyTailguard() const { return nullptr; }
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CreateDefaultDescriptor(UIFontFlag) const {
  return nullptr;
}

// fonts/sized/
class TASCIIDataCache {};
struct TFont::ShapingGlyphs {};
struct TFont::EngineData {};
UNWRITTEN TFont::TFont(const QLFontDescriptor* match, double size, const DRAffineTransform*,
                       const QLFontDescriptor*)
    : fDescriptor(match), fSize(size), fBaseFont(match->object.GetBaseFont()) {}
UNWRITTEN TFont::Likeness TFont::Compare(const TFont& other, bool) const {
  return fSize == other.fSize && fBaseFont->Equal(*other.fBaseFont) ? kSame : kDifferent;
}
UNWRITTEN long TFont::GetGlyphCount() const { return fBaseFont->GetGlyphCount(); }
UNWRITTEN uint16_t TFont::GetGlyphWithName(const PLString* name) const {
  return DRFontGetGlyphWithGlyphName(fBaseFont->CopyGraphicsFont(), name);
}
UNWRITTEN bool TFont::ShouldPropagateFeatureSetting(const TFontFeatureSettingList&, uint16_t,
                                                    uint16_t) const {
  return false;
}
UNWRITTEN TFont::~TFont() {}
UNWRITTEN TFont::Likeness TFont::Compare(const TFont&, bool) const { return kDifferent; }
UNWRITTEN bool TFont::ShouldPropagateFeatureSetting(const TFontFeatureSettingList&, uint16_t, uint16_t) const {
  return false;
}
UNWRITTEN long TFont::GetGlyphCount() const { return 0; }
UNWRITTEN uint16_t TFont::GetGlyphWithName(const PLString*) const { return 0; }
UNWRITTEN bool TFont::operator==(const TFont&) const { return false; }
UNWRITTEN uint64_t TFont::Hash() const { return 0; }
UNWRITTEN TPLRef<PLString> TFont::DebugDescription() const { return nullptr; }

// FontTraits.h, FontNameTable.h
UNWRITTEN double WeightOfClass(uint16_t) { return 0; }
UNWRITTEN LocalizedName CopyLocalizedFontNameInternal(const DRFont*, const FRNameTable*, int, const PLArray*,
                                                      const PLString*) {
  return {};
}
UNWRITTEN uint32_t GetSymbolicTraitsFromTraits(const PLDictionary*) { return 0; }
UNWRITTEN TPLRef<PLString> XTCopyDefaultFamilyName(XTDefaultFamily) { return nullptr; }
UNWRITTEN TPLRef<QLFontDescriptor> TBaseFont::CreateVariantWithSymbolicTraits(uint32_t*, uint32_t,
                                                                              const QLFontDescriptor*) const {
  return nullptr;
}
