// Which glyphs text gets, in which fonts.
#include <gtest/gtest.h>
#include <quillet/QLFont.h>
#include <quillet/QLGlyphInfo.h>
#include <quillet/QLRunDelegate.h>

#include "platform/plinth/PLLocale.h"
#include "platform/system/Program.h"
#include "platform/tracery/DRColor.h"
#include "platform/worldwise/Worldwise.h"
#include "support/InstalledFonts.h"

namespace {

// Plain.ttf has glyphs 1 to 5 beside the one for missing characters.
TPLRef<TBaseFont> FaceWith(const std::map<char32_t, uint16_t>& characters) {
  return FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable(characters)}});
}

struct EmojiFaceOf : TBaseFont {
  explicit EmojiFaceOf(const TBaseFont& face) : TBaseFont(face) {}
  bool IsKestrelColorEmoji() const override { return true; }
  void destroy() const override { delete this; }
};

// A font with others that stand in for it.
TPLRef<QLFont> FontWith(const TBaseFont* face, std::initializer_list<const TBaseFont*> others) {
  auto list = PLMake<PLMutableArray>();
  for (const TBaseFont* other : others) list->append(TPLBase_NEW<QLFontDescriptor>(other).get());
  return FontOf(face, 20, nullptr, {{kQLFontCascadeListAttribute, list.get()}});
}

std::string GlyphsInFonts(const TLine& line) {
  std::string glyphs;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TStorageRange& range = line.RunAt(i).storageRange;
    const TFont& ofRun = line.RunAt(i).Font();
    const std::string font =
        Text(ofRun.GetBaseFont()->GetPostScriptName()) + (ofRun.IsVertical() ? " upright" : "");
    for (PLIndex glyph = 0; glyph < range.Length(); ++glyph)
      if (!range.IsDeleted(glyph)) glyphs += font + " " + std::to_string(range.GlyphAt(glyph)) + "; ";
  }
  return glyphs;
}

// As file names of some systems have them. None of the fonts has rules to join them.
TEST(GlyphEncoding, ShowsKoreanLettersAsSyllables) {
  const auto syllables = FaceWith({{0xAC01, 5}});
  const auto withLetters =
      FaceWith({{0xAC00, 5}, {0xAC01, 5}, {0x1100, 1}, {0x1161, 2}, {0x11A8, 3}, {0x1113, 4}, {0x11C3, 4}});
  const auto latin = FaceWith({{'a', 1}});
  const struct {
    TPLRef<QLFont> font;
    const char16_t* text;
    const char* glyphs;
    const char* why;
  } cases[] = {
      {FontWith(syllables, {}), u"\u1100\u1161\u11A8", "smile", "a font without the letters"},
      {FontWith(withLetters, {}), u"\u1100\u1161\u11A8\u1100", "smile space", "a font that has them too"},
      {FontWith(withLetters, {}), u"\u1113\u1161\u11A8", "x A B", "an old letter is in no such syllable"},
      {FontWith(withLetters, {}), u"\u1100\u1161\u11C3", "space A x", "nor is one at the end"},
      {FontWith(latin, {syllables}), u"a\u1100\u1161\u11A8", "space | smile",
       "a fallback font without the letters"},
  };
  for (const auto& c : cases) EXPECT_EQ(NamesOf(LineOf(c.text, InFont(c.font))->object), c.glyphs) << c.why;
}

TEST(GlyphEncoding, GivesEachCharacterItsGlyph) {
  const auto face = FaceWith({{' ', 1}, {'a', 2}, {'b', 3}, {0x301, 4}, {0x3B1, 5}, {0x1F600, 5}});
  const auto font = FontOf(face, 20);
  const struct {
    const char16_t* text;
    const char* glyphs;
    const char* why;
  } cases[] = {
      {u"ab a", "0-4: 2 3 1 2", "letters and spaces"},
      {u"a\u00ADb", "0-3: 2 x 3", "a soft hyphen keeps its place and does not show"},
      {u"a\nb\ta", "0-5: 2 1 3 1 2", "what ends a line is a space, and so is a tab"},
      {u"aαb", "0-3: 2 5 3", "another script in the same font"},
      {u"a😀b", "0-4: 2 5 3", "one glyph for a surrogate pair"},
      {u"😀😀", "0-4: 5 5", "also at the start"},
      {u"a\u200Bα", "0-3: 2 x 5", "not to be shown"},
      {u"\u0301", "0-1: 4", "a mark alone"},
      {u"a\xD83D", "0-1: 2 | 1-2: 1", "half a surrogate pair is a character that no font has"},
      {u"\xDE00\xD83D", "0-2: 1 1", "two halves the wrong way round"},
  };
  for (const auto& [text, glyphs, why] : cases) {
    const auto withoutOthers = PLDictionary::Make({{kQLFontAttributeName, font}});
    const auto line = LineOf(text, withoutOthers);
    EXPECT_EQ(GlyphsOf(line->object), glyphs) << why;
  }
}

