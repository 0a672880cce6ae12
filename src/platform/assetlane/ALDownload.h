// Copies one asset from the catalogue into the user's store, where it appears whole or not at all.
#pragma once

#include <memory>
#include <mutex>

#include "platform/assetlane/ALAsset.h"
#include "platform/system/QueueTimer.h"

struct ALProgressNotification {
  int64_t totalExpected;
  int64_t totalWritten;
  std::optional<double> expectedTimeRemaining;  // seconds
  bool isStalled;
};

enum class ALDownloadResult { Succeeded, Failed, Cancelled };

class ALDownload : public std::enable_shared_from_this<ALDownload> {
 public:
  using Progress = std::function<void(const ALProgressNotification&)>;
  using Completion = std::function<void(ALDownloadResult)>;

  explicit ALDownload(ALAsset asset);

  // Both are called on other threads. The completion is called exactly once; a notification that was under
  // way may still follow it.
  void start(Progress progress, Completion completion);
  // At any time, also before the start. It completes the download at once, without waiting for a share that
  // hangs.
  void cancel();

  static SerialQueue& Queue();                              // copies the assets, one after the other
  static void SetStallTime(QueueTimer::Duration duration);  // for tests

 private:
  bool copyAsset();
  bool copyFile(int sourceFolder, const std::string& name, const std::string& targetFolder);
  void notify(bool isStalled);
  void finish(ALDownloadResult result);

  const ALAsset fAsset;
  std::atomic<int64_t> fWritten{0};
  std::atomic<bool> fIsCancelled{false};
  SerialQueue::Clock::time_point fStart;
  std::optional<QueueTimer> fStallTimer;

  std::mutex fLock;  // for the callbacks, which are set only while the download runs
  Progress fProgress;
  Completion fCompletion;
};
