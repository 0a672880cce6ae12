/*
 * Fills the slots of a range of text with glyphs, advances and properties in one font, and reports
 * in flags what later steps have to care for. Characters come from the font's cache as far as that
 * can serve them, and the rest goes through slower calls for the whole remainder and a classifier.
 * Both ways write to the slot at a unit's own index. The flags begin anew with each call, while
 * the properties and the list of deleted slots gather over all calls.
 */
#include "layout/typesetting/TUnicodeEncoder.h"

#include "faces/TBMPDataCache.h"
#include "platform/plinth/PLUnicode.h"

namespace {

// Whether scaling its widths in font units is all that the font does to them.
bool HasPlainAdvances(const TFont& font) {
  // Only a matrix with both b and c set counts as skewed. A plain slant with b = 0 and c = 0.25
  // gives 0 and may use the cache; a quarter turn with 1 and -1 gives -1 and may not.
  const DRAffineTransform* const matrix = font.GetMatrix();
  const bool isSkewed = matrix && matrix->b * matrix->c != 0;
  return !isSkewed && !font.IsVertical() && !font.HasFixedAdvance() &&
         !font.GetBaseFont()->IsKestrelColorEmoji();
}

// Shaping by scripts looks at the text itself, and not only at the glyphs.
bool ShapesByScript(const TBaseFont& face) {
  return face.GetShapingType() == ShapingType::OpenType && !face.IgnoresScriptAnalysis();
}

// Glyph 0 is the missing glyph. A conjoining character counts as a mark too, and so sets two
// flags.
uint32_t FlagsOf(const CachedCharacter& character) {
  const uint32_t props = character.props;
  return (character.glyph == 0 ? kEncodingHasUnmapped : 0u) |
         (props & (kCharacterIsMark | kCharacterConjoins) ? kEncodingHasMarks : 0u) |
         (props & kCharacterConjoins ? kEncodingHasJamo : 0u) |
         (props & kCharacterIsRightToLeft ? kEncodingHasRightToLeft : 0u) |
         (props & kCharacterIsDeleted ? kEncodingHasDeleted : 0u);
}

}  // namespace

uint32_t TUnicodeEncoder::Encode(const TFont& font, const PLString* language, PLRange range,
                                 bool presentationAware) {
  const TBaseFont* const face = font.GetBaseFont();
  if (!face) return kEncodingHasUnmapped;
  fFlags = ShapesByScript(*face) ? kEncodingNeedsShaping : 0u;
  TCharStream::Buffer buffer;
  const char16_t* const units = fText.LazyCopyChars(range, buffer);
  if (!units) return kEncodingHasUnmapped;
  const std::u16string_view text(units, size_t(range.length));
  // If the text is "abcd" and a variation selector, the cache serves 3 units, and the slow way
  // begins again at the "d". It takes everything from there to the end, even what the cache could
  // serve.
  const PLIndex cached = HasPlainAdvances(font) ? EncodeFromCache(font, text, range.location) : 0;
  if (cached < range.length)
    EncodeSlowly(font, text.substr(size_t(cached)), range.location + cached, presentationAware);
  if (ShapesByScript(*face)) fFlags &= ~uint32_t(kEncodingHasJamo);  // the engine of Hangul composes them
  // The font is asked last, because it looks at the glyphs that both ways have stored, and only if
  // the script hasn't already decided.
  if (!(fFlags & kEncodingNeedsShaping)) {
    font.InitShapingGlyphs();
    if (font.NeedsShapingForGlyphs(fStorage._glyphs + range.location, long(range.length), language))
      fFlags |= kEncodingNeedsShaping;
  }
  return fFlags;
}

// Returns how much of the text the cache serves: a character with a variation selector needs more than one
// look-up, and lone surrogates are none at all.
PLIndex TUnicodeEncoder::EncodeFromCache(const TFont& font, std::u16string_view text, PLIndex start) {
  TBMPDataCache::Iterator cache(font.GetBaseFont()->AcquireBMPDataCache());
  const double scale = font.GetScaledMatrix().a;
  const double track = font.GetUnscaledTrackAmount();
  size_t last = 0;
  for (size_t next = 0; next < text.size();) {
    const size_t index = next;
    const char32_t code = PLNextCodePoint(text, next);
    // Goes back to the character before the selector, so that the two are encoded together. The
    // slot already written for it is overwritten.
    if (PLIsVariationSelector(code)) return PLIndex(last);
    // True for 0xD800 to 0xDFFF: 0xDC05 masked gives 0xD800. The characters before it stand as
    // they are.
    if ((code & 0xFFFFF800) == 0xD800) return PLIndex(index);
    last = index;

    const CachedCharacter character = cache.GetDataForCharacter(code);
    const PLIndex slot = start + PLIndex(index);
    fFlags |= FlagsOf(character);
    fProps |= character.props;
    fStorage._glyphs[slot] = character.glyph;
    fStorage._props[slot] = character.props & ~uint32_t(kCharacterIsRightToLeft);
    // The tracking is in font units like the advance: (500 + 20) * 0.012 gives 6.24. An advance of
    // 0 stays 0, so that tracking doesn't push marks away from their bases.
    fStorage._advanceWidths[slot] = character.advance == 0 ? 0 : (character.advance + track) * scale;
    if (next - index == 2) {
      fStorage._glyphs[slot + 1] = character.glyph ? kNoGlyph : uint16_t(0);  // missing as a whole
      fStorage._advanceWidths[slot + 1] = 0;
      fDeleted.push_back(slot + 1);
    }
  }
  return PLIndex(text.size());
}

void TUnicodeEncoder::EncodeSlowly(const TFont& font, std::u16string_view text, PLIndex start,
                                   bool presentationAware) {
  const long count = long(text.size());
  // The slots begin at the start of the remaining text, so the classifier counts from 0, and its
  // deleted slots need the start added.
  const CharacterClassifier::Slots slots{fStorage._glyphs + start, fStorage._advanceWidths + start,
                                         AdvanceStride::Widths, fStorage._props + start};
  font.GetBaseFont()->GetGlyphsForCharacters(text.data(), slots.glyphs, count);
  font.GetUnsummedAdvancesForGlyphs(slots.glyphs, slots.advances, slots.stride, count,
                                    kQLFontOrientationDefault);
  std::fill_n(slots.props, count, 0);
  CharacterClassifier classifier(*font.GetBaseFont(), slots, CharacterClassifier::Pairs::Split,
                                 presentationAware);
  fFlags |= classifier.Classify(text, 0);
  for (const long slot : classifier.DeletedSlots()) fDeleted.push_back(start + slot);
  for (long i = 0; i < count; ++i) {
    // Taken out as in EncodeFromCache, so that the stored properties don't depend on the way a
    // character was encoded.
    slots.props[i] &= ~uint32_t(kCharacterIsRightToLeft);
    fProps |= slots.props[i];
  }
}
