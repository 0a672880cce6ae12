/*
 * Checks what layout learns about characters before shaping: glyph, advance and property flags.
 * The same facts are reached by several ways, namely a cache that belongs to the face and works in
 * font units, a classifier that corrects arrays already filled for running text, and a Latin cache
 * that belongs to a font and is scaled to its size. The tests hold these ways to the same rules
 * for spaces, deleted characters and surrogate pairs. The last one fills the caches from many
 * threads at once.
 */
#include <gmock/gmock.h>
#include <quillet/QLFont.h>

#include <numeric>
#include <thread>

#include "faces/CharacterClassifier.h"
#include "faces/TBMPDataCache.h"
#include "faces/VisibleFormatters.h"
#include "fonts/TASCIIDataCache.h"
#include "support/Fonts.h"

namespace {

// What layout is told of characters, as a page of the cache has them.
TEST(CharacterCaches, DescribeCharacters) {
  // Several characters share glyph 4, which is 500 units wide. An expected advance of 0 for one of
  // them therefore comes from the rules for that character and not from the font.
  const auto face = FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable({{' ', 1},
                                                                               {'A', 2},
                                                                               {0xAD, 4},
                                                                               {0x300, 4},
                                                                               {0x5D0, 2},
                                                                               {0x1161, 4},
                                                                               {0x200D, 4},
                                                                               {0x2029, 4},
                                                                               {0x3000, 4},
                                                                               {0x1F600, 5}})}});
  struct Case {
    char32_t character;
    uint16_t glyph;
    double advance;
    uint32_t props;
    const char* why;
  };
  // The flags are compared whole, so a row also says which flags must be absent. A deleted
  // character has kNoGlyph, which is not the same as glyph 0: glyph 0 is drawn as a box 500 units
  // wide, while kNoGlyph takes no room.
  const Case cases[] = {
      {'A', 2, 600, 0, "a letter"},
      {'B', 0, 500, 0, "an unknown letter is as wide as the box that stands for it"},
      {' ', 1, 250, kCharacterIsWhitespace, "a space"},
      {'\t', 1, 0, kCharacterIsWhitespace | kCharacterIsTab, "a tab"},
      {'\v', 1, 0, kCharacterIsWhitespace | kCharacterBreaksLine, "unmapped, but shown as a space"},
      {0x2029, 4, 0, kCharacterIsWhitespace | kCharacterBreaksLine, "the end of a paragraph"},
      {0x3000, 4, 500, kCharacterIsWhitespace, "a wide space"},
      {0x07, kNoGlyph, 0, kCharacterIsDeleted, "a control"},
      {0xAD, kNoGlyph, 0, kCharacterIsDeleted, "a soft hyphen, though the font has it"},
      {0x200B, kNoGlyph, 0, kCharacterIsDeleted, "not to be shown"},
      {0x200C, kNoGlyph, 0, kCharacterIsDeleted, "a joiner that the font lacks asks for no other font"},
      {0x200D, 4, 500, 0, "a joiner"},
      {0x300, 4, 500, kCharacterIsMark, "a mark"},
      {0x5D0, 2, 600, kCharacterIsRightToLeft, "a Hebrew letter"},
      {0x1161, 4, 500, kCharacterConjoins, "a Hangul vowel"},
      {0xD83D, 0, 500, 0, "half a pair"},
      {0x1F600, 5, 1000, 0, "beyond the first plane"},
      {0xE0041, kNoGlyph, 0, kCharacterIsDeleted, "a tag, far beyond it"},
  };
  TBMPDataCache::Iterator cache(face->AcquireBMPDataCache());
  for (const Case& c : cases) {
    const CachedCharacter found = cache.GetDataForCharacter(c.character);
    EXPECT_EQ(found.glyph, c.glyph) << c.why;
    EXPECT_EQ(found.advance, c.advance) << c.why;
    EXPECT_EQ(found.props, c.props) << c.why;
  }
  // This lies just past the last code point, 0x10FFFF, and must be answered without reaching
  // outside the cache.
  EXPECT_EQ(cache.GetDataForCharacter(0x110000).advance, 0);
}

