/*
 * Wraps file operations so that failures come back as a false or empty result, with a PLError for
 * callers who pass a place for it. The functions collect an error code and hand it to Succeeded
 * or, for reading, to CouldRead. The library folders are the only state here, shared by all
 * threads under gFoldersLock.
 */
#include "platform/bedrock/KXFileManager.h"

#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <filesystem>
#include <mutex>

#include "platform/system/Files.h"
#include "platform/system/Folders.h"

namespace {

constinit std::mutex gFoldersLock;

// The caller must hold gFoldersLock, as this returns a reference into the shared array. The
// comparison serves as the index: 1 for Computer, 0 otherwise.
std::string& ChosenFolder(KXDomain domain) {
  static auto& folders = *new std::array<std::string, 2>;
  return folders[domain == KXDomain::Computer];
}

// On success the caller's reason is left as it was, so only the result tells whether there was an
// error.
bool Succeeded(const std::error_code& error, KXFileManager::Reason reason) {
  if (error && reason) *reason = PLMake<PLError>(kPLErrorDomainPOSIX, error.value(), nullptr);
  return !error;
}

bool CouldRead(const std::error_code& error, KXFileManager::Reason reason) {
  if (error != std::errc::no_such_file_or_directory || !reason) return Succeeded(error, reason);
  // A missing file gets the general error, with the POSIX one inside it; other errors are passed
  // on as plain POSIX errors.
  const auto underlying = PLMake<PLError>(kPLErrorDomainPOSIX, error.value(), nullptr);
  const auto text = PLString::MakeUTF8(error.message());
  const auto info =
      PLDictionary::Make({{kPLErrorLocalizedDescriptionKey, text}, {kPLErrorUnderlyingErrorKey, underlying}});
  *reason = PLMake<PLError>(kPLErrorDomainGeneral, kPLErrorNoSuchFile, info);
  return false;
}

// Some file systems cannot refuse to replace. There a second name for the file does the same.
int MoveWithoutReplacing(const char* from, const char* to) {
  if (renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0) return 0;
  if (errno != EINVAL && errno != ENOSYS) return errno;
  // link fails when the target exists, which gives the same refusal as RENAME_NOREPLACE.
  if (link(from, to) != 0) return errno;
  if (unlink(from) == 0) return 0;
  // Saved first, because the unlink that takes back the second name may overwrite errno.
  const int error = errno;
  unlink(to);
  return error;
}

}  // namespace

std::string KXFileManager::libraryFolder(KXDomain domain) {
  {
    std::lock_guard lock(gFoldersLock);
    // The string is copied for the caller while the lock is still held.
    if (const std::string& chosen = ChosenFolder(domain); !chosen.empty()) return chosen;
  }
  return domain == KXDomain::Computer ? "/usr/local/share" : UserDataFolder();
}

void KXFileManager::setLibraryFolder(KXDomain domain, std::string folder) {
  std::lock_guard lock(gFoldersLock);
  ChosenFolder(domain) = std::move(folder);
}

std::optional<std::vector<std::string>> KXFileManager::contents(const std::string& folder, Reason reason) {
  std::vector<std::string> names;
  std::error_code error;
  for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    std::string name = entry->path().filename();
    if (name[0] != '.') names.push_back(std::move(name));
  }
  // An error halfway through the folder discards the names found so far, so a partial list is not
  // taken for a whole one.
  if (!CouldRead(error, reason)) return std::nullopt;
  std::sort(names.begin(), names.end());
  return names;
}

std::optional<std::vector<std::byte>> KXFileManager::read(const std::string& path, Reason reason) {
  std::error_code error;
  std::vector<std::byte> bytes = ReadFile(path, error);
  if (!CouldRead(error, reason)) return std::nullopt;
  return bytes;
}

bool KXFileManager::createFolder(const std::string& path, Reason reason) {
  std::error_code error;
  std::filesystem::create_directories(path, error);
  return Succeeded(error, reason);
}

bool KXFileManager::remove(const std::string& path, Reason reason) {
  std::error_code error;
  // The standard function returns false without an error when nothing was there; here that counts
  // as a failure.
  if (!std::filesystem::remove(path, error) && !error)
    error = std::make_error_code(std::errc::no_such_file_or_directory);
  return Succeeded(error, reason);
}

bool KXFileManager::move(const std::string& from, const std::string& to, Reason reason) {
  return Succeeded({MoveWithoutReplacing(from.c_str(), to.c_str()), std::generic_category()}, reason);
}

bool KXFileManager::replace(const std::string& path, std::span<const std::byte> bytes, Reason reason) {
  std::error_code error;
  ReplaceFile(path, bytes, error);
  return Succeeded(error, reason);
}
