// A font's 'morx' table, version 2 or 3: chains of subtables, each with the features that switch them.
#pragma once

#include <vector>

#include "faces/tables/MorxSubtable.h"

struct MorxChain {
  struct Feature {
    uint32_t AppliedTo(uint32_t flags) const { return (flags | enableFlags) & disableFlags; }

    BE16 type;
    BE16 setting;
    BE32 enableFlags;
    BE32 disableFlags;
  };
  static_assert(sizeof(Feature) == 12);

  uint32_t defaultFlags = 0;
  Array<Feature> features;
  std::vector<MorxSubtable> subtables;  // up to the first that does not fit
  uint32_t nSubtables = 0;              // as the chain declares them

  bool IsComplete() const { return subtables.size() == nSubtables; }
};

// Read once for a face. What comes before a damaged chain or subtable can be used.
class MorxTable final : public PLTyped<MorxTable> {
 public:
  static constexpr PLType kType{"MorxTable"};

  struct Header {
    BE16 version;
    BE16 unused;
    BE32 nChains;
  };
  struct ChainHeader {
    BE32 defaultFlags;
    BE32 chainLength;
    BE32 nFeatureEntries;
    BE32 nSubtables;
  };
  static_assert(sizeof(Header) == 8 && sizeof(ChainHeader) == 16);

  MorxTable(const PLData* data, size_t glyphCount);

  bool HasHeader() const { return fHeader; }
  const std::vector<MorxChain>& Chains() const { return fChains; }
  uint32_t DeclaredChainCount() const { return fHeader ? uint32_t(fHeader->nChains) : 0; }
  bool IsComplete() const { return fHeader && fChains.size() == fHeader->nChains; }

 private:
  MorxChain ReadChain(TableView rest, const ChainHeader& header, size_t& room) const;
  void ReadGlyphBitmaps(TableView offsets, MorxChain& chain) const;
  void MakeMemos();

  const TPLRef<PLData> fData;
  const Header* const fHeader;
  const size_t fGlyphCount;
  std::vector<MorxChain> fChains;
  std::vector<std::atomic<uint8_t>> fMemos;
};
