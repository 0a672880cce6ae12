// A stream over text that a client hands out in chunks.
#pragma once

#include <span>

#include "core/TCharStream.h"
#include "platform/plinth/TPublished.h"

class TCharStreamUniChar final : public TCharStream {
 public:
  // The units from the index on, how many they are and what attributes they have; null at the end.
  using Provider = const char16_t* (*)(PLIndex index, PLIndex* count, PLDictionaryRef* attributes,
                                       void* refCon);
  using Release = void (*)(const char16_t* units, void* refCon);  // for each chunk, when the stream ends

  struct Chunk {
    Segment text;
    TPLRef<PLDictionary> attributes;
  };

  TCharStreamUniChar(Provider provider, Release release, void* refCon);  // asks for all chunks
  ~TCharStreamUniChar() override;

  std::span<const Chunk> chunks() const { return fChunks; }

  Segment GetSegment(PLIndex index) const override;
  UText* OpenUText(UText* text) const override;

 protected:
  const PLString* string() const override;

 private:
  TInlineVector<Chunk, 3> fChunks;
  Release fRelease;
  void* fRefCon;
  TPublished<TPLRef<PLString>> fString;
};
