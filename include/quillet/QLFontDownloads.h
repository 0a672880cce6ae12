// Fonts that are not installed, and are fetched from the asset catalogue when a program asks for them.
// docs/font-catalogue.md tells how to set one up. A descriptor with kQLFontDownloadableAttribute matches the
// fonts that it offers.
#pragma once

#include <quillet/QLFontDescriptor.h>

#include <functional>

// A request reports DidBegin; when fonts are missing, perhaps WillBeginQuerying and an error; for each asset
// that is not there yet WillBeginDownloading and any number of Downloading and Stalled; for each asset
// DidFinishDownloading; DidMatch for each descriptor that has fonts; and always DidFinish.
enum QLFontDescriptorMatchingState : uint32_t {
  kQLFontDescriptorMatchingDidBegin = 0,
  kQLFontDescriptorMatchingDidFinish = 1,
  kQLFontDescriptorMatchingWillBeginQuerying = 2,  // the catalogue itself is fetched
  kQLFontDescriptorMatchingStalled = 3,            // half a second or more without progress
  kQLFontDescriptorMatchingWillBeginDownloading = 4,
  kQLFontDescriptorMatchingDownloading = 5,
  kQLFontDescriptorMatchingDidFinishDownloading = 6,  // also after an error or a cancellation
  kQLFontDescriptorMatchingDidMatch = 7,
  kQLFontDescriptorMatchingDidFailWithError = 8,
};

// The codes of kQLFontDescriptorMatchingError, in kQLFontManagerErrorDomain.
enum QLFontDownloadError : PLIndex {
  kQLFontDownloadErrorCatalogFailed = 301,
  kQLFontDownloadErrorAssetFailed = 302,  // or has long been stalled
  kQLFontDownloadErrorCatalogMissing = 303,
};

enum QLFontDownloadOptions : uint32_t {
  kQLFontDownloadThroughRegistry = 0x1,  // each report has only the few entries that the registry tells
  kQLFontDownloadEvenIfMatched = 0x2,    // assets are looked for also where an installed font matches
};

// Called on threads of the library, one call at a time. The dictionary is valid only during the call. False
// stops the downloads; a std::exception is logged and counts as true.
using QLFontDescriptorProgressHandler =
    std::function<bool(QLFontDescriptorMatchingState state, PLDictionaryRef progress)>;

extern "C" {

// Returns at once; false without descriptors. Fetched fonts are registered for the user, for good.
PL_EXPORT bool QLFontDescriptorMatchFontDescriptorsWithProgressHandler(
    PLArrayRef descriptors, PLSetRef mandatoryAttributes, const QLFontDescriptorProgressHandler& handler);
// Of the QLFontDownloadOptions only kQLFontDownloadEvenIfMatched counts here.
PL_EXPORT bool QLFontDescriptorMatchFontDescriptorsWithProgressHandlerCore(
    PLArrayRef descriptors, PLSetRef mandatoryAttributes, uint32_t options,
    const QLFontDescriptorProgressHandler& handler);
PL_EXPORT void QLFontDescriptorDownloadMatchingFontDescriptors(
    PLArrayRef descriptors, uint32_t options, const QLFontDescriptorProgressHandler& handler);

// Entries of the progress dictionary. Sizes are numbers of bytes.
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingSourceDescriptor;  // the one that did match
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingDescriptors;  // an array: those the work is for
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingResult;       // an array of descriptors
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingPercentage;   // an integer, of all assets
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingCurrentAssetSize;
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingTotalDownloadedSize;
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingTotalAssetSize;
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingError;                      // a PLError
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingTotalAssetCount;            // an integer
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingProcessedAssetCount;        // an integer
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingEstimatedSecondsRemaining;  // a number
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingLocalizedDescription;       // a string
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingLocalizedFamilyName;        // a string
// An object for the function below, which ends the download of this one asset. It may be retained, and called
// from any thread at any time.
extern PL_EXPORT const PLStringRef kQLFontDescriptorMatchingCancelDownloadHandler;
PL_EXPORT void QLFontDescriptorCallCancelDownloadHandler(PLTypeRef handler);

// --- Questions to the catalogue. The first one waits until the catalogue is fetched.

// For an array of attribute dictionaries, those of the fonts on offer that meet one of them; null for none.
PL_EXPORT PLArrayRef QLFontDescriptorCopyDownloadableFontAttributesForRequests(PLArrayRef requests);
// Whether a font that meets the descriptor is on offer and not fetched yet.
PL_EXPORT bool QLFontDescriptorRequiresFontAssetRequest(QLFontDescriptorRef descriptor);
}
