#include <gtest/gtest.h>
#include <quillet/QLFont.h>

#include "faces/FontAttributes.h"
#include "platform/plinth/PLLocale.h"
#include "support/Fonts.h"

namespace {

const std::string kRules = BytesOf(TableWriter().u16({1, 0, 10, 12, 14, 0, 0, 0}));

TEST(ShapingType, TellsWhichTablesShape) {
  const std::string morx(16, '\0');
  const auto typeWith = [](const std::map<uint32_t, std::string>& tables) {
    return FixtureFace("Plain.ttf", tables)->GetShapingType();
  };
  EXPECT_EQ(typeWith({}), ShapingType::None);
  EXPECT_EQ(typeWith({{Tag("GSUB"), kRules}}), ShapingType::OpenType);
  EXPECT_EQ(typeWith({{Tag("GSUB"), kRules}, {Tag("morx"), morx}}), ShapingType::Morph);
  const auto converted = FixtureFace("Plain.ttf", {{Tag("GSUB"), kRules}});
  converted->SetConvertedTables(PLData::Copy(std::as_bytes(std::span(morx))), nullptr);
  EXPECT_EQ(converted->GetShapingType(), ShapingType::ConvertedMorph);
}

TEST(ShapingGlyphs, AreNoneInFontsWithoutRules) {
  const uint16_t glyphs[] = {0, 2, 5};
  const auto plain = FontOf(FixtureFace("Plain.ttf"), 12);
  const auto emptyTable = FontOf(FixtureFace("Plain.ttf", {{Tag("GSUB"), kRules}}), 12);
  EXPECT_FALSE(plain->object.HasShapingGlyphs());
  EXPECT_TRUE(plain->object.NeedsShapingForGlyphs(glyphs, 3, nullptr)) << "nobody knows yet";
  for (const auto& font : {plain, emptyTable}) QLFontInitializeShapingGlyphs(font);
  EXPECT_TRUE(plain->object.HasShapingGlyphs());
  EXPECT_FALSE(plain->object.NeedsShapingForGlyphs(glyphs, 3, nullptr));
  EXPECT_FALSE(plain->object.NeedsShapingForGlyphs(glyphs, 3, PLSTR("tr")));
  EXPECT_FALSE(emptyTable->object.NeedsShapingForGlyphs(glyphs, 3, nullptr));
}

// Glyph 3 changes by itself, glyph 5 only in some language.
TEST(ShapingGlyphs, AreSharedByTheFontsOfAFace) {
  std::vector<std::byte> sets(0x4000);
  sets[0] = std::byte(1 << 3);
  sets[0x2000] = std::byte(1 << 3 | 1 << 5);
  const auto kept = PLMake<PLData>(std::move(sets));
  const auto face = FixtureFace("Plain.ttf");
  face->Attributes().Set(kQLFontShapingGlyphsAttribute, kept);

  const auto font = FontOf(face, 12);
  const auto data =
      TPLRef<const PLObject>::Adopt(PLObjectOf(QLFontCopyAttribute(font, kQLFontShapingGlyphsAttribute)));
  EXPECT_EQ(data, kept);
  const uint16_t glyphs[] = {2, 5, 3};
  const auto found = [&](bool anyLanguage) {
    std::vector<long> indexes;
    font->object.IterateShapingGlyphs(glyphs, 3, anyLanguage, [&](long index) { indexes.push_back(index); });
    return indexes;
  };
  EXPECT_EQ(found(false), (std::vector<long>{2}));
  EXPECT_EQ(found(true), (std::vector<long>{1, 2}));
  EXPECT_FALSE(font->object.NeedsShapingForGlyphs(glyphs, 2, nullptr));
  EXPECT_TRUE(font->object.NeedsShapingForGlyphs(glyphs, 2, PLSTR("tr")));

  const auto vertical = FontOf(face, 12, nullptr, {{kQLFontOrientationAttribute, PLNumber::Make(2).get()}});
  vertical->object.InitShapingGlyphs();
  EXPECT_FALSE(vertical->object.NeedsShapingForGlyphs(glyphs, 3, PLSTR("tr"))) << "it has sets of its own";
}

// Fonts of the user interface know their languages, and look at what the user prefers.
TEST(ShapingGlyphs, OfTheInterfaceDependOnTheUsersLanguages) {
  // 'latn' with a default and Turkish.
  const TableWriter langSys = TableWriter().u16({0, 0xFFFF, 0});
  const TableWriter script = TableWriter().offset16(langSys).u16({1}).u32(Tag("TRK ")).offset16(langSys);
  const TableWriter scripts = TableWriter().u16({1}).u32(Tag("latn")).offset16(script);
  const TableWriter none = TableWriter().u16({0});
  const auto face = FixtureFace(
      "Plain.ttf",
      {{Tag("GSUB"), BytesOf(TableWriter().u16({1, 0}).offset16(scripts).offset16(none).offset16(none))}});
  const auto match = TPLBase_NEW<QLFontDescriptor>(face.get(), uint32_t(kDescriptorSystemUI));
  const auto font = TPLBase_NEW<QLFont>(match.get(), 12.0, nullptr, nullptr);
  const auto shapesFor = [&](const PLString* language) {
    PLLocaleSetPreferredLanguages(PLArray::Make({language}));
    return font->object.ShapesAnyPreferredLanguage();
  };
  EXPECT_FALSE(shapesFor(PLSTR("tr"))) << "not known yet";
  font->object.InitShapingGlyphs();
  EXPECT_TRUE(shapesFor(PLSTR("tr")));
  EXPECT_FALSE(shapesFor(PLSTR("en")));
  EXPECT_TRUE(shapesFor(PLSTR("tr")));
  EXPECT_TRUE(font->object.CopyAttribute(kIDLangSysList, kQLFontLangSysListAttribute));
  EXPECT_FALSE(FontOf(face, 12)->object.CopyAttribute(kIDLangSysList, kQLFontLangSysListAttribute));
}

}  // namespace
