// A font at a size: the face, its matrix and what the caller asked of it beside.
//
// A font never changes once it is made. Metrics, advances and shaping data are computed on first
// use and published, so any thread may use any font.
#pragma once

#include <optional>

#include "core/TPLBase.h"
#include "discovery/TDescriptor.h"
#include "faces/features/TFontFeatureSettingList.h"

class TASCIIDataCache;
class TGlyphImages;
struct VecglyphTable;

enum FontOptions : uint32_t {
  kFontVertical = 0x1,
  kFontKeepsNoGlyphImages = 0x2,
  kFontPropagatesTextSpacing = 0x4,
  kFontExtrasNotFromRequest = 0x8,
  kFontKeepsColorBitmapSize = 0x10,
  kFontRequestIsChinese = 0x20,
  kFontFallbackOptionMask = 0x1C0,  // 3 bits: the font's fallback options
  kFontFallbackOptionShift = 6,
};

// Colour emoji are drawn larger than letters of their size, but not where that would be clumsy.
double EmojiEnlargement(double size);
// The room of an emoji, which is that of the face's space, and at least 1. Common 'CBDT' fonts have 1.25.
double EmojiWidthInEms(const TBaseFont& face);

class TFont {
 public:
  struct by_name_t {};
  struct twin_t {};

  TFont(const QLFontDescriptor* match, double size, const DRAffineTransform* matrix,
        const QLFontDescriptor* requested);
  TFont(const QLFontDescriptor* match, double size, const DRAffineTransform* matrix, uint32_t options,
        const QLFontDescriptor* requested);
  TFont(by_name_t, const PLString* name, double size, const DRAffineTransform* matrix, uint64_t options);
  TFont(const DRFont* graphicsFont, double size, const DRAffineTransform* matrix,
        const QLFontDescriptor* attributes);
  TFont(uint32_t platformFont, double size, const DRAffineTransform* matrix,
        const QLFontDescriptor* attributes);
  TFont(twin_t, const TFont& font);  // an equal font, without the client object
  // Fallback fonts, for a font that lacks the characters (fallback/FontForString.cpp).
  TFont(const TFont& font, const char16_t* characters, long count, const PLString* language,
        uint32_t fallbackOption, QLFontFallbackMode mode, long* covered);
  TFont(const TFont& font, const char16_t* characters, long count, PLRange* range);
  ~TFont();
  TFont(const TFont&) = delete;

  // --- What the font is
  const TBaseFont* GetBaseFont() const { return fBaseFont; }  // never null while a last-resort font exists
  const QLFontDescriptor* GetDescriptor() const { return fDescriptor; }
  double GetSize() const { return fSize; }
  double GetOpticalSize() const { return fOpticalSize; }
  const DRAffineTransform* GetMatrix() const { return fMatrix ? &*fMatrix : nullptr; }  // null: the identity
  uint32_t GetFlags() const { return fFlags; }
  bool IsVertical() const { return fFlags & kFontVertical; }
  uint32_t GetFallbackOption() const {
    return (fFlags & kFontFallbackOptionMask) >> kFontFallbackOptionShift;
  }
  const PLDictionary* GetExtras() const { return fExtras; }  // may be null
  bool HasFixedAdvance() const { return fHasFixedAdvance; }
  const TFontFeatureSettingList& GetFeatureSettings() const { return fFeatureSettings; }

  bool operator==(const TFont& other) const;
  uint64_t Hash() const;
  enum Likeness { kDifferent = 0, kSameButForFeatures = 1, kSame = 2 };
  Likeness Compare(const TFont& other, bool allowDifferentDescriptors) const;
  Likeness CompareExtras(const TFont& other) const;
  TPLRef<PLString> DebugDescription() const;
  TPLRef<QLFontDescriptor> DefaultDescriptor(UIFontFlag* ui) const;

  // --- The descriptor that makes the font again (FontDescriptorOfFont.cpp)
  TPLRef<QLFontDescriptor> CopyDescriptor(bool forShaping) const;
  TPLRef<const PLObject> CopyAttribute(unsigned long attribute, const PLString* key) const;

  // --- Metrics, in points (FontMetrics.cpp)
  const StrikeMetrics& InitStrikeMetrics() const;
  StrikeMetrics GetStrikeMetrics(bool vertical) const;
  double GetAscent() const { return InitStrikeMetrics().ascent; }
  double GetDescent() const { return InitStrikeMetrics().descent; }
  double GetLeading() const { return InitStrikeMetrics().leading; }
  double GetEffectiveSize() const;
  DRAffineTransform GetEffectiveMatrix() const;
  DRAffineTransform GetScaledMatrix() const;
  double GetScaleFactor() const;
  void GetDefaultMetrics(double& ascent, double& descent, double& leading) const;
  std::pair<double, double> GetHorizontalAscentDescent() const;
  bool UseTypoMetrics() const;
  bool GetTypoMetrics(double* ascender, double* descender, double* lineGap) const;
  bool GetWinMetrics(double* ascent, double* descent) const;
  double GetWindowsDescent() const;
  std::pair<double, double> GetUnderlinePositionAndThickness() const;
  std::pair<double, double> GetStrikethroughPositionAndThickness() const;
  int GetUnscaledTrackAmount() const;
  std::optional<double> GetTrackingFloor() const;
  DRPoint GetColorBitmapFontTranslate() const;  // how far colour emoji stand from where text has its glyphs

