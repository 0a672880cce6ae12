// Which characters a component serves, and with which glyphs. Its character set says it for all limits, so
// the coverage tests of every face hold for it too.
#include "core/Containers.h"
#include "core/locale/LocaleData.h"
#include "platform/plinth/PLUnicode.h"
#include "uifonts/recipes/TrimSets.h"
#include "uifonts/spliced/TComponentFont.h"

// The sources are tried in a fixed order: the mapping override, the component's explicit set, the
// trim key, and last the physical font's own set. The first that applies decides alone, so a trim
// key has no effect beside an explicit set.
TPLRef<PLCharacterSet> TComponentFont::CreateCharacterSet() const {
  if (fCmap) return fCmap->CreateCharacterSet();
  if (Has(kComponentHasCharacterSet)) {
    const auto* limit = fComponent->value<PLCharacterSet>(kFOUnicodeCharSetKey);
    if (!limit) limit = fComponent->value<PLCharacterSet>(kQLFontCharacterSetAttribute);
    // A character of the set that the font lacks must go on to the next fallback font.
    const TPLMutableCharacterSet characters(TBaseFont::CreateCharacterSet());
    characters->intersect(*limit);
    return PLCharacterSetImmutableCopy(characters);
  }
  const auto physical = TBaseFont::CreateCharacterSet();
  if (!physical || !Has(kComponentIsTrimmed)) return physical;
  return CreateTrimmedCharacterSetForKey(physical, fComponent->value<PLString>(kFOUnicodeCharSetTrimKey));
}

// Null means that nothing limits the physical font, which lets the glyph methods skip their test
// of each character. An override of the mapping is not looked at here, so they must deal with
// fCmap first.
const PLCharacterSet* TComponentFont::GetLimitingCharacterSet() const {
  return Has(kComponentHasCharacterSet | kComponentIsTrimmed) ? GetCharacterSetInternal() : nullptr;
}

long TComponentFont::GetGlyphsForCharacters(const char16_t* characters, uint16_t* glyphs, long count) const {
  // With an override the count starts full and loses the misses; otherwise the base class maps
  // first and the loop takes away what the limit forbids.
  long mapped = fCmap ? count : TBaseFont::GetGlyphsForCharacters(characters, glyphs, count);
  const PLCharacterSet* limit = fCmap ? nullptr : GetLimitingCharacterSet();
  if (!fCmap && !limit) return mapped;
  const std::u16string_view text(characters, size_t(count));
  // Text that lies wholly within the limit never enters the loop, because the search starts at the
  // first character outside it.
  for (size_t end = fCmap ? 0 : limit->lengthContained(text); end < text.size();) {
    const size_t start = end;
    const char32_t character = PLNextCodePoint(text, end);
    if (fCmap) {
      // The last unit is cleared before the first is written. For a pair at 3 and 4 that leaves
      // the glyph at 3 and 0 at 4; for a single unit both are the same slot, and the other order
      // would wipe out the glyph.
      glyphs[end - 1] = 0;
      glyphs[start] = fCmap->GetMappedGlyph(character);
      if (!glyphs[start]) --mapped;
    } else if (glyphs[start] && !limit->contains(character)) {
      glyphs[start] = glyphs[end - 1] = 0;
      mapped -= long(end - start);
    }
  }
  return mapped;
}

void TComponentFont::GetGlyphsForCharacterRange(PLRange codePoints, uint16_t* glyphs) const {
  // The range counts code points, not UTF-16 units, so each has exactly one slot and there are no
  // pairs to handle.
  const auto character = [&](PLIndex i) { return char32_t(codePoints.location + i); };
  if (fCmap) {
    for (PLIndex i = 0; i < codePoints.length; ++i) glyphs[i] = fCmap->GetMappedGlyph(character(i));
    return;
  }
  TBaseFont::GetGlyphsForCharacterRange(codePoints, glyphs);
  const PLCharacterSet* limit = GetLimitingCharacterSet();
  for (PLIndex i = 0; limit && i < codePoints.length; ++i) {
    if (glyphs[i] && !limit->contains(character(i))) glyphs[i] = 0;
  }
}

TPLRef<PLArray> TComponentFont::CopyLocales() const {
  const PLCharacterSet* characters = Has(kComponentLimitsCharacters) ? GetCharacterSetInternal() : nullptr;
  if (!characters) return TBaseFont::CopyLocales();
  // The languages are worked out from the character set on first use and then kept in fLocales.
  return PLShare(fLocales.get([&] {
    const TPLMutableSet tried;
    return TLocaleManager()->CopyLanguagesFromCharacterSet(characters, nullptr, tried);
  }));
}

bool TComponentFont::SupportsLanguages(const PLArray* languages) const {
  if (!Has(kComponentLimitsCharacters)) return TBaseFont::SupportsLanguages(languages);
  // An empty or null list asks for nothing and is met; after that a single absent language is
  // enough to refuse.
  if (!languages || languages->count() == 0) return true;
  const auto supported = CopyLocales();
  for (PLTypeRef language : *languages) {
    if (!supported || !supported->contains(language)) return false;
  }
  return true;
}
