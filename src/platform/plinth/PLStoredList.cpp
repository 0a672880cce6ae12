#include "platform/plinth/PLStoredList.h"

#include <filesystem>

#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/Files.h"
#include "platform/system/FolderLock.h"

TPLRef<PLDictionary> PLStoredListRead(const std::string& path) {
  std::error_code error;
  const auto text = ReadFile(path, error);
  if (error == std::errc::no_such_file_or_directory) return PLDictionary::Make({});
  const auto stored = error ? nullptr : PLPropertyListRead(text);
  auto list = PLShare(PLCast<PLDictionary>(stored));
  if (!list) {
    PLLog(PLLogLevel::Error, "%s cannot be read, and is kept as it is: %s", path.c_str(),
          error ? error.message().c_str() : "it is damaged");
  }
  return list;
}

bool PLStoredListUpdate(const std::string& path, const PLStoredListChange& change) {
  const std::filesystem::path folder = std::filesystem::path(path).parent_path();
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  const FolderLock lock(folder);
  if (!lock) return false;
  const auto stored = PLStoredListRead(path);
  const auto changed = stored ? change(*stored) : nullptr;
  return changed && PLPropertyListWriteFile(changed, path);
}
