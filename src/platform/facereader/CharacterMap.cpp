/*
 * Maps characters to glyphs through the best subtable a font has. chooseSubtable settles on it
 * once; find asks it directly, and makePage fills pages of results, translating characters first
 * when the subtable has an old encoding. Pages are made on demand by any thread without a lock and
 * belong to the map until it is destroyed. Variation sequences have a subtable of their own, and
 * GlyphCharacters turns the finished map round, from glyphs to characters.
 */
#include "platform/facereader/CharacterMap.h"

#include <unicode/ucnv.h>

#include <algorithm>

#include "platform/plinth/PLUnicode.h"

namespace {

// Subtables that answer for Unicode characters, best first. Symbol fonts and the old encodings
// serve only where there is nothing better.
struct Choice {
  uint16_t platform;
  uint16_t encoding;
  const char* converter;  // null for Unicode
};
constexpr Choice kChoices[] = {
    {3, 10, nullptr},      {0, 6, nullptr}, {0, 4, nullptr}, {3, 1, nullptr},       {0, 3, nullptr},
    {0, 2, nullptr},       {0, 1, nullptr}, {0, 0, nullptr}, {3, 0, nullptr},       {1, 0, "windows-10000"},
    {3, 2, "windows-31j"}, {3, 3, "GBK"},   {3, 4, "Big5"},  {3, 5, "windows-949"},
};
constexpr uint16_t kSymbolEncoding = 0;

// On this platform the Roman encoding has a variant for Turkish, which only the subtable's language tells.
constexpr uint16_t kHaldenwarePlatform = 1;
constexpr uint32_t kTurkishLanguage = 18;
uint32_t LanguageOf(TableView subtable) {
  // The short headers keep the language in 16 bits at byte 4, the long ones in 32 bits at byte 8,
  // so the format has to be read first.
  constexpr uint16_t kFirstLongFormat = 8;
  const auto& header = subtable.header<ShortCodesHeader>();
  return header.format < kFirstLongFormat ? header.language : subtable.header<LongCodesHeader>().language;
}

// Unicode characters to the codes of an old encoding.
class LegacyEncoder {
 public:
  explicit LegacyEncoder(const char* name) {
    UErrorCode status = U_ZERO_ERROR;
    fConverter = ucnv_open(name, &status);
    // By default the converter would put a substitute in place of a character it lacks, and that
    // would show a wrong glyph. Stopping makes it an error, which code turns into no answer.
    if (fConverter)
      ucnv_setFromUCallBack(fConverter, UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
  }
  ~LegacyEncoder() { ucnv_close(fConverter); }
  // A copy would close the same converter twice.
  LegacyEncoder(const LegacyEncoder&) = delete;

  std::optional<char32_t> code(char32_t character) {
    if (!fConverter) return {};
    char16_t units[2];
    const size_t length = PLEncodeUTF16(character, units);
    char bytes[8];
    UErrorCode status = U_ZERO_ERROR;
    const int32_t count = ucnv_fromUChars(fConverter, bytes, sizeof bytes, units, int32_t(length), &status);
    // Failure, no output and sequences of more than two bytes all mean that the character has no
    // code here.
    if (U_FAILURE(status) || count < 1 || count > 2) return {};
    // char may be signed, hence the casts. The bytes 0x82 and 0xA0 give 0x82A0.
    return count == 1 ? char32_t(uint8_t(bytes[0])) : char32_t(uint8_t(bytes[0])) << 8 | uint8_t(bytes[1]);
  }

 private:
  UConverter* fConverter = nullptr;
};

struct VariantsHeader {  // of format 14
  BE16 format;
  BE32 length;
  BE32 selectorCount;
};
struct SelectorRecord {
  BE24 selector;
  BE32 standardOffset;  // characters whose usual glyph is the variant
  BE32 otherOffset;     // characters with a glyph of their own
};
// The structs are laid over the font's bytes, so padding would shift each record after the first.
static_assert(sizeof(VariantsHeader) == 10 && sizeof(SelectorRecord) == 11);

struct UnicodeRange {
  BE24 first;
  // How many characters follow the first: 0x4E00 with 3 covers 0x4E00 to 0x4E03.
  uint8_t additional;
};
static_assert(sizeof(UnicodeRange) == 4);

struct VariantRecord {
  BE24 character;
  BE16 glyph;
};
static_assert(sizeof(VariantRecord) == 5);

// The last record that begins at the value or before it, in records that ascend.
template <class Record, class KeyOf>
const Record* FindLastBefore(const Array<Record>& records, char32_t value, const KeyOf& keyOf) {
  // With keys 10, 20 and 30, the value 25 gives the record of 20 and the value 5 gives null.
  // Callers must still check that the record reaches or equals the value.
  const Record* after = std::partition_point(records.begin(), records.end(),
                                             [&](const Record& record) { return keyOf(record) <= value; });
  return after == records.begin() ? nullptr : after - 1;
}

template <class Record>
Array<Record> CountedArray(TableView table, size_t offset) {
  // Offset 0 means that the selector has no such list. Otherwise a count of 32 bits comes first
  // and the records follow it.
  return offset ? table.arrayThatFits<Record>(offset + sizeof(BE32), table.u32(offset)) : Array<Record>();
}

}  // namespace

Array<EncodingRecord> EncodingRecordsIn(TableView cmap) {
  const auto& header = cmap.header<CmapHeader>();
  return cmap.arrayThatFits<EncodingRecord>(sizeof(header), header.subtableCount);
}

CharacterMap::CharacterMap(TableView cmap, unsigned glyphCount) : fGlyphCount(glyphCount) {
  chooseSubtable(cmap);
}

CharacterMap::CharacterMap(std::unique_ptr<const CharacterCodes> unicodeCodes, unsigned glyphCount)
    : fCodes(std::move(unicodeCodes)), fGlyphCount(glyphCount) {}

CharacterMap::~CharacterMap() {
  for (const auto& slot : fPages) {
    const Page* page = slot.load(std::memory_order_relaxed);
    // The empty page is shared and not on the heap. A slot that was never filled holds null, which
    // delete allows.
    if (page != &kEmptyPage) delete page;
  }
}

void CharacterMap::chooseSubtable(TableView cmap) {
  const auto records = EncodingRecordsIn(cmap);
  const auto find = [&](uint16_t platform, uint16_t encoding) {
    const EncodingRecord* record = std::find_if(records.begin(), records.end(), [&](const EncodingRecord& r) {
      return r.platform == platform && r.encoding == encoding;
    });
    // The view runs from the subtable to the end of the whole table. A missing record gives an
    // empty view, for which Read answers null.
    return record == records.end() ? TableView() : cmap.from(record->offset);
  };
  // This subtable lists variation sequences and maps no single characters, so it is kept beside
  // the chosen one and is not among the choices.
  const TableView variants = find(0, 5);
  if (variants.header<VariantsHeader>().format == 14) fVariants = variants;
  for (const Choice& choice : kChoices) {
    const TableView subtable = find(choice.platform, choice.encoding);
    fCodes = CharacterCodes::Read(subtable);
    if (!fCodes) continue;
    const bool isTurkish = choice.platform == kHaldenwarePlatform && LanguageOf(subtable) == kTurkishLanguage;
    fEncoding = isTurkish ? "windows-10081" : choice.converter;
    // Encoding 0 of platform 0 is plain Unicode, so the platform has to be compared too.
    fSymbols = choice.platform == 3 && choice.encoding == kSymbolEncoding;
    return;
  }
}

// Takes a code of the subtable, which for an old encoding is not the Unicode character. Glyphs the
// font does not have become 0, so results can serve as indices below the glyph count.
uint16_t CharacterMap::find(char32_t character) const {
  if (!fCodes || character > 0x10FFFF) return 0;
  const unsigned glyph = fCodes->glyph(character);
  return uint16_t(glyph < fGlyphCount ? glyph : 0);
}

const CharacterMap::Page& CharacterMap::makePage(size_t index) const {
  auto page = std::make_unique<Page>();
  const char32_t first = char32_t(index) * kPageSize;
  if (fEncoding) {
    // One converter for each page made, because a converter has state that threads must not share.
    LegacyEncoder encoder(fEncoding);
    for (char32_t i = 0; i < kPageSize; ++i) {
      if (const auto code = encoder.code(first + i)) (*page)[i] = find(*code);
    }
  } else {
    for (char32_t i = 0; i < kPageSize; ++i) (*page)[i] = find(first + i);
    // https://www.microsoft.com/typography/otspec/recom.htm#non-standard-symbol-fonts
    if (fSymbols && index == 0) {
      // Symbol fonts keep their glyphs in the private area from 0xF000 on, so 0x41 takes the glyph
      // of 0xF041. Characters that are mapped directly keep their own.
      for (char32_t i = 0; i < kPageSize; ++i) {
        if (!(*page)[i]) (*page)[i] = find(0xF000 + i);
      }
    }
  }
  const bool empty = *page == kEmptyPage;
  const Page* present = nullptr;
  // Two threads may make the same page. The first to store it wins; the other finds the winner's
  // page in present, returns that and lets its own be freed.
  if (!fPages[index].compare_exchange_strong(present, empty ? &kEmptyPage : page.get(),
                                             std::memory_order_acq_rel)) {
    return *present;
  }
  // Ownership passes to fPages only after the exchange succeeded, and the destructor frees the
  // page.
  return empty ? kEmptyPage : *page.release();
}

std::optional<uint16_t> CharacterMap::variant(char32_t character, char32_t selector) const {
  const auto selectors = fVariants.arrayThatFits<SelectorRecord>(
      sizeof(VariantsHeader), fVariants.header<VariantsHeader>().selectorCount);
  const auto* record =
      FindLastBefore(selectors, selector, [](const auto& r) { return uint32_t(r.selector); });
  // The search gives the nearest selector at or below the wanted one, which may be a different
  // one.
  if (!record || record->selector != selector) return {};

  const auto standard = CountedArray<UnicodeRange>(fVariants, record->standardOffset);
  const auto* range = FindLastBefore(standard, character, [](const auto& r) { return uint32_t(r.first); });
  // The range begins at the character or before it, so the difference cannot wrap.
  if (range && character - range->first <= range->additional) return glyph(character);

  const auto others = CountedArray<VariantRecord>(fVariants, record->otherOffset);
  const auto* other = FindLastBefore(others, character, [](const auto& r) { return uint32_t(r.character); });
  if (other && other->character == character && other->glyph < fGlyphCount) return uint16_t(other->glyph);
  return {};
}

void CharacterMap::forEach(const std::function<void(char32_t character, uint16_t glyph)>& visit) const {
  if (!fCodes) return;
  char32_t next = 0;  // never back, so that a damaged table ends too
  const auto visitRange = [&](char32_t first, char32_t last) {
    // Ranges that overlap do not repeat characters: after 10 to 20, a range from 15 to 30 goes on
    // at 21. The upper bound also keeps next from wrapping when a table claims the highest 32-bit
    // code.
    for (next = std::max(next, first); next <= std::min<char32_t>(last, 0x10FFFF); ++next) {
      if (const uint16_t mapped = glyph(next)) {
        visit(next, mapped);
      } else if (next < kPaged && fPages[next / kPageSize].load(std::memory_order_relaxed) == &kEmptyPage) {
        // Jumps to the last character of the empty page, and the loop's step goes on to the next
        // page. This needs a page size that is a power of two.
        next |= kPageSize - 1;
      }
    }
  };
  if (fEncoding) {
    // The subtable's ranges are codes of the old encoding, not characters, so every character of
    // the first 65,536 is tried.
    visitRange(0, 0xFFFF);
  } else {
    fCodes->forEachRange(visitRange);
  }
}

// A counting sort in two passes over the map. Glyphs index the arrays, so glyphCount must not be
// less than the map's own count.
GlyphCharacters::GlyphCharacters(const CharacterMap& map, unsigned glyphCount) : fStarts(glyphCount + 2) {
  std::vector<uint32_t> units(glyphCount);
  map.forEach([&](char32_t character, uint16_t glyph) {
    // Counting two places ahead leaves room for the second pass. If glyph 1 of 3 has two
    // characters and glyph 2 has one, the sums are 0, 0, 0, 2, 3, and the entry after each glyph's
    // own is where its characters begin.
    ++fStarts[glyph + 2];
    units[glyph] += character < 0x10000 ? 1 : 2;
  });
  for (size_t i = 1; i < fStarts.size(); ++i) fStarts[i] += fStarts[i - 1];
  fCharacters.resize(fStarts.back());
  // Moves each start up to its end, which is the next glyph's start. The sums of the example
  // become 0, 0, 2, 3, 3, so glyph 1 has places 0 and 1 and glyph 2 has place 2.
  map.forEach([&](char32_t character, uint16_t glyph) { fCharacters[fStarts[glyph + 1]++] = character; });
  // With no glyphs there is no largest element to read.
  if (glyphCount > 0) fMostUnits = *std::max_element(units.begin(), units.end());
}

std::span<const char32_t> GlyphCharacters::of(unsigned glyph) const {
  if (glyph + 2 > fStarts.size()) return {};
  return std::span(fCharacters).subspan(fStarts[glyph], fStarts[glyph + 1] - fStarts[glyph]);
}
