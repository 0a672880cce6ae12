// Functions of faces and descriptors that are declared but not written yet: each answers "none", or does
// what tests of others need. They are weak, so the real ones take their place as they come. When all have
// come, this file goes.
#include "fontdiscovery/DescriptorSorting.h"
#include "fontdiscovery/TDescriptorSource.h"
#include "fonts/features/FeatureNames.h"
#include "fonts/sized/TASCIIDataCache.h"
#include "fonts/sized/TFont.h"
#include "platform/faceledger/FaceLedger.h"

#define UNWRITTEN [[gnu::weak]]

// BaseFontShaping.cpp
UNWRITTEN TPLRef<PLArray> TBaseFont::CopyFeatures(bool) const { return nullptr; }
UNWRITTEN TPLRef<PLData> TBaseFont::CopyOTFontFeatureTable() const { return nullptr; }
UNWRITTEN TPLRef<PLString> CopyStaticOTFeatureName(int, uint32_t*) { return nullptr; }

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
UNWRITTEN TPLRef<QLFontDescriptor> TDescriptorSource::CopyFontDescriptorFromVariationPostScriptName(
    const PLString*, uint32_t, uint32_t) const {
  return nullptr;
}
UNWRITTEN TPLRef<PLString> TDescriptorSource::SubstituteFontNameForInvisibleFontName(const PLString* name) {
  return PLShare(name);
}
UNWRITTEN int CompareDescriptorsByTraitsAndPrecedence(PLTypeRef, PLTypeRef, void*) { return 0; }
UNWRITTEN int CompareDescriptorsByTraitsAndPrecedenceForSingleFamily(PLTypeRef, PLTypeRef, void*) {
  return 0;
}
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
UNWRITTEN TFont::Likeness TFont::Compare(const TFont& other, bool) const {
  return fSize == other.fSize && fBaseFont->Equal(*other.fBaseFont) ? kSame : kDifferent;
}
UNWRITTEN bool TFont::ShouldPropagateFeatureSetting(const TFontFeatureSettingList&, uint16_t,
                                                    uint16_t) const {
  return false;
}
UNWRITTEN TFont::~TFont() {}
UNWRITTEN TPLRef<QLFontDescriptor> TFont::CopyDescriptor(bool) const { return fDescriptor; }
UNWRITTEN bool TFont::operator==(const TFont&) const { return false; }
UNWRITTEN uint64_t TFont::Hash() const { return 0; }
UNWRITTEN TPLRef<PLString> TFont::DebugDescription() const { return nullptr; }
UNWRITTEN void TFont::InitShapingGlyphs() const {}
UNWRITTEN void TFont::IterateShapingGlyphs(const uint16_t*, long count, bool,
                                           const std::function<void(long index)>& visit) const {
  for (long i = 0; i < count; ++i) visit(i);
}
