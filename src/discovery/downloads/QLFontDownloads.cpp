#include <quillet/QLFontDownloads.h>

#include "core/Collections.h"
#include "discovery/MatchingRequest.h"
#include "discovery/downloads/FontAssetDownloadManager.h"

namespace {

// The registry fetches from the same catalogue. It is asked only for what selects fonts, and tells less.

TPLRef<QLFontDescriptor> RegistryRequestOf(PLTypeRef descriptor) {
  const auto attributes = PLAdopt(QLFontDescriptorCopyAttributes(PLCast<QLFontDescriptor>(descriptor)));
  if (!attributes) return nullptr;
  uint32_t registryOptions;
  const auto properties =
      CopyXTypeRequestProperties(CopyMandatoryMatchableRequest(attributes, nullptr), 0, registryOptions);
  return properties->count() ? PLAdopt(QLFontDescriptorCreateWithAttributes(properties)) : nullptr;
}

// Null for none.
TPLRef<PLArray> InstalledMatchesOfAll(const PLArray* descriptors) {
  const auto all = PLMake<PLMutableArray>();
  for (PLIndex i = 0; descriptors && i < descriptors->count(); ++i) {
    all->append(CopyInstalledMatches(descriptors->at(i), nullptr).get());
  }
  return all->count() ? all : nullptr;
}

TPLRef<PLArray> DescriptorsByName(const PLArray* fonts) {
  if (!fonts) return nullptr;
  PLMutableSet names;
  for (PLTypeRef font : *fonts) {
    const auto name = PLCast<QLFontDescriptor>(font)->object.CopyAttributeExternal(kQLFontNameAttribute);
    if (name) names.add(name);
  }
  return CreateCopyOfArrayByApplyingFunction(
      CreateSortedArrayWithSet(&names, nullptr, nullptr), [](PLTypeRef name) {
        return PLAdopt(QLFontDescriptorCreateWithNameAndSize(PLCast<PLString>(name), 0));
      });
}

TPLRef<PLMutableDictionary> RegistryReport(QLFontDescriptorMatchingState state, const PLDictionary& progress,
                                           const PLArray* requested) {
  auto report = PLMake<PLMutableDictionary>();
  const auto add = [&](const PLString* key, PLTypeRef value) {
    if (value) report->set(key, value);
  };
  const auto copy = [&](std::initializer_list<const PLString*> keys) {
    for (const PLString* key : keys) add(key, progress.value(key));
  };
  if (state == kQLFontDescriptorMatchingDidFinish) {
    add(kQLFontDescriptorMatchingResult, InstalledMatchesOfAll(requested));
  } else if (state == kQLFontDescriptorMatchingWillBeginDownloading) {
    copy({kQLFontDescriptorMatchingTotalAssetSize, kQLFontDescriptorMatchingTotalAssetCount,
          kQLFontDescriptorMatchingTotalDownloadedSize, kQLFontDescriptorMatchingLocalizedDescription});
  } else if (state == kQLFontDescriptorMatchingDownloading) {
    copy({kQLFontDescriptorMatchingTotalDownloadedSize, kQLFontDescriptorMatchingEstimatedSecondsRemaining,
          kQLFontDescriptorMatchingLocalizedDescription});
  } else if (state == kQLFontDescriptorMatchingDidFinishDownloading) {
    const auto fonts = InstalledMatchesOfAll(progress.value<PLArray>(kQLFontDescriptorMatchingDescriptors));
    add(kQLFontDescriptorMatchingDescriptors, DescriptorsByName(fonts));
    copy({kQLFontDescriptorMatchingProcessedAssetCount});
  }
  copy({kQLFontDescriptorMatchingError});
  return report;
}

void DownloadThroughRegistry(const PLArray* descriptors, uint32_t options,
                             const QLFontDescriptorProgressHandler& handler) {
  const auto requested = descriptors ? PLShare(descriptors) : PLArray::Make({});
  const auto requests = CreateCopyOfArrayByApplyingFunction(requested, RegistryRequestOf);
  if (!requests->count()) ProgressReporter(handler).callProgressCallback(kQLFontDescriptorMatchingDidFinish);

  // Here the cancel handler belongs to one report, and turns its answer into false.
  const auto translate = [=](QLFontDescriptorMatchingState state, const PLDictionary* progress) {
    if (!handler) return true;
    const auto report = RegistryReport(state, *progress, requested);
    const auto isCancelled = std::make_shared<std::atomic<bool>>(false);
    report->set(kQLFontDescriptorMatchingCancelDownloadHandler,
                PLMake<CancelDownloadHandler>([isCancelled] { *isCancelled = true; }));
    return handler(state, report) && !*isCancelled;
  };
  FontAssetDownloadManager::Start(*requests, nullptr, options, translate);
}

}  // namespace

bool QLFontDescriptorMatchFontDescriptorsWithProgressHandler(PLArrayRef descriptors,
                                                             PLSetRef mandatoryAttributes,
                                                             const QLFontDescriptorProgressHandler& handler) {
  return QLFontDescriptorMatchFontDescriptorsWithProgressHandlerCore(descriptors, mandatoryAttributes, 0,
                                                                     handler);
}

bool QLFontDescriptorMatchFontDescriptorsWithProgressHandlerCore(
    PLArrayRef descriptors, PLSetRef mandatoryAttributes, uint32_t options,
    const QLFontDescriptorProgressHandler& handler) {
  if (descriptors) FontAssetDownloadManager::Start(*descriptors, mandatoryAttributes, options, handler);
  return descriptors;
}

void QLFontDescriptorDownloadMatchingFontDescriptors(PLArrayRef descriptors, uint32_t options,
                                                     const QLFontDescriptorProgressHandler& handler) {
  if (options & kQLFontDownloadThroughRegistry) {
    DownloadThroughRegistry(descriptors, options, handler);
  } else {
    QLFontDescriptorMatchFontDescriptorsWithProgressHandlerCore(descriptors, nullptr, options, handler);
  }
}
