// Where matching meets the installed fonts. A source holds nothing: it is a handle to what the
// process keeps, made on the stack by each operation that needs it.
#pragma once

#include <optional>
#include <utility>

#include "discovery/TDescriptor.h"

enum class XTGenericFamily;

// How two descriptors (or names) sort. The function's address is part of what caches compare.
using PLComparison = int (*)(PLTypeRef a, PLTypeRef b, void* context);

// What a name look-up may do beside asking the registry.
enum NameLookup : uint32_t {
  kNameLookupPostScriptNameOnly = 0x1,  // not by full names
  kNameLookupPreferSystemFonts = 0x2,
  kNameLookupKeepHiddenNames = 0x8,
};

// What a request for a font of the system's own says beside its name.
struct SystemFontWishes {
  const PLString* language = nullptr;
  const PLNumber* lineHeightRatio = nullptr;
  const PLNumber* lineSpacingOverride = nullptr;
  int32_t legibilityWeight = -1;
  bool ignoreLegibilityWeight = false;

  // Only with the name of a text style's font.
  const PLNumber* sizeCategory = nullptr;
  const PLNumber* platform = nullptr;
  const PLString* design = nullptr;
  const PLNumber* weight = nullptr;
  const PLNumber* width = nullptr;
  const PLNumber* grade = nullptr;
  const PLString* variableSize = nullptr;
  uint32_t modifier = 0;  // symbolic traits that the name lacks: italic, tight or loose leading

  // From the attributes of a request. Values of another type than expected count as absent.
  void completeFrom(const PLDictionary& request);   // the first five, where they are not given
  void takeStyleFrom(const PLDictionary& request);  // size category to grade
};

class TDescriptorSource {
 public:
  TDescriptorSource();
  // Work on a queue with this mark neither reads nor fills the request caches.
  static const char DoNotCacheKey;

  // --- Requests (DescriptorSource.cpp)
  TPLRef<PLArray> CopyDescriptorsForRequest(const PLDictionary* request, const PLSet* mandatory,
                                            PLComparison compare, uint32_t options) const;
  // Of the fonts that have the keys' attributes, the nearest to the traits asked for, or to a regular one.
  TPLRef<QLFontDescriptor> CopyDescriptorForRequest(const PLDictionary* request, const PLSet* keys,
                                                    uint32_t options) const;
  TPLRef<QLFontDescriptor> CreateVariantWithTraitsMatchingDescriptors(const PLArray* descriptors,
                                                                      const PLDictionary* traits) const;
  // The nearest to the values; null when the first one has no face.
  static TPLRef<QLFontDescriptor> CreateVariantWithTraitsMatchingDescriptors(const PLArray* descriptors,
                                                                             const TTraitsValues& values);
  TPLRef<PLArray> CopyMatchingDescriptorsForFamily(const PLString* family, uint32_t options,
                                                   PLComparison compare) const;
  static void PreloadFamilyNames(const PLArray* descriptors);  // in one request to the registry
  TPLRef<PLArray> CopyAllDescriptorsInternal(uint32_t options, PLComparison compare) const;
  TPLRef<PLArray> CopyAllDescriptorsSorted(uint32_t options) const;
  void AddSystemVisibleFontDescriptors(PLMutableArray& descriptors, PLComparison compare) const;

  // --- Names (FontNameLookup.cpp, InstanceNames.cpp)
  TPLRef<QLFontDescriptor> CopyFontDescriptorPerPostScriptName(const PLString* name, uint32_t options,
                                                               uint32_t lookup = 0,
                                                               const SystemFontWishes& wishes = {}) const;
  TPLRef<QLFontDescriptor> CopySystemFontDescriptorByName(const PLString* name, UIFontFlag ui,
                                                          uint32_t lookup) const;
  TPLRef<QLFontDescriptor> CopyFontDescriptorFromVariationPostScriptName(const PLString* name,
                                                                         uint32_t options,
                                                                         uint32_t lookup) const;
  TPLRef<QLFontDescriptor> CopyFontDescriptorWithOptions(TPLRef<QLFontDescriptor> descriptor,
                                                         uint32_t options, const PLNumber* size) const;
  static std::pair<const PLString*, const PLString*> GetPostScriptNameAndAttribute(
      const PLDictionary* request);
  static bool ShouldSubstituteInvisibleFontName(const PLString* name);
  static TPLRef<PLString> SubstituteFontNameForInvisibleFontName(const PLString* name);
  TPLRef<PLArray> CopyAvailableFamilyNames(const PLString* language) const;
  TPLRef<PLArray> CopyAvailablePostScriptNames() const;
  static int CompareFamilyNames(PLTypeRef a, PLTypeRef b, void* context);

  // --- Defaults (DefaultFonts.cpp)
  // For a family that is not installed, in the style that was asked for: Liberation Serif for Times New
  // Roman. Null where the default font does.
  TPLRef<QLFontDescriptor> CreateSubstitute(const PLDictionary* request) const;
  TPLRef<QLFontDescriptor> CreateDefaultDescriptor(UIFontFlag ui) const;
  TPLRef<QLFont> CreateDefaultUserFont() const;
  // The PostScript name of the family's regular face; null without fonts.
  static TPLRef<PLString> CopyDefaultFontName(XTGenericFamily family);
  TPLRef<QLFontDescriptor> CopyTailguard() const;  // null only when even the built-in font can't be made

  // --- Descriptors of font URLs (DescriptorCache.cpp)
  TPLRef<QLFontDescriptor> CopyDescriptorForFontURL(const PLURL* url, const PLString* path = nullptr,
                                                    const PLString* postScriptName = nullptr) const;
  TPLRef<QLFontDescriptor> CopyDescriptorUncached(const PLURL* url, const PLString* path,
                                                  const PLString* postScriptName, bool mayBeInstance) const;
  TPLRef<QLFontDescriptor> CopyDescriptor(const DRFont* graphicsFont, const PLDictionary* variation) const;
  void PurgeFromCaches(const PLURL* url) const;  // null: everything

  // --- Fallback fonts (fonts/fallback/FallbackSearch.cpp)
  TPLRef<QLFontDescriptor> CopySystemWideFallbackDescriptorForCharacters(const TBaseFont* baseFont,
                                                                         const char16_t* characters,
                                                                         long count, UIFontFlag ui,
                                                                         uint32_t fallbackOption,
                                                                         QLEmojiPolicy policy) const;
  TPLRef<QLFontDescriptor> CopyEmojiFontDescriptor(const PLArray* descriptors, UIFontFlag ui) const;
  TPLRef<QLFontDescriptor> CopyEmojiFontDescriptor(const PLArray* descriptors,
                                                   const QLFontDescriptor* descriptor) const;
  static bool CanLanguageAffectCascadeList(const PLString* language);

  // --- What system fonts bring along (fonts/fallback/TFontFallbacks.cpp)
  static TPLRef<PLArray> CreatePresetFallbacks(const PLString* key, const PLArray* languages);
  static TPLRef<PLCharacterSet> CopyPredefinedCharacterSet(const PLString* name, bool force);

  // --- Downloadable fonts (downloads/DownloadableFonts.cpp)
  static TPLRef<PLArray> CopyDownloadableDescriptorsForRequest(const PLDictionary* request, uint32_t options);

 private:
  static void FontsChangedCallback(const PLArray* removed, const PLArray* added);
  TPLRef<PLArray> CopyDescriptorsForWildcards(const PLDictionary& request, const PLSet* mandatory,
                                              PLComparison compare, uint32_t options) const;
};
