#include <gtest/gtest.h>
#include <quillet/QLFontDescriptor.h>

#include <array>
#include <fstream>
#include <iterator>
#include <thread>

#include "discovery/TDescriptorSource.h"
#include "fonts/fallback/EmojiPolicy.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLUnicode.h"
#include "support/FontNames.h"
#include "support/Fonts.h"

namespace {

// These tests ask for fonts of the packages that ./dev installs.
TPLRef<QLFont> Named(const char* name) {
  return PLAdopt(QLFontCreateWithName(PLString::MakeASCII(name), 14, nullptr));
}

TEST(FallbackFonts, ServeEachPieceOfMixedText) {
  const auto latin = Named("NotoSans-Regular"), serif = Named("NotoSerif-Bold");
  // Ranges count UTF-16 units, so the ten units hold seven pieces: the emoji at 5 and the Ugaritic
  // letter at 8 are surrogate pairs, and the Devanagari letter at 3 goes together with its vowel
  // sign at 4.
  const auto text = PLString::MakeUTF8("Aا漢हि😀→𐎀");
  const struct {
    PLRange range;
    const char *plain, *boldSerif;
  } pieces[] = {
      {{0, 1}, "NotoSans-Regular", "NotoSerif-Bold"},
      {{1, 1}, "NotoSansArabic-Regular", "NotoNaskhArabic-Bold"},
      {{2, 1}, "NotoSansCJKjp-Regular", "NotoSerifCJKjp-Bold"},
      {{3, 2}, "NotoSansDevanagari-Regular", "NotoSerifDevanagari-Bold"},
      {{5, 2}, "KestrelColorEmoji", "KestrelColorEmoji"},
      {{7, 1}, "NotoSansMath-Regular", "NotoSansMath-Regular"},
      {{8, 2}, "NotoSansUgaritic-Regular", "NotoSansUgaritic-Regular"},
  };
  for (const auto& [range, plain, boldSerif] : pieces) {
    const auto font = PLAdopt(QLFontCreateForStringWithLanguage(latin, text, range, PLSTR("ja")));
    const auto inSerif = PLAdopt(QLFontCreateForStringWithLanguage(serif, text, range, PLSTR("ja-JP")));
    EXPECT_EQ(NameOf(font), plain) << range.location;
    EXPECT_EQ(NameOf(inSerif), boldSerif) << range.location;
    EXPECT_EQ(font->object.GetSize(), 14);
    std::vector<uint16_t> glyphs(size_t(range.length));
    EXPECT_TRUE(
        QLFontGetGlyphsForCharacters(font, text->units() + range.location, glyphs.data(), range.length))
        << plain;
  }
}

TEST(FallbackFonts, SuitSigns) {
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"┌", "DejaVuSansMono"}, {u"♯", "DejaVuSans"}, {u"∀", "NotoSansMath-Regular"}, {u"฿", "DejaVuSans"}};
  for (const auto& [text, font] : cases)
    EXPECT_EQ(NameOf(PLAdopt(QLFontCreateForCharacters(Named("NotoSans-Regular"), text, 1, nullptr))), font);
  EXPECT_EQ(NameOf(PLAdopt(QLFontCreateForCharacters(Named("NotoSans-Bold"), u"♯", 1, nullptr))),
            "DejaVuSans-Bold");
}

// Khmer comes late in the list.
TEST(FallbackFonts, LeaveFilesThatTheyPassOverClosed) {
  ASSERT_EQ(NameOf(PLAdopt(QLFontCreateForCharacters(Named("NotoSans-Regular"), u"ក", 1, nullptr))),
            "NotoSansKhmer-Regular");
  // The kernel lists each file that is mapped into the process here, so a font that was opened by
  // mapping shows its file name. The second check holds only while nothing earlier in the process
  // has mapped the Gurmukhi font. The first proves that a font in use does appear, without which
  // the absence of the other would mean nothing.
  std::ifstream file("/proc/self/maps");
  const std::string open(std::istreambuf_iterator<char>(file), {});
  EXPECT_NE(open.find("NotoSansKhmer"), std::string::npos);
  EXPECT_EQ(open.find("NotoSansGurmukhi"), std::string::npos);
}

