/*
 * Signals a change by setting the modification time of a file in the user's runtime folder; other
 * processes notice by comparing that time with the one they saw last.
 */
#include "platform/bedrock/KXTrigger.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <filesystem>

#include "platform/system/Folders.h"

KXTrigger::KXTrigger(const std::string& name) {
  if (const std::string folder = UserRuntimeFolder(); !folder.empty()) {
    std::error_code error;
    std::filesystem::create_directories(folder + "/quillet", error);
    if (!error) fPath = folder + "/quillet/" + name;
  }
  // Starts from the present date, so that changes made before this object existed don't count as
  // new.
  fSeen = date();
}

void KXTrigger::fire() const {
  if (fPath.empty()) return;
  const int file = open(fPath.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
  if (file < 0) return;
  // The kernel's own stamp moves in steps of milliseconds and could show two changes as one.
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  const timespec times[] = {now, now};
  futimens(file, times);
  close(file);
}

bool KXTrigger::fired() {
  if (fPath.empty()) return true;
  const int64_t latest = date();
  // Exchanging in one step lets a single thread report each new date. Any difference counts, an
  // earlier date included, as after the clock was set back.
  return fSeen.exchange(latest) != latest;
}

int64_t KXTrigger::date() const {
  struct stat status;
  if (fPath.empty() || stat(fPath.c_str(), &status) != 0) return 0;
  return int64_t(status.st_mtim.tv_sec) * 1'000'000'000 + status.st_mtim.tv_nsec;
}
