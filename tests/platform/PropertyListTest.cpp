/*
 * Sends values through the writer and the reader of property lists and compares what comes back,
 * then gives each side input that it has to refuse. The file tests work in the user's folders and
 * count the entries there to find leftovers. Preferences are tested in a process of their own,
 * because what they have read and changed stays with the process.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <limits>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/plinth/PLString.h"
#include "platform/system/Folders.h"

namespace {

// Passes the bytes on with their length, so the text needs no terminator and may be invalid UTF-8.
TPLRef<const PLObject> Read(std::string_view text) {
  return PLPropertyListRead(std::as_bytes(std::span(text)));
}

TPLRef<PLData> Bytes(std::string_view text) { return PLData::Copy(std::as_bytes(std::span(text))); }

// The value itself counts as the first level: a depth of 3 is true inside two arrays. Both sides
// of the limit are tested with it.
TPLRef<const PLObject> Nested(size_t depth) {
  TPLRef<const PLObject> object = PLShare(PLObjectOf(kPLBooleanTrue));
  for (size_t i = 1; i < depth; ++i) object = PLArray::Make({object});
  return object;
}

TEST(PropertyList, WhatIsWrittenReadsBackEqual) {
  using Limits = std::numeric_limits<double>;
  // XML readers turn a plain carriage return into a line feed, so it must be written in another
  // way to survive. Data of one, two and three bytes ends with two, one and no padding characters.
  // NaN has to count as equal to itself here, unlike in plain arithmetic.
  const TPLRef<const PLObject> objects[] = {
      PLArray::Make({PLSTR(""), PLSTR("  a\tb\n"), PLSTR("\r\n\r"), PLSTR("<&>\"']]>"),
                     PLSTR("हिन्दी 🦉")}),
      PLArray::Make(
          {PLNumber::Make(int64_t(INT64_MIN)), PLNumber::Make(int64_t(INT64_MAX)), PLNumber::Make(-1)}),
      PLArray::Make({PLNumber::Make(0.1), PLNumber::Make(Limits::denorm_min()), PLNumber::Make(Limits::max()),
                     PLNumber::Make(-Limits::infinity()), PLNumber::Make(Limits::quiet_NaN())}),
      PLArray::Make({Bytes(""), Bytes("1"), Bytes("12"), Bytes("123"), Bytes("\xFF\xFE\x80 1234")}),
      PLDictionary::Make({{PLSTR("<key>"), kPLBooleanTrue},
                          {PLSTR(""), kPLBooleanFalse},
                          {PLSTR("empty"), PLArray::Make({PLArray::Make({}), PLDictionary::Make({})})}}),
      Nested(kPLPropertyListDepth),
  };
  for (const auto& object : objects) {
    // Null stands for a refusal, and going on would read through it.
    const auto text = PLPropertyListWrite(object);
    ASSERT_TRUE(text);
    EXPECT_TRUE(PLEqual(PLPropertyListRead(text->bytes()), object)) << object->describe()->utf8();
  }
}

TEST(PropertyList, RefusesToWriteWhatWouldNotReadBack) {
  // The first half of a surrogate pair followed by a letter, which has no form in UTF-8.
  const char16_t loneSurrogate[] = {'a', 0xD83E, 'b', 0};
  // In turn: no object, a kind without a form in the list, a key that is not a string, a character
  // that XML 1.0 forbids, half a character, and one level too many.
  const TPLRef<const PLObject> objects[] = {
      nullptr,
      PLArray::Make({kPLNull}),
      PLDictionary::Make({{PLNumber::Make(1), PLSTR("a number as key")}}),
      PLString::Make(u"control \x01"),
      PLString::Make(loneSurrogate),
      Nested(kPLPropertyListDepth + 1),
  };
  for (const auto& object : objects) EXPECT_FALSE(PLPropertyListWrite(object));
}

TEST(PropertyList, RefusesDamagedText) {
  // A reader that calls itself for each level without a limit could run out of stack on this.
  const std::string deep = [] {
    std::string text;
    for (int i = 0; i < 100'000; ++i) text += "<array>";
    return text;
  }();
  // The integer out of range is INT64_MAX + 1. Entities declared in the text are refused even when
  // harmless, as here with two that only repeat ha, since nesting them can make a short text grow
  // enormously.
  const struct {
    std::string text;
    const char* why;
  } cases[] = {
      {"", "nothing"},
      {"noise \x80\xFF", "no XML"},
      {"<plist/>", "no value"},
      {"<plist><true/><true/></plist>", "two values"},
      {"<true/>", "no list around it"},
      {"<plist><plist><true/></plist></plist>", "a list in a list"},
      {"<plist><date>2001-01-01T00:00:00Z</date></plist>", "a kind that is not supported"},
      {"<plist><dict><key>a</key></dict></plist>", "a key without value"},
      {"<plist><dict><true/><true/></dict></plist>", "a value in place of a key"},
      {"<plist><array><key>a</key></array></plist>", "a key in an array"},
      {"<plist><array>text</array></plist>", "text between values"},
      {"<plist><string>a<true/></string></plist>", "a value in a text"},
      {"<plist><integer>12x</integer></plist>", "not a number"},
      {"<plist><integer>9223372036854775808</integer></plist>", "a number out of range"},
      {"<plist><real></real></plist>", "an empty number"},
      {"<plist><data>AAA</data></plist>", "data that was cut"},
      {"<plist><data>A=AA</data></plist>", "padding inside data"},
      {"<plist><string>\xC3</string></plist>", "invalid UTF-8"},
      {"<plist><string>&name;</string></plist>", "an unknown entity"},
      {"<!DOCTYPE plist [<!ENTITY e SYSTEM \"/etc/passwd\">]><plist><string>&e;</string></plist>",
       "another file"},
      {"<!DOCTYPE plist SYSTEM \"/etc/passwd\"><plist><string>a&e;</string></plist>",
       "an entity from elsewhere"},
      {"<!DOCTYPE plist [<!ENTITY a \"ha\"><!ENTITY b \"&a;&a;\">]><plist><string>&b;</string></plist>",
       "expansion"},
      {"<plist>" + deep, "too deep"},
  };
  for (const auto& [text, why] : cases) EXPECT_FALSE(Read(text)) << why;

  const auto whole = PLPropertyListWrite(
      PLDictionary::Make({{PLSTR("a"), PLArray::Make({PLNumber::Make(1.5), Bytes("12")})}}));
  // Only a view: whole has to stay alive while pieces are cut from it.
  const std::string_view text(reinterpret_cast<const char*>(whole->bytes().data()), whole->bytes().size());
  // The loop stops short of the last bracket, so each piece lacks the end of the closing tag. Cuts
  // behind it could lose mere white space and still be valid.
  const size_t end = text.rfind('>');
  for (size_t length = 0; length < end; ++length)
    EXPECT_FALSE(Read(text.substr(0, length))) << "cut at " << length;
}

TEST(PropertyList, ReadsWhatOthersWrite) {
  // The DTD is named but must not be needed. White space around a number and inside data is
  // skipped, so the two pieces join to MTIzNA==, which is 1234. The string is put together from a
  // CDATA section, a character reference and an entity.
  const auto list = Read(
      "\xEF\xBB\xBF<?xml version='1.0'?><!DOCTYPE plist SYSTEM 'http://localhost/none.dtd'>\n"
      "<plist version='1.0'><!-- by hand --> <array> <integer> "
      "7\n</integer>\n<string><![CDATA[<b>]]>&#65;&amp;</string>"
      "<data>\n  MTIz\n  NA==\n</data></array></plist>\n");
  EXPECT_TRUE(PLEqual(list, PLArray::Make({PLNumber::Make(7), PLSTR("<b>A&"), Bytes("1234")})));
}

TEST(PropertyList, AFileIsReplacedWholeOrNotAtAll) {
  const std::string folder = UserDataFolder() + "/lists", path = folder + "/a.plist";
  // The writer does not create folders, so this fails until the next line has made one.
  EXPECT_FALSE(PLPropertyListWriteFile(PLSTR("no folder"), path));
  std::filesystem::create_directories(folder);
  ASSERT_TRUE(PLPropertyListWriteFile(PLSTR("first"), path));
  // A value that cannot be written must leave the earlier file as it was, which the reading below
  // confirms.
  EXPECT_FALSE(PLPropertyListWriteFile(kPLNull, path));
  EXPECT_TRUE(PLEqual(PLPropertyListReadFile(path), PLSTR("first")));

  // A folder with something in it cannot be replaced by a file, so the write fails at its target.
  std::filesystem::create_directories(folder + "/taken/by a folder");
  EXPECT_FALSE(PLPropertyListWriteFile(PLSTR("second"), folder + "/taken"));
  EXPECT_FALSE(PLPropertyListReadFile(folder + "/taken"));
  const auto files = std::filesystem::directory_iterator(folder);
  // The list and the folder named taken; what lies deeper is not counted.
  EXPECT_EQ(std::distance(begin(files), end(files)), 2) << "nothing temporary stays";
  std::filesystem::remove_all(folder);
}

void ReadAndChangePreferences() {
  std::filesystem::create_directories(UserConfigFolder() + "/quillet");
  const std::string path = UserConfigFolder() + "/quillet/preferences.plist";
  // The file has to be there before the first question about a preference.
  ASSERT_TRUE(PLPropertyListWriteFile(
      PLDictionary::Make({{PLSTR("Size"), PLNumber::Make(15)}, {PLSTR("Off"), kPLBooleanFalse}}), path));
  EXPECT_TRUE(PLEqual(PLPreferencesCopyValue(PLSTR("Size")), PLNumber::Make(15)));
  // The fallback is true, so false can only come from the file.
  EXPECT_FALSE(PLPreferencesGetBoolean(PLSTR("Off"), true));
  EXPECT_TRUE(PLPreferencesGetBoolean(PLSTR("Unknown"), true));

  // These two changes hold for the process alone. The file still has both old values further down.
  PLPreferencesSetValue(PLSTR("Off"), kPLBooleanTrue);
  PLPreferencesSetValue(PLSTR("Size"), nullptr);
  EXPECT_TRUE(PLPreferencesGetBoolean(PLSTR("Off")));
  EXPECT_FALSE(PLPreferencesCopyValue(PLSTR("Size")));

  // Storing a value must also clear away such a leftover, or the count at the end would be 2.
  std::ofstream(UserConfigFolder() + "/quillet/.0123456789abcdef.tmp") << "of a process that was killed";
  EXPECT_TRUE(PLPreferencesStoreValue(PLSTR("New"), PLSTR("kept")));
  EXPECT_TRUE(PLEqual(PLPreferencesCopyValue(PLSTR("New")), PLSTR("kept")));
  // The new entry joins what the file held, not what the process has changed: Size is still 15 and
  // Off still false.
  EXPECT_TRUE(PLEqual(PLPropertyListReadFile(path), PLDictionary::Make({{PLSTR("Size"), PLNumber::Make(15)},
                                                                        {PLSTR("Off"), kPLBooleanFalse},
                                                                        {PLSTR("New"), PLSTR("kept")}})));
  const auto files = std::filesystem::directory_iterator(UserConfigFolder() + "/quillet");
  EXPECT_EQ(std::distance(begin(files), end(files)), 1);
}

TEST(Preferences, ComeFromTheUsersFileAndChangeInThisProcess) {
  // This style starts the test program anew for the child instead of just forking it.
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a process that has not read the file yet
  const auto run = [] {
    ReadAndChangePreferences();
    // The parent sees only the exit code, so failed expectations in the child must be turned into
    // a 1.
    std::exit(testing::Test::HasFailure());
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

}  // namespace
