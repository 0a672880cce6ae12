// An attribute dictionary, parsed once: every run holds one of these, so that layout and drawing
// never look into the dictionary again.
#pragma once

#include <quillet/QLLanguage.h>
#include <quillet/QLLineDecoration.h>

#include <memory>
#include <optional>

#include "core/TCopiedPtr.h"
#include "core/locale/LanguageSystems.h"
#include "fonts/TFont.h"
#include "platform/plinth/PLAttributedString.h"
#include "platform/plinth/TPublished.h"
#include "text/TParagraphStyle.h"

class TCharStream;
struct DRContext;
struct AttributeHandlerContext;
struct TTextTab;
struct TextEncapsulationData;

enum class LigatureSetting : int32_t;

// Where the baselines of text lie, and those of what it is aligned with (BaselineAttributes.cpp).
struct TBaselineAttributes {
  struct Offset {
    double value = 0;
    bool isSet = false;
  };
  static constexpr uint8_t kNoClass = 0xFF;

  Offset info[8];  // one a baseline class
  bool hasInfo = false;
  Offset referenceInfo[8];
  bool hasReferenceInfo = false;
  TPLRef<const PLObject> referenceFont;
  uint8_t baselineClass = kNoClass;

  static std::optional<uint8_t> BaselineClassFromName(PLTypeRef name);
  void ApplyBaselineInfo(const PLDictionary& offsets);
  void ApplyBaselineReferenceInfo(const PLDictionary& offsets);
};

class TAttributes {
 public:
  enum DrawingFlags : uint8_t {
    kForegroundFromContext = 0x01,
    kHasForegroundColor = 0x02,
    kHasStrokeWidth = 0x04,
    kHasShadow = 0x08,
  };
  enum DecorationFlags : uint8_t {
    kHasBackgroundColor = 0x01,
    kHasUnderline = 0x04,
    kTrimsWhitespaceBackground = 0x08,
    kHasStrikethrough = 0x10,
  };
  enum Presence : uint16_t {
    kHasMetricsDelegate = 0x0002,
    kHasImageProvider = 0x0004,
    kHasWritingDirection = 0x0008,
    kHasImposedGlyph = 0x0010,
    kHasGlyphInfo = 0x0020,
    kHasRunDelegate = 0x0040,
    kHasRenderingStyle = 0x0080,
    kChangesSpacing = 0x0100,
    kSystemUIFont = 0x0200,
    kSystemUIFontForShaping = 0x0400,
    kHasRuby = 0x0800,
    kHorizontalInVertical = 0x1000,
    kSecondaryTextScale = 0x2000,
    kHasEncapsulation = 0x8000,

    // Runs whose width is known only when they stand in a line.
    kSpecialWidth =
        kHasRunDelegate | kHasMetricsDelegate | kHasRuby | kHorizontalInVertical | kHasEncapsulation,
    // The characters need more than plain encoding.
    kSpecialRun = kSpecialWidth | kHasImageProvider | kHasImposedGlyph | kHasGlyphInfo | kHasRenderingStyle,
  };
  enum RareBits : uint16_t {
    kFontKerningOff = 0x01,
    kClientGlyphs = 0x02,
    kRightToLeftBase = 0x04,
    kMarksToResolve = 0x08,
    kIntegerMetrics = 0x10,
    kBuiltForClientGlyphs = 0x20,
  };
  struct Decoration {
    const PLStringRef *style, *color, *otherColor;  // names of attributes
    DecorationFlags flag;
  };
  static const Decoration kDecorations[2];  // by QLLineDecorationType
  struct RareData {
    double kern = 0;
    bool hasKern = false;
    double tracking = 0;
    bool hasTracking = false;
    const PLObject* textEffects = nullptr;        // the dictionary owns it
    const PLString* baselineOffsetKey = nullptr;  // which key gave the offset
    double baselineOffset = 0;
    double baselineShift = 0;          // from there to where layout has put the text
    int32_t decorationStyles[2] = {};  // by QLLineDecorationType
    uint16_t digitCount = 0;           // of a horizontal-in-vertical run; 0 is none
    uint16_t bits = 0;
    const PLObject* encapsulation = nullptr;  // likewise
    std::shared_ptr<const TextEncapsulationData> encapsulationData;
    TPLRef<QLFont> primaryFont;  // before secondary text scaling replaced it
  };

  // Stream and range are those of the text, for the one attribute that looks at it; both may be absent.
  TAttributes(const PLDictionary* dictionary, const TCharStream* stream, PLRange range, bool clientGlyphs);
  TAttributes(const TAttributes& other, const QLFont* font);
  TAttributes(const TAttributes& other, const PLDictionary* overrides);

  const QLFont* FontObject() const { return fFont; }
  const TFont& Font() const { return fFont->object; }
  bool Has(Presence bits) const { return presence & bits; }

  // --- Derived fonts (AttributeFonts.cpp)
  void SetVerticalFont(const QLFont* font);
  void ApplyTateChuYoko();
  bool ApplyTextTransform(const QLFont* font);
  void SetLayoutAttributesForFont();
  void ReplaceFont(const TPLRef<QLFont>& font);  // null and the same font change nothing
  bool LoseOptionalLigatures();                  // false when the text asks for them, or has none
  static TPLRef<QLFont> VerticalCopyOf(const QLFont* font);
  static TPLRef<QLFont> CopyOfFontWithLigatureSetting(const QLFont* font, LigatureSetting setting);

