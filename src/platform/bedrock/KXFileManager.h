// Files and folders. Every function that can fail gives the reason, when the caller has a place for it.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/plinth/PLError.h"

enum class KXDomain { User = 1, Computer = 2 };

struct KXFileManager {
  using Reason = TPLRef<PLError>*;

  // Where the user's programs, or all programs of this computer, keep their data. Empty when there is none.
  static std::string libraryFolder(KXDomain domain);
  static void setLibraryFolder(KXDomain domain, std::string folder);  // empty goes back to the system's

  // The names in a folder, sorted, without hidden ones. A folder that is missing gives the general error 260.
  static std::optional<std::vector<std::string>> contents(const std::string& folder, Reason reason = nullptr);
  static std::optional<std::vector<std::byte>> read(const std::string& path, Reason reason = nullptr);

  static bool createFolder(const std::string& path, Reason reason = nullptr);  // with those above it
  static bool remove(const std::string& path, Reason reason = nullptr);        // a file or an empty folder
  static bool move(const std::string& from, const std::string& to,
                   Reason reason = nullptr);  // replaces nothing
  static bool replace(const std::string& path, std::span<const std::byte> bytes,
                      Reason reason = nullptr);  // whole or not at all
};
