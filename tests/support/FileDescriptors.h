// A process that can open no more files.
#pragma once

#include <sys/resource.h>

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