TEST(GlyphEncoding, LooksForMissingCharactersInOtherFonts) {
  const auto latin = FaceWith({{' ', 1}, {'a', 2}, {'b', 3}, {0x201D, 4}, {0x2CA, 5}});
  const auto han = FaceWith({{u'漢', 4}, {u'字', 5}, {'a', 2}, {0x301, 3}, {0x2CA, 1}});
  const auto greek = FaceWith({{u'α', 4}, {u'漢', 3}});
  const auto font = FontWith(latin, {han, greek});
  const struct {
    const char16_t* text;
    const char* glyphs;
    const char* faces;
    const char* why;
  } cases[] = {
      {u"ab", "0-2: 2 3", "latin", "nothing is missing"},
      {u"a漢字b", "0-1: 2 | 1-3: 4 5 | 3-4: 3", "latin han latin", "a word"},
      {u"漢", "0-1: 4", "han", "all of the text"},
      {u"漢α漢", "0-1: 4 | 1-2: 4 | 2-3: 4", "han greek han", "two fonts by turns"},
      {u"ba\u0301b", "0-1: 3 | 1-3: 2 3 | 3-4: 3", "latin han latin", "a mark takes its letter along"},
      {u"漢字\u02CAb", "0-3: 4 5 1 | 3-4: 3", "han latin", "a tone goes with its syllable"},
      {u"漢字\u201Dα", "0-2: 4 5 | 2-3: 4 | 3-4: 4", "han latin greek", "a closing quotation mark stays"},
  };
  const auto nameOf = [&](const TRun& run) {
    const TBaseFont* face = run.Font().GetBaseFont();
    return face == latin ? "latin" : face == han ? "han" : face == greek ? "greek" : "other";
  };
  for (const auto& [text, glyphs, faces, why] : cases) {
    const auto line = LineOf(text, InFont(font));
    EXPECT_EQ(GlyphsOf(line->object), glyphs) << why;
    std::string names;
    for (PLIndex i = 0; i < line->object.RunCount(); ++i)
      names += (i ? " " : "") + std::string(nameOf(line->object.RunAt(i)));
    EXPECT_EQ(names, faces) << why;
  }
}

TEST(GlyphEncoding, FitsEmojiToWholePointsWhereThoseAreSmall) {
  const auto face = PLMake<EmojiFaceOf>(*FaceWith({{0x1F600, 2}}));
  const auto widthAt = [&](double size) { return LineOf(u"😀", InFont(FontOf(face, size)))->object.Width(); };
  EXPECT_EQ(widthAt(11), 8);  // 8.25
  EXPECT_EQ(widthAt(1), 0.75) << "a program draws this in a unit of its own";
}

TEST(GlyphEncoding, MakesFigureSpacesAsWideAsTheFiguresOfTheText) {
  for (const auto* const text : {u"1\u2007\u20072", u"\u2007\u2008", u"\u6F22\u2007", u"\u2007\u6F22"}) {
    const auto line = LineOf(Cells(text));
    const bool hasHan = text[0] == 0x6F22 || text[1] == 0x6F22;
    EXPECT_EQ(line->object.Width(), 10 * double(std::u16string_view(text).size())) << hasHan;
  }
  const auto text = Cells(u"\u2007");
  const auto line = LineOf(text);
  const auto* const reported = line->object.RunAt(0).attributes.GetDictionary();
  EXPECT_EQ(reported->value(kQLFontAttributeName), text->attributesAt(0)->value(kQLFontAttributeName))
      << "other text may take it over";
}

