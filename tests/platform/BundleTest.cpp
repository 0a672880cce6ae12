/*
 * Writes a small bundle into the user's data folder as property list files, then finds it by its
 * identifier and reads its version and its texts back. Texts are asked for in two ways, by the
 * preferred languages and by one named language. The preferred languages are not tied to a bundle,
 * so the test sets them just before its table of cases and takes them back afterwards.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/plinth/PLBundle.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/Folders.h"

namespace {

TEST(Bundle, GivesTextsInTheUsersLanguages) {
  const std::string folder = UserDataFolder() + "/quillet/kestrelhq.Test";
  const struct {
    const char* file;
    TPLRef<PLDictionary> texts;
  } files[] = {
      {"Info.plist", PLDictionary::Make({{PLSTR("PLBundleIdentifier"), PLSTR("kestrelhq.Test")},
                                         {PLSTR("PLBundleVersion"), PLSTR("9.10.1")}})},
      {"en.lproj/Localizable.strings",
       PLDictionary::Make({{PLSTR("Bold"), PLSTR("Bold!")}, {PLSTR("Thin"), PLSTR("Thin!")}})},
      {"de.lproj/Localizable.strings", PLDictionary::Make({{PLSTR("Bold"), PLSTR("Fett")}})},
      {"de.lproj/Styles.strings", PLDictionary::Make({{PLSTR("Thin"), PLSTR("Mager")}})},
  };
  for (const auto& [file, texts] : files) {
    const std::filesystem::path path = folder + "/" + file;
    std::filesystem::create_directories(path.parent_path());
    ASSERT_TRUE(PLPropertyListWriteFile(texts, path));
  }
  EXPECT_EQ(PLBundleGetWithIdentifier(PLSTR("kestrelhq.Missing")), nullptr);
  // As a path this leads back to the very folder written above, so null shows that an identifier
  // is not followed as a path.
  EXPECT_EQ(PLBundleGetWithIdentifier(PLSTR("../quillet/kestrelhq.Test")), nullptr);
  const PLBundle* bundle = PLBundleGetWithIdentifier(PLSTR("kestrelhq.Test"));
  ASSERT_TRUE(bundle);
  EXPECT_TRUE(PLEqual(PLBundleCopyIdentifier(bundle), PLSTR("kestrelhq.Test")));
  // Versions compare part by part as numbers: 9.10.1 is below 9.11 but not below 9.4, although
  // "9.10" sorts before "9.4" as text. Another identifier gives false even where the number alone
  // would be older.
  EXPECT_TRUE(PLBundleIsOlderThan(bundle, PLSTR("kestrelhq.Test"), {9, 11}));
  EXPECT_FALSE(PLBundleIsOlderThan(bundle, PLSTR("kestrelhq.Test"), {9, 4}));
  EXPECT_FALSE(PLBundleIsOlderThan(bundle, PLSTR("kestrelhq.Other"), {10, 0}));

  const struct {
    const PLString *key, *table, *text;
    const char* why;
  } cases[] = {
      {PLSTR("Bold"), nullptr, PLSTR("Fett"), "the first language"},
      {PLSTR("Thin"), nullptr, PLSTR("Thin!"), "the next language where the first has no text"},
      {PLSTR("Thin"), PLSTR("Styles"), PLSTR("Mager"), "another table"},
      {PLSTR("Wide"), nullptr, PLSTR("none"), "the default"},
      {PLSTR("Bold"), PLSTR("../de.lproj/Localizable"), PLSTR("none"), "a table elsewhere"},
  };
  // The folders are plain "de" and "en", so a language with a region has to fall back to the one
  // without.
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("de-AT"), PLSTR("en-GB")}));
  for (const auto& [key, table, text, why] : cases) {
    EXPECT_TRUE(PLEqual(PLBundleCopyLocalizedString(bundle, key, PLSTR("none"), table), text)) << why;
  }
  PLLocaleSetPreferredLanguages(nullptr);
  const auto in = [&](const PLString* language) {
    return PLBundleCopyLocalizedStringForLocalization(bundle, PLSTR("Bold"), nullptr, language);
  };
  EXPECT_TRUE(PLEqual(in(PLSTR("en")), PLSTR("Bold!")));
  EXPECT_FALSE(in(PLSTR("fr")));
  EXPECT_FALSE(in(PLSTR("x/../de")));
}

TEST(Bundle, TheProgramsOwnIsTheFolderOfItsExecutable) {
  const PLBundle* bundle = PLBundleGetMain();
  EXPECT_TRUE(std::filesystem::exists(bundle->folder + "/test-platform"));
  EXPECT_FALSE(PLBundleCopyIdentifier(bundle));
}

}  // namespace
