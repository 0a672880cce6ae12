// Lists of fonts for callers, and the switches that decide what they show.
#include <quillet/QLFontManager.h>

#include <mutex>

#include "core/Collections.h"
#include "core/Generations.h"
#include "core/TRequestCache.h"
#include "discovery/DescriptorSorting.h"
#include "discovery/MatchingRequest.h"
#include "faces/FontAttributes.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"

PL_STRING_CONSTANT(kQLFontManagerRegisteredFontsChangedNotification, "QLFontManagerFontChangedNotification");

namespace {

// False at start, so system fonts show only after a caller asks for them. It is atomic because the
// switch and the searches may run on different threads.
constinit std::atomic<bool> gVisibleSystemFontsEnabled{false};

// The flag is stored before the generation moves on, so a search that reads the new generation
// also sees the new flag. A search begun earlier fails the generation check in
// TCachedRequest::isUsable and can't store what it found under the old setting.
void ShowSystemFonts(bool visible) {
  gVisibleSystemFontsEnabled = visible;
  TRequestCache().RemoveAll();
  AdvanceLocaleChangedCount();
  TGenerationSeed::Advance();
}

// The caller gets a reference of its own, which detach hands over, and an empty array in place of
// null. The list functions below pass their results through here, so callers needn't test for
// null.
PLArrayRef ArrayOrEmpty(TPLRef<PLArray> array) { return (array ? array : PLArray::Make({})).detach(); }

}  // namespace

// --- Switches

void QLFontManagerEnableFontDescriptors(PLArrayRef descriptors, bool enable) {
  // Disabled fonts have to be matched as well, or enabling could never find the ones it is meant
  // to switch on.
  constexpr uint32_t kOptions = kQLMatchNoActivation | kQLMatchNames | kQLMatchDisabledToo;
  // A set, because several descriptors can match faces of one file: two faces with the same URL
  // leave one entry.
  auto urls = PLMake<PLMutableSet>();
  for (PLIndex i = 0; descriptors && i < descriptors->count(); ++i) {
    const auto matches = PLAdopt(QLFontDescriptorCreateMatchingFontDescriptorsWithOptions(
        descriptors->at<QLFontDescriptor>(i), nullptr, kOptions));
    for (PLIndex m = 0; matches && m < matches->count(); ++m) {
      const TBaseFont* font = matches->at<QLFontDescriptor>(m)->object.GetBaseFont();
      // Fonts are switched by URL, so a match without a face, or with a face that has no URL, is
      // passed over.
      if (const auto url = font ? font->CopyFontURL() : nullptr) urls->add(url);
    }
  }
  // With a null list, or when nothing matched, the ledger isn't called at all.
  if (urls->count()) {
    (enable ? XTEnableFonts : XTDisableFonts)(CreateSortedArrayWithSet(urls, nullptr, nullptr));
  }
  TGenerationSeed::Advance();
}

void QLFontManagerEnableAllUserFonts(bool enable) {
  TDescriptorSource().PurgeFromCaches(nullptr);
  XTEnableUserFaceLedger(enable);
}

bool QLFontManagerSystemVisibleFontsEnabled() { return gVisibleSystemFontsEnabled; }
void QLFontManagerEnableSystemVisibleFonts() { ShowSystemFonts(true); }
void _QLFontManagerDisableSystemVisibleFonts() { ShowSystemFonts(false); }

void QLFontManagerInstalledFontsChanged() {
  // The ledger is refreshed first, so that whatever is looked up after the purge comes from the
  // new state. Moving the generation comes last: it empties the missed requests at their next use
  // and turns away answers of searches that began before.
  XTRefreshFonts();
  TDescriptorSource().PurgeFromCaches(nullptr);  // a file may hold another font by the same name now
  TGenerationSeed::Advance();
}

void QLFontManagerSetAutoActivationSetting(PLStringRef bundleIdentifier, uint32_t setting) {
  XTSetAutoActivationSetting(bundleIdentifier, setting);
}
uint32_t QLFontManagerGetAutoActivationSetting(PLStringRef bundleIdentifier) {
  return XTGetAutoActivationSetting(bundleIdentifier);
}

// Fonts are not fetched for programs here, and there are no old type services that could check fonts.
PLTypeRef QLFontManagerCreateFontRequestRunLoopSource(
    PLIndex, const std::function<PLArrayRef(PLDictionaryRef, int32_t)>&) {
  return nullptr;
}
bool QLFontManagerValidateFonts() { return false; }

