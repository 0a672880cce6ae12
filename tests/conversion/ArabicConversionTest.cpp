// Fonts without substitutions join Arabic through their presentation forms.
#include <gtest/gtest.h>
#include <plinth/PLContainers.h>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include "conversion/ArabicPresentationForms.h"
#include "faces/FontAttributes.h"
#include "faces/features/QLFeatureSetting.h"
#include "support/Faces.h"
#include "support/Lines.h"

namespace {

TPLRef<TBaseFont> DejaVuWith(std::map<uint32_t, std::string> tables = {}) {
  std::error_code error;
  tables.insert({Tag("GSUB"), ""});
  const auto file =
      FontWithTables(ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", error), tables);
  return PLMake<TBaseFont>(DRFontCreateFontsFromData(PLMake<PLData>(file)).at(0),
                           TBaseFont::is_unregistered_t());
}

std::string Shaped(const QLFont* font, std::u16string_view text) {
  return NamesOf(LineOf(text, InFont(font))->object);
}

constexpr char16_t kSalaam[] = u"\u0633\u0644\u0627\u0645";
constexpr char kJoined[] = "uni0645 uniFEFC uniFEB3", kApart[] = "uni0645 uni0627 uni0644 uni0633";

std::string ArabicOS2(size_t length) {
  std::string table = OS2Table(400).substr(0, length);
  table[1] = 0;
  table[44] = 0x20;
  return table;
}

TEST(ArabicConversion, JoinsAsTheFontsOwnSubstitutionsDo) {
  const auto converted = FontOf(DejaVuWith(), 10), original = DejaVuSans(10);
  EXPECT_EQ(Shaped(converted, kSalaam), kJoined);
  // Letters of both joining types, hamza, a mark, tatweel, ZWNJ and a space.
  const std::u16string alphabet =
      u"\u0628\u0644\u0644\u0647\u06CC\u0627\u0623\u062F\u0621\u064E\u0640\u200C ";
  std::mt19937 random(1);
  for (int i = 0; i < 1000; ++i) {
    std::u16string text = u"\u0628";
    for (size_t count = random() % 10; count > 0; --count) text += alphabet[random() % alphabet.size()];
    text += u'\u0645';
    // The font's GSUB makes U+FE76 and U+FE77 of these.
    if (text.find(u" \u064E") != text.npos || text.find(u"\u0640\u064E") != text.npos) continue;
    ASSERT_EQ(Shaped(converted, text), Shaped(original, text)) << PLEncodeUTF8(text);
  }
  for (const char16_t* text : {u"\u0628\u200D", u"\u200D\u0628", u"\u0628\u0628\u200D \u0628"})
    EXPECT_EQ(Shaped(converted, text), Shaped(original, text)) << PLEncodeUTF8(text);
}

TEST(ArabicConversion, MarksStayOnTheirLettersInALigature) {
  const auto positions = [](const QLFont* font, std::u16string_view text) {
    const auto line = LineOf(text, InFont(font));
    const auto run = QLRunRef(PLArrayGetValueAtIndex(QLLineGetGlyphRuns(line), 0));
    std::vector<DRPoint> points(size_t(QLRunGetGlyphCount(run)));
    QLRunGetPositions(run, {}, points.data());
    std::vector<std::pair<double, double>> pairs;
    for (const auto [x, y] : points) pairs.emplace_back(x, y);
    return pairs;
  };
  for (const char16_t* text :
       {u"\u0644\u064E\u0627", u"\u0644\u0627\u064B", u"\u0633\u0644\u064E\u0627\u064B"})
    EXPECT_EQ(positions(FontOf(DejaVuWith(), 10), text), positions(DejaVuSans(10), text))
        << PLEncodeUTF8(text);
}

TEST(ArabicConversion, JoinsWhateverFeaturesAreAskedFor) {
  for (const uint32_t tag : {Tag("kern"), Tag("mark")}) {
    const auto settings = PLArray::Make({QLFeatureSetting::MakeOpenType(tag, 0).get()});
    EXPECT_EQ(
        Shaped(FontOf(DejaVuWith(), 10, nullptr, {{kQLFontFeatureSettingsAttribute, settings}}), kSalaam),
        kJoined);
  }
}

TEST(ArabicConversion, TakesOnlyArabicFontsWithoutRules) {
  const auto none = TableWriter().u16({0});
  const auto gsub = [&](int major, const TableWriter& lookups) {
    return BytesOf(TableWriter().u16({major, 0}).offset16(none).offset16(none).offset16(lookups));
  };
  const struct {
    const char* table;
    std::string bytes;
    const char* result;
  } cases[] = {
      {"GSUB", "", "true"},
      {"GSUB", gsub(1, none), "true"},
      {"GSUB", gsub(2, none), "false"},
      {"GSUB", gsub(1, TableWriter().u16({1, 4, 1, 0, 0})), "false"},
      {"GSUB", BytesOf(TableWriter().u16({1, 0, 0, 0, 0})), "false"},  // no LookupList
      {"OS/2", ArabicOS2(78), "true"},
      {"OS/2", ArabicOS2(77), "false"},
      {"OS/2", OS2Table(400), "false"},
      {"morx", BytesOf(TableWriter().u16({2, 0}).u32(0)), "none"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto face = DejaVuWith({{TableView(std::as_bytes(std::span(c.table, 4))).u32(0), c.bytes}});
    EXPECT_EQ(Shaped(FontOf(face, 10), kSalaam), c.result == std::string("true") ? kJoined : kApart);
    const auto result = face->CopyAttribute(kIDMorxConversionResult);
    EXPECT_STREQ(!result ? "none" : PLIsTrue(result) ? "true" : "false", c.result);
  }
}

// The variable is read once, so this needs a process that has not shaped yet.
TEST(ArabicConversionDeathTest, IsSwitchedOffByTheEnvironment) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto isLeftAlone = [] {
    setenv("QL_SKIP_MORX_CONVERSION", "", 1);
    const auto face = DejaVuWith();
    return Shaped(FontOf(face, 10), kSalaam) == kApart && !face->CopyAttribute(kIDMorxConversionResult);
  };
  EXPECT_EXIT(_exit(isLeftAlone()), testing::ExitedWithCode(1), "");
}

TEST(ArabicConversion, ServesThreadsThatComeAtOnce) {
  for (int round = 0; round < 20; ++round) {
    const auto face = DejaVuWith();
    std::atomic<int> waiting = 8;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i) {
      threads.emplace_back([&] {
        for (--waiting; waiting;) std::this_thread::yield();
        EXPECT_EQ(Shaped(FontOf(face, 10), kSalaam), kJoined);
      });
    }
  }
}

TEST(ArabicPresentationForms, FollowTheJoiningRules) {
  const auto& forms = ArabicPresentationForms::Get();
  EXPECT_EQ((std::array{forms.initial.size(), forms.medial.size(), forms.final.size(),
                        forms.letterLigatures.size(), forms.markLigatures.size()}),
            (std::array<size_t, 5>{46, 46, 74, 458, 25}));
  std::set<std::u16string> all;
  for (const auto& list : {forms.letterLigatures, forms.markLigatures}) {
    for (const auto& [character, components] : list) all.insert(character + components);
  }
  for (const char16_t* ligature :
       {u"\uFEFC\uFEE0\uFE8E", u"\uFBEC\uFE8B\u06D5", u"\uFD50\uFE97\uFEA0\uFEE4",
        u"\uFDF2\u0627\uFEDF\uFEE0\uFEEA", u"\uFDFB\uFE9F\uFEDE \uFE9F\uFEE0\uFE8E\uFEDF\uFEEA",
        u"\uFC5D\u0649\u0670", u"\uFC90\uFEF0\u0670", u"\uFC5E \u064C\u0651", u"\uFC5E \u0651\u064C",
        u"\uFCF2\u0640\u0651\u064E"})
    EXPECT_TRUE(all.contains(ligature)) << std::hex << int(ligature[0]);
}

// Many of them begin with shorter ones, or with the same letters as others.
TEST(ArabicConversion, FormsEveryLigatureOfAFontThatHasThemAll) {
  const auto& forms = ArabicPresentationForms::Get();
  std::map<char32_t, uint16_t> glyphs;
  for (const auto& [first, last] : {std::pair(0x20, 0x20), {0x600, 0x6FF}, {0xFB50, 0xFEFC}}) {
    for (int character = first; character <= last; ++character)
      glyphs.emplace(char32_t(character), uint16_t(glyphs.size() + 1));
  }
  const auto font = FontOf(DejaVuWith({{Tag("cmap"), CharacterMapTable(glyphs)}, {Tag("GPOS"), ""}}), 10);
  const auto glyphsOf = [&](const std::u16string& text) {
    std::vector<uint16_t> shaped;
    const auto line = LineOf(text, InFont(font));
    const TStorageRange& run = line->object.RunAt(0).storageRange;
    for (PLIndex i = 0; i < run.Length(); ++i) {
      if (!run.IsDeleted(i)) shaped.push_back(run.GlyphAt(i));
    }
    return shaped;
  };
  for (const auto& [character, components] : forms.letterLigatures) {
    const int tag = u_getIntPropertyValue(character, UCHAR_DECOMPOSITION_TYPE);
    UErrorCode status = U_ZERO_ERROR;
    char16_t letters[32];
    const int length =
        unorm2_getRawDecomposition(unorm2_getNFKCInstance(&status), character, letters, 32, &status);
    // Tatweels stand for the neighbours that it joins.
    const bool joinsBefore = tag == U_DT_FINAL || tag == U_DT_MEDIAL;
    const bool joinsAfter = tag == U_DT_INITIAL || tag == U_DT_MEDIAL;
    const std::u16string text = std::u16string(joinsBefore, u'\u0640') +
                                std::u16string(letters, size_t(length)) +
                                std::u16string(joinsAfter, u'\u0640');
    // Of two with the same components the first is formed.
    const auto first =
        std::ranges::find(forms.letterLigatures, components, &ArabicPresentationForms::Ligature::components);
    std::vector<uint16_t> expected(joinsAfter, glyphs[0x640]);
    expected.push_back(glyphs[first->character]);
    if (joinsBefore) expected.push_back(glyphs[0x640]);
    EXPECT_EQ(glyphsOf(text), expected) << std::hex << int(character);
  }
  EXPECT_EQ(glyphsOf(u"\u0640\u0651\u064E"), std::vector{glyphs[0xFCF2]});
}

}  // namespace
