// A shared library that is loaded when its first function is needed, and then stays.
#pragma once

#include <dlfcn.h>

#include <initializer_list>

// A struct of the functions that are wanted derives from it, and is a function's static:
//
//   struct Zlib : OptionalLibrary {
//     Zlib() : OptionalLibrary({"libz.so.1"}) {}
//     OPTIONAL_FUNCTION(inflate);
//   };
class OptionalLibrary {
 public:
  // False when the library or one of the functions is missing. None of them may be called then.
  explicit operator bool() const { return fIsWhole; }

 protected:
  // The first of the files that can be loaded.
  explicit OptionalLibrary(std::initializer_list<const char*> files) {
    for (const char* file : files) {
      if (!fHandle) fHandle = dlopen(file, RTLD_LAZY | RTLD_LOCAL);
    }
    fIsWhole = fHandle;
  }

  // Also looks in the libraries that this one needs.
  void* find(const char* name) {
    void* const symbol = fHandle ? dlsym(fHandle, name) : nullptr;
    if (!symbol) fIsWhole = false;
    return symbol;
  }

 private:
  void* fHandle = nullptr;
  bool fIsWhole = false;
};

// A member with the name and the type that the library's header gives the function.
#define OPTIONAL_FUNCTION(name) \
  decltype(&::name) const name = reinterpret_cast<decltype(&::name)>(find(#name))
