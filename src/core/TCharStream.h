// Text in UTF-16, wherever it comes from. Layout reads text through this and nothing else.
#pragma once

#include <unicode/utext.h>

#include <atomic>
#include <cstdint>

#include "core/TInlineVector.h"
#include "platform/plinth/PLAttributedString.h"
#include "platform/plinth/PLString.h"
#include "platform/plinth/PLText.h"

// A stream does not change, so threads may share it; typesetters and their lines do, through a
// shared_ptr. All indexes given to it and taken from it count from start().
class TCharStream {
 public:
  // Units that lie one after another in memory.
  struct Segment {
    const char16_t* units = nullptr;  // the one at the range's location
    PLRange range;
  };
  using Buffer = TInlineVector<char16_t, 30>;

  TCharStream(const TCharStream&) = delete;
  TCharStream& operator=(const TCharStream&) = delete;
  virtual ~TCharStream() = default;

  PLIndex start() const { return fText.range.location; }
  PLIndex length() const { return fText.range.length; }
  PLIndex end() const { return fText.range.end(); }

  // The segment that holds the index; without units when the index lies outside the text.
  virtual Segment GetSegment(PLIndex index) const;
  // The unit at the index, and how many can be read from there on; null outside the text.
  const char16_t* GetChars(PLIndex index, PLIndex& count) const;
  // The range's units: the stream's own, or copied into the buffer when they lie apart. Null when the
  // range does not lie within the text.
  const char16_t* LazyCopyChars(PLRange range, Buffer& buffer) const;
  void CopyChars(PLRange range, char16_t* units) const;

  virtual TPLRef<PLString> CopyChars() const;
  TPLRef<PLString> CopyChars(PLRange range) const;
  virtual TPLRef<PLAttributedString> CopyAttributedString() const { return nullptr; }  // null: it has none
  // ICU's access to the text, which counts from 0. Null when the stream offers none.
  virtual UText* OpenUText(UText* text) const;

  PLRange GetClusterRangeAtIndex(PLIndex index, PLStringCharacterClusterType type) const;
  // The range widened to whole clusters.
  PLRange GetClusterRangeForRange(PLRange range, PLStringCharacterClusterType type) const;

  // Paragraphs end at LF, CR, CR LF and U+2029.
  bool IsParagraphSeparator(PLIndex index) const;
  PLRange GetRangeOfParagraphSeparatorAtIndex(PLIndex index) const;  // empty when there is none

  // How much of a range fits on a line that has room for just that range: up to the last opportunity to
  // break, and the white space after it. At least one cluster. With breakInWhitespace, the range ends in
  // white space and the line takes in all that follows of it.
  PLIndex FindLineBreak(PLRange range, bool breakInWhitespace, const PLString* locale) const;
  // From the text's position on: where a line may end after white space.
  static PLIndex FindLineBreakInWhitespace(UText* text);

  // Different for every stream there ever was, unlike its address.
  uint64_t identity() const { return fIdentity; }

  TPLRef<PLString> DebugDescriptionForRange(PLRange range) const;  // in ASCII, with escapes as in C

 protected:
  TCharStream() = default;
  explicit TCharStream(Segment text) : fText(text) {}

  // The whole text as one object, which lives as long as the stream.
  virtual const PLString* string() const = 0;

  // All of the text, without units when it does not lie in one piece. Only a stream that fetches its
  // text late changes this.
  mutable Segment fText;

 private:
  static std::atomic<uint64_t> sLastIdentity;
  const uint64_t fIdentity = sLastIdentity.fetch_add(1, std::memory_order_relaxed) + 1;
};
