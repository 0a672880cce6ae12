// One instance of a variable font: a face at fixed axis values.
#pragma once

#include <optional>

#include "faces/FontVariation.h"
#include "faces/TBaseFont.h"

// The axis values are settled during construction. Of the public methods declared here only
// SetWeight is not const; names and the fallbacks key are worked out on first request and then
// published.
class TInstanceFont final : public TBaseFont {
 public:
  // An empty tag that picks the constructor which takes the variation as given, without
  // CreateValidVariation.
  struct is_validated_t {};

  TInstanceFont(const TBaseFont& base, const PLDictionary* variation);
  TInstanceFont(const TBaseFont& base, is_validated_t, const PLDictionary* variation);  // for an optical size
  TInstanceFont(const DRFont* graphicsFont, const GraphicsVariation& variation);
  // The tag is handed on to TBaseFont; the rest is done as in the constructor above.
  TInstanceFont(const DRFont* graphicsFont, const GraphicsVariation& variation, is_unregistered_t);
  TInstanceFont(const TInstanceFont& other);
  void destroy() const override { delete this; }

  // Shows in ModifyTraitsDictionary and passes to copies and to instances made from this one. The
  // axis values and the graphics font stay as they are.
  void SetWeight(double weight) { fWeight = weight; }  // in place of the weight that its axes give

  uint32_t GetType() const override { return Tag("TIFD"); }
  TPLRef<const PLObject> CopyAttribute(unsigned long attribute, TPLRef<PLString>* language) const override;
  TPLRef<PLString> CopyName(const PLString* nameKey) const override;
  TPLRef<PLString> CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                     TPLRef<PLString>* language) const override;
  // True even when fVariation is null or empty.
  bool HasVariations() const override { return true; }
  TPLRef<PLDictionary> CopyVariation() const override { return fVariation; }
  uint32_t GetSymbolicTraitsInternal() const override;
  bool HasDerivedOpticalSize() const override { return fUnvariedFont != nullptr; }
  TPLRef<DRFont> CopyGraphicsFont() const override;
  const PLString* GetPresetFallbacksKey() const override;
  const DRFont* GetGraphicsFont() const override;
  const DRFont* GetGraphicsFontForNames() const override;
  bool IsTailguard() const override { return false; }
  TPLRef<PLDictionary> ModifyTraitsDictionary(const PLDictionary* traits) const override;
  void AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>& keys,
                               TInlineVector<TPLRef<const PLObject>, 30>& values) const override;
  TPLRef<PLString> DebugDescription() const override;

 private:
  static TPLRef<DRFont> CopyGraphicsFontOfBase(const TBaseFont& base, const PLDictionary* variation);
  void InitFromBase(const TBaseFont& base, const DRFont* font, const PLDictionary* variation);
  void InitFromGraphicsFont(const GraphicsVariation& variation);
  void SetVariation(TPLRef<PLDictionary> variation);

  // Written through SetVariation, which keeps the font attribute in step.
  TPLRef<PLDictionary> fVariation;  // axis tag to value
  TPublished<TPLRef<PLString>> fStyleName;
  TPublished<TPLRef<PLString>> fFullName;
  // Empty unless SetWeight was called here or on the instance this one came from.
  std::optional<double> fWeight;
  // Has the optical size applied too, unlike fUnvariedFont.
  TPLRef<DRFont> fVariedFont;
  TPLRef<DRFont> fUnvariedFont;  // kept by instances for an optical size
  TPublished<TPLRef<PLString>> fPresetFallbacksKey;
};
