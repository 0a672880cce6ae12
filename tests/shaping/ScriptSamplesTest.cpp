// Words in many scripts, as their readers expect them: the glyphs of a line from left to right.
#include <gtest/gtest.h>
#include <plinth/PLAttributedString.h>

#include <random>

#include "support/Cells.h"
#include "support/TextGlyphs.h"

TEST(ScriptSamples, HaveTheGlyphsThatReadersExpect) {
  struct Case {
    const char* font;
    std::u16string_view text;
    const char* glyphs;
    const char* why;
  };
  const Case cases[] = {
      {"NotoSansThai", u"\u0E01\u0E33", "uni0E01 uni0E4D uni0E32", "vowel AM in two parts"},
      {"NotoSansThai", u"\u0E01\u0E48\u0E33", "uni0E01 uni0E4D uni0E48.small uni0E32",
       "the tone mark above the upper part"},
      {"NotoSansThai", u"\u0E1B\u0E48\u0E32", "uni0E1B uni0E48.narrow uni0E32",
       "the tone mark beside a tall letter"},
      {"NotoSansLao", u"\u0E81\u0EC8\u0EB3", "koKai-lao niggahita_maiEk-lao.right aaVowel-lao",
       "sign and tone mark in one"},
      {"NotoSansLao", u"\u0EC0\u0E81", "eVowel-lao koKai-lao", "a vowel that the text has first"},
      {"NotoSansKhmer", u"\u1780\u17B4", "uni1780", "a vowel that is not written"},
      {"NotoSansKhmer", u"\u1780\u17C1", "uni17C1 uni1780", "vowel E before the letter"},
      {"NotoSansKhmer", u"\u1780\u17D2\u179A", "uni17D2179A uni1780", "RO drawn from the left"},
      {"NotoSansKhmer", u"\u1780\u17BE", "uni17C1 uni1780 uni17B8", "vowel on two sides"},
      {"NotoSansKhmer", u"\u17BB\u17C6", "uni25CC uni17BB uni17C6", "signs without a letter"},
      {"NotoSansDevanagari", u"\u0915\u093F", "ivowelsign03deva kadeva", "vowel I before the letter"},
      {"NotoSansDevanagari", u"\u0930\u094D\u0915\u093E", "kadeva aavowelsigndeva rephdeva",
       "RA above, after the vowel"},
      {"NotoSansDevanagari", u"\u0915\u094D\u0937\u093F", "ivowelsign06deva kassadeva",
       "vowel I before both letters"},
      {"NotoSansDevanagari", u"\u091F\u094D\u0915\u093F", "ttadeva viramadeva ivowelsign03deva kadeva",
       "but not before a letter that is not joined"},
      {"NotoSerifDevanagari", u"\u0936\u0915\u094D\u200D\u0924\u093F",
       "uni0936 uni093F.11 uni0915094D uni0924", "vowel I reaches over a letter with a ZWJ"},
      {"NotoSansBengali", u"\u0995\u09CB", "evowelsigninibeng kabeng aavowelsignbeng",
       "vowel on two sides, as a word begins"},
      {"NotoSansBengali", u"\u00A0\u0995\u09CB", "uni00A0.beng evowelsigninibeng kabeng aavowelsignbeng",
       "also behind a no-break space"},
      {"NotoSansBengali", u"\u0995\u09C7\u09BE", "evowelsigninibeng kabeng aavowelsignbeng",
       "the same, written in parts"},
      {"NotoSansBengali", u"\u09B0\u09CD\u0995\u09CD\u09AF\u09BE",
       "kabeng rephbeng yapostformbeng aavowelsignbeng", "RA above, before YA"},
      {"NotoSansBengali", u"\u09B0\u200C\u09CD\u09AF", "rabeng yapostformbeng", "RA that stays a letter"},
      {"NotoSansGurmukhi", u"\u0A15\u0A3F", "imatraguru kaguru", "vowel I before the letter"},
      {"NotoSansGurmukhi", u"\u0A2A\u0A4D\u0A30", "paguru rasubscriptguru", "RA below"},
      {"NotoSansGurmukhi", u"\u0A38\u0A4D\u0A39", "saguru hasubscriptguru", "HA below"},
      {"NotoSansGujarati", u"\u0A95\u0ABF", "ivowelsign1gujr kagujr", "vowel I before the letter"},
      {"NotoSansGujarati", u"\u0AB0\u0ACD\u0A95", "kagujr rephleftgujr", "RA above"},
      {"NotoSansGujarati", u"\u0A95\u0ACD\u0AB0", "karagujr", "letters joined to one"},
      {"NotoSansOriya", u"\u0B15\u0B47", "uni0B47 uni0B15", "vowel E before the letter"},
      {"NotoSansOriya", u"\u0B15\u0B4B", "uni0B47 uni0B15 uni0B3E", "vowel on two sides"},
      {"NotoSansOriya", u"\u0B30\u0B4D\u0B15", "uni0B15 uni0B300B4D", "RA above"},
      {"NotoSansOriya", u"\u0B17\u0B3E\u0B01", "uni0B17 uni0B01 uni0B3E",
       "candrabindu before a vowel at the right"},
      {"NotoSansTamil", u"\u0B95\u0BC6", "evowelsigntamil katamil", "vowel E before the letter"},
      {"NotoSansTamil", u"\u0B95\u0BCD\u0BB7\u0BCA", "evowelsigntamil tchatamil aavowelsigntamil",
       "vowel around a joined letter"},
      {"NotoSansTamil", u"\u0B95\u0BCD\u0B95\u0BC6", "kaprehalftamil evowelsigntamil katamil",
       "vowel E after a letter with its dot"},
      {"NotoSansTelugu", u"\u0C15\u0C4D\u0C15", "katelu kasubscripttelu", "second KA below"},
      {"NotoSansTelugu", u"\u0C38\u0C4D\u0C24\u0C4D\u0C30\u0C40", "siivoweltelu tarasubscriptligtelu",
       "the vowel joins the first letter"},
      {"NotoSansTelugu", u"\u0C30\u0C4D\u200D\u0C15", "katelu rephtelu",
       "RA beside, where the text asks for it"},
      {"NotoSansTelugu", u"\u0C4D\u0C15", "uni25CC kasubscripttelu", "a subscript that is shown by itself"},
      {"NotoSansKannada", u"\u0CB0\u0CCD\u0C95", "kaknda rephknda", "RA beside"},
      {"NotoSansKannada", u"\u0CB0\u0CCD\u200D\u0C95", "raknda kasubscriptknda", "RA that stays a letter"},
      {"NotoSansKannada", u"\u0CB0\u0CCD\u0CB2\u0CCD\u0CB8\u0CCD\u200D\u0CAC",
       "laviramaknda rephknda saviramaknda baknda", "RA behind the first letter that is not joined"},
      {"NotoSansKannada", u"\u0C95\u0CCA", "kevowelknda uuvowelsignknda", "vowel in two parts"},
      {"NotoSansMalayalam", u"\u0D15\u0D4A", "evowelsignmlym kamlym aavowelsignmlym", "vowel on two sides"},
      {"NotoSansMalayalam", u"\u0D15\u0D4D\u0D30\u0D46", "evowelsignmlym rapostmlym kamlym",
       "RA drawn from the left"},
      {"NotoSansMalayalam", u"\u0D38\u0D4E\u0D35\u0D4D\u0D35\u0D46",
       "samlym evowelsignmlym vavamlym rephmlym", "dot reph above the next letter"},
      {"NotoSansMalayalam", u"\u0D15\u0D4D\u0D38\u0D46", "kamlym viramamlym evowelsignmlym samlym",
       "vowel E after a letter that is not joined"},
      {"NotoSansMalayalam", u"\u0D15\u0D4D\u0D35\u0D4D\u0D35\u0D46",
       "kamlym viramamlym evowelsignmlym vavamlym", "and before two that are joined"},
      {"NotoSansMalayalam", u"\u0D15\u0D46\u0D4D", "evowelsignmlym kamlym viramamlym",
       "vowel E before a letter whose virama comes last"},
      {"NotoSansMalayalam", u"\u0D30\u0D3E\u200D\u0D1C", "ramlym aavowelsignmlym jamlym",
       "no dotted circle for a ZWJ behind a vowel sign"},
      {"NotoSansBengali", u"\u09A4\u09CD\u200D", "khandatabeng", "a form that takes in the ZWJ"},
      {"NotoNaskhArabic", u"\u0628\u0628\u0628", "uniFE90 uniFE92 uniFE91", "BEH final, medial, initial"},
      {"NotoNaskhArabic", u"\u0628\u064E\u0628", "uniFE90 uni064E uniFE91", "a mark does not part letters"},
      {"NotoNaskhArabic", u"\u0644\u0627", "uniFE8E.rlig uniFEDF.rlig",
       "a pair that is always written as one"},
      {"NotoNastaliqUrdu", u"\u0628\u0644\u0650\u0627",
       "AlefSep.LA KasraAltNS LamFin.LA OneDotBelowAltNS sp0 BehxIni.A",
       "a vowel sign between the letters of a lam-alef"},
      {"NotoNastaliqUrdu", u"\u0631\u0628\u0639", "AinFin OneDotBelowNS sp4 BehxIni.outT3En RehSep",
       "letters that change once those behind them have"},
      {"NotoNaskhArabic", u"\u0628\u064E\u0710", "uni0710.Fina1 | uni064E uniFE91",
       "letters join across fonts, and across a mark"},
      {"NotoSansManichaean", u"\U00010AC0\uFE00", "u10AC0", "a variation that the font does not have"},
      {"NotoSansSyriac", u"\u0715\u0710", "uni0710.Fina3 uni0715", "ALAPH after DALATH"},
      {"NotoSansSyriac", u"\u0718\u0710", "uni0710.Fina2 uni0718", "ALAPH after WAW"},
      {"NotoSansSyriac", u"\u0712\u0710\u0712", "uni0712 uni0710.Medi2wideX uni0712.Init", "ALAPH in a word"},
      {"NotoSansMyanmar", u"\u1000\u1031", "_e ka", "vowel E before the letter"},
      {"NotoSansMyanmar", u"\u1000\u103C\u1031", "_e medial_ra.w2 ka", "RA around the letter"},
      {"NotoSansMyanmar", u"\u1004\u103A\u1039\u1000", "ka kinzi", "a letter above the next"},
      {"NotoSansMyanmar", u"\u1004\u103A\u1039\u1000\u103C\u1031", "_e medial_ra_tt.w2 ka kinzi",
       "all three of them"},
      {"NotoSansMyanmar", u"\u1000\u1039\u1000\u1031", "_e ka ka.sub", "vowel E before letters in a stack"},
      {"NotoSansMyanmar", u"\u1000\u102F\u1036", "ka anusvara _u", "the sign above before the vowel below"},
      {"NotoSansMyanmar", u"\u1000 \u200D\u1000", "ka space ka",
       "no dotted circle for a ZWJ without a letter"},
      {"NotoSansMyanmar", u"\u1040\u102D", "zero_m uni25CC _i", "a zero carries no vowel"},
      {"NotoSansSinhala", u"(\u0DD9\u0DCF", "parenleft.sinh evowelsignsinh uni25CC aavowelsignsinh",
       "signs without a letter share a dotted circle"},
      {"NotoSansSinhala", u"\u0D9A\u0DDC", "evowelsignsinh kasinh aavowelsignsinh",
       "vowel around the letter"},
      {"NotoSansSinhala", u"\u0DBB\u0DCA\u200D\u0D9A", "karephsinh", "RA above the letter"},
      {"NotoSansSinhala", u"\u0D85\u0DCF", "asinh uni25CC aavowelsignsinh", "would look like the letter AA"},
      {"NotoSansSinhala", u"\u0D9A\u0DCA\u0D9A\u0DD9", "kahalantsinh evowelsignsinh kasinh",
       "vowel behind a halant that is seen"},
      {"NotoSansSinhala", u"\u202E\u0D85\u0DCF\u0D9A\u0DDC",
       "aavowelsignsinh kasinh evowelsignsinh aavowelsignsinh uni25CC asinh", "from right to left"},
      {"NotoSansJavanese", u"\uA98F\uA9BA", "taling ka", "vowel before the letter"},
      {"NotoSansSiddham", u"\U00011598\U000115BB", "eMatra-sidd tta-sidd aiMatraAfter-sidd aaMatra-sidd.nga",
       "vowel of which one part is before the letter"},
      {"NotoSansTaiTham", u"\u1A37\u1A60\u1A76\u1A3E\u1A63", "uni1A37 uni1A76 uni1A3E.blwf uni1A63",
       "a subjoined letter behind a tone mark"},
      {"NotoSansPhagsPa", u"\uA872\uA840\uA841", "uniA872.ini uniA840.med uniA841.fin",
       "a letter that joins only the next one"},
      {"NotoSerifTibetan", u"\u0F66\u0F92\u0FB2\u0F74\u0F56", "uni0F660F920FB20F74 uni0F56",
       "letters and a vowel below each other"},
      {"NotoSerifTibetan", u"\u0F55\u0F7A\u0F39", "uni0F55 uni0F39 uni0F7A",
       "a mark of the letter, which normalized text has behind the vowel"},
      {"NotoSerifTibetan", u"\u0F42\u0F74\u0F72\u0F37\u0F83", "uni0F420F74 uni0F720F83 uni0F37",
       "vowels below and above the letter, as contractions have them, and a mark of emphasis"},
      {"NotoSansNKo", u"\u07D3\u07CA\u07EB", "uni07EB uni07CA.fina uni07D3.init",
       "joined letters with a tone mark"},
      {"NotoSansNKo", u"\u07C1\u07ED", "uni07ED uni07C1", "an ordinal: a figure with a tone mark"},
  };
  for (const Case& c : cases) {
    const auto font = NotoFont(std::string(c.font) + "-Regular");
    const auto line = LineOf(c.text, InFont(font));
    EXPECT_EQ(NamesOf(line->object), c.glyphs) << c.font << ": " << c.why;
  }
}

