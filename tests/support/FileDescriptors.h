// A process that can open no more files.
#pragma once

#include <fcntl.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

#include <thread>
#include <vector>

// For as long as it lives.
class NoFileDescriptors {
 public:
#ifdef __SANITIZE_ADDRESS__
  static constexpr bool kIsPossible = false;  // the sanitizer needs one itself
#else
  static constexpr bool kIsPossible = true;
#endif

  NoFileDescriptors() {
    getrlimit(RLIMIT_NOFILE, &fLimit);
    const rlimit none{0, fLimit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
  }
  ~NoFileDescriptors() { setrlimit(RLIMIT_NOFILE, &fLimit); }

 private:
  rlimit fLimit;
};

// A process that has all that it may have.
class NoMoreFileDescriptors {
 public:
  // Whether a thread may have descriptors of its own, which some sandboxes forbid.
  static bool IsPossible() {
    bool isAllowed = false;
    std::thread([&] { isAllowed = unshare(CLONE_FILES) == 0; }).join();
    return isAllowed && NoFileDescriptors::kIsPossible;
  }

  NoMoreFileDescriptors() {
    getrlimit(RLIMIT_NOFILE, &fLimit);
    const rlimit few{64, fLimit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    for (int file; (file = open("/dev/null", O_RDONLY | O_CLOEXEC)) >= 0;) fFiles.push_back(file);
  }
  ~NoMoreFileDescriptors() {
    for (const int file : fFiles) close(file);
    setrlimit(RLIMIT_NOFILE, &fLimit);
  }

 private:
  rlimit fLimit;
  std::vector<int> fFiles;
};