  // --- Advances (GlyphAdvances.cpp)
  // Styles have bits: 0x1 for ideal advances, not fitted to pixels, 0x4 for fractions of points. Without a
  // style both hold.
  void GetUnsummedAdvancesForGlyphs(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                                    long count, QLFontOrientation orientation,
                                    std::optional<uint32_t> style = {}) const;
  double GetAdvancesForGlyphs(const uint16_t* glyphs, double* advances, AdvanceStride stride, long count,
                              QLFontOrientation orientation, std::optional<uint32_t> style = {},
                              const DRAffineTransform* matrix = nullptr) const;
  bool GetVerticalTranslationsForGlyphs(const uint16_t* glyphs, DRSize* translations, long count) const;
  bool GetUnscaledVerticalTranslationsForGlyphs(const uint16_t* glyphs, DRSize* translations,
                                                long count) const;
  const TASCIIDataCache& InitASCIIDataCache() const;
  bool IsVertical(QLFontOrientation orientation) const {
    return orientation == kQLFontOrientationVertical ||
           (orientation == kQLFontOrientationDefault && IsVertical());
  }
  long GetGlyphCount() const;
  uint16_t GetGlyphWithName(const PLString* name) const;
  TPLRef<PLString> CopyNameForGlyph(uint16_t glyph) const;

  // --- Bounds and outlines (GlyphBounds.cpp, GlyphVariants.cpp, LigatureCarets.cpp,
  // positioning/OpticalBounds.cpp)
  DRRect GetBoundingBoxesForGlyphs(const uint16_t* glyphs, DRRect* boxes, long count,
                                   QLFontOrientation orientation) const;
  DRRect GetBoundingBoxesForGlyphs(const DRAffineTransform* matrix, uint32_t style, const uint16_t* glyphs,
                                   DRRect* boxes, long count, QLFontOrientation orientation) const;
  DRRect GetOpticalBoundsForGlyphs(const uint16_t* glyphs, DRRect* boxes, long count, uint64_t options) const;
  long GetLigatureCaretPositionsForGlyph(uint16_t glyph, double* positions, long maximum) const;
  TPLRef<DRPath> CreatePathForGlyph(uint16_t glyph,
                                    const DRAffineTransform* matrix) const;  // null without an outline
  std::vector<DRPoint> GetControlPoints(uint16_t glyph, long count) const;
  void GetControlPointPositions(uint16_t glyph, const uint16_t* indices, double* positions,
                                long count) const;  // along the line
  TPLRef<PLDictionary> CopyVariantsOfGlyph(uint16_t glyph) const;

  // --- Drawing (drawing/)
  void SetInContext(struct DRContext* context) const;
  const PLArray* GetPaletteColors() const;            // never null
  const VecglyphTable* ensureSVGTableObject() const;  // null for fonts without SVG documents

  // --- Glyphs that are images (images/)
  const TGlyphImages* GetGlyphImages() const;  // those of the face; null without bitmap strikes
  bool HasColorBitmapForGlyph(uint16_t glyph) const;
  DRPoint GetGlyphTranslate() const;  // of the font's own glyphs, from where text has them
  std::optional<double> GetEmojiMLUpscalingTimeout() const;

  // --- Variations (FontVariations.cpp)
  const int16_t* GetVariationValues(size_t* count) const;  // normalized; null for plain fonts
  bool HasDerivedOpticalSize() const;
  // Replaces the descriptor of a fallback font by that for its optical size, and passes on what it inherits
  // from this font. False without a descriptor.
  bool DerivedOpticalFont(TPLRef<QLFontDescriptor>& descriptor, double size, uint32_t& options) const;

  // --- Shaping data (FontShapingData.cpp)
  void InitShapingGlyphs() const;
  bool HasShapingGlyphs() const;
  bool NeedsShapingForGlyphs(const uint16_t* glyphs, long count, const PLString* language) const;
  void IterateShapingGlyphs(const uint16_t* glyphs, long count, bool anyLanguage,
                            const std::function<void(long index)>& visit) const;
  bool ShapesAnyPreferredLanguage() const;
  TPLRef<PLSet> ShapingLanguages() const;
  bool IsSystemUIFontAndForShaping(bool* forShaping = nullptr) const;
  // Keeps those of the settings that change something, and writes them into the extras too.
  void UpdateFeatureSettings(PLMutableDictionary& extras, const PLArray* settings);
  // Whether a fallback font inherits the setting.
  bool ShouldPropagateFeatureSetting(const TFontFeatureSettingList& settings, uint16_t type,
                                     uint16_t selector) const;

