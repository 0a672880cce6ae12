/*
 * Fetches the files of one asset into a staging folder beside the stored assets, and moves that
 * folder into place once size and fonts have been checked. start sets the callbacks and the stall
 * timer and queues copyAsset, which calls copyFile for each name; after each piece notify reports
 * and restarts the timer. The copy and cancel both end in finish, where the first to come takes
 * the completion out under fLock. The object must be owned by a shared_ptr, because start uses
 * shared_from_this.
 */
#include "platform/assetlane/ALDownload.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "platform/assetlane/ALCatalog.h"
#include "platform/bedrock/KXFileManager.h"
#include "platform/system/FolderLock.h"

namespace {

constexpr size_t kBytesPerNotification = 256 * 1024;

constinit std::atomic<QueueTimer::Duration> gStallTime{std::chrono::seconds(10)};

SerialQueue& StallQueue() {
  static auto& queue = *new SerialQueue("kestrelhq.Assetlane.stalls");
  return queue;
}

// Processes take turns in the store, so one folder serves for whatever is not whole yet, and what a process
// left there when it ended is cleared by the next.
class StagingFolder {
 public:
  // Clearing waits until the lock is held; without it the folder may belong to a process that is
  // still copying.
  explicit StagingFolder(const std::string& assets) : fPath(assets + "/.partial"), fLock(assets) {
    if (fLock) clear();
  }
  // The body runs before fLock is released. After an exchange the folder holds the older edition,
  // which is deleted here.
  ~StagingFolder() {
    if (fLock) clear();
  }

  bool isOwn() const { return bool(fLock); }
  const std::string& path() const { return fPath; }

  // An older edition, whose fonts may be registered, is there until the new one is, where the file system
  // can.
  bool moveTo(const std::string& target) const {
    if (renameat2(AT_FDCWD, fPath.c_str(), AT_FDCWD, target.c_str(), RENAME_EXCHANGE) == 0) return true;
    // An exchange needs both folders, so a first download comes this way too. The rename sets the
    // error anew, so its outcome alone decides.
    std::error_code error;
    std::filesystem::remove_all(target, error);
    std::filesystem::rename(fPath, target,
                            error);  // KXFileManager's way round old file systems is for files only
    return !error;
  }

 private:
  void clear() const {
    std::error_code error;
    std::filesystem::remove_all(fPath, error);
  }

  const std::string fPath;
  const FolderLock fLock;
};

}  // namespace

ALDownload::ALDownload(ALAsset asset) : fAsset(std::move(asset)) {}

SerialQueue& ALDownload::Queue() {
  static auto& queue = *new SerialQueue("kestrelhq.Assetlane.assets");
  return queue;
}

void ALDownload::SetStallTime(QueueTimer::Duration duration) { gStallTime = duration; }

void ALDownload::start(Progress progress, Completion completion) {
  {
    const std::lock_guard lock(fLock);
    fProgress = std::move(progress);
    fCompletion = std::move(completion);
    fStart = SerialQueue::Clock::now();
    // The timer belongs to the download, so a strong reference in its callback would keep both
    // alive.
    fStallTimer.emplace(StallQueue(), [weak = weak_from_this()] {
      if (const auto self = weak.lock()) self->notify(true);
    });
    fStallTimer->start(gStallTime);
  }
  // This must follow the setting of the callbacks: a cancel before the start found no completion
  // to call, so it is called here.
  if (fIsCancelled) return finish(ALDownloadResult::Cancelled);
  Queue().async([self = shared_from_this()] {
    const bool isCopied = !self->fIsCancelled && self->copyAsset();
    self->finish(isCopied             ? ALDownloadResult::Succeeded
                 : self->fIsCancelled ? ALDownloadResult::Cancelled
                                      : ALDownloadResult::Failed);
  });
}

void ALDownload::cancel() {
  fIsCancelled = true;
  finish(ALDownloadResult::Cancelled);
}

void ALDownload::finish(ALDownloadResult result) {
  Completion completion;
  {
    const std::lock_guard lock(fLock);
    if (!fCompletion) return;
    completion = std::exchange(fCompletion, nullptr);
    fProgress = nullptr;
    fStallTimer->cancel();
  }
  // Called without fLock, so a completion may call cancel without locking the mutex twice.
  completion(result);
}

void ALDownload::notify(bool isStalled) {
  std::unique_lock lock(fLock);
  const Progress progress = fProgress;
  lock.unlock();
  if (!progress) return;

  ALProgressNotification notification{fAsset.downloadSize(), fWritten, std::nullopt, isStalled};
  if (notification.totalWritten > 0) {
    const std::chrono::duration<double> passed = SerialQueue::Clock::now() - fStart;
    // With 256 of 1024 KiB written after 4 seconds, 4 * (1024 / 256 - 1) gives 12 more seconds.
    notification.expectedTimeRemaining =
        passed.count() * (double(notification.totalExpected) / double(notification.totalWritten) - 1);
  }
  // The time that the receiver takes is no stall.
  fStallTimer->suspend();
  progress(notification);
  fStallTimer->start(gStallTime);
  fStallTimer->resume();
}

bool ALDownload::copyAsset() {
  if (!KXFileManager::createFolder(ALAsset::AssetsFolder())) return false;
  const StagingFolder staging(ALAsset::AssetsFolder());
  if (!staging.isOwn()) return false;
  if (fAsset.isIntact()) return true;  // another process was quicker

  const std::string path = ALCatalog::SourceFolder() + '/' + fAsset.relativePath();
  const FileDescriptor source(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
  if (source < 0 || !KXFileManager::createFolder(staging.path())) return false;
  for (const std::string& name : fAsset.files()) {
    if (!copyFile(source, name, staging.path())) return false;
  }
  // Too many bytes already fail in copyFile, too few fail here. The fonts are read from the
  // staging folder, so a damaged one leaves the stored edition as it was.
  return fWritten == fAsset.downloadSize() && fAsset.hasFontsIn(staging.path()) &&
         staging.moveTo(fAsset.localFolder());
}

// Links are not followed: they could lead out of the catalogue. Nor is more read than it announced.
bool ALDownload::copyFile(int sourceFolder, const std::string& name, const std::string& targetFolder) {
  // O_NONBLOCK keeps a pipe without a writer from blocking the open; fstat then turns away what is
  // no regular file.
  const FileDescriptor source(
      openat(sourceFolder, name.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
  struct stat status;
  if (source < 0 || fstat(source, &status) != 0 || !S_ISREG(status.st_mode)) return false;
  FileDescriptor target(
      open((targetFolder + '/' + name).c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
  if (target < 0) return false;

  std::vector<std::byte> buffer(kBytesPerNotification);
  while (!fIsCancelled) {
    const ssize_t count = read(source, buffer.data(), buffer.size());
    // The end of the file counts as success only when syncing and closing report no error, since a
    // write error may show up as late as that.
    if (count == 0) return fsync(target) == 0 && target.close();
    if (count < 0 && errno == EINTR) continue;
    // The limit spans all files of the asset: with 300000 bytes announced and 262144 written, a
    // read of more than 37856 ends the copy.
    if (count < 0 || count > fAsset.downloadSize() - fWritten) break;
    if (!WriteAll(target, std::span(buffer).first(size_t(count)))) break;
    fWritten += count;
    notify(false);
  }
  return false;
}
