// Streams over strings.
#pragma once

#include "core/TCharStream.h"

// A string with one dictionary of attributes, or none.
class TCharStreamPLString : public TCharStream {
 public:
  TCharStreamPLString(const PLString* string, const PLDictionary* attributes);

  using TCharStream::CopyChars;
  TPLRef<PLString> CopyChars() const override { return fString; }
  TPLRef<PLAttributedString> CopyAttributedString() const override;

 protected:
  const PLString* string() const override { return fString; }

 private:
  TPLRef<PLString> fString;
  TPLRef<PLDictionary> fAttributes;
};

class TCharStreamPLAttrString final : public TCharStreamPLString {
 public:
  explicit TCharStreamPLAttrString(const PLAttributedString* string);

  TPLRef<PLAttributedString> CopyAttributedString() const override { return fAttributedString; }

 private:
  TPLRef<PLAttributedString> fAttributedString;
};

// A range of a client's text that is fetched when it is first read. Only one thread may use it, and it
// offers no access to ICU.
class TCharStreamCopyCallback final : public TCharStream {
 public:
  using Callback = PLStringRef (*)(PLIndex start, PLIndex length,
                                   void* refCon);  // the caller owns the string

  TCharStreamCopyCallback(PLIndex start, PLIndex length, Callback callback, void* refCon)
      : TCharStream({nullptr, {start, length}}), fCallback(callback), fRefCon(refCon) {}

  Segment GetSegment(PLIndex index) const override;
  using TCharStream::CopyChars;
  TPLRef<PLString> CopyChars() const override { return PLShare(string()); }
  TPLRef<PLAttributedString> CopyAttributedString() const override;
  UText* OpenUText(UText*) const override { return nullptr; }

 protected:
  const PLString* string() const override;

 private:
  Callback fCallback;
  void* fRefCon;
  mutable TPLRef<PLString> fString;
};
