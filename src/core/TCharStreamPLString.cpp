/*
 * Sets up streams that hold their text as an immutable string, copied at construction or fetched
 * through a callback on first read, with null text treated as empty.
 */
#include "core/TCharStreamPLString.h"

TCharStreamPLString::TCharStreamPLString(const PLString* string, const PLDictionary* attributes)
    : fString(PLStringImmutableCopy(string)), fAttributes(PLDictionaryImmutableCopy(attributes)) {
  if (!fString) fString = PLShare(PLSTR(""));
  fText = {fString->units(), {0, fString->length()}};
}

TPLRef<PLAttributedString> TCharStreamPLString::CopyAttributedString() const {
  return PLMake<PLAttributedString>(fString, fAttributes);
}

TCharStreamPLAttrString::TCharStreamPLAttrString(const PLAttributedString* string)
    : TCharStreamPLString(string ? string->string() : nullptr, nullptr),
      fAttributedString(PLAttributedStringImmutableCopy(string)) {}

const PLString* TCharStreamCopyCallback::string() const {
  if (!fString) {
    fString = PLStringImmutableCopy(PLAdopt(fCallback(start(), length(), fRefCon)));
    if (!fString) fString = PLShare(PLSTR(""));  // the client has no such text
    // The range keeps the requested start but takes the length that came: 5 units for a request of
    // 8 at 100 give {100, 5}.
    fText = {fString->units(), {start(), fString->length()}};
  }
  return fString;
}

TCharStream::Segment TCharStreamCopyCallback::GetSegment(PLIndex index) const {
  // Fetches first, since fText has no units until string() has run.
  string();
  return TCharStream::GetSegment(index);
}

TPLRef<PLAttributedString> TCharStreamCopyCallback::CopyAttributedString() const {
  return PLMake<PLAttributedString>(string(), nullptr);
}
