/*
 * Downloads an asset while the calling thread waits, and turns its events into calls of the
 * progress handler. DownloadAsset asks the handler for leave, then RunningDownload starts the
 * transfer and blocks on a future until the end arrives. Progress, silence and the end are all
 * handled on one serial queue, which is why the shared state needs no lock. The caller must not be
 * on that queue, or the end could not get through.
 */
#include "discovery/downloads/AssetDownload.h"

#include <future>

#include "discovery/downloads/FontAssets.h"
#include "platform/assetlane/ALDownload.h"

namespace {

constexpr std::chrono::milliseconds kQuietTime(500);  // without progress, before that is reported

SerialQueue& DownloadProgressQueue() {
  static auto& queue = *new SerialQueue("kestrelhq.Quillet.downloadProgressCallback");
  return queue;
}

// Every asset weighs the same, whatever its size, and fractions are cut off: with 4 assets, 1
// processed and half of the next, 1.5 * 100 / 4 gives 37. The asset count must not be 0.
int64_t PercentageOf(const DownloadTally& tally, double fractionOfAsset) {
  return int64_t((double(tally.processedCount) + fractionOfAsset) * 100 / double(tally.assetCount));
}

// Between start and end the reporter belongs to the download progress queue, on which all events arrive.
// Those that come after the end find it gone.
class RunningDownload : public std::enable_shared_from_this<RunningDownload> {
 public:
  RunningDownload(std::shared_ptr<ALDownload> download, ProgressReporter& reporter,
                  const DownloadTally& tally)
      : fDownload(std::move(download)), fReporter(&reporter), fTally(tally) {}

  bool runToEnd() {
    auto goOn = fEnd.get_future();
    // The timer belongs to this object, so a strong reference here would keep both alive for good.
    // The download's callbacks do hold one, for events that come after the wait is over.
    fTimer.emplace(DownloadProgressQueue(), [weak = weak_from_this()] {
      if (const auto self = weak.lock()) self->stayedQuiet();
    });
    fTimer->start(kQuietTime, kQuietTime);
    const auto self = shared_from_this();
    fDownload->start(
        [self](const ALProgressNotification& notification) {
          DownloadProgressQueue().sync([&] { self->progressed(notification); });
        },
        // Not waited for: a cancellation may come from the handler, or from a thread that it waits for.
        [self](ALDownloadResult result) { DownloadProgressQueue().async([=] { self->ended(result); }); });
    return goOn.get();
  }

 private:
  // Once the answer is no it stays no. Cancelling does not end the wait; that is left to the
  // download's end event.
  void follow(bool answer) {
    fGoOn &= answer;
    if (!fGoOn) fDownload->cancel();
  }

  bool reportFailure() {
    return fReporter->reportError(CreateDownloadError(kQLFontDownloadErrorAssetFailed));
  }

  void stayedQuiet() {
    if (fReporter && fGoOn) follow(fReporter->callProgressCallback(kQLFontDescriptorMatchingStalled));
  }

  void progressed(const ALProgressNotification& notification) {
    if (!fReporter || !fGoOn) return;
    const auto& [expected, written, secondsRemaining, isStalled] = notification;
    // The handler's answer to the error can stop the download even if the progress call below is
    // answered with yes, since follow() combines the two.
    if (isStalled) fGoOn = reportFailure();
    fReporter->setCount(kQLFontDescriptorMatchingTotalDownloadedSize, fTally.downloadedSize + written);
    fReporter->setCount(kQLFontDescriptorMatchingPercentage,
                        PercentageOf(fTally, expected > 0 ? double(written) / double(expected) : 0));
    if (secondsRemaining) {
      fReporter->set(kQLFontDescriptorMatchingEstimatedSecondsRemaining, PLNumber::Make(*secondsRemaining));
    }
    follow(fReporter->callProgressCallback(isStalled ? kQLFontDescriptorMatchingStalled
                                                     : kQLFontDescriptorMatchingDownloading));
    fTimer->start(kQuietTime);
  }

  void ended(ALDownloadResult result) {
    fTimer->cancel();
    if (result == ALDownloadResult::Failed) fGoOn &= reportFailure();
    fReporter = nullptr;
    // This comes last because it wakes the waiting thread, which goes on to use the reporter
    // itself. It may happen once only: a second set_value on a promise throws.
    fEnd.set_value(fGoOn);
  }

  const std::shared_ptr<ALDownload> fDownload;
  ProgressReporter* fReporter;
  const DownloadTally fTally;
  // Made in runToEnd, because weak_from_this gives nothing yet in the constructor.
  std::optional<QueueTimer> fTimer;
  bool fGoOn = true;
  std::promise<bool> fEnd;
};

}  // namespace

bool DownloadAsset(const ALAsset& asset, ProgressReporter& reporter, DownloadTally& tally) {
  const auto download = std::make_shared<ALDownload>(asset);
  reporter.setCount(kQLFontDescriptorMatchingCurrentAssetSize, asset.downloadSize());
  reporter.setCount(kQLFontDescriptorMatchingTotalDownloadedSize, tally.downloadedSize);
  // Cancelling through this handler ends the asset's download but leaves the answer at yes, so the
  // request can go on to the next asset.
  reporter.set(kQLFontDescriptorMatchingCancelDownloadHandler,
               PLMake<CancelDownloadHandler>([download] { download->cancel(); }));
  if (!reporter.callProgressCallback(kQLFontDescriptorMatchingWillBeginDownloading)) return false;

  const bool goOn = std::make_shared<RunningDownload>(download, reporter, tally)->runToEnd();
  tally.downloadedSize += asset.downloadSize();
  reporter.setCount(kQLFontDescriptorMatchingTotalDownloadedSize, tally.downloadedSize);
  // The caller raises processedCount later, so the 1 stands for this asset: the second of 4 gives
  // 50.
  reporter.setCount(kQLFontDescriptorMatchingPercentage, PercentageOf(tally, 1));
  return goOn;
}
