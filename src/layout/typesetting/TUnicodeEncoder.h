// Maps text in any script to a font's nominal glyphs, and notes the properties of its characters.
#pragma once

#include "core/TCharStream.h"
#include "faces/CharacterClassifier.h"
#include "fonts/TFont.h"
#include "text/GlyphStorage.h"

class TUnicodeEncoder {
 public:
  using DeletionList = TInlineVector<PLIndex, 30>;

  // The storage has a slot for each unit, at the unit's index. Slots that will have no glyph of their own,
  // those of low surrogates, go into the list.
  TUnicodeEncoder(const TCharStream& text, _QLNativeGlyphStorage& storage, DeletionList& deleted)
      : fText(text), fStorage(storage), fDeleted(deleted) {}

  // Aware of emoji presentation, it leaves a variation selector for the other presentation unmapped. Returns
  // EncodingFlags.
  uint32_t Encode(const TFont& font, const PLString* language, PLRange range, bool presentationAware);
  bool HasTabs() const { return fProps & kCharacterIsTab; }

 private:
  PLIndex EncodeFromCache(const TFont& font, std::u16string_view text, PLIndex start);
  void EncodeSlowly(const TFont& font, std::u16string_view text, PLIndex start, bool presentationAware);

  const TCharStream& fText;
  _QLNativeGlyphStorage& fStorage;
  DeletionList& fDeleted;
  uint32_t fFlags = 0;
  uint32_t fProps = 0;  // of any character
};