  // --- What text says of itself (TAttributes.cpp)
  const PLDictionary* GetDictionary() const;  // as clients see it
  const PLDictionary* ParsedDictionary() const { return fDictionary; }
  TPLRef<PLString> DebugDescription() const;
  TPLRef<QLFont> OriginalFont() const;
  TPLRef<QLFont> PrimaryFont() const;
  double GetOriginalValueOf(const PLString* key) const;
  bool GetKernSetting(double* amount,
                      bool* isTracking = nullptr) const;  // whether the font's kerning stays on
  QLCompositionLanguage GetCompositionLanguage() const;
  ScriptAndLangSys GetScriptAndLangSys() const;
  std::optional<uint32_t> GetRenderingStyle() const;
  const PLObject* GetEmojiImageProvider() const;
  bool GetTabStopsPresent() const;
  bool GetTabStopForLocation(double location, TTextTab* tab) const;

  // --- Colours, and what drawing may change in a copy (AttributeOverrides.cpp)
  void ApplyOverrides(const PLDictionary* overrides);
  static PLTypeRef GetForegroundColor(const PLDictionary* attributes);
  static PLTypeRef GetBackgroundColor(const PLDictionary* attributes, const PLString** key = nullptr);
  static PLTypeRef GetStrokeColor(const PLDictionary* attributes, const PLString** key = nullptr);
  static PLTypeRef GetDecorationColor(const Decoration& decoration, const PLDictionary* attributes,
                                      const PLString** key = nullptr);
  PLTypeRef GetDecorationColor(QLLineDecorationType type) const;

  // --- Setting up contexts (drawing/ContextAttributes.cpp)
  // Whether the state of the context was saved before. Then the caller restores it.
  bool SetContextAttributes(DRContext* context) const;
  // False without a background. Otherwise the state was saved, and the caller restores it.
  bool SetContextAttributesForBackground(DRContext* context) const;
  double GetStrokeWidth() const;  // below 0 glyphs are filled too
  // Null stands for black; for strokes the null object stands for the colour that the context has.
  static void SetFillColor(DRContext* context, PLTypeRef color);
  static void SetStrokeColor(DRContext* context, PLTypeRef color);

  RareData& EnsureRareData() { return rareData.Ensure(); }
  void SetRareAttributes(uint16_t bits) { EnsureRareData().bits |= bits; }
  bool HasRare(RareBits bits) const { return rareData && (rareData->bits & bits); }
  double BaselineOffset() const { return rareData ? rareData->baselineOffset + rareData->baselineShift : 0; }
  double OwnBaselineOffset() const { return rareData ? rareData->baselineOffset : 0; }  // as the text has it
  bool HasMovedBaseline() const { return rareData && rareData->baselineShift != 0; }
  void SetBaselineShift(double shift) {
    if (shift != 0 || HasMovedBaseline()) EnsureRareData().baselineShift = shift;
  }
  // What tracking adds after a glyph, where it makes text looser.
  double GetTrailingTracking() const {
    return rareData && rareData->hasTracking && rareData->tracking > 0 ? rareData->tracking : 0;
  }

  // What the handlers of the attribute keys fill (AttributeHandlers.cpp).
  TPLRef<PLString> language;  // canonical
  TPLRef<const PLObject> foregroundColor;
  TPLRef<const PLObject> shadow;
  bool fontSubstituted = false;  // by layout: clients still see the font they gave
  bool isFallback = false;       // in a font of the cascade
  bool fitsOwnLines = false;     // and then no higher than the lines of the text's own
  bool verticalForms = false;
  bool fontAttributesPending = false;  // some keys take effect again with another font
  std::optional<DRAffineTransform> textMatrix;
  QLCompositionLanguage compositionLanguage = QLCompositionLanguage::Unset;
  TCopiedPtr<RareData> rareData;
  std::optional<TParagraphStyle> paragraphStyle;
  uint8_t drawing = 0;
  uint8_t decoration = 0;
  uint16_t presence = 0;
  TCopiedPtr<TBaselineAttributes> baseline;

 private:
  // Copies find it out anew: they may be given another font.
  struct ReportedDictionary : TPublished<TPLRef<PLDictionary>> {
    ReportedDictionary() = default;
    ReportedDictionary(const ReportedDictionary&) : TPublished() {}
    ReportedDictionary& operator=(const ReportedDictionary&) {
      reset();
      return *this;
    }
  };

  void Parse(const PLDictionary& dictionary, const TCharStream* stream, PLRange range);
  void CheckComposition();

  // The steps from the font that the text names to the one it is set in (AttributeFonts.cpp).
  void FinishFont(const AttributeHandlerContext& context, bool isDefault, bool isTurned);
  bool ApplySecondaryTextScale();
  void ApplyLigatures(std::optional<uint8_t> level, bool hasScaleRecipe);
  void ApplyVerticalForms(bool isTurned);

  TPLRef<PLDictionary> fDictionary;
  ReportedDictionary fReportedDictionary;
  TPLRef<QLFont> fFont;  // never null
};
