#include <gtest/gtest.h>
#include <quillet/QLFontDescriptor.h>

#include <chrono>
#include <thread>

#include "fontdiscovery/TDescriptorSource.h"
#include "platform/plinth/PLUnicode.h"
#include "support/Fonts.h"

namespace {

// These tests ask for fonts of the packages that ./dev installs.
TPLRef<QLFont> Named(const char* name) {
  return PLAdopt(QLFontCreateWithName(PLString::MakeASCII(name), 14, nullptr));
}

std::string NameOf(const QLFont* font) {
  return font ? Text(font->object.GetBaseFont()->GetPostScriptName()) : "none";
}

TEST(FallbackFonts, ServeEachPieceOfMixedText) {
  const auto latin = Named("NotoSans-Regular"), serif = Named("NotoSerif-Bold");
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

// Whatever the lists leave out, the search through all fonts finds.
TEST(FallbackFonts, ShowEveryCharacterThatAnInstalledFontHas) {
  PLMutableCharacterSet all;
  const auto fonts = TDescriptorSource().CopyAllDescriptorsInternal(0, nullptr);
  for (PLTypeRef font : *fonts)
    all.add(*PLCast<QLFontDescriptor>(font)->object.GetBaseFont()->CopyCharacterSet());
  ASSERT_GT(all.count(), 50000);
  const auto latin = Named("NotoSans-Regular");
  std::string missing;
  all.forEachRange([&](char32_t first, char32_t last) {
    for (char32_t character = first; character <= last; ++character) {
      if (character >= 0xE000 && character <= 0xF7FF) continue;
      char16_t units[2];
      const auto count = PLIndex(PLEncodeUTF16(character, units));
      const auto font = PLAdopt(QLFontCreateForCharacters(latin, units, count, nullptr));
      if (!font || QLFontIsTailguard(font)) missing += PLEncodeUTF8({units, size_t(count)}) + " ";
    }
  });
  EXPECT_EQ(missing, "");
}

}  // namespace
