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
