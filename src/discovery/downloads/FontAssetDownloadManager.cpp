/*
 * Finds the descriptors that no font matches yet, downloads and activates the assets that offer
 * such fonts, and reports what the descriptors then match. Start queues a manager, whose run()
 * goes from unmatchedDescriptors through findAssets and fetch to reportMatches. The reporter is
 * shared by these steps: values set in it stay for later calls of the handler until they are
 * removed or replaced, so the order of setting, calling and removing matters.
 */
#include "discovery/downloads/FontAssetDownloadManager.h"

#include "core/Collections.h"
#include "discovery/MatchingRequest.h"
#include "platform/plinth/PLText.h"
#include "platform/system/SerialQueue.h"

// Gives null for an empty result too, so callers need a single check.
TPLRef<PLArray> CopyInstalledMatches(PLTypeRef descriptor, const PLSet* mandatoryAttributes) {
  const auto matches = PLAdopt(QLFontDescriptorCreateMatchingFontDescriptorsWithOptions(
      PLCast<QLFontDescriptor>(descriptor), mandatoryAttributes, kQLMatchNoDownloads | kQLMatchNoActivation));
  return matches && matches->count() ? matches : nullptr;
}

FontAssetDownloadManager::FontAssetDownloadManager(const PLArray& descriptors,
                                                   const PLSet* mandatoryAttributes,
                                                   const QLFontDescriptorProgressHandler& handler)
    : fDescriptors(CreateCopyOfArrayByApplyingFunction(
          &descriptors, [](PLTypeRef value) { return PLShare(PLCast<QLFontDescriptor>(value)); })),
      fMandatoryAttributes(mandatoryAttributes),
      fReporter(handler) {}

void FontAssetDownloadManager::Start(const PLArray& descriptors, const PLSet* mandatoryAttributes,
                                     uint32_t options, const QLFontDescriptorProgressHandler& handler) {
  // A serial queue makes requests run one after another. It is a different queue from the one for
  // download progress, because run() blocks here while progress is handled there.
  static auto& queue = *new SerialQueue("kestrelhq.Quillet.fontdescriptorMatching");
  // Start returns before the work is done, so the lambda owns the manager, and with it the array
  // of descriptors made in the constructor.
  queue.async([manager = FontAssetDownloadManager(descriptors, mandatoryAttributes, handler),
               options]() mutable { manager.run(options); });
}

void FontAssetDownloadManager::run(uint32_t options) {
  // A no at the beginning skips the work, but the finish is reported all the same. When nothing is
  // missing, the catalogue is not asked.
  if (fReporter.callProgressCallback(kQLFontDescriptorMatchingDidBegin)) {
    const auto missing = options & kQLFontDownloadEvenIfMatched ? fDescriptors : unmatchedDescriptors();
    if (missing->count()) fetch(findAssets(*missing));
    reportMatches();
  }
  fReporter.callProgressCallback(kQLFontDescriptorMatchingDidFinish);
}

TPLRef<PLArray> FontAssetDownloadManager::unmatchedDescriptors() const {
  auto unmatched = PLMake<PLMutableArray>();
  for (PLTypeRef descriptor : *fDescriptors) {
    const auto matches = PLCast<QLFontDescriptor>(descriptor)
                             ->object.CreateMatchingDescriptors(fMandatoryAttributes, kQLMatchNoDownloads);
    if (!matches || !matches->count()) unmatched->append(descriptor);
  }
  return unmatched;
}

