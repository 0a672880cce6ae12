// A stream over text that a client hands out in chunks.
#pragma once

#include "core/TCharStream.h"
#include "platform/plinth/TPublished.h"

class TCharStreamUniChar final : public TCharStream {
 public:
  // The units from the index on, how many they are and what attributes they have; null at the end.
  using Provider = const char16_t* (*)(PLIndex index, PLIndex* count, PLDictionaryRef* attributes,
                                       void* refCon);
  using Release = void (*)(const char16_t* units, void* refCon);  // for each chunk, when the stream ends

  TCharStreamUniChar(Provider provider, Release release, void* refCon);  // asks for all chunks
  ~TCharStreamUniChar() override;

  Segment GetSegment(PLIndex index) const override;
  UText* OpenUText(UText* text) const override;
  TPLRef<PLAttributedString> CopyAttributedString() const override { return PLShare(attributedString()); }

 protected:
  const PLString* string() const override { return attributedString()->string(); }

 private:
  struct Chunk {
    Segment text;
    TPLRef<PLDictionary> attributes;
  };
  const PLAttributedString* attributedString() const;

  TInlineVector<Chunk, 3> fChunks;
  Release fRelease;
  void* fRefCon;
  TPublished<TPLRef<PLAttributedString>> fAttributedString;
};
