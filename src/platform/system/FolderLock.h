// Lets the processes of a user take turns with the files of a folder.
#pragma once

#include <string>

#include "platform/system/FileDescriptor.h"

class FolderLock {
 public:
  // Waits until no other holds it. Nobody is writing then, so the unfinished files of processes that were
  // killed are cleared.
  explicit FolderLock(const std::string& folder);
  FolderLock(const FolderLock&) = delete;
  ~FolderLock();

  explicit operator bool() const { return fIsHeld; }  // false where the folder is missing or cannot be locked

 private:
  const FileDescriptor fFolder;
  bool fIsHeld;
};
