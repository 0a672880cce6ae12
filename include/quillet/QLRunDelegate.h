// Run delegates keep room in a line for what is not text: a picture, a button. The characters that have one
// (kQLRunDelegateAttributeName) are laid out with the metrics that the delegate's functions return.
#pragma once

#include <plinth/PLBase.h>

using QLRunDelegateRef = const struct QLRunDelegate*;

// All functions may be null; a measure without a function is 0, as is one that is not finite. The width is
// that of each glyph, so a picture usually stands for one U+FFFC. The program draws it, at the position of
// the run. Any other character is drawn there too.
struct QLRunDelegateCallbacks {
  PLIndex version = 1;                      // 2 for the second form of the width function
  void (*dealloc)(void* refCon) = nullptr;  // when the delegate is freed
  double (*getAscent)(void* refCon) = nullptr;
  double (*getDescent)(void* refCon) = nullptr;
  union {
    double (*getWidth)(void* refCon) = nullptr;
    double (*getWidthAt)(void* refCon, double position);  // in the line; 0 as long as that is not known
  };
};

extern "C" {
PL_EXPORT PLTypeID QLRunDelegateGetTypeID();
// Copies the record. The functions are called with the reference, on any thread that lays out the text.
PL_EXPORT QLRunDelegateRef QLRunDelegateCreate(const QLRunDelegateCallbacks* callbacks, void* refCon);
PL_EXPORT void* QLRunDelegateGetRefCon(QLRunDelegateRef delegate);
}