// On a machine that has none of the fonts that are listed.
TEST(FallbackFonts, AreAsBoldAsTheText) {
  XTSetFontFolders({"/usr/share/fonts/truetype/quicksand", "/usr/share/fonts/truetype/liberation"});
  for (const auto& [own, fallback] :
       {std::pair("Quicksand-Regular", "LiberationSans"), {"Quicksand-Bold", "LiberationSans-Bold"}})
    EXPECT_EQ(NameOf(PLAdopt(QLFontCreateForCharacters(Named(own), u"Ж", 1, nullptr))), fallback);
}

// The same character gets different fonts by language: 漢 goes to the traditional, Korean or, for
// French, the simplified font. The key em in the language tag can also turn a sign such as ✈ into
// emoji.
TEST(FallbackFonts, SuitTheLanguage) {
  const struct {
    const char16_t* text;
    const PLString* language;
    const char* font;
  } cases[] = {
      {u"ا", PLSTR("fa"), "NotoSansArabic-Regular"},    {u"ا", PLSTR("ur-Aran"), "NotoNastaliqUrdu-Regular"},
      {u"漢", PLSTR("zh-TW"), "NotoSansCJKtc-Regular"}, {u"漢", PLSTR("ko"), "NotoSansCJKkr-Regular"},
      {u"漢", PLSTR("fr"), "NotoSansCJKsc-Regular"},    {u"✈", PLSTR("en-u-em-emoji"), "KestrelColorEmoji"},
      {u"😀", PLSTR("ja"), "KestrelColorEmoji"},
  };
  const auto latin = Named("NotoSans-Regular");
  for (const auto& [text, language, font] : cases) {
    // The view measures up to the terminating zero, which gives 2 for the surrogate pair of 😀 and
    // 1 for the other texts.
    const auto count = PLIndex(std::u16string_view(text).size());
    EXPECT_EQ(NameOf(PLAdopt(QLFontCreateForCharactersWithLanguage(latin, text, count, language, nullptr))),
              font)
        << Text(language);
  }
}

// Whatever the lists leave out, the search through all fonts finds.
TEST(FallbackFonts, ShowEveryCharacterThatAnInstalledFontHas) {
  PLMutableCharacterSet all;
  const auto fonts = TDescriptorSource().CopyAllDescriptorsInternal(0, nullptr);
  for (PLTypeRef font : *fonts)
    all.add(*PLCast<QLFontDescriptor>(font)->object.GetBaseFont()->CopyCharacterSet());
  // Guards against an empty or tiny union, with which the loop below would find nothing missing
  // and pass without testing much.
  ASSERT_GT(all.count(), 50000);
  const auto latin = Named("NotoSans-Regular");
  std::string missing;
  all.forEachRange([&](char32_t first, char32_t last) {
    for (char32_t character = first; character <= last; ++character) {
      // Private use characters up to U+F7FF have no agreed meaning, and a variation selector only
      // modifies the character before it, so neither is looked up alone.
      if ((character >= 0xE000 && character <= 0xF7FF) || PLIsVariationSelector(character)) continue;
      char16_t units[2];
      const auto count = PLIndex(PLEncodeUTF16(character, units));
      const auto font = PLAdopt(QLFontCreateForCharacters(latin, units, count, nullptr));
      // The tailguard counts as missing too, because it is what a lookup may give when no real
      // font has the character. Collecting the characters, instead of failing at the first, shows
      // all gaps in one run.
      if (!font || QLFontIsTailguard(font)) missing += PLEncodeUTF8({units, size_t(count)}) + " ";
    }
  });
  EXPECT_EQ(missing, "");
}

