/*
 * Checks faces and the cache of graphics fonts through their public calls, with small fixture
 * fonts as input. A face is made from a URL whose fragment names the font, from a graphics font in
 * memory, from a registry descriptor or by copying another face, and it opens its graphics font
 * only when that is asked for. Several tests therefore depend on order: what a face says before it
 * is opened, marked or disabled is compared with what it, or a copy, says afterwards. The last
 * test puts the same questions to one new face from eight threads at once.
 */
#include <gmock/gmock.h>

#include <thread>

#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "faces/TDRFontCache.h"
#include "faces/TFontValidator.h"
#include "platform/bedrock/KXAffineTransform.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/system/Files.h"
#include "support/Fonts.h"

namespace {

TPLRef<PLURL> FixtureURL(const std::string& fileAndFragment) {
  return PLURL::MakeWithString(PLString::MakeUTF8("file://" TEST_FONTS "/" + fileAndFragment));
}

TEST(BaseFont, OpensTheFaceThatItsURLNames) {
  const auto face = FixtureFace("Collection.ttc#postscript-name=Plain-Bold");
  EXPECT_EQ(Text(face->GetPostScriptName()), "Plain-Bold");
  // This has to come before GetInitializedGraphicsFont, which opens the font. The name asked for
  // above is answered without opening anything.
  EXPECT_EQ(face->GetGraphicsFont(), nullptr) << "opened before it was needed";
  const DRFont* font = face->GetInitializedGraphicsFont();
  ASSERT_TRUE(font);
  EXPECT_EQ(Text(font->postScriptName), "Plain-Bold");
  EXPECT_EQ(face->GetGlyphCount(), 6);
  // The file URL has lost the fragment, so two faces of one collection give the same one.
  EXPECT_EQ(Text(face->CopyFileURL()->string()), Text(FixtureURL("Collection.ttc")->string()));

  // A copy made after the opening shares the open font, so the very same pointer comes back. The
  // last check shows that the file alone does not make faces equal: the fragment counts too.
  const auto copy = PLMake<TBaseFont>(*face);
  EXPECT_EQ(copy->GetGraphicsFont(), font);
  EXPECT_TRUE(copy->Equal(*face));
  EXPECT_FALSE(copy->Equal(*FixtureFace("Collection.ttc#postscript-name=Plain-Regular")));
}

TEST(BaseFont, LivesWithoutAFile) {
  std::error_code error;
  const auto data = PLMake<PLData>(ReadFile(TEST_FONTS "/Plain.ttf", error));
  const auto graphicsFont = DRFontCreateFontsFromData(data).at(0);
  const auto face = PLMake<TBaseFont>(graphicsFont, TBaseFont::is_unregistered_t());
  EXPECT_EQ(Text(face->GetPostScriptName()), "Plain-Regular");
  EXPECT_EQ(face->CopyFileURL(), nullptr);
  // A font in memory has no file URL but does have a font URL, and a second face made from that
  // finds the same graphics font again, not an equal one.
  const auto again = PLMake<TBaseFont>(face->CopyFontURL(), nullptr, TBaseFont::is_unregistered_t());
  EXPECT_EQ(again->GetInitializedGraphicsFont(), graphicsFont);
}

TEST(BaseFont, CountsAsTheFontOfLastResortOnceItStandsIn) {
  const auto face = FixtureFace("Missing.ttf#postscript-name=Missing");
  // The answer changes with the opening: false while the missing file has not been tried, true
  // once another font stands in. The face keeps the name it was asked for, so its name and that of
  // its graphics font differ from then on.
  EXPECT_FALSE(face->IsTailguard());
  const DRFont* font = face->GetInitializedGraphicsFont();
  ASSERT_TRUE(font);
  EXPECT_EQ(Text(font->postScriptName), "Tailguard");
  EXPECT_TRUE(face->IsTailguard());
  EXPECT_EQ(Text(face->GetPostScriptName()), "Missing");
}

TEST(BaseFont, TellsWhatTheRegistryKnows) {
  XTSetFontFolders({"/nowhere"});
  const auto url = FixtureURL("Plain.ttf");
  ASSERT_TRUE(XTRegisterFonts(PLArray::Make({url.get()}), kXTScopeSession, nullptr));
  const auto registered =
      PLMake<TBaseFont>(XTCopyFontWithName(PLSTR("Plain-Regular"), kXTScopeAll, 0), nullptr, nullptr);
  const auto unregistered = FixtureFace("Plain.ttf#postscript-name=Plain-Regular");
  // Both faces are of the same file, which is registered by now. The scope still differs, because
  // it follows how the face was made and not whether its file is registered.
  EXPECT_EQ(registered->GetScope(), 3u);
  EXPECT_EQ(unregistered->GetScope(), 0u);
  for (const TBaseFont* face : {registered.get(), unregistered.get()}) {
    EXPECT_TRUE(face->IsEnabled());
    EXPECT_TRUE(face->IsValid());
    EXPECT_FALSE(face->IsTailguard());
    EXPECT_FALSE(face->IsKestrelFont());
    EXPECT_FALSE(face->IsDownloadable());
    EXPECT_EQ(face->GetPriority(), 60000);
    // The second round must give the same value as the first, whether it is worked out again or
    // remembered.
    for (int time = 0; time < 2; ++time) EXPECT_EQ(face->GetScriptAnalysisValue(), 2) << "it has no lookups";
  }
  XTDisableFonts(PLArray::Make({url.get()}));
  // A new copy is asked, since the face itself has already answered true above.
  EXPECT_FALSE(PLMake<TBaseFont>(*registered)->IsEnabled());
}

TEST(BaseFont, KnowsFontsByTheirNames) {
  struct Case {
    const char* name;
    bool (TBaseFont::*is)() const;
  };
  const Case cases[] = {
      {"Tailguard", &TBaseFont::IsTailguard},
      {"KestrelColorEmoji", &TBaseFont::IsKestrelColorEmoji},
      {".KestrelColorEmojiUI", &TBaseFont::IsKestrelColorEmojiUI},
      {"Gulim", &TBaseFont::IsMicrosoftKorean},
  };
  // Each name is put to each question, 16 pairs in all. Only the four matching pairs may say yes,
  // and one more: the UI emoji font also counts as the emoji font, though not the other way round.
  for (const Case& named : cases) {
    for (const Case& asked : cases) {
      // The file is the same each time, so the answers can only come from the name given here.
      const auto face = PLMake<TBaseFont>(FixtureURL("Plain.ttf"), nullptr, PLString::MakeASCII(named.name));
      const bool isEmoji =
          asked.is == &TBaseFont::IsKestrelColorEmoji && std::string(named.name) == ".KestrelColorEmojiUI";
      // The names are compared as pointers, which works because both come from the same array:
      // equal pointers mean the same row.
      EXPECT_EQ((face->*asked.is)(), asked.name == named.name || isEmoji) << named.name << ", " << asked.name;
    }
  }
}

TEST(BaseFont, BelongsToTheLibraryByItsFolder) {
  PLPreferencesSetValue(PLSTR("SystemFontFolder"), PLSTR(TEST_FONTS "/"));
  const auto own = FixtureFace("Plain.ttf");
  EXPECT_TRUE(own->IsKestrelFont());
  EXPECT_FALSE(own->IsUserInstalled());
  // This path starts with the same characters as the library's folder but goes on with
  // "-of-others" where the folder has a slash. A comparison that left out the slash would take it
  // for the library's own.
  const auto other = PLMake<TBaseFont>(PLURL::MakeWithPath(TEST_FONTS "-of-others/Plain.ttf"), nullptr,
                                       TBaseFont::is_unregistered_t());
  EXPECT_FALSE(other->IsKestrelFont());
  EXPECT_TRUE(other->IsUserInstalled());
}

TEST(BaseFont, IsMarkedWhenItsFileLeavesTheRegistry) {
  const auto url = FixtureURL("Plain.ttf"), other = FixtureURL("Upright.otf");
  auto first = PLMake<TBaseFont>(url, nullptr, nullptr);
  const auto second = PLMake<TBaseFont>(url, nullptr, nullptr);
  const auto elsewhere = PLMake<TBaseFont>(other, nullptr, nullptr);
  // It has the same URL as the faces above but is made as unregistered, so invalidating that URL
  // below must not reach it.
  const auto unregistered = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  EXPECT_TRUE(second->IsValid());
  first = nullptr;  // it must not take the other's entry away
  TFontValidator::InvalidateFonts(PLArray::Make({url.get()}));
  EXPECT_FALSE(second->IsValid());
  // The mark is handed on to copies, so copying is no way to get a valid face back.
  EXPECT_FALSE(PLMake<TBaseFont>(*second)->IsValid());
  EXPECT_TRUE(elsewhere->IsValid());
  EXPECT_TRUE(unregistered->IsValid());
}

TEST(BaseFont, TellsFrameworksItsMatrix) {
  const DRAffineTransform matrix{1, 0, 0.2, 1, 0, 0};
  const auto bytes = std::as_bytes(std::span(&matrix, 1));
  const auto face = FixtureFace("Plain.ttf");
  EXPECT_EQ(face->CopyAttribute(kIDFrameworkMatrix), nullptr);
  face->Attributes().Set(kQLFontMatrixAttribute, PLData::Copy(bytes).get());
  const auto value = face->CopyAttribute(kQLFontFrameworkMatrixAttribute);
  ASSERT_TRUE(PLCast<KXAffineTransform>(value));
  EXPECT_EQ(PLCast<KXAffineTransform>(value)->transform, matrix);
  // The matrix is six doubles, 48 bytes, and only 32 of them are stored here. The face must answer
  // null and not read past the end.
  face->Attributes().Set(kQLFontMatrixAttribute, PLData::Copy(bytes.first(32)).get());
  EXPECT_EQ(face->CopyAttribute(kIDFrameworkMatrix), nullptr) << "it is too short";
}

TEST(GraphicsFontCache, OpensAFontOnce) {
  const auto url = FixtureURL("Plain.ttf");
  const auto font = TDRFontCache::CopyFont(url);
  ASSERT_TRUE(font);
  EXPECT_EQ(TDRFontCache::CopyFont(url), font);
  TDRFontCache::RemoveFont(url);
  // The old font is still held by this test, so its address cannot be used again and a different
  // pointer really means a new font.
  EXPECT_NE(TDRFontCache::CopyFont(url), font);
  // The cache answers null for a missing file. Standing in with another font is left to the face.
  EXPECT_EQ(TDRFontCache::CopyFont(FixtureURL("Missing.ttf")), nullptr);

  // 0.0 and -0.0 compare equal but differ in their bits. Equal keys need equal hashes, so a hash
  // over the raw bits would fail here.
  const auto key = PLMake<_DRFontCacheKey>(url, 0.0), same = PLMake<_DRFontCacheKey>(url, -0.0);
  EXPECT_TRUE(PLEqual(key, same));
  EXPECT_EQ(PLHash(key), PLHash(same));
  EXPECT_FALSE(PLEqual(key, PLMake<_DRFontCacheKey>(url, 12)));
}

TEST(GraphicsFontCache, KeepsInstancesByTheirOpticalSize) {
  const auto url = FixtureURL("Variable.ttf");
  const auto font = TDRFontCache::CopyFont(url);
  const auto weight = PLNumber::Make(Tag("wght")), size = PLNumber::Make(Tag("opsz"));
  const auto heavy = PLNumber::Make(900.0), small = PLNumber::Make(8.0), large = PLNumber::Make(24.0);
  const auto copy = [&](const PLURL* of, std::initializer_list<PLDictionary::Pair> variation) {
    return TDRFontCache::CopyFontWithOpticalSizeVariation(font, of, PLDictionary::Make(variation));
  };
  const auto instance = copy(url, {{weight, heavy}, {size, small}});
  ASSERT_TRUE(instance);
  // The weight of 900 arrives in the instance, while the second coordinate is 0 and not the 8
  // given for the optical size. That size still tells instances apart: 8 again finds the same one,
  // 24 does not.
  EXPECT_EQ(instance->parserFont->coordinates, (std::vector<double>{900, 0}));
  EXPECT_EQ(copy(url, {{weight, heavy}, {size, small}}), instance);
  EXPECT_NE(copy(url, {{weight, heavy}, {size, large}}), instance);
  // Without an optical size, or without a URL as in the next line, there is nothing to keep the
  // instance by and the answer is null.
  EXPECT_EQ(copy(url, {{weight, heavy}}), nullptr);
  EXPECT_EQ(copy(nullptr, {{size, small}}), nullptr);
}

// Each thread asks a face that none has used yet.
TEST(BaseFont, AnswersSeveralThreads) {
  for (int round = 0; round < 50; ++round) {
    const auto face = PLMake<TBaseFont>(FixtureURL("Plain.ttf"), nullptr, nullptr);
    const auto morx = PLData::Copy({});
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
      threads.emplace_back([&] {
        EXPECT_FALSE(face->IsTailguard());
        EXPECT_TRUE(face->IsValid());
        EXPECT_EQ(face->GetFormat(), 3);
        EXPECT_EQ(face->GetGlyphCount(), 6);
        EXPECT_EQ(face->GetCommonTable(Tag("GSUB")), nullptr);
        // All threads set the same object, so the checks below hold whichever of them comes first.
        face->SetConvertedTables(morx, nullptr);
        EXPECT_EQ(face->GetCommonTable(Tag("amor")), morx);
        EXPECT_TRUE(PLIsTrue(face->CopyAttribute(kIDMorxConversionResult)));
        PLMake<TBaseFont>(*face)->GetInitializedGraphicsFont();
      });
    }
    // The threads use the face and the data by reference, so they must end before the round does.
    // Destroying a thread that was not joined would also end the program.
    for (std::thread& thread : threads) thread.join();
  }
}

}  // namespace
