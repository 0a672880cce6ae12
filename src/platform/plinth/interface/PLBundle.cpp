/*
 * Makes a bundle for a folder's URL, or returns null when its path is not an existing directory.
 */
#include "platform/plinth/PLBundle.h"

#include <filesystem>

#include "platform/plinth/PLURL.h"

PLBundleRef PLBundleCreate(PLURLRef folder) {
  const std::string path = PLCast<PLURL>(folder) ? folder->path() : "";
  std::error_code error;
  // With an error code, is_directory returns false on failure instead of throwing.
  return std::filesystem::is_directory(path, error) ? PLMake<PLBundle>(path).detach() : nullptr;
}