TEST(GlyphEncoding, MeasuresLongTextBesideAnotherFont) {
  const auto font = FontWith(FaceWith({{'a', 2}, {u'α', 3}}), {FaceWith({{u'漢', 4}})});
  const auto widthOf = [&](const std::u16string& text) { return LineOf(text, InFont(font))->object.Width(); };
  const std::u16string text(400, u'α');
  const double width = widthOf(text), foreign = widthOf(u"漢");
  EXPECT_DOUBLE_EQ(widthOf(u"漢" + text), foreign + width);
  EXPECT_DOUBLE_EQ(widthOf(text + u"漢"), width + foreign);
  EXPECT_DOUBLE_EQ(widthOf(text + u"漢" + text), width + foreign + width);
}

TEST(GlyphEncoding, ShowsWhatNoFontHasInTheFontOfLastResort) {
  const auto font = FontOf(FaceWith({{'a', 2}}), 20);
  const struct {
    std::u16string text;
    PLRange unknown;
    const char* why;
  } cases[] = {
      {u"a" + std::u16string(40, 0xE123) + u"a", {1, 40}, "private characters"},
      {u"aa\u1ACEa", {2, 1}, "a mark, but not the letter under it"},
  };
  for (const auto& [text, unknown, why] : cases) {
    const auto line = LineOf(text, InFont(font));
    ASSERT_EQ(line->object.RunCount(), 3) << why;
    EXPECT_TRUE(line->object.RunAt(1).Font().GetBaseFont()->IsTailguard()) << why;
    EXPECT_EQ(line->object.RunAt(1).StringRange(), unknown) << why;
  }
}

TEST(GlyphEncoding, ShowsNoInvisibleCharactersInTheFontOfLastResort) {
  const auto descriptor = PLAdopt(QLFontDescriptorCreateTailguard());
  const auto font = PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 20, nullptr));
  EXPECT_EQ(GlyphsOf(LineOf(u"\uFE0F\u200D\U000E0067\U000E007F\uE123", InFont(font))->object),
            "0-7: x x x x 1");
}

// A selector asks for the font that has the character the other way.
TEST(GlyphEncoding, ChoosesFontsByPresentation) {
  const auto text = FaceWith({{'a', 2}, {0xA9, 3}, {0x2764, 3}, {0xFE0F, 5}});
  const auto emoji = PLMake<EmojiFaceOf>(*FaceWith({{'a', 2}, {0xA9, 4}, {0x2764, 4}}));
  const struct {
    const TBaseFont* face;
    const char16_t* text;
    const char* runs;
    const char* why;
  } cases[] = {
      {text, u"a\u2764a", "text 3", "as it is when nobody asks"},
      {text, u"a\u2764\uFE0Fa", "text 1, emoji 2, text 1", "asked for as emoji"},
      {text, u"a\u2764\uFE0Ea", "text 4", "asked for as text"},
      {text, u"a©\uFE0Fa", "text 1, emoji 2, text 1", "a Latin character asked for as emoji"},
      {text, u"a\u2764\u200D😀a", "text 1, emoji 4, text 1", "joined with another one"},
      {text, u"aa\uFE0Fa", "text 4", "asked for as emoji, which it never is"},
      {text, u"a😀\u2764\uFE0F", "text 1, emoji 4", "two emoji in one run"},
      {emoji, u"a\u2764\uFE0Fa", "emoji 4", "the font has it as emoji"},
      {emoji, u"a\u2764\uFE0Ea", "emoji 1, text 2, emoji 1", "asked for as text in an emoji font"},
  };
  for (const auto& [face, string, runs, why] : cases) {
    const auto line = LineOf(string, InFont(FontOf(face, 20)));
    std::string found;
    for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
      const TRun& run = line->object.RunAt(i);
      found += (i ? ", " : "") +
               std::string(run.Font().GetBaseFont()->IsKestrelColorEmoji() ? "emoji " : "text ") +
               std::to_string(run.StringRange().length);
    }
    EXPECT_EQ(found, runs) << why;
  }
}

