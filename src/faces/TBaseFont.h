// A face: one design in a font file, whatever its size. All fonts and descriptors that use it share it.
//
// A face never changes. What it is asked is worked out on first use and kept, and any thread may ask. Most of
// it is kept by parts, each with a guard of its own:
//   TableCache      the font's tables, and those that were converted for it
//   AttributeCache  names and other descriptor attributes
//   FontFlags       what is answered by yes or no
//   FaceCache       what other parts of the library work out from the face
//
// Virtual is only what other kinds of faces answer differently: instances of variable fonts (TInstanceFont)
// and, in uifonts/spliced/, the fonts that are spliced from several faces, and their components.
#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "core/TInlineVector.h"
#include "faces/AttributeCache.h"
#include "faces/FaceCache.h"
#include "faces/FontFlags.h"
#include "faces/FontTypes.h"
#include "faces/StrikeMetrics.h"
#include "faces/TTraitsValues.h"
#include "faces/TableCache.h"
#include "faces/tables/GlyphSet.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLData.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLURL.h"
#include "platform/plinth/TPublished.h"
#include "platform/tracery/DRFont.h"

class TBMPDataCache;

class TBaseFont : public PLTyped<TBaseFont> {
 public:
  static constexpr PLType kType{"TBaseFont"};
  struct is_unregistered_t {};

  TBaseFont(const PLURL* url, const PLString* path, const PLString* postScriptName);
  TBaseFont(const PLURL* url, const PLString* postScriptName, is_unregistered_t);
  explicit TBaseFont(const DRFont* graphicsFont);
  TBaseFont(const DRFont* graphicsFont, is_unregistered_t);
  TBaseFont(const TBaseFont& other);  // the same face with empty caches
  virtual ~TBaseFont();
  void destroy() const override { delete this; }

  virtual uint32_t GetType() const { return Tag("TBFD"); }
  bool IsInstance() const { return GetType() == Tag("TIFD"); }
  bool IsSpliced() const { return GetType() == Tag("TSFD"); }
  bool IsComponent() const { return GetType() == Tag("TCFD") || GetType() == Tag("TTFD"); }
  virtual bool Equal(const TBaseFont& other) const;
  virtual TPLRef<PLString> DebugDescription() const;

  // --- The font file (TBaseFont.cpp, BaseFontFormat.cpp)
  TPLRef<PLURL> CopyFileURL() const;  // null for fonts in memory
  virtual TPLRef<PLURL> CopyFontURL() const { return fURL; }
  virtual TPLRef<DRFont> CopyGraphicsFont() const { return CopyNativeFont(); }
  virtual const DRFont* GetGraphicsFont() const { return fGraphicsFont.get(); }  // null until it is needed
  virtual const DRFont* GetGraphicsFontForNames() const { return GetInitializedGraphicsFont(); }
  const DRFont* GetInitializedGraphicsFont() const;  // null only when even the last-resort font is gone
  QLFontFormat GetFormat() const;
  long GetGlyphCount() const;

  // --- Its tables (TableCache.cpp)
  virtual bool HasTable(uint32_t tag) const { return fTables.Has(tag); }
  virtual TPLRef<PLData> CopyTable(uint32_t tag) const { return fTables.Copy(tag); }
  virtual void InvalidateTable(uint32_t tag) const { fTables.Invalidate(tag); }  // absent from now on
  TPLRef<PLArray> CopyAvailableTables() const { return fTables.CopyTags(); }
  // A common table ('GDEF', 'GPOS', 'GSUB', 'kern', 'kerx', 'ltag', 'morx') that stays with the face, or
  // 'amor', 'aker', 'alta': the face's own table or the one converted for it.
  const PLData* GetCommonTable(uint32_t tag, uint32_t* realTag = nullptr) const {
    return fTables.GetCommon(tag, realTag);
  }
  void SetConvertedTables(const PLData* morx, const PLData* ltag) const;

