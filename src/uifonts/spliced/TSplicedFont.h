// A font without a file of its own. Its dictionary names it and may give metrics; its first component, the
// primary one, has its glyphs and tables; the others are its fallbacks, or serve other sizes.
#pragma once

#include "uifonts/spliced/TComponentFont.h"

// The descriptors of the components that can be found; null when there are none.
TPLRef<PLArray> CreateCascadeList(const TSplicedFontDict& splice);

// Of the fields declared here, all but fRepertoire are settled in the constructor. The overrides
// differ in whom they ask: the dictionary, the components together, or the primary one alone.
class TSplicedFont final : public TBaseFont {
 public:
  static TPLRef<TSplicedFont> Create(const PLDictionary* splice);  // null when there is no component
  // The first entry of cascadeList must resolve to a font, because fPrimary is bound to it
  // unchecked. Go through Create, which gives null when there is no list.
  TSplicedFont(TSplicedFontDict splice, TPLRef<PLArray> cascadeList);
  // The font frees itself here, so it has to be allocated with new. C++ allows deleting through a
  // const this.
  void destroy() const override { delete this; }

  // To be used no longer than this font lives, as the cascade list belongs to it.
  const TBaseFont& Primary() const { return fPrimary; }
  const TBaseFont* GetOpticalSizeComponent(double size) const;  // null for fonts that have one for all sizes

