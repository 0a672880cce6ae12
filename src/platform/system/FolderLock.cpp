#include "platform/system/FolderLock.h"

#include <fcntl.h>
#include <sys/file.h>

#include <cerrno>

#include "platform/system/Files.h"

FolderLock::FolderLock(const std::string& folder)
    : fFolder(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  int result;
  do {
    result = flock(fFolder, LOCK_EX);
  } while (result != 0 && errno == EINTR);
  fIsHeld = result == 0;
  if (fIsHeld) RemoveUnfinishedFiles(folder);
}

FolderLock::~FolderLock() {
  if (fIsHeld) flock(fFolder, LOCK_UN);  // a forked child may hold the folder open
}