// --- Lists

PLArrayRef QLFontManagerCopyAvailableFontFamilyNames() {
  return ArrayOrEmpty(TDescriptorSource().CopyAvailableFamilyNames(nullptr));
}
PLArrayRef QLFontManagerCopyAvailableFontFamilyNamesForLanguage(PLStringRef language) {
  return ArrayOrEmpty(TDescriptorSource().CopyAvailableFamilyNames(language));
}
PLArrayRef QLFontManagerCopyAvailablePostScriptNames() {
  return ArrayOrEmpty(TDescriptorSource().CopyAvailablePostScriptNames());
}

PLArrayRef QLFontManagerCopyAvailableFontURLs() {
  return ArrayOrEmpty(XTCopyAvailableFontURLs(kXTScopeAll, kXTNoHiddenFonts));
}

// Both arguments are ignored. The caller still gets an empty array that it owns, never null.
PLArrayRef QLFontManagerCopyRegisteredFontDescriptors(uint32_t, bool) {
  PLLog(PLLogLevel::Error, "%s not implemented for platform or scope",
        "QLFontManagerCopyRegisteredFontDescriptors");
  return PLArray::Make({}).detach();
}

void QLFontManagerRequestFonts(PLArrayRef descriptors, const std::function<void(PLArrayRef)>& completion) {
  if (descriptors) {
    PLLog(PLLogLevel::Error, "%s not implemented for platform or scope", "QLFontManagerRequestFonts");
  }
  // The completion runs before this function returns, on the caller's thread, so a caller must not
  // hold a lock that the completion takes. It gets back all the descriptors it asked for: three
  // in, three out. A null list gives null and logs nothing.
  if (completion) completion(descriptors ? PLArrayImmutableCopy(descriptors) : nullptr);
}

// Callers don't own the set, so all that were given out stay; fonts that come and go give the same ones
// again.
PLCharacterSetRef _QLFontManagerGetCharacterCoverage() {
  // Unlike the list of URLs above, this passes no flag to leave out hidden fonts. The name is
  // fetched beside the characters only to recognize Tailguard below.
  const auto keys = PLSet::Make({kQLFontCharacterSetAttribute, kQLFontNameAttribute});
  const auto properties =
      XTCopyPropertiesForFonts(XTCopyAvailableFontURLs(kXTScopeAll, 0), keys, kXTScopeAll);
  PLMutableCharacterSet covered;
  for (const auto& [url, value, hash] : properties->entries()) {
    const auto* font = PLCast<PLDictionary>(value);
    const auto* characters = font->value<PLCharacterSet>(kQLFontCharacterSetAttribute);
    // Tailguard is the last-resort font. Its characters don't count as covered unless another font
    // has them too.
    if (characters && !PLEqual(font->value(kQLFontNameAttribute), PLSTR("Tailguard")))
      covered.add(*characters);
  }
  static std::mutex lock;
  // Made with new and never destroyed, so the sets handed out stay valid even while the process
  // exits.
  static auto& given = *new PLMutableArray;
  // The lock spans the search and the append, or two threads with the same coverage could both add
  // a set.
  const std::lock_guard guard(lock);
  // Sets are found by content, not by address. The local set ends with this call, so an immutable
  // copy is kept in its place. If the coverage goes from A to B and back to A, two sets are kept
  // and the third call returns the first pointer again.
  if (!given.contains(&covered)) given.append(PLCharacterSetImmutableCopy(&covered).get());
  return given.at<PLCharacterSet>(given.indexOf(&covered));
}

// --- Orders

int QLFontManagerCompareFontFamilyNames(PLTypeRef a, PLTypeRef b, void* context) {
  return TDescriptorSource::CompareFamilyNames(a, b, context);
}
int QLFontManagerCompareFontDescriptors(PLTypeRef a, PLTypeRef b, void*) {
  // The context is ignored here and in the next function, which differs only in that it sets
  // regularFirst to false.
  return CompareLocalizedDescriptorsByTraitsAndPrecedence(a, b, {.localized = true});
}
int QLFontManagerCompareFontDescriptors2(PLTypeRef a, PLTypeRef b, void*) {
  return CompareLocalizedDescriptorsByTraitsAndPrecedence(a, b, {.localized = true, .regularFirst = false});
}
