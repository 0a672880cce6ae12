// Maps characters to the glyphs of a face: by its 'cmap', then by synthesized mappings.
#include <unordered_map>

#include "faces/SynthesizedCharacters.h"
#include "faces/TBMPDataCache.h"
#include "faces/TBaseFont.h"
#include "faces/TcmapTable.h"
#include "platform/plinth/PLUnicode.h"

namespace {

// Old Korean fonts have boxes for these.
constexpr char16_t kBadlyMapped[] = {u'\t', u'\n', u'\r'};

// The glyphs of characters that the face shows as others, such as the no-break space.
struct SynthesizedGlyphs final : FaceCache {
  explicit SynthesizedGlyphs(const TBaseFont& face) {
    const TcmapTable cmap(face);
    for (const auto& [character, substitutes] : kSynthesizedCharacters) {
      // The font's own mapping wins. Only characters that it lacks get a substitute.
      if (cmap.Map(character)) continue;
      // Glyph 0 means unmapped, so a character whose substitutes are all missing gets no entry.
      if (const uint16_t glyph = cmap.FirstMappedOf(substitutes)) byCharacter.emplace(character, glyph);
    }
  }

  std::unordered_map<char32_t, uint16_t> byCharacter;
};

// Gives unmapped characters the glyphs of others and returns how many it found.
long Synthesize(const std::unordered_map<char32_t, uint16_t>& synthesized, std::u16string_view text,
                uint16_t* glyphs, long unmapped) {
  // Glyphs stand at the UTF-16 unit where their character starts, so a surrogate pair gets its
  // glyph at its first unit.
  long found = 0;
  for (size_t i = 0; i < text.size() && unmapped > 0;) {
    const size_t start = i;
    const char32_t character = PLNextCodePoint(text, i);
    if (glyphs[start] || PLIsVariationSelector(character)) continue;
    // Counts down even if there is no substitute, so the walk ends once it has seen as many gaps
    // as the caller reported. With one gap at the start of a long text, the rest is not read.
    --unmapped;
    if (const auto glyph = synthesized.find(character); glyph != synthesized.end()) {
      glyphs[start] = glyph->second;
      ++found;
    }
  }
  return found;
}

}  // namespace

// Fills in the glyphs from the font's own mapping, then patches the gaps with substitutes, and
// returns the number mapped by both steps.
long TBaseFont::GetGlyphsForCharacters(const char16_t* characters, uint16_t* glyphs, long count) const {
  const TcmapTable cmap(*this);
  long mapped = cmap.Map(characters, glyphs, count);
  if (mapped < count) [[unlikely]] {
    // The substitutes are cached with the face. A face that maps all it is asked for never has to
    // build them.
    const auto& synthesized = Cache<SynthesizedGlyphs>(FaceCache::kSynthesizedGlyphs, *this).byCharacter;
    if (!synthesized.empty())
      mapped += Synthesize(synthesized, {characters, size_t(count)}, glyphs, count - mapped);
  }
  // These glyphs are replaced even if the font maps the characters, and the returned count stays
  // as it was.
  if (IsMicrosoftKorean()) [[unlikely]] {
    for (long i = 0; i < count; ++i) {
      for (const char16_t bad : kBadlyMapped) {
        if (characters[i] == bad) glyphs[i] = cmap.Map(u' ');
      }
    }
  }
  return mapped;
}

// Here the glyphs are indexed by code point, not by UTF-16 unit: in a range that starts at U+0020,
// the glyph of U+00A0 is at 128.
void TBaseFont::GetGlyphsForCharacterRange(PLRange codePoints, uint16_t* glyphs) const {
  const TcmapTable cmap(*this);
  cmap.MapRange(codePoints, glyphs);
  const auto glyphOf = [&](char16_t character) -> uint16_t* {
    return codePoints.contains(character) ? &glyphs[character - codePoints.location] : nullptr;
  };
  // Goes through the substitutes directly, without the cached map. If none is mapped, the glyph
  // stays 0.
  for (const SynthesizedCharacter& synthesized : kSynthesizedCharacters) {
    uint16_t* const glyph = glyphOf(synthesized.character);
    if (glyph && !*glyph) *glyph = cmap.FirstMappedOf(synthesized.substitutes);
  }
  if (!IsMicrosoftKorean()) return;
  for (const char16_t bad : kBadlyMapped) {
    if (uint16_t* const glyph = glyphOf(bad)) *glyph = cmap.Map(u' ');
  }
}

const TBaseFont::SpaceAndJoinerGlyphs& TBaseFont::GetCachedSpaceAndJoinerGlyphs() const {
  return *fSpaceAndJoinerGlyphs.get([this] {
    constexpr struct {
      char16_t first, last;
    } kUnseen[] = {{0x034F, 0x034F}, {0x17B4, 0x17B5}, {0x180B, 0x180D},
                   {0x180F, 0x180F}, {0x200C, 0x200D}, {0xFE00, 0xFE0F}};
    const TcmapTable map(*this);
    auto glyphs = std::make_unique<SpaceAndJoinerGlyphs>();
    glyphs->space = map.Map(u' ');
    const uint16_t joiner = map.Map(char16_t(kZWJ));
    // A font may show the joiner with its space glyph. Then the joiner keeps its initial value, as
    // if the font had none of its own.
    if (joiner != glyphs->space) glyphs->joiner = joiner;
    TInlineVector<uint16_t, 30> found;
    for (const auto& [first, last] : kUnseen) {
      // The counter has 16 bits, so a range that ended at U+FFFF would wrap around and never
      // finish.
      for (char16_t character = first; character <= last; ++character)
        if (const uint16_t glyph = map.Map(character)) found.push_back(glyph);
    }
    // One glyph for several of them only says that there is something to show.
    if (found.size() > 1 && std::ranges::count(found, found[0]) == std::ssize(found)) return glyphs;
    // Gets here with no glyph, with a single one, or with at least two that differ; three
    // characters that share glyph 5 have returned above. The space glyph is kept out of the set,
    // or ordinary spaces would count as unseen too.
    OTL::AllGlyphBits unseen{};
    for (const uint16_t glyph : found)
      if (glyph != glyphs->space) OTL::AddGlyphs(unseen, glyph, glyph);
    glyphs->unseen = OTL::GlyphSet(unseen);
    return glyphs;
  });
}

TBMPDataCache& TBaseFont::AcquireBMPDataCache() const {
  return Cache<TBMPDataCache>(FaceCache::kCharacterData, *this);
}
