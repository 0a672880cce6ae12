// A component that knows its physical font by name and looks for it only when the dictionaries cannot answer.
// So making and matching a font of the interface opens no file.
#pragma once

#include "uifonts/spliced/TComponentFont.h"

class TTenuousComponentFont final : public TComponentFont {
 public:
  TTenuousComponentFont(const PLDictionary* component, const TSplicedFontDict& splice, uint32_t flags);
  TTenuousComponentFont(const TTenuousComponentFont& source, double opticalSize);
  TTenuousComponentFont(const TTenuousComponentFont& source, const PLDictionary* variation);
  void destroy() const override { delete this; }

  // Finds the file. One attempt that fails is final: the font then has no tables and no characters.
  bool Substantiate() const;

  uint32_t GetType() const override { return Tag("TTFD"); }
  bool Equal(const TBaseFont& other) const override;
  using TComponentFont::CopyAttribute;
  TPLRef<const PLObject> CopyAttribute(unsigned long attribute, TPLRef<PLString>* language) const override;
  void AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>& keys,
                               TInlineVector<TPLRef<const PLObject>, 30>& values) const override;
  TPLRef<PLString> CopyName(const PLString* nameKey) const override;
  TPLRef<PLDictionary> CopyTraitsInternal() const override;
  const PLString* GetTextStyle() const override;

  // --- Variations and optical sizes
  bool HasVariations() const override { return Has(kComponentHasVariations); }
  TPLRef<PLDictionary> CopyVariation() const override;
  TPLRef<PLArray> CopyVariationAxes() const override;
  TPLRef<PLDictionary> CopyOpticalSizeAxis() const override;
  bool GetOpticalPointSizes(double* lower, double* upper) const override;
  bool HasDerivedOpticalSize() const override { return fVariation != nullptr; }

  // --- The file
  TPLRef<PLURL> CopyFontURL() const override { return Substantiate() ? fFoundURL : nullptr; }
  TPLRef<DRFont> CopyGraphicsFont() const override;
  const DRFont* GetGraphicsFont() const override;
  bool HasTable(uint32_t tag) const override;
  TPLRef<PLData> CopyTable(uint32_t tag) const override;
  bool IsKestrelFont() const override { return true; }
  bool IsTailguard() const override { return !IsSystemUI() && TBaseFont::IsTailguard(); }
  bool IsKestrelColorEmoji() const override { return !IsSystemUI() && TBaseFont::IsKestrelColorEmoji(); }
  bool IsKestrelColorEmojiUI() const override { return !IsSystemUI() && TBaseFont::IsKestrelColorEmojiUI(); }
  bool IsMicrosoftKorean() const override { return !IsSystemUI() && TBaseFont::IsMicrosoftKorean(); }

  // --- Characters
  TPLRef<PLCharacterSet> CopyRepertoireRange() const override { return PLShare(GetRepertoireRange()); }
  long CharactersCovered(const char16_t* characters, long count, bool* firstCovered) const override;
  PLRange CharacterRangeCovered(const char16_t* characters, long count) const override;
  TPLRef<const PLObject> CopyLanguagePropertiesCacheKey() const override;

  // --- Metrics
  bool GetUnscaledAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                           long count) const override;
  double GetCapHeight(const DRAffineTransform& matrix) const override;
  bool HasExuberatedLineHeight() const override;

 private:
  TTenuousComponentFont(const TTenuousComponentFont& source);

  TPLRef<PLCharacterSet> CreateCharacterSet() const override;
  TPLRef<PLURL> FindURL() const;
  void InitWithOpticalSize(double size);
  TPLRef<PLDictionary> CopyDefaultVariation() const;
  bool IsVaried() const { return fVariation && !fIsDefaultVariation; }
  const DRFont* GetVariationGraphicsFont() const;
  TPLRef<PLDictionary> CreateTextStyleTraits() const;
  const PLString* FindFamilyName() const;
  const PLCharacterSet* GetRepertoireRange() const;

  TPLRef<PLDictionary> fVariation;
  bool fIsDefaultVariation = false;
  bool fIsExplicitVariation = false;  // somebody asked for it; else it follows from the optical size
  TPublished<TPLRef<PLDictionary>> fValidVariation, fTextStyleTraits;
  TPublished<TPLRef<DRFont>> fVariationGraphicsFont;

  mutable std::once_flag fSubstantiation;
  mutable TPLRef<PLURL> fFoundURL;
};