std::vector<FontAssetDownloadManager::WantedAsset> FontAssetDownloadManager::findAssets(
    const PLArray& descriptors) {
  fReporter.set(kQLFontDescriptorMatchingDescriptors, &descriptors);
  const auto requests = CreateCopyOfArrayByApplyingFunction(&descriptors, [](PLTypeRef descriptor) {
    const auto attributes = PLCast<QLFontDescriptor>(descriptor)->object.CopyAttributes();
    // Requests and descriptors are paired by index below, so a descriptor without attributes must
    // still fill its place.
    return attributes ? attributes : PLDictionary::Make({});
  });
  const AvailableAssets available = CopyAvailableAssets(
      *requests, [&] { fReporter.callProgressCallback(kQLFontDescriptorMatchingWillBeginQuerying); });

  std::vector<WantedAsset> wanted;
  for (const ALAsset& asset : available.assets) {
    const auto met = PLMake<PLMutableArray>();
    for (const AssetFont& font : AssetFont::AllOf(asset)) {
      for (PLIndex i = 0; i < descriptors.count(); ++i) {
        if (!font.matchesRequest(*requests->at<PLDictionary>(i))) continue;
        // An asset is listed once, with the first font that fits, which later supplies the family
        // name. The entry shares the array, so descriptors appended afterwards show up in it. If
        // the first font fits descriptor 0 and the second fits 0 and 1, the array holds 0, 0, 1.
        if (!met->count()) wanted.push_back({asset, met, font});
        met->append(descriptors.at(i));
      }
    }
  }
  fReporter.setCount(kQLFontDescriptorMatchingTotalAssetCount, int64_t(wanted.size()));
  fReporter.remove({kQLFontDescriptorMatchingDescriptors});
  // An error does not discard the assets that were found; they are still returned.
  if (available.error) fReporter.reportError(available.error);
  return wanted;
}

void FontAssetDownloadManager::describe(const WantedAsset& wanted) {
  const auto family = wanted.font.copyLocalizedFamilyName();
  const auto format = LocalizedDownloadText(PLSTR("Downloading font \u201C%@\u201D\u2026"));
  fReporter.set(kQLFontDescriptorMatchingDescriptors, wanted.descriptors);
  fReporter.set(kQLFontDescriptorMatchingLocalizedFamilyName, family);
  fReporter.set(kQLFontDescriptorMatchingLocalizedDescription,
                family ? PLStringReplaceAll(format, u"%@", family->view()) : nullptr);
}

void FontAssetDownloadManager::fetch(const std::vector<WantedAsset>& assets) {
  int64_t totalSize = 0;
  for (const WantedAsset& wanted : assets) {
    // Assets already present add nothing: of sizes 10 and 20, with the first present, the total is
    // 20.
    if (!wanted.asset.isPresent()) totalSize += wanted.asset.downloadSize();
  }
  fReporter.setCount(kQLFontDescriptorMatchingTotalAssetSize, totalSize);

  DownloadTally tally{.assetCount = int64_t(assets.size())};
  for (const WantedAsset& wanted : assets) {
    describe(wanted);
    fReporter.setCount(kQLFontDescriptorMatchingProcessedAssetCount, tally.processedCount);
    // An intact asset is not downloaded, yet its fonts are activated and its finish is reported
    // like the others.
    bool goOn = wanted.asset.isIntact() || DownloadAsset(wanted.asset, fReporter, tally);
    ActivateFontsOfAsset(wanted.asset);

    fReporter.remove({kQLFontDescriptorMatchingCancelDownloadHandler});
    // The handler is called even if the download already brought a no, because &= evaluates its
    // right side in any case. The sizes and percentage are removed only afterwards, so that this
    // call still carries them.
    goOn &= fReporter.callProgressCallback(kQLFontDescriptorMatchingDidFinishDownloading);
    fReporter.remove({kQLFontDescriptorMatchingTotalDownloadedSize, kQLFontDescriptorMatchingPercentage,
                      kQLFontDescriptorMatchingCurrentAssetSize});
    if (!goOn) break;
    fReporter.remove({kQLFontDescriptorMatchingDescriptors});
    // Raised only now, since percentages during a download count the assets before it.
    ++tally.processedCount;
  }
}

void FontAssetDownloadManager::reportMatches() {
  const auto all = PLMake<PLMutableArray>();
  // Goes through all descriptors, not just those that were missing. With 2, 0 and 1 matches the
  // handler is called twice, and the one without matches is passed over.
  for (PLTypeRef descriptor : *fDescriptors) {
    const auto matches = CopyInstalledMatches(descriptor, fMandatoryAttributes);
    if (!matches) continue;
    all->append(matches.get());
    fReporter.set(kQLFontDescriptorMatchingSourceDescriptor, descriptor);
    fReporter.set(kQLFontDescriptorMatchingResult, matches);
    if (!fReporter.callProgressCallback(kQLFontDescriptorMatchingDidMatch)) break;
  }
  fReporter.remove({kQLFontDescriptorMatchingSourceDescriptor});
  // Replaces the result of the last descriptor by the matches of all those reported, which the
  // final call in run() then carries. After a no, that includes the descriptor at which the
  // handler stopped.
  fReporter.set(kQLFontDescriptorMatchingResult, all);
}
