// Fonts with random damage are applied to text. The sanitizers tell of any step outside, the time limit of
// tests of any loop without end.
#include "support/DamagedFonts.h"
#include "support/Shaper.h"

using namespace OTL;

TEST(DamagedSubstitution, EndsWithoutAStepOutside) {
  const auto bytesOf = [](const TBaseFont& face, uint32_t tag) {
    const auto bytes = TableView(face.GetCommonTable(tag)).bytes();
    return std::vector(bytes.begin(), bytes.end());
  };
  std::mt19937 random(1);
  size_t changedTexts = 0;
  for (int round = 0; round < 3000; ++round) {
    // A face of its own for each, since it keeps the lookups.
    const auto face = FixtureFace("Substitutions" + std::to_string(round % 3 + 1) + ".ttf");
    const auto definitions = Damaged(bytesOf(*face, Tag("GDEF")), random);
    const auto table = Damaged(bytesOf(*face, Tag("GSUB")), random);
    const GDEF gdef{TableView(definitions)};
    const GSUB gsub({.face = face.get()}, TableView(table), gdef, 0, 0);
    const auto font = FontOf(face, 10);

    GlyphLookups plan;
    PlannedLookups all;
    for (uint16_t lookup = 0; gsub.LookupAt(lookup); ++lookup) {
      plan.SetLookupsInRange(OTL::PlannedLookups{{lookup, uint16_t(random() % 4)}}, {0, -1});
      all.push_back({lookup, 0});
    }
    const bool isRightToLeft = random() % 2;
    GlyphText glyphs(font, "ffif1i2xab12zmabxyabxaebcpqFa1bzabdaew3", isRightToLeft);
    SyncState sync;
    gsub.ApplyLookups(glyphs.view(), glyphs.view().Direction(), plan, sync);
    changedTexts += sync.changed;

    gsub.AddShapingGlyphs(all, [](uint16_t, uint16_t) {});
    const uint16_t text[] = {1, 5, 2, 3, 1};
    for (const PlannedLookup& planned : all) {
      const Lookup* const lookup = gsub.NthLookup(planned.lookup);
      if (!lookup) continue;
      for (const Lookup::Subtable& subtable : lookup->Subtables()) {
        if (const uint32_t index = subtable.coverage.Search(text[0]))
          gsub.WouldSubstituteSubtable(*lookup, subtable, index, text);
      }
    }
  }
  EXPECT_GT(changedTexts, 2000u) << "so that something was tried";
}
