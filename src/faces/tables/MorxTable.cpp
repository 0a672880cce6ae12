/*
 * Reads the chains in order and keeps what comes before the first part that does not fit. The
 * constructor runs ReadChain for each chain, which lists its subtables and, from version 3 on, has
 * ReadGlyphBitmaps attach their bitmaps. MakeMemos comes last, because it counts the subtables of
 * all chains and gives them pieces of fMemos, which must not be resized afterwards.
 */
#include "faces/tables/MorxTable.h"

#include <algorithm>

MorxTable::MorxTable(const PLData* data, size_t glyphCount)
    : fData(PLShare(data)),
      fHeader(TableView(data).record<Header>()),
      fGlyphCount(std::min<size_t>(glyphCount, 0x10000)) {
  TableView rest = TableView(data).from(sizeof(Header));
  size_t room = rest.size();
  while (fChains.size() < DeclaredChainCount()) {
    const ChainHeader* const header = rest.record<ChainHeader>();
    if (!header || header->chainLength > rest.size()) break;
    fChains.push_back(ReadChain(rest, *header, room));
    if (header->chainLength < sizeof(ChainHeader)) break;  // the next one would lie inside it
    rest = rest.from(header->chainLength);
  }
  MakeMemos();
}

// Subtables may reach beyond their chain, to the end of the table. Together they can't be longer than the
// table, though: `room` keeps chains from naming the same ones again and again.
MorxChain MorxTable::ReadChain(TableView rest, const ChainHeader& header, size_t& room) const {
  using SubtableHeader = MorxSubtable::Header;
  const TableView own = rest.part(0, header.chainLength);
  MorxChain chain{header.defaultFlags,
                  own.arrayThatFits<MorxChain::Feature>(sizeof(ChainHeader), header.nFeatureEntries),
                  {},
                  header.nSubtables};
  // Without room for the features there is no telling where the subtables start. Dividing avoids a
  // product that could overflow a 32-bit size_t.
  if (header.nFeatureEntries > rest.size() / sizeof(MorxChain::Feature)) return chain;
  size_t offset = sizeof(ChainHeader) + sizeof(MorxChain::Feature) * size_t(header.nFeatureEntries);
  while (!chain.IsComplete()) {
    const SubtableHeader* const subtable = rest.record<SubtableHeader>(offset);
    if (!subtable || !rest.holds(offset, subtable->length) || subtable->length > room) break;
    chain.subtables.emplace_back(*subtable, rest.part(offset, subtable->length).from(sizeof(SubtableHeader)));
    offset += subtable->length;
    // The chains share this. In a table of 1000 bytes it starts at 992, so a subtable of 600 bytes
    // leaves 392 and a second chain can't name it again.
    room -= subtable->length;
    if (subtable->length < sizeof(SubtableHeader)) break;
  }
  constexpr uint16_t kVersionWithBitmaps = 3;
  // The offsets lie behind the last subtable, so their place is known only when all were read.
  if (fHeader->version >= kVersionWithBitmaps && chain.IsComplete())
    ReadGlyphBitmaps(own.from(offset), chain);
  return chain;
}

// When one of them does not fit, none is trusted.
void MorxTable::ReadGlyphBitmaps(TableView table, MorxChain& chain) const {
  const Array<BE32> offsets = table.array<BE32>(0, chain.nSubtables);
  const size_t size = (fGlyphCount + 7) / 8;
  const auto isNone = [](uint32_t offset) { return offset == 0 || offset == UINT32_MAX; };
  const auto fits = [&](uint32_t offset) { return isNone(offset) || table.holds(offset, size); };
  if (!std::all_of(offsets.begin(), offsets.end(), fits)) return;
  for (size_t i = 0; i < offsets.size(); ++i)
    if (!isNone(offsets[i])) chain.subtables[i].glyphBitmap = table.part(offsets[i], size);
}

// Subtables for which there is no room search each time.
void MorxTable::MakeMemos() {
  constexpr size_t kMostBytes = 2 << 20;
  size_t count = 0;
  for (const MorxChain& chain : fChains) count += chain.subtables.size();
  // Adding 1 avoids dividing by zero when there are no glyphs. 1000 glyphs allow 2095 memos and
  // 65536 allow 31. The size is a whole number of memos, so first() below can't ask for too much.
  fMemos = std::vector<std::atomic<uint8_t>>(std::min(count, kMostBytes / (fGlyphCount + 1)) * fGlyphCount);
  std::span<std::atomic<uint8_t>> free = fMemos;
  for (MorxChain& chain : fChains) {
    for (MorxSubtable& subtable : chain.subtables) {
      if (free.empty()) return;
      subtable.memo = GlyphMemo(free.first(fGlyphCount));
      free = free.subspan(fGlyphCount);
    }
  }
}