// In running text a pair has two slots, and the second one goes.
TEST(CharacterCaches, ClassifyRunningText) {
  const auto face = FixtureFace("Plain.ttf");
  struct Case {
    std::u16string text;
    uint32_t flags;
    std::vector<uint16_t> glyphs;
    // These are slots counted from the start of the arrays, not from the start of the text. Only
    // the second halves of pairs are listed: a selector that is deleted gets kNoGlyph but does not
    // appear here.
    std::vector<long> deleted;
    double width;  // of all slots, those of unmapped characters too
    bool presentationAware = false;
  };
  // None of these texts is plain enough to go without shaping, so each row expects this flag
  // besides its own.
  constexpr uint32_t kAlways = kEncodingNeedsShaping;
  // In the first row the text takes slots 10 to 13: A, the two halves of the emoji, and x. The
  // second half, slot 12, loses its glyph and is listed, and the width is 600 + 1000 + 0 + 500 =
  // 2100. In the second row the emoji is unknown, so both halves stay glyph 0 and count 500 each,
  // though slot 11 is listed all the same.
  const Case cases[] = {
      {u"A\U0001F600x", kAlways, {2, 5, kNoGlyph, 4}, {12}, 2100},
      {u"\U0001F601", kAlways | kEncodingHasUnmapped, {0, 0}, {11}, 1000},
      {u"\U000E0041x", kAlways | kEncodingHasDeleted, {kNoGlyph, kNoGlyph, 4}, {11}, 500},
      {u"A\x301", kAlways | kEncodingHasMarks | kEncodingHasUnmapped, {2, 0}, {}, 1100},
      {u"A\x5D0", kAlways | kEncodingHasRightToLeft | kEncodingHasUnmapped, {2, 0}, {}, 1100},
      {u"A\xFE0F", kAlways | kEncodingHasDeleted, {2, kNoGlyph}, {}, 600},
      {u"A\xFE0F", kAlways | kEncodingHasUnmapped, {2, 0}, {}, 1100, true},
      {u"A\xFE0E", kAlways | kEncodingHasDeleted, {2, kNoGlyph}, {}, 600, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(PLString::Make(c.text)->utf8());
    constexpr long kFirst = 10;  // slot, since other text came before
    std::vector<uint16_t> glyphs(kFirst + c.text.size());
    std::vector<double> advances(glyphs.size());
    std::vector<uint32_t> props(glyphs.size());
    // The order matters: the glyphs come first, the advances are looked up from them, and the
    // classifier then corrects both in place and fills in the flags.
    face->GetGlyphsForCharacters(c.text.data(), &glyphs[kFirst], long(c.text.size()));
    face->GetUnscaledAdvances(&glyphs[kFirst], &advances[kFirst], AdvanceStride::Widths, long(c.text.size()));
    // The classifier gets the arrays from their beginning, while the text starts at kFirst. That
    // is why Classify is told the slot and why the deleted slots include it.
    CharacterClassifier classifier(*face,
                                   {glyphs.data(), advances.data(), AdvanceStride::Widths, props.data()},
                                   CharacterClassifier::Pairs::Split, c.presentationAware);
    EXPECT_EQ(classifier.Classify(c.text, kFirst), c.flags);
    EXPECT_EQ(std::vector(glyphs.begin() + kFirst, glyphs.end()), c.glyphs);
    EXPECT_EQ(std::vector(classifier.DeletedSlots().begin(), classifier.DeletedSlots().end()), c.deleted);
    // The sum takes in the ten slots in front as well. They started as zero, so it would also show
    // an advance written too early.
    EXPECT_EQ(std::accumulate(advances.begin(), advances.end(), 0.0), c.width);
  }
}

TEST(CharacterCaches, HaveLatinTextReady) {
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
  const uint16_t* glyphs = nullptr;
  const double* advances = nullptr;
  ASSERT_TRUE(QLFontGetLatin1GlyphsAndAdvanceWidths(font, &glyphs, &advances));
  const auto at = [&](char16_t c) {
    return std::pair(glyphs[TASCIIDataCache::IndexOf(c)], advances[TASCIIDataCache::IndexOf(c)]);
  };
  // The space is 250 units wide and A is 600, which at size 10 gives 2.5 and 6.
  EXPECT_EQ(at(' '), std::pair(uint16_t(1), 2.5));
  EXPECT_EQ(at('A'), std::pair(uint16_t(2), 6.0));
  // The no-break space has the glyph and width of the space, while the soft hyphen below has
  // neither glyph nor width.
  EXPECT_EQ(at(0xA0), std::pair(uint16_t(1), 2.5));
  EXPECT_EQ(at(0xAD), std::pair(kNoGlyph, 0.0));
  // Characters from 0x80 on are not all in the cache, so an index has to be compared with kNone
  // before it is used.
  EXPECT_EQ(TASCIIDataCache::IndexOf(0x80), TASCIIDataCache::kNone);
  const TASCIIDataCache& cache = font->object.InitASCIIDataCache();
  // The public function hands out the cache's own arrays, not copies. The pointers are therefore
  // good only as long as the cache is.
  EXPECT_EQ(cache.Glyphs().data(), glyphs);
  EXPECT_EQ(cache.InitProps()[TASCIIDataCache::IndexOf(0xAD)], kCharacterIsDeleted);
  EXPECT_TRUE(cache.InitProps()[TASCIIDataCache::IndexOf(0xA0)] & kCharacterIsWhitespace);
  // Entry 0 is the tab, which is shown with the glyph of the space. Entry 2 breaks the line
  // instead of being a tab.
  EXPECT_EQ(cache.InitC0Whitespace()[0].glyph, 1);
  EXPECT_EQ(cache.InitC0Whitespace()[0].props, kCharacterIsWhitespace | kCharacterIsTab);
  EXPECT_EQ(cache.InitC0Whitespace()[2].props, kCharacterIsWhitespace | kCharacterBreaksLine);
  EXPECT_FALSE(QLFontGetLatin1GlyphsAndAdvanceWidths(nullptr, &glyphs, &advances));
}

// Short ranges are measured, long ones come from the cache: both say the same.
TEST(CharacterCaches, GiveRangesOfCharactersAtOnce) {
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
  std::vector<uint16_t> glyphs(0x400);
  std::vector<DRSize> advances(0x400);
  ASSERT_TRUE(QLFontGetGlyphsAndAdvancesForCharacterRange(font, glyphs.data(), advances.data(), {0, 0x400}));
  // This is the Greek capital Alpha, which the fixture maps to the glyph of the Latin A.
  EXPECT_EQ(glyphs[0x391], 2);
  EXPECT_DOUBLE_EQ(advances[0x391].width, 6);
  uint16_t glyph;
  DRSize advance;
  for (const char16_t c : {u' ', u'A', u'~'}) {
    ASSERT_TRUE(QLFontGetGlyphsAndAdvancesForCharacterRange(font, &glyph, &advance, {c, 1}));
    EXPECT_EQ(glyph, glyphs[c]);
    EXPECT_DOUBLE_EQ(advance.width, advances[c].width);
  }
  // A range that starts below zero is refused as a whole.
  EXPECT_FALSE(QLFontGetGlyphsAndAdvancesForCharacterRange(font, &glyph, &advance, {-1, 1}));
}

TEST(CharacterCaches, KeepFormattersThatFontsShapeWith) {
  const PLCharacterSet* formatters = _QLGetVisibleFormatterCharacterSet();
  for (const char32_t c : {0x180Bu, 0x200Du, 0x13430u, 0x600u}) {
    EXPECT_TRUE(IsVisibleFormatter(c)) << uint32_t(c);
    EXPECT_TRUE(formatters->contains(c)) << uint32_t(c);
  }
  EXPECT_TRUE(IsVisibleFormatter(0xE0061)) << "which flags are spelled with";
  // The tag characters are known to the function but are not in the public set, so the two cannot
  // stand in for each other.
  EXPECT_FALSE(formatters->contains(0xE0061));
  EXPECT_FALSE(IsVisibleFormatter(0x200B));
}

// Threads that start together on a face and a font that nobody has used.
TEST(CharacterCaches, ServeSeveralThreads) {
  for (int round = 0; round < 20; ++round) {
    const auto face = FixtureFace("Plain.ttf");
    const auto font = FontOf(face, 10);
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
      threads.emplace_back([&] {
        // Each thread has an iterator of its own. What they share is the cache behind it.
        TBMPDataCache::Iterator cache(face->AcquireBMPDataCache());
        // This asks for 64 characters spread from 0 to 0x1F80, so that the threads meet in many
        // places of the cache while it is being filled.
        for (char32_t c = 0; c < 0x2000; c += 0x80) cache.GetDataForCharacter(c);
        EXPECT_EQ(cache.GetDataForCharacter('A').glyph, 2);
        // The printable characters start at index 0 with the space, so A is at 0x41 - 0x20 = 33.
        EXPECT_EQ(font->object.InitASCIIDataCache().Advances()['A' - 0x20], 6);
        EXPECT_EQ(font->object.InitASCIIDataCache().InitProps()[0] & kCharacterIsWhitespace,
                  kCharacterIsWhitespace);
        EXPECT_NEAR(QLFontGetAscent(font), 8, 1e-3);
        EXPECT_EQ(face->CharactersCovered(u"A", 1, nullptr), 1);
        uint16_t glyph;
        EXPECT_EQ(face->GetGlyphsForCharacters(u"\xA0", &glyph, 1), 1);
      });
    }
    for (std::thread& thread : threads) thread.join();
  }
}

}  // namespace
