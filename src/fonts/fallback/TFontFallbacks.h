// Font fallback begins here. The folder has three parts:
//
// The lists. This class has the cascade list of each generic family ("serif", "monospace" and so on), from
//   FallbackLists.inc and ScriptFonts.inc. DefaultListOfFace.cpp picks the family of a face, and
//   TFallbacksArray matches the entries lazily, to the face's weight and slant. DefaultCascadeLists.cpp hands
//   the lists to programs.
// The cascade. TFontCascade serves line layout: one character at a time, many times for one attribute run, so
//   it keeps the fonts that it has made. Which clusters ask it is up to
//   layout/typesetting/GlyphEncoderGaps.cpp.
// The search. FallbackSearch serves QLFontCreateForString and its siblings (FontForString.cpp): it keeps
//   nothing, looks for one font that covers as much of a string as it can, and tells how much that is.
//
// Cascade and search read the same lists. They are two because they answer different questions: the cascade
// wants the first font for the next character, the search the best font for a whole string.
#pragma once

#include "discovery/TDescriptor.h"

// Lists are made for the languages that text is in, and kept until fonts or the locale change.
class TFontFallbacks {
 public:
  // By family: names of fonts, and dictionaries that have a name for each language.
  static const PLDictionary* GetDefaultFontFallbacks();

  // The list of that form that a system font brings along, by its GetPresetFallbacksKey(); null for most.
  static const PLArray* GetPresetList(const PLString* key);

  // Fonts for the languages come first, and then those for the user's. Which fonts the descriptors mean is
  // found when they are first used. Null for unknown families.
  static TPLRef<PLArray> CopyFontFallbacksForLanguages(const PLString* family, const PLArray* languages);

  static void Clear();
};
