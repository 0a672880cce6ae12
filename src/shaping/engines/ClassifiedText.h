// Characters with their classes in a script engine: all that cluster boundaries depend on.
#pragma once

#include <span>

#include "core/TCharStreamIterator.h"
#include "shaping/engines/GlyphsInTextOrder.h"

struct ClassifiedCharacter {
  char32_t character;
  uint32_t charClass;
};
using ClassifiedText = std::span<const ClassifiedCharacter>;

// The character of each glyph, in the order of the text. Their classes are left with the view's side data.
template <class ClassOf>
TInlineVector<ClassifiedCharacter, 64> ClassifyCharacters(const TCharStream& stream, TRunGlue& view,
                                                          const ClassOf& classOf) {
  const GlyphsInTextOrder glyphs(view);
  const PLIndex count = glyphs.length();
  view.auxData->resize(0);
  view.auxData->resize(size_t(count));
  TInlineVector<ClassifiedCharacter, 64> characters;
  characters.reserve(size_t(count));
  TCharStreamIterator text(stream);
  for (PLIndex i = 0; i < count; ++i) {
    PLIndex index = glyphs.StringIndexOf(i);
    const char32_t character = text.GetFullChar(index);
    const uint32_t charClass = classOf(character);
    characters.push_back({character, charClass});
    glyphs.ClassWordOf(i) = charClass;
  }
  return characters;
}