  // --- Fallback fonts (fallback/FontForString.cpp)
  // Lists of descriptors. Those that are created must not outlive the font.
  TPLRef<PLArray> CopyDefaultFallbacks() const;
  TPLRef<PLArray> CreateDefaultCascadeList(const PLArray* languages) const;  // null: the user's
  // The fallbacks before the default ones: this font's own cascade list, or those for the language. The
  // policy may be null.
  TPLRef<PLArray> UserFallbacksForLanguage(const PLString* language, QLEmojiPolicy* policy) const;

  // --- What a program keeps with the font (TFont.cpp)
  const PLObject* GetClientObject() const { return fClientObject.load(std::memory_order_acquire); }
  void SetClientObject(const PLObject* object) const;

 private:
  friend class FontMaker;  // the steps that the constructors share

  bool ComputeAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride, long count,
                       QLFontOrientation orientation, uint32_t style) const;
  void GetBoundingBoxesForArtwork(const DRAffineTransform* matrix, const uint16_t* glyphs, DRRect* boxes,
                                  long count, QLFontOrientation orientation) const;

  // Every run retains its font. This keeps the count, which threads write all the time, off the cache line of
  // the fields that they read.
  [[maybe_unused]] std::byte fPadding[64];
  uint32_t fFlags = 0;
  TPLRef<QLFontDescriptor> fDescriptor;
  double fSize = 0;
  double fOpticalSize = 0;  // 0: none
  std::optional<DRAffineTransform> fMatrix;
  TPLRef<PLDictionary> fExtras;
  TFontFeatureSettingList fFeatureSettings;
  bool fHasFixedAdvance = false;
  TPLRef<TBaseFont> fBaseFont;

  TPublished<std::unique_ptr<StrikeMetrics>> fStrikeMetrics;
  mutable std::atomic<int32_t> fUnscaledTrackAmount{INT32_MIN};
  mutable std::atomic<uint64_t> fShapesPreferredLanguage{
      0};  // the locale-change count, shifted left, and the answer
  struct ShapingGlyphs;
  TPublished<std::unique_ptr<ShapingGlyphs>> fShapingGlyphs;
  TPublished<std::unique_ptr<std::vector<int16_t>>> fVariationValues;
  TPublished<std::unique_ptr<TASCIIDataCache>> fASCIIDataCache;
  TPublished<TPLRef<QLFontDescriptor>> fCopiedDescriptor;
  TPublished<TPLRef<QLFontDescriptor>> fCopiedShapingDescriptor;
  TPublished<TPLRef<PLArray>> fPaletteColors;
  TPublished<TPLRef<VecglyphTable>> fSVGTable;
  TPublished<TPLRef<TGlyphImages>> fGlyphImages;
  mutable std::atomic<const PLObject*> fClientObject{nullptr};  // owned

  // Filled by the engines that lay out OpenType and morph tables, under their own locks.
 public:
  struct EngineDataBase {
    virtual ~EngineDataBase() = default;
  };
  struct EngineData;
  EngineData& GetEngineData() const;  // made on first use; both are in shaping/FontEngineData.h

  // What text attributes make of the font again and again. Null: there is nothing to change.
  struct Copies {
    TPublished<TPLRef<struct __QLFont>> vertical, withoutLigatures, withAllLigatures, emoji;
    TPublished<TPLRef<struct __QLFont>> ruby, rubyWithKana;  // in the first size that was asked for
    TPublished<TPLRef<const PLObject>> fallbacks;  // in other faces (fonts/fallback/TFontCascade.cpp)
  } copies;

  // What is known of the font for the secondary text scale (uifonts/TextScale.cpp).
  struct TextScale {
    TPublished<TPLRef<const PLObject>> recipes;  // of other fonts beside this one
  } textScale;

 private:
  TPublished<std::unique_ptr<EngineDataBase>> fEngineData;
};

template <>
struct TPLTraits<TFont> {
  static constexpr PLType kType{"QLFont"};
  static constexpr TPLForwards kForwards{.equality = true, .hash = true, .description = true};
};
struct __QLFont final : TPLBase<TFont> {
  using TPLBase::TPLBase;
};

inline const TBaseFont* BaseFontOf(QLFontRef font) { return font ? font->object.GetBaseFont() : nullptr; }
// The font behind a handle, when it has a face to ask; else public functions answer as for no font.
inline const TFont* FontWithFace(QLFontRef font) { return BaseFontOf(font) ? &font->object : nullptr; }
