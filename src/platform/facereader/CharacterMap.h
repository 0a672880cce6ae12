// The 'cmap' table: from characters to the glyphs of a face.
#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/facereader/CharacterCodes.h"
#include "platform/facereader/TableView.h"

struct CmapHeader {
  BE16 version;
  BE16 subtableCount;
};
struct EncodingRecord {
  BE16 platform;
  BE16 encoding;
  BE32 offset;
};
static_assert(sizeof(CmapHeader) == 4 && sizeof(EncodingRecord) == 8);
Array<EncodingRecord> EncodingRecordsIn(TableView cmap);

class CharacterMap {
 public:
  CharacterMap(TableView cmap, unsigned glyphCount);
  // For formats that have no such table.
  CharacterMap(std::unique_ptr<const CharacterCodes> unicodeCodes, unsigned glyphCount);
  ~CharacterMap();

  // 0 for a character that is not mapped. The common planes are kept in pages, made on first use.
  uint16_t glyph(char32_t character) const {
    if (character >= kPaged) return find(character);
    const Page* page = fPages[character / kPageSize].load(std::memory_order_acquire);
    return (page ? *page : makePage(character / kPageSize))[character % kPageSize];
  }

  // The glyph of a character with a variation selector, when the font knows the pair.
  std::optional<uint16_t> variant(char32_t character, char32_t selector) const;

  // Every mapped character, ascending.
  void forEach(const std::function<void(char32_t character, uint16_t glyph)>& visit) const;
  bool empty() const { return !fCodes; }

 private:
  static constexpr char32_t kPageSize = 256;
  static constexpr char32_t kPaged = 0x30000;
  using Page = std::array<uint16_t, kPageSize>;
  static constexpr Page kEmptyPage{};

  uint16_t find(char32_t character) const;
  const Page& makePage(size_t index) const;
  void chooseSubtable(TableView cmap);

  std::unique_ptr<const CharacterCodes> fCodes;  // null when nothing is mapped
  const char* fEncoding = nullptr;               // of the codes; null for Unicode
  bool fSymbols = false;                         // codes from U+F000 on stand for bytes
  TableView fVariants;
  unsigned fGlyphCount;
  mutable std::array<std::atomic<const Page*>, kPaged / kPageSize> fPages{};
};

// The reverse mapping, from glyphs to characters.
class GlyphCharacters {
 public:
  GlyphCharacters(const CharacterMap& map, unsigned glyphCount);

  std::span<const char32_t> of(unsigned glyph) const;  // ascending
  size_t mostUnits() const { return fMostUnits; }      // of UTF-16, that one glyph has

 private:
  std::vector<uint32_t> fStarts;  // for each glyph, and the end
  std::vector<char32_t> fCharacters;
  size_t fMostUnits = 0;
};
