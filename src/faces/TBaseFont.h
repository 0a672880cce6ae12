// One font face, whatever its size: shared by all fonts and descriptors that use it.
//
// A base font never changes. What it is asked for is computed on first use and published: flags by
// an atomic or, objects by compare-and-swap, attributes under their lock. Any thread may ask.
#pragma once

#include <atomic>
#include <memory>
#include <unordered_map>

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

// Counted objects of the layers above, which a face keeps without knowing them.
class TBMPDataCache;
class TcmapTable;
namespace OTL {
class MergeTable;
}  // namespace OTL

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
  bool IsComponent() const {
    return GetType() == Tag("TCFD") || GetType() == Tag("TTFD");
  }  // of a spliced one
  virtual bool Equal(const TBaseFont& other) const;

  // --- Descriptor attributes, by the number of GetFontAttributeID or by key (BaseFontAttributes.cpp)
  // Names are localized when the language is asked for.
  virtual TPLRef<const PLObject> CopyAttribute(unsigned long attribute,
                                               TPLRef<PLString>* language = nullptr) const;
  TPLRef<const PLObject> CopyAttribute(const PLString* key, TPLRef<PLString>* language = nullptr) const;
  TPLRef<PLDictionary> CreateDescriptorAttributes() const;
  virtual void AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>&,
                                       TInlineVector<TPLRef<const PLObject>, 30>&) const {}

  // --- Names (BaseFontNames.cpp)
  virtual TPLRef<PLString> CopyName(const PLString* nameKey) const;
  virtual TPLRef<PLString> CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                             TPLRef<PLString>* language) const;
  const PLString* GetPostScriptName() const { return fPostScriptName; }
  virtual const PLString* GetPresetFallbacksKey() const { return fPostScriptName; }

  // --- Variations and optical sizes (BaseFontVariations.cpp)
  virtual bool HasVariations() const { return false; }
  virtual TPLRef<PLDictionary> CopyVariation() const;
  virtual TPLRef<PLArray> CopyVariationAxes() const;
  TPLRef<PLArray> CopyVariationAxesExternal() const;
  TPLRef<PLDictionary> CopyVariationProperties() const;
  virtual TPLRef<PLDictionary> CopyOpticalSizeAxis() const;
  virtual bool GetOpticalPointSizes(double* lower, double* upper) const;
  virtual TPLRef<PLNumber> CopyOpticalPointSizes() const;
  virtual bool HasDerivedOpticalSize() const { return false; }
  virtual bool IsOpticalFont() const { return false; }
  virtual double GetOpticalLeading(double size, double leading) const;
  TPLRef<PLNumber> CopyWeightAxisValue() const;

  // --- Traits (BaseFontTraits.cpp)
  TPLRef<PLDictionary> CopyTraits(bool vertical) const;
  virtual TPLRef<PLDictionary> CopyTraitsInternal() const;
  virtual uint32_t GetSymbolicTraitsInternal() const;
  virtual uint32_t GetPhysicalSymbolicTraits() const { return GetSymbolicTraitsInternal(); }
  const TTraitsValues* CreateTraitsValues() const;  // made once; null when the face has no traits
  virtual const TTraitsValues* GetPhysicalTraitsValues() const { return CreateTraitsValues(); }
  virtual TPLRef<PLDictionary> CreateTraitsValuesPerFontInfo(bool* fromMetadata) const;
  virtual TPLRef<PLDictionary> ModifyTraitsDictionary(const PLDictionary*) const { return nullptr; }
  virtual TPLRef<PLString> GetDesignUITrait() const { return nullptr; }
  virtual TPLRef<PLNumber> CopyCSSWeight() const;  // 1 to 1000
  virtual TPLRef<PLNumber> CopyCSSWidth() const;   // in percent
  double TraitsDistance(const TTraitsValues& values) const;

  // --- Registry properties and flags (BaseFontProperties.cpp)
  virtual uint32_t GetScope() const;
  virtual int32_t GetPriority() const;
  virtual int32_t GetSearchDomain() const;
  virtual bool IsEnabled() const;
  virtual bool IsDownloadable() const;
  virtual bool HasBeenDownloaded() const;
  virtual bool IsTailguard() const;
  virtual bool IsInvisible() const;
  virtual bool IsKestrelFont() const;
  virtual bool IsKestrelColorEmoji() const;
  virtual bool IsKestrelColorEmojiUI() const;
  virtual bool IsMicrosoftKorean() const;
  bool IsTesseraFont() const;
  virtual bool IsCJK() const;
  virtual bool IsValid() const;
  bool IsUserInstalled() const;
  virtual uint32_t GetPlatformFont() const;  // the registry's token, by which old programs know the font
  bool IsRegistered() const { return fFlags.Known(kFontRegistered); }
  int GetScriptAnalysisValue() const;  // 2: script analysis is to be ignored
  bool IgnoresScriptAnalysis() const { return Flags(kFontIgnoresScriptAnalysis); }
  bool SkipMetadata() const;
  TPLRef<PLDictionary> CopyXTProperties(const PLSet* keys) const;  // null for fonts that are not registered
  TPLRef<const PLObject> CopyXTPropertyValue(const PLString* key) const;

  // --- Languages (BaseFontLanguages.cpp)
  virtual TPLRef<PLArray> CopyLocales() const;
  virtual bool SupportsLanguages(const PLArray* languages) const;
  virtual bool HasDesignLanguages(const PLArray* languages) const;
  virtual TPLRef<PLArray> CopyDesignLanguages() const;
  virtual bool SupportsConnectedLanguage() const;
  virtual TPLRef<const PLObject> CopyLanguagePropertiesCacheKey() const;
  // What the registry knows of characters and languages, which then stands in the attribute cache too.
  TPLRef<PLDictionary> CopyLanguageProperties() const;

  // --- Where the face comes from (TBaseFont.cpp)
  virtual TPLRef<PLURL> CopyFileURL() const;
  virtual TPLRef<PLURL> CopyFontURL() const { return fURL; }
  virtual TPLRef<DRFont> CopyGraphicsFont() const { return CopyNativeFont(); }
  virtual const DRFont* GetGraphicsFont() const { return fGraphicsFont.get(); }  // may be null
  virtual const DRFont* GetGraphicsFontForNames() const { return GetInitializedGraphicsFont(); }
  const DRFont* GetInitializedGraphicsFont() const;  // null only when even the last-resort font is gone
  TPLRef<DRFont> CopyNativeFont() const;
  long GetGlyphCount() const;
  virtual TPLRef<PLString> DebugDescription() const;

  // --- Tables (BaseFontTables.cpp, BaseFontFormat.cpp)
  // 0 unknown, 1 OpenType with PostScript outlines, 2 with TrueType ones, 3 TrueType, 4 PostScript, 5 bitmaps
  virtual int GetFormat() const;
  virtual TPLRef<PLArray> CopyAvailableTables() const { return fTables.CopyTags(); }
  virtual bool HasTable(uint32_t tag) const { return fTables.Has(tag); }
  virtual TPLRef<PLData> CopyTable(uint32_t tag) const { return fTables.Copy(tag); }
  virtual void InvalidateTable(uint32_t tag) const { fTables.Invalidate(tag); }  // absent from now on
  // A common table ('GDEF', 'GPOS', 'GSUB', 'kern', 'kerx', 'ltag', 'morx') that stays with the face, or
  // 'amor', 'aker', 'alta': the face's own table or the one converted for it.
  const PLData* GetCommonTable(uint32_t tag, uint32_t* realTag = nullptr) const {
    return fTables.GetCommon(tag, realTag);
  }
  void SetConvertedTables(const PLData* morx, const PLData* ltag) const;
  const OTL::MergeTable* GetMergeTable() const;  // null also when it merges nothing
  virtual bool HasOpticalBoundsInGPOS() const;
  virtual bool HasCursiveAttachment() const;

  // --- Characters and glyphs (BaseFontCharacters.cpp)
  // One glyph a UTF-16 unit: that of a surrogate pair stands at its first one. Returns how many units need no
  // fallback font.
  virtual long GetGlyphsForCharacters(const char16_t* characters, uint16_t* glyphs, long count) const;
  virtual void GetGlyphsForCharacterRange(PLRange codePoints, uint16_t* glyphs) const;
  // The glyphs of characters that the face shows as others, such as the no-break space.
  using SynthesizedGlyphs = std::unordered_map<char32_t, uint16_t>;
  const SynthesizedGlyphs& GetSynthesizedGlyphs() const;
  struct SpaceAndJoinerGlyphs {
    uint16_t space = 0;
    uint16_t joiner = 0;   // of ZWJ; 0: it has none of its own
    OTL::GlyphSet unseen;  // of joiners, variation selectors and their like, which only change other glyphs
  };
  const SpaceAndJoinerGlyphs& GetCachedSpaceAndJoinerGlyphs(const TcmapTable* cmap = nullptr) const;
  TBMPDataCache& AcquireBMPDataCache() const;  // any thread may use it

  // --- Which characters the face has (BaseFontCoverage.cpp)
  virtual TPLRef<PLCharacterSet> CopyRepertoireRange() const { return nullptr; }
  TPLRef<PLCharacterSet> CopyCharacterSet() const { return PLShare(GetCharacterSetInternal()); }
  const PLCharacterSet* GetCharacterSetInternal() const;
  // The length of all covered characters, whatever stands between them.
  virtual long CharactersCovered(const char16_t* characters, long count, bool* firstCovered) const;
  virtual PLRange CharacterRangeCovered(const char16_t* characters, long count) const;  // the first stretch
  bool CharacterSetCoversCharacters(const PLCharacterSet* set, const char16_t* characters,
                                    long count) const;  // any of them

  // --- Legacy encodings (BaseFontEncodings.cpp)
  // The script code of the old encoding that the face was made for, or kQLFontStringEncodingNone.
  virtual int GetStringEncoding() const;
  virtual TPLRef<PLNumber> CopyHaldenwareEncodings() const;  // a bit for each script code

  // --- Metrics, in font units (BaseFontMetrics.cpp)
  virtual const DRAffineTransform* GetFontMatrix() const { return nullptr; }
  const StrikeMetrics& InitFontMetrics(double size) const;  // those of horizontal text, computed once
  virtual StrikeMetrics CalculateFontMetrics(bool vertical, double size) const;
  StrikeMetrics GetStrikeMetrics(double size, const DRAffineTransform* matrix,
                                 bool vertical) const;  // in points
  TPLRef<PLDictionary> CreateStrikeMetricsDictionaryRepresentation() const;
  virtual DRRect ModifyRawBoundingBox(DRRect box) const;
  virtual bool GetUnscaledAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                                   long count) const;
  virtual int GetUnscaledTrackAmount(const PLDictionary* attributes, double size, bool vertical,
                                     uint32_t unitsPerEm) const;
  virtual double GetUnderlinePosition(const DRAffineTransform& matrix) const;
  virtual double GetUnderlineThickness(const DRAffineTransform& matrix) const;
  virtual double GetCapHeight(const DRAffineTransform& matrix) const;
  virtual double GetXHeight(const DRAffineTransform& matrix) const;
  virtual double GetSlantAngle(const DRAffineTransform& matrix) const;
  virtual double GetMaxAdvance(const DRAffineTransform& matrix, bool vertical) const;
  virtual bool HasScriptSpecificMetrics() const;
  virtual bool HasFixedLineHeight() const { return false; }  // in points, so its metrics depend on the size
  virtual bool HasExuberatedLineHeight() const { return false; }
  bool GetOS2UnicodeRanges(uint32_t ranges[4]) const;  // false, with no range set, when nobody knows

  // --- Shaping (BaseFontShaping.cpp)
  ShapingType GetShapingType() const;
  virtual TPLRef<PLArray> CopyFeatures(bool withCustomFeatures) const;  // null for none
  TPLRef<PLArray> CopyFeaturesInternal(const TBaseFont& source, bool withCustomFeatures) const;
  bool HasFeature(uint16_t type, uint16_t selector) const;
  virtual TPLRef<PLData> CopyOTFontFeatureTable() const;
  bool HasOTFontFeatureTable() const;

  // --- Fallback fonts, beside those of fonts/fallback/DefaultListOfFace.h
  virtual TPLRef<PLArray> CopyCascadeList() const { return nullptr; }
  virtual TPLRef<QLFontDescriptor> CopyPhysicalFontDescriptor(double) const { return nullptr; }

  // --- System UI fonts answer more (subsystem uifonts)
  virtual bool IsSystemUI() const { return false; }
  virtual bool IsTextStyleFont() const { return false; }
  virtual const PLString* GetTextStyle() const { return nullptr; }
  virtual const PLDictionary* GetSplicedDict() const { return nullptr; }

  // --- What is kept with the face
  const AttributeCache& Attributes() const { return fAttributes; }
  template <class T, class... Arguments>
  T& Cache(FaceCache::Place place, const Arguments&... arguments) const {
    return static_cast<T&>(*fCaches[place].get([&] { return std::make_unique<T>(arguments...); }));
  }

  void MarkInvalid() const { fFlags.Set(kFontInvalid, kFontInvalid); }  // its file has left the registry

 protected:
  void Init(const DRFont* graphicsFont);
  void SetURL(const PLURL* url);  // while the font is being made; the validator follows
  void SetPostScriptName(const PLString* name) { fPostScriptName.Retain(name); }

  // Those that are set, found out first where one is not known yet.
  uint32_t Flags(uint32_t bits) const {
    if (const uint32_t unknown = fFlags.Unknown(bits)) [[unlikely]]
      DetermineFontFlags(*this, fFlags, unknown);
    return fFlags.Known(bits);
  }
  virtual TPLRef<PLCharacterSet> CreateCharacterSet() const;  // what CopyCharacterSet then keeps

  TPLRef<PLURL> fURL;
  TPLRef<PLString> fPath;
  TPLRef<PLString> fPostScriptName;
  TPLRef<PLURL> fValidatorKey;  // under which the validator knows this font
  TPublished<TPLRef<DRFont>> fGraphicsFont;

  const AttributeCache fAttributes;
  const TableCache fTables{*this};
  const FontFlags fFlags;

 private:
  mutable std::atomic<int32_t> fPriority{-1};
  TPublished<TPLRef<PLCharacterSet>> fCharacterSet;
  mutable std::atomic<long> fGlyphCount{-1};
  TPublished<TPLRef<TBMPDataCache>> fBMPDataCache;
  TPublished<std::unique_ptr<SynthesizedGlyphs>> fSynthesizedGlyphs;
  TPublished<std::unique_ptr<SpaceAndJoinerGlyphs>> fSpaceAndJoinerGlyphs;
  TPublished<std::unique_ptr<TTraitsValues>> fTraitsValues;
  TPublished<std::unique_ptr<StrikeMetrics>> fFontMetrics;
  mutable std::atomic<int32_t> fFormat{-1};
  mutable std::atomic<uint32_t> fPlatformFont{0};

  TPublished<std::unique_ptr<OTL::MergeTable>> fMergeTable;
  TPublished<std::unique_ptr<FaceCache>> fCaches[FaceCache::kPlaces];
};
