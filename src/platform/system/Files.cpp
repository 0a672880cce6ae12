#include "platform/system/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <random>

#include "platform/system/FileDescriptor.h"

namespace {

std::error_code LastError() { return {errno, std::generic_category()}; }

// A new file beside the target, so that renaming it never crosses a file system.
std::string TemporaryNameFor(const std::string& path) {
  std::random_device random;
  char name[40];
  snprintf(name, sizeof name, ".%08x%08x.tmp", random(), random());
  return path.substr(0, path.rfind('/') + 1) + name;
}

bool IsTemporaryName(std::string_view name) {
  return name.size() == 21 && name.starts_with('.') && name.ends_with(".tmp") &&
         name.find_first_not_of("0123456789abcdef", 1) == 17;
}

}  // namespace

bool WriteAll(int file, std::span<const std::byte> bytes) {
  while (!bytes.empty()) {
    const ssize_t written = write(file, bytes.data(), bytes.size());
    if (written < 0 && errno != EINTR) return false;
    if (written > 0) bytes = bytes.subspan(size_t(written));
  }
  return true;
}

std::vector<std::byte> ReadFile(const std::string& path, std::error_code& error, size_t limit) {
  error.clear();
  const FileDescriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat status;
  if (file < 0 || fstat(file, &status) != 0) {
    error = LastError();
    return {};
  }
  if (!S_ISREG(status.st_mode)) {
    error = std::make_error_code(S_ISDIR(status.st_mode) ? std::errc::is_a_directory
                                                         : std::errc::invalid_argument);
    return {};
  }
  if (size_t(status.st_size) > limit) {
    error = std::make_error_code(std::errc::file_too_large);
    return {};
  }
  std::vector<std::byte> bytes(size_t(status.st_size) + 1);  // one more shows the end without growing
  for (size_t length = 0;;) {
    const ssize_t count = read(file, bytes.data() + length, bytes.size() - length);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) error = LastError();
    if (count <= 0) {
      bytes.resize(error ? 0 : length);
      return bytes;
    }
    length += size_t(count);
    if (length == bytes.size()) bytes.resize(length * 2);
  }
}

std::vector<std::byte> ReadStartOfFile(const std::string& path, size_t length, std::error_code& error) {
  error.clear();
  const FileDescriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  std::vector<std::byte> bytes(length);
  const ssize_t count = file < 0 ? -1 : read(file, bytes.data(), length);
  if (count < 0) error = LastError();
  bytes.resize(count < 0 ? 0 : size_t(count));
  return bytes;
}

void WriteFile(const std::string& path, std::span<const std::byte> bytes, std::error_code& error) {
  error.clear();
  FileDescriptor file(open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC | O_NOCTTY, 0666));
  if (file < 0 || !WriteAll(file, bytes) || !file.close()) error = LastError();
}

void ReplaceFile(const std::string& path, std::span<const std::byte> bytes, std::error_code& error) {
  error.clear();
  const std::string temporary = TemporaryNameFor(path);
  FileDescriptor file(open(temporary.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
  if (file < 0) {
    error = LastError();
    return;
  }
  struct stat old;
  if (stat(path.c_str(), &old) == 0) (void)!fchmod(file, old.st_mode & 0777);  // stays as open as it was
  // The bytes must be on the disk before the name is, or a power cut leaves an empty file.
  if (!WriteAll(file, bytes) || fsync(file) != 0 || !file.close() ||
      rename(temporary.c_str(), path.c_str()) != 0) {
    error = LastError();
    unlink(temporary.c_str());
  }
}

void RemoveUnfinishedFiles(const std::string& folder) {
  std::error_code error;
  for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    if (IsTemporaryName(entry->path().filename().native())) unlink(entry->path().c_str());
  }
}