  // --- Names, and all that font descriptors ask (BaseFontNames.cpp, BaseFontAttributes.cpp)
  const PLString* GetPostScriptName() const { return fPostScriptName; }
  virtual const PLString* GetPresetFallbacksKey() const { return fPostScriptName; }  // see TFontFallbacks
  virtual TPLRef<PLString> CopyName(const PLString* nameKey) const;
  // In the first of the languages that has it, else of the user's.
  virtual TPLRef<PLString> CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                             TPLRef<PLString>* language) const;
  // By the number of GetFontAttributeID, or by key. Names are localized when the language is asked for.
  virtual TPLRef<const PLObject> CopyAttribute(unsigned long attribute,
                                               TPLRef<PLString>* language = nullptr) const;
  TPLRef<const PLObject> CopyAttribute(const PLString* key, TPLRef<PLString>* language = nullptr) const;
  TPLRef<PLDictionary> CreateDescriptorAttributes() const;  // those that lead back to the face

  // --- Characters and their glyphs (BaseFontCharacters.cpp)
  // One glyph a UTF-16 unit: that of a surrogate pair stands at its first one. Returns how many units need no
  // fallback font.
  virtual long GetGlyphsForCharacters(const char16_t* characters, uint16_t* glyphs, long count) const;
  virtual void GetGlyphsForCharacterRange(PLRange codePoints, uint16_t* glyphs) const;
  struct SpaceAndJoinerGlyphs {
    uint16_t space = 0;
    uint16_t joiner = 0;   // of ZWJ; 0: it has none of its own
    OTL::GlyphSet unseen;  // of joiners, variation selectors and their like, which only change other glyphs
  };
  const SpaceAndJoinerGlyphs& GetCachedSpaceAndJoinerGlyphs() const;
  TBMPDataCache& AcquireBMPDataCache() const;  // glyphs with their advances, for layout

  // --- Coverage (BaseFontCoverage.cpp)
  const PLCharacterSet* GetCharacterSetInternal() const;
  TPLRef<PLCharacterSet> CopyCharacterSet() const { return PLShare(GetCharacterSetInternal()); }
  // The characters to which a spliced font limits it; null for no limit.
  virtual TPLRef<PLCharacterSet> CopyRepertoireRange() const { return nullptr; }
  // The length of all covered characters, whatever stands between them.
  virtual long CharactersCovered(const char16_t* characters, long count, bool* firstCovered) const;
  virtual PLRange CharacterRangeCovered(const char16_t* characters, long count) const;  // the first stretch
  bool CharacterSetCoversCharacters(const PLCharacterSet* set, const char16_t* characters,
                                    long count) const;  // any of them

  // --- Encodings and languages (BaseFontEncodings.cpp, BaseFontLanguages.cpp)
  // The script code of the old encoding that the face was made for, or kQLFontStringEncodingNone.
  virtual int GetStringEncoding() const;
  virtual TPLRef<PLNumber> CopyHaldenwareEncodings() const;  // a bit for each script code
  bool GetOS2UnicodeRanges(uint32_t ranges[4]) const;        // false, with no range set, when nobody knows
  bool IsCJK() const;
  virtual TPLRef<PLArray> CopyLocales() const;  // the languages whose characters the face has
  virtual bool SupportsLanguages(const PLArray* languages) const;
  virtual TPLRef<PLArray> CopyDesignLanguages() const;
  bool HasDesignLanguages(const PLArray* languages) const;
  bool SupportsConnectedLanguage() const;
  // What the registry knows of characters and languages, which then stands in the attribute cache too.
  TPLRef<PLDictionary> CopyLanguageProperties() const;

  // --- Metrics, in font units (BaseFontMetrics.cpp)
  virtual const DRAffineTransform* GetFontMatrix() const { return nullptr; }
  const StrikeMetrics& InitFontMetrics(double size) const;  // those of horizontal text, computed once
  virtual StrikeMetrics CalculateFontMetrics(bool vertical, double size) const;
  StrikeMetrics GetStrikeMetrics(double size, const DRAffineTransform* matrix,
                                 bool vertical) const;  // in points
  TPLRef<PLDictionary> CreateStrikeMetricsDictionaryRepresentation() const;
  virtual bool GetUnscaledAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                                   long count) const;
  virtual int GetUnscaledTrackAmount(const PLDictionary* attributes, double size, bool vertical,
                                     uint32_t unitsPerEm) const;
  virtual double GetUnderlinePosition(const DRAffineTransform& matrix) const;
  virtual double GetUnderlineThickness(const DRAffineTransform& matrix) const;
  virtual double GetCapHeight(const DRAffineTransform& matrix) const;
  double GetXHeight(const DRAffineTransform& matrix) const;
  virtual double GetSlantAngle(const DRAffineTransform& matrix) const;
  virtual double GetMaxAdvance(const DRAffineTransform& matrix, bool vertical) const;
  bool HasScriptSpecificMetrics() const;
  virtual bool HasFixedLineHeight() const { return false; }  // in points, so its metrics depend on the size
  virtual bool HasExuberatedLineHeight() const { return false; }

  // --- Shaping (BaseFontShaping.cpp)
  ShapingType GetShapingType() const;
  virtual TPLRef<PLArray> CopyFeatures(bool withCustomFeatures) const;  // null for none
  TPLRef<PLArray> CopyFeaturesInternal(const TBaseFont& source, bool withCustomFeatures) const;
  bool HasFeature(uint16_t type, uint16_t selector) const;
  TPLRef<PLData> CopyOTFontFeatureTable() const;
  bool HasOTFontFeatureTable() const;
  bool HasOpticalBoundsInGPOS() const;
  bool HasCursiveAttachment() const;
  int GetScriptAnalysisValue() const;  // 2: script analysis is to be ignored
  bool IgnoresScriptAnalysis() const { return Flags(kFontIgnoresScriptAnalysis); }

  // --- Style (BaseFontTraits.cpp)
  const TTraitsValues* CreateTraitsValues() const;  // made once; null when the face has no traits
  // As far as the registry knows them without the font's file: no class, and not how far an italic leans.
  std::optional<TTraitsValues> GetListedTraits() const;
  TPLRef<PLDictionary> CopyTraits(bool vertical) const;
  virtual TPLRef<PLDictionary> CopyTraitsInternal() const;
  virtual uint32_t GetSymbolicTraitsInternal() const;
  // Of the face that a component is drawn with.
  virtual uint32_t GetPhysicalSymbolicTraits() const { return GetSymbolicTraitsInternal(); }
  virtual const TTraitsValues* GetPhysicalTraitsValues() const { return CreateTraitsValues(); }
  TPLRef<PLNumber> CopyCSSWeight() const;  // 1 to 1000
  TPLRef<PLNumber> CopyCSSWidth() const;   // in percent
  double TraitsDistance(const TTraitsValues& values) const;

  // --- Variations and optical sizes (BaseFontVariations.cpp)
  virtual bool HasVariations() const { return false; }  // it stands at axis values of its own
  virtual TPLRef<PLDictionary> CopyVariation() const;
  virtual TPLRef<PLArray> CopyVariationAxes() const;
  TPLRef<PLArray> CopyVariationAxesExternal() const;  // with names in the user's language
  TPLRef<PLNumber> CopyWeightAxisValue() const;
  virtual TPLRef<PLDictionary> CopyOpticalSizeAxis() const;
  virtual bool GetOpticalPointSizes(double* lower, double* upper) const;
  virtual bool HasDerivedOpticalSize() const { return false; }  // chosen to suit a font's size
  virtual bool IsOpticalFont() const { return false; }          // it is spliced from faces for several sizes

  // --- What the registry and the names of known fonts tell (BaseFontProperties.cpp, FontFlags.cpp)
  TPLRef<PLDictionary> CopyXTProperties(const PLSet* keys) const;  // null for fonts that are not registered
  TPLRef<const PLObject> CopyXTPropertyValue(const PLString* key) const;
  bool SkipMetadata() const;  // it has no entry of its own
  bool IsRegistered() const { return fFlags.Known(kFontRegistered); }
  virtual bool IsValid() const { return !IsRegistered() || !Flags(kFontInvalid); }
  void MarkInvalid() const { fFlags.Set(kFontInvalid, kFontInvalid); }  // its file has left the registry
  uint32_t GetScope() const { return Flags(kFontScopeMask) >> kFontScopeShift; }  // a QLFontManagerScope
  int32_t GetPriority() const;  // of fonts that are else equal the highest comes first
  int32_t GetSearchDomain() const;
  virtual uint32_t GetPlatformFont() const;  // the registry's token, by which old programs know the font
  bool IsUserInstalled() const;
  bool IsEnabled() const { return !Flags(kFontDisabled); }
  bool IsDownloadable() const { return Flags(kFontDownloaded | kFontDownloadable); }
  bool HasBeenDownloaded() const { return Flags(kFontDownloaded); }
  virtual bool IsTailguard() const { return Flags(kFontIsTailguard); }  // the last-resort font
  virtual bool IsInvisible() const { return Flags(kFontInvisible); }
  virtual bool IsKestrelFont() const { return Flags(kFontIsKestrel); }
  virtual bool IsKestrelColorEmoji() const { return Flags(kFontIsKestrelColorEmoji); }
  virtual bool IsKestrelColorEmojiUI() const { return Flags(kFontIsKestrelColorEmojiUI); }
  virtual bool IsMicrosoftKorean() const { return Flags(kFontIsMicrosoftKorean); }
  bool IsTesseraFont() const { return Flags(kFontIsTessera); }

  // --- Only fonts of the interface, in uifonts/spliced/, have an answer
  virtual bool IsSystemUI() const { return false; }
  virtual bool IsTextStyleFont() const { return false; }
  virtual const PLString* GetTextStyle() const { return nullptr; }
  virtual TPLRef<PLString> GetDesignUITrait() const { return nullptr; }
  virtual const PLDictionary* GetSplicedDict() const { return nullptr; }
  virtual TPLRef<PLArray> CopyCascadeList() const { return nullptr; }
  virtual TPLRef<QLFontDescriptor> CopyPhysicalFontDescriptor(double) const { return nullptr; }

  // --- What others keep with the face
  const AttributeCache& Attributes() const { return fAttributes; }
  // Made of the arguments when the place is first asked for, always with the same type.
  template <class T, class... Arguments>
  T& Cache(FaceCache::Place place, const Arguments&... arguments) const {
    return static_cast<T&>(*fCaches[place].get([&] { return std::make_unique<T>(arguments...); }));
  }

 protected:
  void SetURL(const PLURL* url);  // while the font is being made; the validator follows
  void SetPostScriptName(const PLString* name) { fPostScriptName.Retain(name); }
  // Those that are set, found out first where one is not known yet.
  uint32_t Flags(uint32_t bits) const {
    if (const uint32_t unknown = fFlags.Unknown(bits)) [[unlikely]]
      DetermineFontFlags(*this, fFlags, unknown);
    return fFlags.Known(bits);
  }

  TPLRef<DRFont> CopyNativeFont() const;  // without the variation of an instance

  // --- Parts of the answers above
  virtual void AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>&,
                                       TInlineVector<TPLRef<const PLObject>, 30>&) const {}
  virtual TPLRef<PLCharacterSet> CreateCharacterSet() const;
  virtual TPLRef<const PLObject> CopyLanguagePropertiesCacheKey() const;
  virtual DRRect ModifyRawBoundingBox(DRRect box) const { return box; }
  virtual double GetOpticalLeading(double, double leading) const { return leading; }
  virtual TPLRef<PLDictionary> CreateTraitsValuesPerFontInfo(bool* fromMetadata) const;
  virtual TPLRef<PLDictionary> ModifyTraitsDictionary(const PLDictionary*) const { return nullptr; }

  TPLRef<PLURL> fURL;
  TPLRef<PLString> fPath;
  TPLRef<PLString> fPostScriptName;
  TPublished<TPLRef<DRFont>> fGraphicsFont;
  const AttributeCache fAttributes;

 private:
  void Init(const DRFont* graphicsFont);
  TPLRef<PLDictionary> CopyVariationProperties() const;
  TPLRef<PLNumber> CopyOpticalPointSizes() const;

  TPLRef<PLURL> fValidatorKey;  // under which the validator knows this font
  const TableCache fTables{*this};
  const FontFlags fFlags;

  // Each is worked out once; -1 and 0 mean that it was not.
  mutable std::atomic<int32_t> fFormat{-1}, fPriority{-1}, fStringEncoding{-1};
  mutable std::atomic<long> fGlyphCount{-1};
  mutable std::atomic<uint32_t> fPlatformFont{0};
  TPublished<TPLRef<PLCharacterSet>> fCharacterSet;
  TPublished<std::unique_ptr<SpaceAndJoinerGlyphs>> fSpaceAndJoinerGlyphs;
  TPublished<std::unique_ptr<StrikeMetrics>> fFontMetrics;
  TPublished<std::unique_ptr<TTraitsValues>> fTraitsValues;
  TPublished<std::unique_ptr<FaceCache>> fCaches[FaceCache::kPlaces];
};