TEST(FallbackFonts, TellHowMuchTheyCover) {
  const auto latin = Named("NotoSans-Regular");
  // With a place for the covered length, the call gives the font for the start of the text and how
  // far it reaches. Without one, a single font must have the whole text. In "漢हि" the Chinese font
  // covers 1 unit, so the second call finds none. The astronaut takes 2 + 2 + 1 + 2 = 7 units:
  // woman, skin tone, joiner and rocket.
  const struct {
    std::u16string_view text;
    const char* forFirst;
    PLIndex covered;
    const char* forAll;
  } cases[] = {
      {u"abc", "NotoSans-Regular", 3, "NotoSans-Regular"},
      {u"漢字", "NotoSansCJKsc-Regular", 2, "NotoSansCJKsc-Regular"},
      {u"漢हि", "NotoSansCJKsc-Regular", 1, "none"},
      {u"हa", "NotoSansDevanagari-Regular", 1, "none"},
      {u"日本 שלום 日本", "NotoSansCJKsc-Regular", 3, "none"},
      {u"日本\uE000日本", "NotoSansCJKsc-Regular", 2, "none"},
      {u"👩🏽‍🚀", "KestrelColorEmoji", 7, "KestrelColorEmoji"},
      {u"☎️", "KestrelColorEmoji", 2, "KestrelColorEmoji"},
      {u"❤️‍🔥❤", "KestrelColorEmoji", 6, "KestrelColorEmoji"},
      {u"\uE000", "none", 0, "none"},
      {u"\uFFFF", "none", 0, "none"},
  };
  for (const auto& [text, forFirst, length, forAll] : cases) {
    // Starts at a value that no lookup gives, so that the expected 0 for U+E000 must really have
    // been written by the call.
    PLIndex covered = -1;
    const auto count = PLIndex(text.size());
    EXPECT_EQ(NameOf(PLAdopt(QLFontCreateForCharacters(latin, text.data(), count, &covered))), forFirst);
    EXPECT_EQ(covered, length) << PLEncodeUTF8(text);
    EXPECT_EQ(NameOf(PLAdopt(QLFontCreateForCharacters(latin, text.data(), count, nullptr))), forAll)
        << PLEncodeUTF8(text);
  }
}

TEST(FallbackFonts, AreUsedAsTheFontThatTheyStandInFor) {
  const auto vertical = PLNumber::Make(int32_t(kQLFontOrientationVertical)), none = PLNumber::Make(0);
  const auto attributes = PLDictionary::Make({{kQLFontNameAttribute, PLSTR("NotoSans-Regular")},
                                              {kQLFontOrientationAttribute, vertical.get()},
                                              {kQLFontFallbackOptionAttribute, none.get()}});
  const DRAffineTransform wide{2, 0, 0, 1, 0, 0};
  const auto font =
      PLAdopt(QLFontCreateWithFontDescriptor(TPLBase_NEW<QLFontDescriptor>(attributes.get()), 9, &wide));
  EXPECT_FALSE(PLAdopt(QLFontCreateForCharacters(font, u"漢", 1, nullptr)));  // nothing may stand in
  const auto standIn =
      PLAdopt(QLFontCreateForCharactersWithLanguageAndOption(font, u"漢", 1, nullptr, 3, nullptr));
  ASSERT_TRUE(standIn);
  EXPECT_EQ(standIn->object.GetSize(), 9);
  EXPECT_EQ(*standIn->object.GetMatrix(), wide);
  EXPECT_TRUE(standIn->object.IsVertical());
  EXPECT_EQ(standIn->object.GetFallbackOption(), 3u);
}

TEST(FallbackFonts, AreTheFontItselfWhereItSuffices) {
  const auto latin = Named("NotoSans-Regular");
  const auto text = PLString::MakeUTF8("e\u0301漢\uFFFF");
  const auto find = [&](PLRange range) { return PLAdopt(QLFontCreateForString(latin, text, range)); };
  // Pointers are compared, not names, because a font that suffices must come back as the same
  // object and not as an equal copy.
  EXPECT_EQ(find({0, 2}).get(), latin.get());
  EXPECT_EQ(find({0, 3}).get(), latin.get());  // has the first cluster
  EXPECT_TRUE(QLFontIsTailguard(find({3, 1})));
  // The ideograph takes one unit and its variation selector a surrogate pair, hence the range of
  // 3.
  const auto variant = PLString::MakeUTF8("葛\U000E0100");
  const auto japanese = Named("NotoSansCJKjp-Regular");
  EXPECT_EQ(PLAdopt(QLFontCreateForString(japanese, variant, {0, 3})).get(), japanese.get());
  // The text has 4 units, so {3, 2} ends one past it. The last two ranges overflow when location
  // and length are added, so a bounds check that compares their sum with the length could wrongly
  // let them through.
  for (const PLRange range : {PLRange{-1, 1}, {0, -1}, {3, 2}, {1, INT64_MAX}, {INT64_MAX, 1}})
    EXPECT_FALSE(find(range));
  EXPECT_FALSE(PLAdopt(QLFontCreateForCharacters(latin, u"a", -1, nullptr)));
  const auto emoji = PLAdopt(QLFontCreateEmojiFontForFont(latin));
  EXPECT_TRUE(QLFontIsKestrelColorEmoji(emoji));
  EXPECT_EQ(PLAdopt(QLFontCreateEmojiFontForFont(emoji)).get(), emoji.get());
}

