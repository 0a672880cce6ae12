// What other parts of the library work out from a face and keep with it for as long as it lives.
#pragma once

#include <cstddef>

// The face knows only their places. TBaseFont::Cache makes each when it is first asked for, on any thread.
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
    kPlaces
  };

  virtual ~FaceCache() = default;
};
