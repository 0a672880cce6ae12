// A physical font as one entry of a spliced font presents it: limited to some characters, with other advances
// or metrics, and under the splice's names.
#pragma once

#include "discovery/TDescriptor.h"
#include "uifonts/spliced/TSplicedFontDict.h"
#include "uifonts/spliced/TcmapOverrideContext.h"

class TComponentFont : public TBaseFont {
 public:
  // Without a splice that of the physical font counts.
  TComponentFont(const TBaseFont& physical, const PLDictionary* component, const PLDictionary* splice);
  void destroy() const override { delete this; }

  static const TComponentFont* Of(const TBaseFont* font);  // null for fonts of other kinds

  PLTypeRef GetComponentAttribute(const PLString* key) const { return fComponent->value(key); }
  // Only before the spliced font is shared. The previous record is that for the next larger sizes.
  void SetOpticalSizeRecords(const TOpticalSizeRecord& own, const TOpticalSizeRecord& previous);
  void AdjustLineMetrics(bool vertical, StrikeMetrics& metrics, double size) const;  // TallLines.cpp

  uint32_t GetType() const override { return Tag("TCFD"); }
  bool Equal(const TBaseFont& other) const override;
  void AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>& keys,
                               TInlineVector<TPLRef<const PLObject>, 30>& values) const override;
  TPLRef<QLFontDescriptor> CopyPhysicalFontDescriptor(double size) const override;
  TPLRef<PLString> DebugDescription() const override;
  bool IsOpticalFont() const override { return Has(kComponentIsOptical); }
  bool IsSystemUI() const override { return Has(kComponentIsSystemUI); }
  bool IsTextStyleFont() const override { return Has(kSpliceIsTextStyle); }
  const PLDictionary* GetSplicedDict() const override { return fSplice.Get(); }

  // --- Names and traits
  TPLRef<PLString> CopyName(const PLString* nameKey) const override;
  TPLRef<PLString> CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                     TPLRef<PLString>* language) const override;
  TPLRef<PLString> GetDesignUITrait() const override { return PLShare(fSplice.GetDesign()); }
  uint32_t GetSymbolicTraitsInternal() const override;
  uint32_t GetPhysicalSymbolicTraits() const override;
  const TTraitsValues* GetPhysicalTraitsValues() const override;
  TPLRef<PLDictionary> CreateTraitsValuesPerFontInfo(bool* fromMetadata) const override;

  // --- Characters (ComponentFontCharacters.cpp)
  long GetGlyphsForCharacters(const char16_t* characters, uint16_t* glyphs, long count) const override;
  void GetGlyphsForCharacterRange(PLRange codePoints, uint16_t* glyphs) const override;
  TPLRef<PLArray> CopyLocales() const override;
  bool SupportsLanguages(const PLArray* languages) const override;

  // --- Metrics
  const DRAffineTransform* GetFontMatrix() const override { return fMatrix ? &*fMatrix : nullptr; }
  StrikeMetrics CalculateFontMetrics(bool vertical, double size) const override;
  DRRect ModifyRawBoundingBox(DRRect box) const override { return fSplice.ModifyRawBoundingBox(box); }
  bool GetUnscaledAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                           long count) const override;
  int GetUnscaledTrackAmount(const PLDictionary* attributes, double size, bool vertical,
                             uint32_t unitsPerEm) const override;
  double GetOpticalLeading(double size, double leading) const override;
  double GetUnderlinePosition(const DRAffineTransform& matrix) const override;
  double GetUnderlineThickness(const DRAffineTransform& matrix) const override;
  double GetSlantAngle(const DRAffineTransform& matrix) const override;
  double GetMaxAdvance(const DRAffineTransform& matrix, bool vertical) const override;
  bool HasFixedLineHeight() const override;
  bool HasExuberatedLineHeight() const override;

 protected:
  // Knows its physical font by name only.
  TComponentFont(const PLDictionary* component, const PLDictionary* splice, uint32_t flags,
                 const PLString* path);

  bool Has(uint32_t flags) const { return fFlags & flags; }  // any of them
  TPLRef<PLCharacterSet> CreateCharacterSet() const override;
  const PLString* GetSyntheticName() const;  // of the system font that has its design and physical style
  // Recipes know the metrics that a font of the substitution table reports, not the em of its file.
  double InUnitsOfFile(double value) const;

  const uint32_t fFlags;  // ComponentFlags
  const TSplicedFontDict fSplice;
  const TPLRef<PLDictionary> fComponent;
  TOpticalSizeRecord fOwn, fPrevious;

 private:
  const PLCharacterSet* GetLimitingCharacterSet() const;
  void ApplyFixedLineHeight(StrikeMetrics& metrics, double size) const;
  void ApplyTallLineHeight(StrikeMetrics& metrics) const;
  void ApplyMetricOverrides(bool vertical, StrikeMetrics& metrics) const;

  std::optional<DRAffineTransform> fMatrix;
  std::optional<TcmapOverrideContext> fCmap;
  TPublished<std::unique_ptr<TTraitsValues>> fPhysicalTraits;
  TPublished<TPLRef<PLArray>> fLocales;
};

// The options are those of matching. The look-up never goes to spliced fonts, so their lock may be held.
TPLRef<QLFontDescriptor> CopyComponentFontDescriptor(const PLString* name, const PLURL* url,
                                                     uint32_t options);

// The value at a size, between a component's own and that of the one for larger sizes. 0 means none.
double InterpolateOpticalValue(double size, double fallback, double ownSize, double own, double otherSize,
                               double other);
