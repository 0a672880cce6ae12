// The descriptors of fonts that were asked for by URL, kept for the whole process until fonts change.
#include <string_view>
#include <unordered_set>

#include "core/Collections.h"
#include "core/Generations.h"
#include "core/TPurgeableCache.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontURLs.h"
#include "faces/FontVariation.h"
#include "faces/TDRFontCache.h"
#include "faces/TFontValidator.h"
#include "faces/TInstanceFont.h"
#include "fonts/fallback/TFontFallbacks.h"
#include "layout/typesetting/AttributesCache.h"
#include "platform/faceledger/FaceLedger.h"

namespace {

// The cache is made on first use and never destroyed, so it can still be used while the process
// exits and other statics are torn down.
const TPurgeableCache& GetDescriptorCache() {
  static const TPurgeableCache& cache = *new TPurgeableCache("kestrelhq.Quillet.TDescriptorSource");
  return cache;
}

}  // namespace

// Names in descriptors are in the user's language.
TDescriptorSource::TDescriptorSource() {
  // Starts at the count of the moment, so the first source made clears nothing. A later one that
  // sees another count empties the cache before it is used.
  static std::atomic<uint32_t> knownLocaleChanges{GetLocaleChangedCount()};
  const uint32_t localeChanges = GetLocaleChangedCount();
  if (knownLocaleChanges != localeChanges) {
    knownLocaleChanges = localeChanges;
    GetDescriptorCache()->removeAll();
  }
  // The initializer of a local static runs once, so the callback is set once however many sources
  // are made.
  [[maybe_unused]] static const bool observing = [] {
    XTSetFrameworkFontChangedCallback(FontsChangedCallback);
    return true;
  }();
}

// --- Descriptors

TPLRef<QLFontDescriptor> TDescriptorSource::CopyDescriptorForFontURL(const PLURL* url, const PLString* path,
                                                                     const PLString* postScriptName) const {
  if (!url || (path && path->length() && IsInMemoryFontURL(url))) return nullptr;
  // A cached descriptor is used only if its font is already known and still valid. Otherwise a new
  // one is made and takes its place under the same URL.
  if (const auto known = GetDescriptorCache().RetainedValueForKey(url)) {
    const auto* descriptor = PLCast<QLFontDescriptor>(known);
    const TBaseFont* font = descriptor->object.BaseFontIfKnown();
    if (font && font->IsValid()) return PLShare(descriptor);
  }
  const bool mayBeInstance = !path || !postScriptName;
  auto descriptor = CopyDescriptorUncached(url, path, postScriptName, mayBeInstance);
  GetDescriptorCache()->set(url, descriptor.get());
  return descriptor;
}

TPLRef<QLFontDescriptor> TDescriptorSource::CopyDescriptorUncached(const PLURL* url, const PLString* path,
                                                                   const PLString* postScriptName,
                                                                   bool mayBeInstance) const {
  const auto font = url ? TDescriptor::CreateBaseFont(url, false, path, postScriptName) : nullptr;
  if (!font) return nullptr;
  // The URL is searched for axis values only when the caller left out the path or the PostScript
  // name. Without such values the font is used as it is.
  const auto info = mayBeInstance ? CreateFontInfoDictionaryFromFontURL(url) : nullptr;
  const GraphicsVariation variation{PLShare(info ? info->value<PLDictionary>(PLSTR("variation")) : nullptr)};
  if (!variation.values) return TPLBase_NEW<QLFontDescriptor>(font.get());

  const auto graphicsFont = font->CopyGraphicsFont();
  auto instance = PLMake<QLFontDescriptor>(graphicsFont.get(), variation);
  if (!IsNamedInstance(CreateCopyOfFontWithVariation(graphicsFont, variation))) return instance;
  // A named instance has a name and a URL of its own.
  const auto instanceURL = instance->object.GetBaseFont()->CopyFontURL();
  return TPLBase_NEW<QLFontDescriptor>(TDescriptor::CreateBaseFont(instanceURL, false).get());
}

TPLRef<QLFontDescriptor> TDescriptorSource::CopyDescriptor(const DRFont* graphicsFont,
                                                           const PLDictionary* variation) const {
  if (!graphicsFont) return CreateDefaultDescriptor(UIFontFlag::Document);
  bool isInMemory;
  const auto url = CreateFontURLFromFont(graphicsFont, &isInMemory);
  // Added axis values come before the cache: the cache goes by URL, and this descriptor is not
  // stored there. If no values result, the font is treated as if none had been given.
  if (url && variation && variation->count()) {
    const GraphicsVariation values = VariationsForGraphicsFontByAddingVariation(graphicsFont, variation);
    if (values.values) return TPLBase_NEW<QLFontDescriptor>(graphicsFont, values);
  }
  // Fonts in memory get a new descriptor at each call; the others share the one kept for their
  // URL.
  if (url && !isInMemory) return CopyDescriptorForFontURL(url);
  return TPLBase_NEW<QLFontDescriptor>(graphicsFont, TDescriptor::in_memory_t());
}

// --- Changes of the fonts

void TDescriptorSource::PurgeFromCaches(const PLURL* url) const {
  // Attributes go in both cases. A single URL leaves the fallbacks alone, while null empties them
  // along with the other caches.
  PurgeAttributesCache();
  if (url) {
    if (const std::string path = url->path(); !path.empty()) FRFontPurgeCaches(&path);
    TDRFontCache::RemoveFont(url);
    GetDescriptorCache()->remove(url);
  } else {
    FRFontPurgeCaches(nullptr);
    TDRFontCache::RemoveAllValues();
    GetDescriptorCache()->removeAll();
    TFontFallbacks::Clear();
    PurgeFromSplicedFonts(nullptr);
  }
}

// What is both gone and come has changed: it is read anew, and fonts made from it go on.
void TDescriptorSource::FontsChangedCallback(const PLArray* removed, const PLArray* added) {
  // Comes before the early return, so that fonts which were only added also advance the
  // generation, though they purge nothing.
  TGenerationSeed::Advance();
  if (!removed || !removed->count()) return;
  const auto stillThere = CreateSetWithArray(added);
  auto gone = PLMake<PLMutableArray>();
  // The views point into the strings of the removed array, so the set must not outlive it.
  std::unordered_set<std::u16string_view> files;  // or the places of fonts in memory
  // Cuts the text at the first number sign: x/a.ttc#1 and x/a.ttc#2 both give x/a.ttc. Text
  // without one is kept whole.
  const auto fileOf = [](const PLString* text) { return text->view().substr(0, text->view().find(u'#')); };
  for (PLTypeRef text : *removed) {
    const auto url = PLURL::MakeWithString(PLCast<PLString>(text));
    if (!url) continue;
    // The insertion succeeds only for the first face of a file, so a collection with many faces is
    // purged once.
    if (files.insert(fileOf(PLCast<PLString>(text))).second) {
      if (const std::string path = url->path(); !path.empty()) FRFontPurgeCaches(&path);
    }
    // If A and B are removed and B is added, the files of both leave the caches, but only A is in
    // this list and gets invalidated below.
    if (!stillThere || !stillThere->contains(text)) gone->append(url.get());
  }
  // Also instances at other axis values, and what has a name of the library's own, such as the emoji font.
  const auto isRemoved = [&](const PLURL* url) { return files.contains(fileOf(url->string())); };
  GetDescriptorCache()->removeIf([&](PLTypeRef key) { return isRemoved(PLCast<PLURL>(key)); });
  TDRFontCache::RemoveFonts(isRemoved);
  TFontFallbacks::Clear();
  PurgeAttributesCache();
  TFontValidator::InvalidateFonts(gone);
}
