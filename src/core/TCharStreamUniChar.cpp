/*
 * Drains a client's provider at construction and keeps each chunk's units in place until the
 * destructor hands them to the release callback. Reads go through the base class when the chunks
 * lie back to back in memory, and through a search of the chunk list when they don't. An
 * attributed string is built from the chunks only when asked for.
 */
#include "core/TCharStreamUniChar.h"

#include <algorithm>

#include "core/ChunkedUText.h"

TCharStreamUniChar::TCharStreamUniChar(Provider provider, Release release, void* refCon)
    : fRelease(release), fRefCon(refCon) {
  bool inOnePiece = true;
  PLIndex length = 0;
  for (;;) {
    PLIndex count = 0;
    PLDictionaryRef attributes = nullptr;
    const char16_t* const units = provider(length, &count, &attributes, refCon);
    if (!units) break;
    if (count < 1) {  // some say so that the text is over
      // This chunk never enters fChunks, so the destructor won't release it.
      if (release) release(units, refCon);
      break;
    }
    if (!fChunks.empty()) {
      const Segment& last = fChunks.back().text;
      inOnePiece = inOnePiece && last.units + last.range.length == units;
    }
    fChunks.push_back({{units, {length, count}}, PLDictionaryImmutableCopy(attributes)});
    length += count;
  }
  // Null units mark text in several pieces, or none; GetSegment and OpenUText choose their path by
  // that.
  fText = {inOnePiece && length > 0 ? fChunks.front().text.units : nullptr, {0, length}};
}

TCharStreamUniChar::~TCharStreamUniChar() {
  if (!fRelease) return;
  for (const Chunk& chunk : fChunks) fRelease(chunk.text.units, fRefCon);
}

TCharStream::Segment TCharStreamUniChar::GetSegment(PLIndex index) const {
  if (fText.units || !fText.range.contains(index)) return TCharStream::GetSegment(index);
  const auto isBefore = [](PLIndex at, const Chunk& chunk) { return at < chunk.text.range.end(); };
  // Finds the first chunk that ends past the index: with chunks of 5 and 3 units, index 5 gives
  // the second.
  return std::upper_bound(fChunks.begin(), fChunks.end(), index, isBefore)->text;
}

UText* TCharStreamUniChar::OpenUText(UText* text) const {
  return fText.units || length() == 0 ? TCharStream::OpenUText(text) : OpenChunkedUText(text, *this);
}

const PLAttributedString* TCharStreamUniChar::attributedString() const {
  return fAttributedString.get([&] {
    const auto text = PLMake<PLMutableAttributedString>(TCharStream::CopyChars(), nullptr);
    const PLDictionary* last = nullptr;  // clients may make a new one for each chunk
    for (const auto& [part, attributes] : fChunks) {
      const bool isShared = last && attributes && PLAttributesMayBeShared(*last, *attributes);
      if (!isShared) last = attributes;
      text->setAttributes(part.range, last);
    }
    return PLAttributedStringImmutableCopy(text);
  });
}
