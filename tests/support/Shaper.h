// Applies features of the fixture fonts for substitutions. Their small letters are bases, their capitals
// ligatures and their figures marks.
#pragma once

#include <gtest/gtest.h>

#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"
#include "support/GlyphText.h"

struct Shaper {
  explicit Shaper(const TPLRef<TBaseFont>& face, std::initializer_list<int16_t> coordinates = {})
      : face(face),
        font(FontOf(face, 1000)),
        gdef(TableView(face->GetCommonTable(Tag("GDEF")))),
        substitutions(OTL::FeatureTableSubstitutionsForFont(TableView(face->GetCommonTable(Tag("GSUB"))),
                                                            {coordinates.begin(), coordinates.size()})),
        gsub({.face = face.get(), .substitutions = &substitutions},
             TableView(face->GetCommonTable(Tag("GSUB"))), gdef, 0, 0) {}

  OTL::GlyphLookups Plan(const char (&feature)[5], uint32_t value = 1, PLRange range = {0, -1}) const {
    OTL::GlyphLookups plan;
    plan.SetLookupsInRange(gsub.GetLookups({{Tag(feature), value}}), range);
    return plan;
  }
  // Answers the glyphs in the order of the text.
  std::string Apply(OTL::GlyphLookups plan, const std::string& text, bool isRightToLeft = false) const {
    GlyphText glyphs(font, text, isRightToLeft);
    SyncState sync;
    EXPECT_TRUE(gsub.ApplyLookups(glyphs.view(), glyphs.view().Direction(), plan, sync));
    const std::string result = glyphs.text();
    EXPECT_TRUE(sync.changed || result == text);
    return result;
  }

  TPLRef<TBaseFont> face;
  TPLRef<QLFont> font;
  OTL::GDEF gdef;
  OTL::FeatureSubstitutions substitutions;
  OTL::GSUB gsub;
};

// The contextual lookups of these fonts have format 1, 2 and 3. All lookups of the third are behind
// extensions.
inline const Shaper& FontWithContextFormat(int format) {
  static const Shaper* shapers[3] = {};
  const Shaper*& shaper = shapers[format - 1];
  if (!shaper) shaper = new Shaper(FixtureFace("Substitutions" + std::to_string(format) + ".ttf"));
  return *shaper;
}

// The same glyphs with other lookups, and no features.
inline TPLRef<TBaseFont> FaceWithLookups(const TableWriter& lookups) {
  const auto none = TableWriter().u16({0});
  const auto table = TableWriter().u16({1, 0}).offset16(none).offset16(none).offset16(lookups);
  return FixtureFace("Substitutions1.ttf", {{Tag("GSUB"), BytesOf(table)}});
}