// As a search marks what it found, by whatever units it counts.
TEST(GlyphEncoding, KeepsCharactersWholeWhereTheColorChanges) {
  const struct {
    const char* font;
    const char16_t* text;
    PLRange colored;
    const char* why;
  } kCases[] = {
      {"DejaVuSans", u"a\U0001F436b", {0, 2}, "half of a surrogate pair"},
      {"DejaVuSans", u"a\U0001F436b", {2, 2}, "the other half"},
      {"NotoSans-Regular", u"\u2764\uFE0F\u200D\U0001F525", {0, 1}, "before a variation selector"},
      {"NotoSans-Regular", u"\u2764\u200D\U0001F525", {0, 1}, "a sign that is text by itself"},
      {"NotoSans-Regular", u"\U0001F64B\u200D\u2640\uFE0F", {0, 2}, "and at the end of a sequence"},
      {"DejaVuSans", u"x1\uFE0F\u20E3", {0, 2}, "a keycap"},
      {"DejaVuSans", u"\u261D\U0001F3FD \u261D\U0001F3FD", {4, 1}, "before a skin tone"},
      {"NotoSansCJKjp-Regular", u"\u845B\U000E0100", {0, 1}, "an ideographic variation sequence"},
      {"NotoSansCJKjp-Regular", u"\u845B\U000E0100", {0, 2}, "half of its selector"},
  };
  for (const auto& [font, text, colored, why] : kCases) {
    const auto string = TextIn(font, text);
    const auto glyphs = GlyphsInFonts(LineOf(string)->object);
    string->setAttribute(colored, kQLBackgroundColorAttributeName, PLMake<DRColor>(1, 1, 0, 1));
    EXPECT_EQ(GlyphsInFonts(LineOf(string)->object), glyphs) << why;
  }
}

TEST(GlyphEncoding, KeepsEmojiWholeInColumns) {
  for (const char16_t* text : {u"\u2764\uFE0F\u200D\U0001F525", u"1\uFE0F\u20E3"}) {
    const auto string = TextIn("NotoSans-Regular", text);
    const auto glyphs = [&] {
      const auto options = PLDictionary::Make({{kQLTypesetterOptionVerticalLayout, kPLBooleanTrue}});
      const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(string, options));
      return GlyphsInFonts(PLAdopt(QLTypesetterCreateLine(typesetter, {}))->object);
    };
    const auto plain = glyphs();
    string->setAttribute({0, 1}, kQLBackgroundColorAttributeName, PLMake<DRColor>(1, 1, 0, 1));
    EXPECT_EQ(glyphs(), plain);
  }
}

TEST(GlyphEncoding, KeepsCharactersWholeWhereBlocksOfAProviderMeet) {
  struct Client {
    const PLString& text;
    TPLRef<PLDictionary> attributes;
    std::vector<std::u16string> blocks;  // each in memory of its own
    std::vector<TPLRef<PLDictionary>> ofBlocks;
  };
  const auto provide = [](PLIndex index, PLIndex* count, PLDictionaryRef* attributes,
                          void* refCon) -> const char16_t* {
    auto& [text, ofAll, blocks, ofBlocks] = *static_cast<Client*>(refCon);
    if (index >= text.length()) return nullptr;
    *count = 1;
    *attributes = ofBlocks.emplace_back(PLMake<PLMutableDictionary>(ofAll));
    return blocks.emplace_back(text.view({index, 1})).data();
  };
  const auto text = PLString::Make(u"office \U0001F44B \U0001F469\u200D\U0001F4BB e\u0301 1\uFE0F\u20E3");
  Client client{*text, InFont(DejaVuSans(20)), {}, {}};
  client.blocks.reserve(size_t(text->length()));
  const auto line = PLAdopt(QLLineCreateWithUniCharProvider(provide, nullptr, &client));
  EXPECT_EQ(GlyphsOf(line->object), GlyphsOf(LineOf(text->view(), client.attributes)->object));
}