// Other sequences come with --gtest_shuffle.
TEST(ScriptSamples, KeepEveryCharacterOfAnySequence) {
  struct Script {
    const char* font;
    std::u16string_view characters;  // pairs of a first and a last one
  };
  const Script scripts[] = {
      {"NotoSansThai", u"\u0E01\u0E4E  \u25CC\u25CC"},
      {"NotoSansLao", u"\u0E81\u0ECD  \u25CC\u25CC"},
      {"NotoSansKhmer", u"\u1780\u17D3\u17C9\u17D2\u17D2\u17D2\u179A\u179A\u200C\u200D\u25CC\u25CC"},
      {"NotoSansDevanagari", u"\u0900\u097F\u0915\u0915\u0930\u0930\u093C\u094D\u094D\u094D\u200C\u200D"},
      {"NotoSansBengali", u"\u0980\u09FE\u09CD\u09CD\u09B0\u09B0\u09AF\u09AF\u09CD\u09CD\u200C\u200D"},
      {"NotoSansGurmukhi", u"\u0A01\u0A75\u0A3C\u0A3C\u0A4D\u0A4D\u0A30\u0A30\u200C\u200D"},
      {"NotoSansGujarati", u"\u0A81\u0AFF\u0ABC\u0ABC\u0ACD\u0ACD\u0AB0\u0AB0\u200C\u200D"},
      {"NotoSansOriya", u"\u0B01\u0B77\u0B3C\u0B3C\u0B4D\u0B4D\u0B30\u0B30\u200C\u200D"},
      {"NotoSansTamil", u"\u0B82\u0BFA\u0BCD\u0BCD\u0BC6\u0BD7\u200C\u200D"},
      {"NotoSansTelugu", u"\u0C00\u0C7F\u0C4D\u0C4D\u0C30\u0C30\u0C46\u0C56\u200C\u200D"},
      {"NotoSansKannada", u"\u0C80\u0CF2\u0CBC\u0CBC\u0CCD\u0CCD\u0CB0\u0CB0\u0CC6\u0CD6\u200C\u200D"},
      {"NotoSansMalayalam", u"\u0D00\u0D7F\u0D4D\u0D4D\u0D30\u0D30\u0D46\u0D57\u200C\u200D"},
      {"NotoNaskhArabic", u"\u0620\u0655\u0640\u0640  \u200C\u200D\u0644\u0644\u0627\u0627"},
      {"NotoSansMyanmar", u"\u1000\u109F\u1004\u1004\u1039\u103C\u200C\u200D\uAA60\uAA7F"},
      {"NotoSansSinhala", u"\u0D81\u0DDF\u0DBB\u0DBB\u0DCA\u0DCA\u0DD9\u0DDE\u200C\u200D"},
      {"NotoSansNKo", u"\u07C0\u07FD  \u200C\u200D"},
      {"NotoSerifTibetan", u"\u0F40\u0FBC\u0F71\u0F84\u034F\u034F\u200C\u200D"},
      {"NotoSansSyriac", u"\u070F\u074A\u0710\u0710\u0715\u0715  \u200C\u200D"},
  };
  std::mt19937 random(unsigned(testing::UnitTest::GetInstance()->random_seed()));
  const auto below = [&](size_t end) { return random() % end; };
  for (const Script& script : scripts) {
    const auto font = NotoFont(std::string(script.font) + "-Regular");
    for (int i = 0; i < 200; ++i) {
      std::u16string text(1 + below(40), u' ');
      for (char16_t& character : text) {
        const size_t range = 2 * below(script.characters.size() / 2);
        const char16_t first = script.characters[range], last = script.characters[range + 1];
        character = char16_t(first + below(size_t(last - first + 1)));
      }
      const auto line = LineOf(text, InFont(font));
      ASSERT_TRUE(CoversAllCharacters(line->object, text.size()))
          << script.font << " " << Text(PLString::Make(text).get());
    }
  }
}

// Vowels move from one part into another, past characters that are not seen.
TEST(ScriptSamples, KeepEveryCharacterOfSyllablesInPartsThatLookDifferent) {
  const std::initializer_list<std::u16string_view> cases[] = {
      {u"1\u034F", u"\u0DD9\u034F", u"\u0DDD"},
      {u"1\u034F", u"\u034F", u"\u0DDD"},
      {u"\u034F", u"\u034F\u0DD9\u0D9A"},
  };
  const auto font = NotoFont("NotoSansSinhala-Regular");
  for (const auto& parts : cases) {
    std::u16string all;
    for (const std::u16string_view part : parts) all += part;
    const auto text = PLMake<PLMutableAttributedString>(PLString::Make(all), InFont(font));
    PLIndex start = 0;
    for (const std::u16string_view part : parts) {
      const PLRange range{start, PLIndex(part.size())};
      PLAttributedStringSetAttribute(text, range, kQLUnderlineStyleAttributeName, PLNumber::Make(start));
      start = range.end();
    }
    const auto line = LineOf(text);
    EXPECT_TRUE(CoversAllCharacters(line->object, all.size())) << GlyphsOf(line->object);
  }
}