  // --- What the dictionary says
  uint32_t GetType() const override { return Tag("TSFD"); }
  bool Equal(const TBaseFont& other) const override;
  using TBaseFont::CopyAttribute;
  TPLRef<const PLObject> CopyAttribute(unsigned long attribute, TPLRef<PLString>* language) const override;
  void AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>& keys,
                               TInlineVector<TPLRef<const PLObject>, 30>& values) const override;
  TPLRef<PLString> CopyName(const PLString* nameKey) const override;
  TPLRef<PLString> CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                     TPLRef<PLString>* language) const override;
  TPLRef<PLString> DebugDescription() const override;
  TPLRef<PLDictionary> CreateTraitsValuesPerFontInfo(bool* fromMetadata) const override;
  // Null when the dictionary has no design, or one that isn't a string.
  TPLRef<PLString> GetDesignUITrait() const override { return PLShare(fSplice.GetDesign()); }
  const PLString* GetTextStyle() const override {
    return fSplice.Value<PLString>(kQLFontDescriptorTextStyleAttribute);
  }
  const PLDictionary* GetSplicedDict() const override { return fSplice.Get(); }
  bool IsSystemUI() const override { return fSplice.IsSystemUISplice(); }
  bool IsTextStyleFont() const override { return fSplice.IsTextStyle(); }
  bool IsInvisible() const override;
  bool IsKestrelFont() const override { return true; }
  bool IsTailguard() const override { return false; }
  // Create makes no font without a component, so one that exists counts as valid.
  bool IsValid() const override { return true; }
  // The dictionary's flag decides, not the primary component; CopyVariation and CopyVariationAxes
  // give null without it.
  bool HasVariations() const override { return fSplice.ComponentHasVariations(); }
  TPLRef<PLDictionary> CopyVariation() const override;
  TPLRef<PLArray> CopyVariationAxes() const override;

  // --- Metrics: the dictionary's, else the primary component's
  StrikeMetrics CalculateFontMetrics(bool vertical, double size) const override;
  DRRect ModifyRawBoundingBox(DRRect box) const override { return fSplice.ModifyRawBoundingBox(box); }
  // The base class's value is worked out first and serves as the standard. The matrix goes along
  // because the dictionary's number has yet to be scaled.
  double GetUnderlinePosition(const DRAffineTransform& matrix) const override {
    return fSplice.GetUnderlinePosition(TBaseFont::GetUnderlinePosition(matrix), matrix);
  }
  double GetUnderlineThickness(const DRAffineTransform& matrix) const override {
    return fSplice.GetUnderlineThickness(TBaseFont::GetUnderlineThickness(matrix), matrix);
  }
  // The matrix matters to the base class's angle alone. One from the dictionary is made negative
  // whatever its sign, so both 9 and -9 give -9.
  double GetSlantAngle(const DRAffineTransform& matrix) const override {
    return fSplice.GetSlantAngle(TBaseFont::GetSlantAngle(matrix));
  }
  double GetMaxAdvance(const DRAffineTransform& matrix, bool vertical) const override {
    return fSplice.GetMaxAdvance(TBaseFont::GetMaxAdvance(matrix, vertical), matrix);
  }

  // --- What all components say together
  TPLRef<PLArray> CopyCascadeList() const override { return fCascadeList; }
  // EvalComponents leaves the list empty unless it finds a component with a size, so a splice of
  // plain fallbacks answers false.
  bool IsOpticalFont() const override { return !fOpticalSizes.empty(); }
  bool GetOpticalPointSizes(double* lower, double* upper) const override;
  TPLRef<QLFontDescriptor> CopyPhysicalFontDescriptor(double size) const override;
  TPLRef<PLCharacterSet> CopyRepertoireRange() const override;
  long CharactersCovered(const char16_t* characters, long count, bool* firstCovered) const override;

  // --- What the primary component says
  const PLString* GetPresetFallbacksKey() const override { return fPrimary.GetPostScriptName(); }
  uint32_t GetSymbolicTraitsInternal() const override { return fPrimary.GetSymbolicTraitsInternal(); }
  uint32_t GetPhysicalSymbolicTraits() const override { return fPrimary.GetPhysicalSymbolicTraits(); }
  const TTraitsValues* GetPhysicalTraitsValues() const override { return fPrimary.GetPhysicalTraitsValues(); }
  TPLRef<PLArray> CopyFeatures(bool withCustomFeatures) const override {
    return CopyFeaturesInternal(fPrimary, withCustomFeatures);
  }
  TPLRef<PLArray> CopyDesignLanguages() const override { return fPrimary.CopyDesignLanguages(); }
  TPLRef<PLNumber> CopyHaldenwareEncodings() const override { return fPrimary.CopyHaldenwareEncodings(); }
  int GetStringEncoding() const override { return fPrimary.GetStringEncoding(); }
  // Asks the same component as CopyTable, so that a table reported here is looked for in the right
  // place there.
  bool HasTable(uint32_t tag) const override { return fPrimary.HasTable(tag); }
  TPLRef<PLData> CopyTable(uint32_t tag) const override { return fPrimary.CopyTable(tag); }
  void InvalidateTable(uint32_t tag) const override {
    TBaseFont::InvalidateTable(tag);  // the common tables are kept with this font too
    fPrimary.InvalidateTable(tag);
  }
  TPLRef<DRFont> CopyGraphicsFont() const override { return fPrimary.CopyGraphicsFont(); }
  const DRFont* GetGraphicsFont() const override { return fPrimary.GetGraphicsFont(); }
  uint32_t GetPlatformFont() const override { return fPrimary.GetPlatformFont(); }
  // The glyph numbers are those of the primary component. Other components may number their glyphs
  // differently, so advances, tables and the graphics font must come from this one too.
  long GetGlyphsForCharacters(const char16_t* characters, uint16_t* glyphs, long count) const override {
    return fPrimary.GetGlyphsForCharacters(characters, glyphs, count);
  }
  void GetGlyphsForCharacterRange(PLRange codePoints, uint16_t* glyphs) const override {
    fPrimary.GetGlyphsForCharacterRange(codePoints, glyphs);
  }
  const DRAffineTransform* GetFontMatrix() const override { return fPrimary.GetFontMatrix(); }
  bool GetUnscaledAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                           long count) const override {
    return fPrimary.GetUnscaledAdvances(glyphs, advances, stride, count);
  }
  int GetUnscaledTrackAmount(const PLDictionary* attributes, double size, bool vertical,
                             uint32_t unitsPerEm) const override {
    return fPrimary.GetUnscaledTrackAmount(attributes, size, vertical, unitsPerEm);
  }
  bool HasFixedLineHeight() const override { return fPrimary.HasFixedLineHeight(); }
  bool HasExuberatedLineHeight() const override { return fPrimary.HasExuberatedLineHeight(); }

 private:
  // Static, as the constructor needs the URL for the base class before the members of this one
  // exist.
  static TPLRef<PLURL> SynthesiseURL(const PLString* name);
  // The caller keeps the index within the list. The pointer is borrowed, so the list has to
  // outlive its use.
  const TBaseFont* ComponentAt(PLIndex index) const {
    return BaseFontOf(fCascadeList->at<QLFontDescriptor>(index));
  }
  // Runs once, at the end of construction, because it reads fSplice and fCascadeList.
  void EvalComponents();
  TPLRef<PLCharacterSet> CreateCharacterSet() const override;

  const TSplicedFontDict fSplice;
  // Must stay above fPrimary: members are initialised in the order of declaration, and fPrimary is
  // found through this list.
  const TPLRef<PLArray> fCascadeList;
  const TBaseFont& fPrimary;
  std::vector<TOpticalSizeRecord> fOpticalSizes;  // none, or one for each component, the largest size first
  // Gathered by CopyRepertoireRange on request, since it takes a walk through all the components.
  TPublished<TPLRef<PLCharacterSet>> fRepertoire;
};