TEST(GlyphEncoding, TakesGlyphsFromTheAttributes) {
  const auto font = FontOf(FaceWith({{' ', 1}, {'a', 2}, {'b', 3}, {'(', 5}, {')', 2}, {0x1F600, 5}}), 20);
  const auto info = PLAdopt(QLGlyphInfoCreateWithGlyph(4, font, PLSTR("ab")));
  const auto glyph = [](int32_t number) { return PLNumber::Make(number); };
  constexpr QLRunDelegateCallbacks kNoMeasures{1, nullptr, nullptr, nullptr, {nullptr}};
  const auto delegate = PLAdopt(QLRunDelegateCreate(&kNoMeasures, nullptr));
  struct Case {
    const char16_t* text;
    PLStringRef attribute;
    TPLRef<const PLObject> value;
    const char* glyphs;
    const char* why;
  };
  const Case cases[] = {
      {u"a\u00ADb", kQLImposedGlyphAttributeName, glyph(4), "0-3: 4 4 4", "for every character"},
      {u"a😀", kQLImposedGlyphAttributeName, glyph(4), "0-3: 4 4", "one for a surrogate pair"},
      {u"\u05D0(", kQLImposedGlyphAttributeName, glyph(4), "0-2: 4 4",
       "also where brackets are turned round"},
      {u"ab", kQLImposedGlyphAttributeName, glyph(0), "0-2: 2 3", "0 is none"},
      {u"ab", kQLImposedGlyphAttributeName, glyph(60'000), "0-2: 2 3", "beyond the font's glyphs"},
      {u"ab", kQLGlyphInfoAttributeName, PLShare(PLObjectOf(info)), "0-2: 4", "one for the whole text"},
      {u"ba", kQLGlyphInfoAttributeName, PLShare(PLObjectOf(info)), "0-2: 3 2", "not for other text"},
      {u"\uFFFC", kQLRunDelegateAttributeName, PLShare(PLObjectOf(delegate)), "0-1: 1",
       "a space for a picture"},
  };
  for (const Case& c : cases) {
    const auto attributes = PLDictionary::Make({{kQLFontAttributeName, font}, {c.attribute, c.value.get()}});
    const auto line = LineOf(c.text, attributes);
    EXPECT_EQ(GlyphsOf(line->object), c.glyphs) << c.why;
    double width = 0;
    const TStorageRange& glyphs = line->object.RunAt(0).storageRange;
    for (PLIndex i = 0; i < glyphs.Length(); ++i) width += glyphs.AdvanceWidthAt(i);
    EXPECT_DOUBLE_EQ(line->object.Width(), width) << c.why;
  }
  const auto vertical = PLDictionary::Make({{kQLFontAttributeName, font},
                                            {kQLGlyphInfoAttributeName, PLObjectOf(info)},
                                            {kQLVerticalFormsAttributeName, kPLBooleanTrue}});
  EXPECT_EQ(GlyphsOf(LineOf(u"ab", vertical)->object), "0-2: 4") << "in a copy of the font";
}

TEST(GlyphEncoding, TellsNothingOfTextWithImposedGlyphs) {
  const struct {
    const char* font;
    std::u16string text;
    PLRange hidden;
  } kCases[] = {
      {"DejaVuSans", u"cafe\u0301 x\u0327\u030C", {0, 9}},
      {"DejaVuSans", u"cafe\u0301", {0, 4}},
      {"NotoSansThai-Regular", u"คำ", {0, 2}},
      {"NotoSansTamil-Regular", u"கோ", {0, 2}},
      {"NotoSansHebrew-Regular", u"שִׁa", {0, 3}},
  };
  for (const auto& [font, text, hidden] : kCases) {
    constexpr int32_t kBullet = 5;  // any glyph will do
    const auto string = TextIn(font, text);
    string->setAttribute(hidden, kQLImposedGlyphAttributeName, PLNumber::Make(kBullet));
    const auto line = LineOf(string);
    PLIndex count = 0;
    for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
      const TStorageRange& glyphs = line->object.RunAt(i).storageRange;
      for (PLIndex glyph = 0; glyph < glyphs.Length(); ++glyph) {
        if (!hidden.contains(glyphs.StringIndexAt(glyph))) continue;
        EXPECT_EQ(glyphs.GlyphAt(glyph), kBullet) << PLEncodeUTF8(text);
        EXPECT_GT(glyphs.AdvanceWidthAt(glyph), 0) << PLEncodeUTF8(text);
        ++count;
      }
    }
    EXPECT_EQ(count, hidden.length) << PLEncodeUTF8(text);
  }
}

TEST(GlyphEncoding, MeasuresBracketsThatAreTurnedRound) {
  const auto font = FontOf(FaceWith({{0x5D0, 3}, {'(', 5}, {')', 2}}), 20);
  const auto turned = LineOf(u"\u05D0(", InFont(font));
  EXPECT_EQ(GlyphsOf(turned->object), "0-2: 2 3");
  EXPECT_NE(LineOf(u"(", InFont(font))->object.Width(), LineOf(u")", InFont(font))->object.Width());
  EXPECT_DOUBLE_EQ(turned->object.Width(), turned->object.RunAt(0).storageRange.Width());
}

TEST(GlyphEncoding, MeasuresInTheRenderingStyleOfTheText) {
  constexpr int32_t kUnfitted = 1, kFractions = 4;
  const auto widthIn = [](int32_t style) {
    const auto attributes = PLDictionary::Make(
        {{kQLFontAttributeName, DejaVuSans(10)}, {kQLRenderingStyleAttributeName, PLNumber::Make(style)}});
    return LineOf(u"aя", attributes)->object.Width();
  };
  EXPECT_DOUBLE_EQ(widthIn(kUnfitted | kFractions), LineOf(u"aя", InFont(DejaVuSans(10)))->object.Width());
  EXPECT_EQ(widthIn(kUnfitted), 12);  // 6.13 and 6.01, each as whole points
}

// Words that are Urdu and not Arabic, in a font of the user interface.
TEST(GlyphEncoding, SetsUrduInItsOwnStyle) {
  SetFeatureEnabled("KnownUrduSequencesAltUIFont", true);
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("en"), PLSTR("ur-Aran-PK"), PLSTR("ar")}));
  WWSetKnownUrduSequences({u"کو", u"ہے"});
  const auto url = PLURL::MakeWithPath("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const auto face = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  const auto ofInterface = TPLBase_NEW<QLFont>(
      TPLBase_NEW<QLFontDescriptor>(face.get(), uint32_t(kDescriptorSystemUI)).get(), 20.0, nullptr, nullptr);
  const struct {
    TPLRef<QLFont> font;
    const char16_t* text;
    const char* urdu;  // the characters in the other font
  } cases[] = {
      {ofInterface, u"a کو ہے b کو", "2-7 10-12"},
      {ofInterface, u"a b", ""},
      {DejaVuSans(20), u"a کو b", ""},
  };
  for (const auto& [font, text, urdu] : cases) {
    const auto line = LineOf(text, InFont(font));
    std::string found;
    for (const TRun* run = line->object.FirstRun(); run; run = run->next) {
      const PLRange range = run->StringRange();
      if (Text(run->Font().GetBaseFont()->GetPostScriptName()) != "NotoNastaliqUrdu-Regular") continue;
      found +=
          (found.empty() ? "" : " ") + std::to_string(range.location) + "-" + std::to_string(range.end());
    }
    EXPECT_EQ(found, urdu) << PLEncodeUTF8(text);
  }
  SetFeatureEnabled("KnownUrduSequencesAltUIFont", false);
  PLLocaleSetPreferredLanguages(nullptr);
}

