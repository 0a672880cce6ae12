// Functions of faces and descriptors that are declared but not written yet: each answers "none", or does
// what tests of others need. They are weak, so the real ones take their place as they come. When all have
// come, this file goes.
#include "fontdiscovery/DescriptorSorting.h"
#include "fontdiscovery/TDescriptorSource.h"
#include "fonts/features/FeatureNames.h"
#include "fonts/sized/TFont.h"
#include "platform/faceledger/FaceLedger.h"

#define UNWRITTEN [[gnu::weak]]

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
UNWRITTEN bool TBaseFont::GetOS2UnicodeRanges(uint32_t*, TPLRef<PLData>*) const { return false; }

// BaseFontShaping.cpp
UNWRITTEN TPLRef<PLArray> TBaseFont::CopyFeatures(bool) const { return nullptr; }
UNWRITTEN TPLRef<PLData> TBaseFont::CopyOTFontFeatureTable() const { return nullptr; }
UNWRITTEN TPLRef<PLString> CopyStaticOTFeatureName(int, uint32_t*) { return nullptr; }

// fonts/sized/
class TASCIIDataCache {};
struct TFont::ShapingGlyphs {};
struct TFont::EngineData {};
UNWRITTEN TFont::TFont(const QLFontDescriptor* match, double size, const DRAffineTransform*,
                       const QLFontDescriptor*)
    : fDescriptor(match), fSize(size), fBaseFont(match->object.GetBaseFont()) {}
UNWRITTEN TFont::TFont(by_name_t, const PLString* name, double size, const DRAffineTransform*, uint64_t)
    : fDescriptor(TDescriptorSource().CopyFontDescriptorPerPostScriptName(name, 2)),
      fSize(size),
      fBaseFont(fDescriptor ? fDescriptor->object.GetBaseFont() : nullptr) {}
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
UNWRITTEN TPLRef<QLFontDescriptor> TFont::CopyDescriptor(bool) const { return fDescriptor; }
UNWRITTEN bool TFont::operator==(const TFont&) const { return false; }
UNWRITTEN uint64_t TFont::Hash() const { return 0; }
UNWRITTEN TPLRef<PLString> TFont::DebugDescription() const { return nullptr; }
