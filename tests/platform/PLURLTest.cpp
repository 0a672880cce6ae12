/*
 * Tries URLs made from text and from file paths, and the percent escapes they rely on. Text with a
 * damaged escape or a forbidden character gives no URL, while a path may hold nearly arbitrary
 * bytes and must come back unchanged. The parts of a URL are compared in a table, and a URL's text
 * is parsed again to check that equal ones share a hash. The escape functions on their own are
 * more lenient and leave a damaged escape as text.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/plinth/PLPercentEscapes.h"
#include "platform/plinth/PLText.h"
#include "platform/plinth/PLURL.h"

namespace {

TEST(URL, IsRefusedWhenItsTextIsDamaged) {
  const char* const refused[] = {"",      "file:///a b", "file:///a%", "file:///a%4",   "file:///a%4g",
                                 ":///a", "1x://host",   "fi le:/a",   "file:///a#b#c", "file:///\x7F",
                                 "a\"b",  "file:///a\\b"};
  for (const char* text : refused) EXPECT_FALSE(PLURL::MakeWithString(PLString::MakeASCII(text))) << text;
  EXPECT_FALSE(PLURL::MakeWithString(PLSTR("file:///\u00E9")));
  EXPECT_FALSE(PLURL::MakeWithString(nullptr));
  EXPECT_FALSE(PLURL::MakeWithPath(""));
  // The length is given because the path has a zero byte inside, at which a plain literal would
  // end.
  EXPECT_FALSE(PLURL::MakeWithPath({"/a\0.ttf", 7}));
}

TEST(URL, MayBeCutAnywhereButInAnEscape) {
  const std::string whole = "file://host/a%41/%42.ttf?q=%43#name=%44%45";
  // Starts at 1, since empty text is refused anyway.
  for (size_t length = 1; length <= whole.size(); ++length) {
    const auto url = PLURL::MakeWithString(PLString::MakeASCII(whole.substr(0, length)));
    // Finds the last '%' within the cut. The cut is good if there is none or if its two digits fit
    // as well: the first '%' is at 13, so a length of 15 is refused and 16 is accepted.
    const size_t escape = whole.rfind('%', length - 1);
    EXPECT_EQ(url != nullptr, escape == std::string::npos || escape + 3 <= length) << length;
    if (!url) continue;
    // However short the cut, the path must be a beginning of the full one, with its escapes
    // decoded and neither query nor fragment in it.
    EXPECT_TRUE(std::string("/aA/B.ttf").starts_with(url->isFile() ? url->path() : "")) << length;
  }
}

TEST(URL, TellsItsParts) {
  // The path is decoded after the URL is divided, so "%23" gives a '#' in the name and starts no
  // fragment, while the fragment itself keeps its escapes. An escaped zero byte empties the path.
  // A slash at the end is dropped unless it is the whole path, and a name that only begins with a
  // dot has no extension.
  const struct {
    const char* text;
    bool isFile;
    const char *path, *last, *extension, *location, *fragment;
  } cases[] = {
      {"file:///fonts/A%20b%23.ttf#postscript-name=A%3Bb", true, "/fonts/A b#.ttf", "A b#.ttf", "ttf", "",
       "postscript-name=A%3Bb"},
      {"file://marker_0x55d0#postscript-name=Ab", true, "", "", "", "marker_0x55d0", "postscript-name=Ab"},
      {"FILE://localhost/fonts/", true, "/fonts", "fonts", "", "localhost", ""},
      {"file:///", true, "/", "/", "", "", ""},
      {"https://host:80/a/.b?c/d.e#", false, "/a/.b", ".b", "", "host:80", ""},
      {"file:///etc/secret%00.ttf", true, "", "", "", "", ""},
      {"fonts/a.b.otf", false, "fonts/a.b.otf", "a.b.otf", "otf", "", ""},
  };
  // Writes a missing part as empty text, so the table cannot tell null from empty. The two checks
  // after the loop do that for fragments.
  const auto text = [](const TPLRef<PLString>& string) { return string ? string->utf8() : ""; };
  for (const auto& c : cases) {
    const auto url = PLURL::MakeWithString(PLString::MakeASCII(c.text));
    ASSERT_TRUE(url) << c.text;
    EXPECT_EQ(url->isFile(), c.isFile) << c.text;
    EXPECT_EQ(url->path(), c.path) << c.text;
    EXPECT_EQ(url->lastComponent(), c.last) << c.text;
    EXPECT_EQ(url->extension(), c.extension) << c.text;
    EXPECT_EQ(text(url->netLocation()), c.location) << c.text;
    EXPECT_EQ(text(url->fragment()), c.fragment) << c.text;
  }
  EXPECT_FALSE(PLURL::MakeWithPath("/a")->fragment());
  EXPECT_TRUE(PLURL::MakeWithString(PLSTR("file:///a#"))->fragment());
}

TEST(URL, KeepsEveryPathAndEqualOnesHashAlike) {
  for (const std::string path : {"/a b/%41?;#[x].ttf", "/\xC3\xA9", "/not UTF-8 \xFF", "/a:b"}) {
    const auto url = PLURL::MakeWithPath(path);
    EXPECT_EQ(url->path(), path);
    // The URL's text is plain ASCII even for a path that is not UTF-8, since such bytes are
    // escaped. Parsing it must give an equal URL.
    const auto again = PLURL::MakeWithString(PLString::MakeASCII(url->string()->utf8()));
    ASSERT_TRUE(again) << path;
    EXPECT_TRUE(PLEqual(url, again));
    EXPECT_EQ(PLHash(url), PLHash(again));
  }
  // A relative path is completed with the current folder.
  EXPECT_EQ(PLURL::MakeWithPath("a.ttf")->path(), std::filesystem::current_path().native() + "/a.ttf");
}

TEST(URL, IsExtended) {
  // The flag marks a folder, which gets a slash at its end.
  const auto folder = PLURL::MakeWithPath("/fonts", true);
  EXPECT_EQ(folder->string()->utf8(), "file:///fonts/");
  // The '#' of the path is escaped, so it stays apart from the one that begins the fragment. A
  // further fragment replaces the first instead of following it, null takes it away, and one with
  // bare spaces gives null.
  const auto file = PLURL::MakeWithPath("/fonts/a#b")->withFragment(PLSTR("x=1"));
  EXPECT_EQ(file->string()->utf8(), "file:///fonts/a%23b#x=1");
  EXPECT_EQ(file->withFragment(PLSTR("y"))->string()->utf8(), "file:///fonts/a%23b#y");
  EXPECT_EQ(file->withFragment(nullptr)->string()->utf8(), "file:///fonts/a%23b");
  EXPECT_FALSE(file->withFragment(PLSTR("not escaped")));
}

TEST(PercentEscapes, ComeBackAndDamagedOnesStayText) {
  const auto name = PLShare(PLSTR("A b%#\u00E9\u65E5/;=&"));
  // Works on the bytes of the UTF-8 form, so "é" takes two escapes. Separators such as "/;=&" stay
  // as they are.
  const auto escaped = PLString::MakeASCII(PLEscapeBytes(name->utf8()));
  EXPECT_EQ(escaped->utf8(), "A%20b%25%23%C3%A9%E6%97%A5/;=&");
  EXPECT_TRUE(PLEqual(PLStringRemovePercentEscapes(escaped), name));
  // Only "%41" is a complete escape with two hex digits. The others stay as they stand, and so
  // does the lone '%' at the end.
  EXPECT_EQ(PLStringRemovePercentEscapes(PLSTR("50% %4 %zz%41%"))->utf8(), "50% %4 %zzA%");
  // The escape is well formed, but its byte is not valid UTF-8, so no string can be made and the
  // result is null.
  EXPECT_FALSE(PLStringRemovePercentEscapes(PLSTR("%FF")));
}

}  // namespace