// Time grows with the length of the text and not faster, whatever it is made of.
TEST(GlyphEncoding, CopesWithStrangeText) {
  const auto attributes = InFont(DejaVuSans(20));
  const std::u16string units[] = {u"\u0301",  u"\n",     u"\t",  u"\xD83D", u"\uE000",
                                  u"a\uE000", u"\u00AD", u"漢b", u"😀"};
  for (const std::u16string& unit : units) {
    std::u16string text;
    for (int i = 0; i < 20'000; ++i) text += unit;
    const auto line = LineOf(text, attributes);
    PLIndex covered = 0;
    for (const TRun* run = line->object.FirstRun(); run; run = run->next) {
      ASSERT_EQ(run->StringRange().location, covered);
      covered = run->StringRange().end();
    }
    EXPECT_EQ(covered, PLIndex(text.size())) << PLEncodeUTF8(unit);
  }
}

TEST(GlyphEncoding, ChoosesTheFontsOfALine) {
  const struct {
    const char* font;
    std::u16string text;
    const PLString* language;
    const char* fonts;
    const char* why;
  } kCases[] = {
      {"NotoSans-Regular", u"骨直", PLSTR("ja"), "NotoSansCJKjp-Regular", "by language"},
      {"NotoSans-Regular", u"骨直", PLSTR("zh-Hant"), "NotoSansCJKtc-Regular", "by language"},
      {"NotoSans-Regular", u"\uEF00", nullptr, "Tailguard", "what DejaVu has for private use is its own"},
      {"NotoSans-Bold", u"ދިވެހި", nullptr, "NotoSansThaana-Bold", "a script that no list has"},
      {"NotoSansMono-Regular", u"ئۇيغۇرچە", nullptr, "NotoSansArabic-Regular", "a font with all of Arabic"},
      {"DejaVuSansMono", u"می\u200Cخ", nullptr, "DejaVuSansMono", "a joiner asks for no font"},
      {"LiberationSans", u"cafe\u0301", nullptr, "LiberationSans", "a mark of letters that it has"},
      {"LiberationSans", u"\u0438\u0306", nullptr, "LiberationSans", "likewise"},
      {"LiberationSerif", u"xa\u0951g", nullptr,
       "LiberationSerif NotoSerifDevanagari-Regular LiberationSerif", "a mark without its letter"},
      {"NotoSans-Regular", u"├─░", nullptr, "DejaVuSansMono", "no wider than letters"},
      {"NotoSans-Regular", u"├─░", PLSTR("ja"), "NotoSansCJKjp-Regular", "as wide as letters"},
      {"NotoSans-Regular", u"⌘⇧Ⅷ", nullptr, "NotoSansSymbols2-Regular NotoSansSymbols-Regular", "likewise"},
      {"NotoSans-Regular", u"試合\u26BD", PLSTR("ja"), "NotoSansCJKjp-Regular KestrelColorEmoji",
       "behind a word"},
      {"DejaVuSansMono", u"👨\u200D👩\u200D👧", nullptr, "KestrelColorEmoji", "but goes with its emoji"},
      {"NotoSansHebrew-Bold", u"\u2212$250", nullptr, "NotoSansTamil-Bold NotoSans-Bold",
       "signs decide only for themselves"},
      {"NotoSansArabic-Regular", u"[漢]", PLSTR("ja"),
       "NotoSans-Regular NotoSansCJKjp-Regular NotoSans-Regular", "brackets for each other"},
      {"NotoSans-Regular", u"♪音楽♪", nullptr, "NotoSansCJKsc-Regular",
       "signs look like those behind a word"},
      {"NotoSans-Regular", u"（♪）", nullptr, "NotoSansCJKsc-Regular", "and like full-width brackets"},
      {"NotoSans-Regular", u"集｛x｝", nullptr,
       "NotoSansCJKsc-Regular NotoSansMath-Regular NotoSans-Regular NotoSansMath-Regular",
       "but both braces are from one font"},
      {"NotoColorEmoji", u"a)", nullptr, "DejaVuSansMono", "and no font for Arabic"},
  };
  for (const auto& [font, text, language, fonts, why] : kCases) {
    const auto line = LineOf(TextIn(font, text, language));
    std::string found;
    for (PLIndex i = 0; i < line->object.RunCount(); ++i)
      found += (i ? " " : "") + Text(line->object.RunAt(i).Font().GetBaseFont()->GetPostScriptName());
    EXPECT_EQ(found, fonts) << why;
  }
}

TEST(GlyphEncoding, ObeysJoinersThatTheFontLacks) {
  const struct {
    const char* font;
    std::u16string text;
    const char* glyphs;
  } kCases[] = {
      {"DejaVuSansMono", u"می\u200Cخ", "uni062E uniFBFD uniFEE3"},
      {"DejaVuSansMono", u"ب\u200D", "uniFE91"},
      {"DejaVuSansMono", u"ل\u200Cا", "uni0627 uni0644"},
      {"DejaVuSerif", u"f\u200Ci", "f i"},
      {"DejaVuSerif", u"f\u200Di", "fi"},
  };
  for (const auto& [name, text, glyphs] : kCases) {
    const auto font = PLAdopt(QLFontCreateWithName(String(name), 10, nullptr));
    std::map<char32_t, uint16_t> characters;
    for (const char16_t character : std::u16string_view(u" fiمیخبلا"))
      QLFontGetGlyphsForCharacters(font, &character, &characters[character], 1);
    std::error_code error;
    const auto file = ReadFile(std::string("/usr/share/fonts/truetype/dejavu/") + name + ".ttf", error);
    const auto data = PLMake<PLData>(FontWithTables(file, {{Tag("cmap"), CharacterMapTable(characters)}}));
    const auto face =
        PLMake<TBaseFont>(DRFontCreateFontsFromData(data).at(0), TBaseFont::is_unregistered_t());
    EXPECT_EQ(NamesOf(LineOf(text, InFont(FontOf(face, 10)))->object), glyphs);
  }
  EXPECT_EQ(QLLineGetGlyphCount(LineOf(TextIn("DejaVuSansMono", u"👨\u200D👩\u200D👧"))), 1);
}

}  // namespace
