// An open file, closed at the end of the scope. Less than 0 when opening it failed.
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cstddef>
#include <span>
#include <utility>

class FileDescriptor {
 public:
  explicit FileDescriptor(int descriptor) : fDescriptor(descriptor) {}
  FileDescriptor(const FileDescriptor&) = delete;
  ~FileDescriptor() {
    if (fDescriptor >= 0) ::close(fDescriptor);
  }
  operator int() const { return fDescriptor; }
  bool close() { return ::close(std::exchange(fDescriptor, -1)) == 0; }

 private:
  int fDescriptor;
};

// Whether the process has a file descriptor left.
inline bool CanOpenFiles() { return FileDescriptor(open("/", O_RDONLY | O_CLOEXEC)) >= 0; }

bool WriteAll(int file, std::span<const std::byte> bytes);  // errno tells why not
