/*
 * Asks a font which languages its letters cover, and checks that the answers depend neither on
 * earlier questions nor on the thread that asks. DejaVu Sans has several scripts but no Japanese,
 * which makes "ja" the language to refuse. Yes-or-no questions and copied lists go to the same
 * face in turn, so an answer kept from one call shows when it is wrongly used for another. The
 * preferred languages and the font folders are settings outside the face, so the tests that need
 * them set them before they make one.
 */
#include <gmock/gmock.h>

#include <set>
#include <thread>

#include "faces/FontAttributes.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLocale.h"
#include "support/Faces.h"
#include "support/Objects.h"

namespace {

using testing::Contains, testing::IsSupersetOf, testing::Not;

TPLRef<TBaseFont> DejaVuSans() {
  const auto url = PLURL::MakeWithPath("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  return PLMake<TBaseFont>(url, PLSTR("DejaVuSans"), TBaseFont::is_unregistered_t());
}

TEST(FaceLanguages, AreThoseWhoseLettersTheFaceHas) {
  const auto face = DejaVuSans();
  // The rows go to one face in this order. After {"fr", "ja"} is refused for its Japanese, {"fr"}
  // alone must still be granted. An empty list asks for nothing and is granted too.
  const struct {
    std::initializer_list<const char*> languages;
    bool supported;
  } questions[] = {
      {{}, true},           {{"de", "ru"}, true}, {{"fr", "ja"}, false},
      {{"fr"}, true},  // the answer before was no answer to this
      {{"de", "ar"}, true}, {{"ja"}, false},
  };
  for (const auto& [languages, supported] : questions) {
    const auto asked = Strings(languages);
    EXPECT_EQ(face->SupportsLanguages(asked), supported) << asked->describe()->utf8();
    EXPECT_EQ(face->HasDesignLanguages(asked), supported) << asked->describe()->utf8();
  }
  const auto all = face->CopyLocales();
  std::vector<std::string> identifiers;
  for (PLTypeRef language : *all) identifiers.push_back(PLCast<PLString>(language)->utf8());
  EXPECT_THAT(identifiers, IsSupersetOf({"de", "ru", "fr", "ar", "el"}));
  EXPECT_THAT(identifiers, Not(Contains("ja")));
  EXPECT_EQ(std::set(identifiers.begin(), identifiers.end()).size(), identifiers.size())
      << "one is there twice";
  // The copy itself is dropped; the call makes sure that the questions below come after the list
  // was asked for.
  face->CopyDesignLanguages();
  for (const auto& [language, supported] :
       {std::pair("ja", false), {"el", true}, {"en-GB", true}, {"ja-JP", false}}) {
    EXPECT_EQ(face->SupportsLanguages(Strings({language})), supported) << language << " with a complete list";
    EXPECT_EQ(face->HasDesignLanguages(Strings({language})), supported)
        << language << " with a complete list";
  }
}

TEST(FaceLanguages, AreTheSameForEveryThread) {
  std::atomic<int> wrong{0};
  for (int round = 0; round < 20; ++round) {
    // A new face in each round, so that the threads meet one that has no answers yet.
    const auto face = DejaVuSans();
    std::vector<std::thread> threads;
    for (const char* language : {"fr", "de", "el", "ru"}) {
      // The language is captured by value, because the loop variable is gone or changed while the
      // thread runs. The face and the counter may be captured by reference, as the threads are
      // joined before the round ends.
      threads.emplace_back([&, language] {
        wrong += !face->SupportsLanguages(Strings({language}));
        wrong += face->SupportsLanguages(Strings({language, "ja"}));
        wrong += !face->SupportsLanguages(Strings({language}));
      });
    }
    threads.emplace_back([&] { wrong += face->CopyLocales()->count() < 10; });
    for (std::thread& thread : threads) thread.join();
  }
  EXPECT_EQ(wrong, 0);
}

TEST(FaceLanguages, OfTheUserComeFirst) {
  PLLocaleSetPreferredLanguages(Strings({"ja", "ru-RU", "de"}));
  // Japanese is preferred most, but the font lacks it, so the list begins with Russian, without
  // its region, and then German.
  const auto languages = DejaVuSans()->CopyDesignLanguages();
  ASSERT_GT(languages->count(), 2);
  EXPECT_TRUE(PLEqual(languages->at(0), PLSTR("ru")));
  EXPECT_TRUE(PLEqual(languages->at(1), PLSTR("de")));
}

TEST(FaceLanguages, AreNoneForAFaceOfFewLetters) {
  const auto face = FaceWithTables({});
  EXPECT_FALSE(face->SupportsLanguages(Strings({"en"})));
  EXPECT_EQ(face->CopyLocales()->count(), 0);
  EXPECT_EQ(face->CopyLocales()->count(), 0);
}

TEST(FaceLanguages, JoinTheirLettersInSomeFonts) {
  const struct {
    const char* postScriptName;
    bool connected;
  } cases[] = {{"NotoSansAdlam-Regular", true},
               {"NotoSansMongolian", true},
               {"NotoSans-Regular", false},
               {".ZRKXText-Regular", false}};
  for (const auto& [name, connected] : cases) {
    // The cases load the same file, so the given PostScript name alone makes the difference.
    const auto face = PLMake<TBaseFont>(PLURL::MakeWithPath(TEST_FONTS "/Plain.ttf"),
                                        PLString::MakeASCII(name), TBaseFont::is_unregistered_t());
    for (int time : {1, 2}) EXPECT_EQ(face->SupportsConnectedLanguage(), connected) << name << ", " << time;
  }
}

TEST(FaceLanguages, AreToldByTheRegistryWithTheCharacters) {
  XTSetFontFolders({TEST_FONTS});
  const auto face =
      PLMake<TBaseFont>(XTCopyFontWithName(PLSTR("Plain-Regular"), kXTScopeAll, 0), nullptr, nullptr);
  const auto properties = face->CopyLanguageProperties();
  ASSERT_TRUE(properties);
  const auto* characters = properties->value<PLCharacterSet>(kQLFontCharacterSetAttribute);
  ASSERT_TRUE(characters);
  EXPECT_TRUE(characters->contains('A'));
  EXPECT_TRUE(characters->contains(0xA0)) << "the space stands for it";
  EXPECT_FALSE(characters->contains(0x2010));
  EXPECT_TRUE(PLEqual(face->Attributes().Copy(kQLFontCharacterSetAttribute), characters));
}

}  // namespace
