// What other parts of the library compute from a face and keep with it.
#pragma once

#include <cstddef>

// TBaseFont::Cache makes the object for a place on first use, on any thread, and the face deletes it when it
// goes itself. So the object may refer to the face, but must not retain it or a font with it.
struct FaceCache {
  enum Place : size_t {
    kCharacterData,  // glyphs and advances of characters
    kSynthesizedGlyphs,
    kSubstitutions,  // the parsed lookups of 'GSUB'
    kPositioning,    // and of 'GPOS'
    kKerningIndices,
    kIndicClasses,
    kParsedTables,
    kGlyphImages,
    kDefaultFallbacks,
    kPlaces  // how many there are
  };

  virtual ~FaceCache() = default;
};
