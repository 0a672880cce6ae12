/*
 * Checks the short texts that present a font or a language. The first tests ask for the sample of
 * a language and for the wrapping of long lines. The last describes fonts by their characters and
 * languages, and checks which sample the manager chooses and which language it reports with it.
 */
#include <gtest/gtest.h>

#include "core/locale/TSampleManager.h"
#include "platform/plinth/PLLocale.h"

namespace {

using Kind = QLFontSampleString;

TPLRef<PLString> Text(const char* text) { return text ? PLString::MakeUTF8(text) : nullptr; }

// The function returns a reference that the caller owns, which PLAdopt takes over. Its result must
// not be null, so a language without a sample has to give an empty string.
std::string SampleOf(const char* language, Kind kind) {
  return PLAdopt(QLCopySampleStringForLanguage(Text(language), kind))->utf8();
}

TEST(Samples, LanguagesShowTheirLetters) {
  // Regions and scripts are ignored where they make no difference, so de-AT shows the same as en.
  // Arabic and Urdu differ in both letters and digits. Cherokee has no sample by language alone;
  // the test of fonts below gets one from ICU.
  const struct {
    const char* language;
    Kind kind;
    const char* sample;
  } cases[] = {
      {"en", Kind::Short, "Aa"},
      {"en", Kind::VeryShort, "A"},
      {"en", Kind::Long, "ABCDEFGHIJKLMNOPQRSTUVWXYZ\nabcdefghijklmnopqrstuvwxyz\n1234567890"},
      {"ar", Kind::Long, "ابتثجحخدذرزسشصضطظعغفقكلمنهوي\n١٢٣٤٥٦٧٨٩٠"},
      {"ur", Kind::Long, "ابپتٹثجچحخدڈذرڑزژسشصضطظعغفقکگلمنوہھءیے\n۱۲۳۴۵۶۷۸۹۰"},
      {"zh-TW", Kind::Short, "漢字"},
      {"yi", Kind::VeryShort, "א"},
      {"de-AT", Kind::Short, "Aa"},
      {"az-AZ", Kind::Short, "Aa"},
      {"uz", Kind::VeryShort, "A"},
      {"ps", Kind::VeryShort, "ا"},
      {"sd", Kind::Short, "اب"},
      {"sr-Latn-RS", Kind::Short, "Aa"},
      {"chr", Kind::Short, ""},
      {"en", Kind(3), ""},
  };
  for (const auto& c : cases) EXPECT_EQ(SampleOf(c.language, c.kind), c.sample) << c.language;
}

TEST(Samples, LongLinesAreWrapped) {
  std::vector<size_t> lengths;
  for (const auto& line : LinesByWrapping({SampleLine(50, u"x"), SampleLine(5, u"x"), SampleLine(1, u"x")})) {
    lengths.push_back(line.size());
  }
  // The halves differ by at most one, with the longer first: 50 becomes 25 and 25, then 13, 12,
  // 13, 12, and 5 becomes 3 and 2. A single letter stays whole.
  EXPECT_EQ(lengths, (std::vector<size_t>{13, 12, 13, 12, 3, 2, 1}));
}

// A font that consists only of the answers the manager asks for, so no font file is needed.
struct Font : TSampleFont {
  const char16_t* characters;
  const char* designLanguage = nullptr;
  const char* locale = nullptr;
  bool hasBraille = false;

  // Null means that the font has no such list, which is not the same as an empty one.
  static TPLRef<PLArray> List(const char* text) { return text ? PLArray::Make({Text(text)}) : nullptr; }
  TPLRef<PLCharacterSet> CopyCharacterSet() const override { return PLCharacterSet::MakePattern(characters); }
  TPLRef<PLArray> CopyDesignLanguages() const override { return List(designLanguage); }
  TPLRef<PLArray> CopyLocales() const override { return List(locale); }
  TPLRef<PLArray> CopyShapingLanguages() const override { return nullptr; }
  bool HasBraille() const override { return hasBraille; }

  // A class with virtual functions is no aggregate, so the rows below need this constructor to be
  // written in braces.
  Font(const char16_t* characters, const char* designLanguage = nullptr, const char* locale = nullptr,
       bool hasBraille = false)
      : characters(characters), designLanguage(designLanguage), locale(locale), hasBraille(hasBraille) {}
};

TEST(Samples, FontsShowLettersThatTheyHave) {
  // The rows show what goes first. Braille wins over the language asked for, which in turn wins
  // over the font's design language, but only if the font covers it: asking a Latin font for "el"
  // yields "Aa" and reports "en". Without a matching language, the choice goes on to any covered
  // text, then to digits and symbols, and ends with an empty string.
  const struct {
    Font font;
    // This is the language the caller wants, or null for no wish.
    const char* asked;
    Kind kind;
    const char *sample, *language, *why;
  } cases[] = {
      {{u"[:script=Latin:]", "en"}, nullptr, Kind::Short, "Aa", "en", "the user's language"},
      {{u"[[:script=Latin:][:script=Grek:]]", "en", "el"},
       "el",
       Kind::Short,
       "Αα",
       "el",
       "the language asked for"},
      {{u"[:script=Latin:]", "en"}, "el", Kind::Short, "Aa", "en", "the language asked for is not covered"},
      {{u"[:script=Latin:]", nullptr, nullptr, true},
       "en",
       Kind::Short,
       "⠁⠃",
       "",
       "Braille comes before what is asked"},
      {{u"[:script=Thai:]"}, nullptr, Kind::VeryShort, "ก", "", "the first text that is covered"},
      {{u"[:script=Tifinagh:]", nullptr, "zgh"},
       nullptr,
       Kind::VeryShort,
       "ⴰ",
       "zgh",
       "the sample of the script"},
      {{u"[!-9]"}, nullptr, Kind::Short, "12", "", "digits without letters"},
      {{u"[!-9]"}, nullptr, Kind::VeryShort, "1", "", "digits without letters"},
      {{u"[←-⇿]"}, nullptr, Kind::Short, "←↑", "", "symbols"},
      {{u"[\\uE000-\\uE100]"}, nullptr, Kind::Short, "", "", "nothing that has a meaning"},
      {{u"[A-Za-z]", "en"},
       nullptr,
       Kind::Long,
       "ABCDEFGHIJKLMNOPQRSTUVWXYZ\nabcdefghijklmnopqrstuvwxyz",
       "en",
       "a sample without what the font lacks"},
      {{u"[[:script=Cherokee:]0-9]", nullptr, "chr"},
       "chr",
       Kind::Long,
       "ᎠᎦᎭᎳᎹᎾᏆ\nᏌᏓᏜᏣᏩᏯ\nꭰꭶꭽꮃꮉꮎꮖ\nꮜꮣꮬꮳꮹꮿ\n1234567890",
       "chr",
       "the letters that ICU knows of the language"},
  };
  for (const auto& c : cases) {
    TPLRef<PLString> language;
    const auto sample = TSampleManager().CopySampleString(c.font, c.kind, Font::List(c.asked), &language);
    // The sample follows the font's characters: [A-Za-z] has no digits, so the long sample loses
    // its last line.
    EXPECT_EQ(sample->utf8(), c.sample) << c.why;
    // The language is dereferenced, so it must be set even when the sample belongs to none. It is
    // then empty, not null.
    EXPECT_EQ(language->utf8(), c.language) << c.why;
  }
}

}  // namespace