TEST(FallbackFonts, AreTextOrEmojiAsLanguageAndTextSay) {
  // The script subtags Zsye and Zsym count in either case and after a hyphen or an underscore, and
  // the key em in both its old and new spelling. Its value must match as a whole: "emojis" changes
  // nothing.
  const std::pair<const PLString*, QLEmojiPolicy> languages[] = {
      {nullptr, kQLEmojiPolicyDefault},
      {PLSTR("en"), kQLEmojiPolicyDefault},
      {PLSTR("en-Zsye"), kQLEmojiPolicyEmoji},
      {PLSTR("de_zsym_DE"), kQLEmojiPolicyText},
      {PLSTR("en@em=emoji"), kQLEmojiPolicyEmoji},
      {PLSTR("zh-Hans-u-em-text"), kQLEmojiPolicyText},
      {PLSTR("en@em=emojis"), kQLEmojiPolicyDefault},
  };
  for (const auto& [language, policy] : languages)
    EXPECT_EQ(GetEmojiPolicyFromLocale(language), policy) << Text(language);
  // The first variation selector decides, even after a leading letter, and a later one does not
  // overrule it. A joiner or a skin tone also makes the text emoji, while a lone 😀 leaves the
  // choice open.
  const std::pair<const char16_t*, QLEmojiPolicy> texts[] = {{u"a☎\uFE0F\uFE0E", kQLEmojiPolicyEmoji},
                                                             {u"☎\uFE0E\uFE0F", kQLEmojiPolicyText},
                                                             {u"👩\u200D🚀", kQLEmojiPolicyEmoji},
                                                             {u"👩🏽", kQLEmojiPolicyEmoji},
                                                             {u"😀", kQLEmojiPolicyDefault},
                                                             {u"", kQLEmojiPolicyDefault}};
  for (const auto& [text, policy] : texts) EXPECT_EQ(EmojiPolicyOfText(text), policy) << PLEncodeUTF8(text);
}

TEST(FallbackFonts, AreTheSameInAllThreads) {
  constexpr int kThreads = 8;
  const std::u16string_view pieces[] = {u"ا", u"漢", u"ह", u"😀", u"𐎀", u"ꦗ"};
  const auto latin = Named("NotoSans-Bold");
  std::array<std::vector<std::string>, kThreads> found;
  std::vector<std::thread> threads;
  // Each thread appends to its own element of a fixed array, so the results need no lock. The
  // reference that the lambda captures names that element and not the loop variable, which lets it
  // outlast the iteration. Only the first round is recorded; the other 19 keep the threads looking
  // up the same pieces at the same time.
  for (auto& names : found) {
    threads.emplace_back([&] {
      for (int round = 0; round < 20; ++round) {
        for (const std::u16string_view piece : pieces) {
          const auto font =
              PLAdopt(QLFontCreateForCharacters(latin, piece.data(), PLIndex(piece.size()), nullptr));
          if (round == 0) names.push_back(NameOf(font));
        }
      }
    });
  }
  // The names may be read only after every thread has ended, since nothing else orders their
  // writes before the comparison.
  for (auto& thread : threads) thread.join();
  for (const auto& names : found) EXPECT_EQ(names, found[0]);
}

TEST(FallbackFonts, ShowEmojiAsTextWhereTheLanguageAsksForIt) {
  const auto font = Named("NotoSans-Regular");
  const auto nameIn = [&](const PLString* language) {
    return NameOf(PLAdopt(QLFontCreateForStringWithLanguage(font, String("⌚"), {0, 1}, language)));
  };
  EXPECT_EQ(nameIn(PLSTR("en")), "KestrelColorEmoji");
  EXPECT_EQ(nameIn(PLSTR("en-u-em-text")), "NotoSansSymbols2-Regular");
}

}  // namespace
