// A stream over a caller's units, which stay the caller's and must outlive it.
#pragma once

#include "core/TCharStream.h"
#include "platform/plinth/TPublished.h"

class TCharStreamUTF16 final : public TCharStream {
 public:
  TCharStreamUTF16(const char16_t* units, PLIndex length, PLIndex start = 0)
      : TCharStream({units, {start, length}}) {}

 protected:
  const PLString* string() const override {
    return fString.get([&] { return PLString::Borrow({fText.units, size_t(length())}); });
  }

 private:
  TPublished<TPLRef<PLString>> fString;
};
