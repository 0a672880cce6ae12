#include "core/TCharStream.h"

#include <algorithm>

#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLUnicode.h"

constinit std::atomic<uint64_t> TCharStream::sLastIdentity{0};

TCharStream::Segment TCharStream::GetSegment(PLIndex index) const {
  return fText.range.contains(index) ? fText : Segment();
}

const char16_t* TCharStream::GetChars(PLIndex index, PLIndex& count) const {
  const Segment segment = GetSegment(index);
  if (!segment.units) return nullptr;
  count = segment.range.end() - index;
  return segment.units + (index - segment.range.location);
}

const char16_t* TCharStream::LazyCopyChars(PLRange range, Buffer& buffer) const {
  PLIndex count = 0;
  const char16_t* const units = GetChars(range.location, count);  // first: it may fetch the text
  if (range.length == 0 && (units || range.location == end() || range.location == 0)) return buffer.data();
  if (!units || range.length < 0 || range.length > end() - range.location) return nullptr;
  if (range.length <= count) return units;
  buffer.resize(size_t(range.length));
  CopyChars(range, buffer.data());
  return buffer.data();
}

void TCharStream::CopyChars(PLRange range, char16_t* copy) const {
  PLIndex count = 0;
  while (range.length > 0) {
    const char16_t* const units = GetChars(range.location, count);
    if (!units) return;
    count = std::min(count, range.length);
    copy = std::copy_n(units, count, copy);
    range = {range.location + count, range.length - count};
  }
}

TPLRef<PLString> TCharStream::CopyChars() const { return CopyChars(fText.range); }

TPLRef<PLString> TCharStream::CopyChars(PLRange range) const {
  Buffer buffer;
  const char16_t* const units = LazyCopyChars(range, buffer);
  return units ? PLString::Make({units, size_t(range.length)}) : nullptr;
}

UText* TCharStream::OpenUText(UText* text) const {
  UErrorCode status = U_ZERO_ERROR;
  text = utext_openUChars(text, fText.units, length(), &status);
  return U_SUCCESS(status) ? text : nullptr;
}

PLRange TCharStream::GetClusterRangeAtIndex(PLIndex index, PLStringCharacterClusterType type) const {
  const PLString* const text = string();
  const PLRange cluster = PLStringGetRangeOfCharacterClusterAtIndex(text, index - start(), type);
  return cluster.location == kPLNotFound ? cluster : PLRange{start() + cluster.location, cluster.length};
}

PLRange TCharStream::GetClusterRangeForRange(PLRange range, PLStringCharacterClusterType type) const {
  const PLRange first = GetClusterRangeAtIndex(range.location, type);
  if (first.end() >= range.end()) return first;
  const PLRange last = GetClusterRangeAtIndex(range.end() - 1, type);
  return {first.location, last.end() - first.location};
}

bool TCharStream::IsParagraphSeparator(PLIndex index) const {
  PLIndex count;
  const char16_t* const unit = GetChars(index, count);
  return unit && (*unit == '\n' || *unit == '\r' || *unit == 0x2029);
}

TPLRef<PLString> TCharStream::DebugDescriptionForRange(PLRange range) const {
  const TPLRef<PLString> text = CopyChars(range);
  if (!text) return nullptr;
  PLMutableString escaped;
  for (size_t index = 0; index < size_t(text->length());) {
    const char32_t character = PLNextCodePoint(text->view(), index);
    if (character >= ' ' && character <= '~') {
      escaped.appendCodePoint(character);
    } else if (character >= 7 && character <= 13) {
      escaped.append(u"\\");
      escaped.appendCodePoint(char32_t("abtnvfr"[character - 7]));
    } else {
      const char* const format = character <= 0x7F ? "\\x%02X" : character <= 0xFFFF ? "\\u%04X" : "\\U%08X";
      escaped.append(PLFormat(format, uint32_t(character))->view());
    }
  }
  return PLString::Make(escaped.view());
}
