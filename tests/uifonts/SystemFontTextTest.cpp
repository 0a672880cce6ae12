// Text of many scripts in the system font, from characters to ink.
#include <gtest/gtest.h>
#include <plinth/PLAttributedString.h>
#include <quillet/QLFontManager.h>
#include <quillet/QLSystemFont.h>
#include <quillet/QLTextStyle.h>

#include <thread>

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLLog.h"
#include "support/CairoLeaks.h"
#include "support/Canvas.h"
#include "support/Documents.h"
#include "support/Frames.h"
#include "support/Lines.h"
#include "support/OnlyDejaVu.h"

namespace {

struct ScriptSample {
  const char *language, *text;
  const char* font;     // that shows its first character
  const char* without;  // the same with only DejaVu
};
constexpr ScriptSample kScriptSamples[] = {
    {"en", "Waffles for the whole office today", ".ZRKX-Regular", ".ZRKX-Regular"},
    {"vi", "Tiếng Việt ở Ẩn Độ và Nguyễn Huệ", ".ZRKX-Regular", ".ZRKX-Regular"},
    {"ar", "أهلا وسهلا بكم في عالم الخطوط الجميلة", ".ZRArabic-Regular", ".ZRKX-Regular"},
    {"hi", "हिन्दी में विश्व की स्थिति और ऊँचे वृक्ष", "NotoSansDevanagariUI-Regular", "Tailguard"},
    {"km", "ឯកសារនៅក្នុងថតនេះត្រូវបានលុបចោលអស់ហើយ", ".ZRKhmer-Regular", "Tailguard"},
    {"th", "ผู้ใหญ่ที่นี่ปั้นตุ๊กตาให้ญี่ปุ่นทั้งวันทั้งคืน", ".ZRThai-Regular", "Tailguard"},
    {"ja", "今日は良い天気ですね。散歩に行こう。", ".ZRJapanese-Regular", "Tailguard"},
    {"en", "😀😀😀😀😀😀😀😀😀😀😀😀", ".KestrelColorEmojiUI", ".ZRKXFallback-Regular"},
};

TPLRef<PLDictionary> InBodyOf(const char* language) {
  const auto descriptor =
      PLAdopt(QLFontDescriptorCreateWithTextStyle(kQLUIFontTextStyleBody, nullptr, String(language)));
  return With({{kQLFontAttributeName, PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 20, nullptr))},
               {kQLLanguageAttributeName, String(language)}});
}

// On white paper, from the upper left: emoji are not black.
std::vector<uint8_t> DarknessOf(const Canvas& canvas) {
  const auto image = canvas.context->copyImage();
  const auto surface = image->surface();
  std::vector<uint8_t> darkness;
  for (int y = 0; y < image->height(); ++y) {
    const uint8_t* bgra =
        cairo_image_surface_get_data(surface.get()) + y * cairo_image_surface_get_stride(surface.get());
    for (int x = 0; x < image->width(); ++x, bgra += 4)
      darkness.push_back(uint8_t(bgra[3] - (11 * bgra[0] + 59 * bgra[1] + 30 * bgra[2]) / 100));
  }
  return darkness;
}

void ExpectShapedBrokenAndDrawn(const ScriptSample& sample, const char* firstFont) {
  SCOPED_TRACE(sample.text);
  const auto string = String(sample.text);
  const auto text = PLAdopt(PLAttributedStringCreate(string, InBodyOf(sample.language)));
  constexpr double kWidth = 130, kHeight = 300;
  const auto frame = FrameOf(text, RectPath({{10, 0}, {kWidth, kHeight}}));
  EXPECT_EQ(QLFrameGetVisibleStringRange(frame).length, string->length());
  const auto& origins = frame->object.LineOrigins();
  ASSERT_GT(origins.size(), 1u);

  double bottomOfLast = kHeight;
  for (size_t i = 0; i < origins.size(); ++i) {
    const QLLine* line = frame->object.GetLineAtIndex(PLIndex(i));
    EXPECT_LE(QLLineGetBoundsWithOptions(line, kQLLineBoundsNoTrailingWhitespace).size.width, kWidth);
    for (PLIndex k = 0; k < line->object.RunCount(); ++k) {
      const TRun& run = line->object.RunAt(k);
      if (run.StringRange().location == 0) {
        EXPECT_EQ(Text(run.Font().GetBaseFont()->GetPostScriptName()), firstFont);
      }
      for (PLIndex glyph = 0; glyph < run.GlyphCount(); ++glyph)
        EXPECT_NE(run.storageRange.GlyphAt(glyph), 0);
    }
    // Neither the frame's edge nor the line above cuts into the ink.
    const DRRect ink = QLLineGetImageBounds(line, nullptr);
    EXPECT_LE(origins[i].y + ink.origin.y + ink.size.height, bottomOfLast) << "line " << i;
    bottomOfLast = origins[i].y + ink.origin.y;
  }

  const Canvas picture(150, PLIndex(kHeight));
  auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 150, kHeight));
  QLFrameDraw(frame, picture.context);
  {
    const KnownCairoLeak leak;  // of the axes of each variable font that it embeds
    QLFrameDraw(frame, document);
    document = nullptr;
  }
  const auto withoutSpaces = [](std::string spaced) {
    std::erase(spaced, ' ');
    return spaced;
  };
  EXPECT_EQ(withoutSpaces(TextOfDocument(PathOfDocument())), withoutSpaces(sample.text));
  // The PDF renderer stretches images to whole pixels.
  const bool hasImages = firstFont == std::string(".KestrelColorEmojiUI");
  EXPECT_LT(Difference(InkOfDocument(PathOfDocument()), DarknessOf(picture)), hasImages ? 0.5 : 0.35);
}

TEST(SystemFontText, EveryScriptIsShapedBrokenAndDrawn) {
  for (const ScriptSample& sample : kScriptSamples) ExpectShapedBrokenAndDrawn(sample, sample.font);

  // Letters join and conjuncts form as they do in the fallback fonts themselves.
  for (const ScriptSample& sample : {kScriptSamples[2], kScriptSamples[3]}) {
    const auto text = String(sample.text);
    const auto word = text->view().substr(0, text->view().find(u' '));
    const auto own =
        PLAdopt(QLFontCreateWithNameAndOptions(String(sample.font), 20, nullptr, kQLFontOptionSystemUI));
    EXPECT_EQ(GlyphsOf(LineOf(word, InBodyOf(sample.language))->object),
              GlyphsOf(LineOf(word, InFont(own))->object));
  }
}

TEST(SystemFontText, DejaVuAloneIsEnough) {
  InstallOnlyDejaVu();
  for (const ScriptSample& sample : kScriptSamples) {
    // Only a script that no installed font has is worth a message.
    const bool isMissing = sample.without == std::string("Tailguard");
    PLLogSetSink([=](PLLogLevel, const std::string& message) { EXPECT_TRUE(isMissing) << message; });
    ExpectShapedBrokenAndDrawn(sample, sample.without);
  }

  // Where no font has an emoji, a sign of the text's own font stands for it.
  const auto signs = LineOf(u"👍❤️", InFont(DejaVuSans(20)));
  EXPECT_EQ(Text(signs->object.RunAt(1).Font().GetBaseFont()->GetPostScriptName()), "DejaVuSans");

  // The system font itself has Arabic letters then, and must join them.
  const auto menu = PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontMenuItem, 20, nullptr));
  for (const auto& attributes : {InBodyOf("ar"), InFont(menu)})
    EXPECT_EQ(GlyphsOf(LineOf(u"سلام", attributes)->object),
              GlyphsOf(LineOf(u"سلام", InFont(DejaVuSans(20)))->object));
}

TEST(SystemFontText, FallbackFontsHaveTheWeightOfTheSystemFont) {
  const auto fontOf = [](std::u16string_view text, QLFontUIFontType type) {
    const auto font = PLAdopt(QLFontCreateUIFontForLanguage(type, 13, nullptr));
    return Text(LineOf(text, InFont(font))->object.RunAt(0).Font().GetBaseFont()->GetPostScriptName());
  };
  EXPECT_EQ(fontOf(u"ไทย", kQLUIFontSystemEmphasized), ".ZRThai-Bold");
  EXPECT_EQ(fontOf(u"שלום", kQLUIFontSystemMedium), "NotoSansHebrew-Regular")
      << "there is only a bold one too";
}

TEST(SystemFontText, KeepsRowsOfLabelsLow) {
  const auto heightOf = [](std::u16string_view text, const PLString* design, double weight = 0) {
    const auto traits = PLDictionary::Make(
        {{kQLFontUIFontDesignTrait, design}, {kQLFontWeightTrait, PLNumber::Make(weight)}});
    const auto descriptor =
        PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make({{kQLFontTraitsAttribute, traits}})));
    double ascent, descent;
    QLLineGetTypographicBounds(
        LineOf(text, InFont(PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 10, nullptr)))), &ascent,
        &descent, nullptr);
    return ascent + descent;
  };
  const double plain = heightOf(u"Save", kQLFontUIFontDesignDefault);
  for (const auto* text : {u"⚙ Save", u"☑ Save", u"☰ Save", u"⋮ Save", u"C♯"}) {
    for (const double weight : {0.0, 0.4})
      EXPECT_EQ(heightOf(text, kQLFontUIFontDesignDefault, weight), plain) << PLString::Make(text)->utf8();
  }
  for (const auto* text : {u"قلم", u"မြန်မာ"})
    EXPECT_LT(heightOf(text, kQLFontUIFontDesignMonospaced), 14) << PLString::Make(text)->utf8();
}

TEST(SystemFontText, DoesNotMixAlphabetsWithinWords) {
  const auto rounded =
      PLAdopt(QLFontDescriptorCreateWithTextStyle(PLSTR("QLFontSystemUIRoundedRegular"), nullptr, nullptr));
  const auto word = LineOf(u"απλός", InFont(PLAdopt(QLFontCreateWithFontDescriptor(rounded, 20, nullptr))));
  EXPECT_EQ(word->object.RunCount(), 1) << "the font has π alone";
}

TEST(SystemFontText, AVariationKeepsTheTextStyleAndItsLines) {
  const auto body = PLShare(InBodyOf("en")->value<QLFont>(kQLFontAttributeName));
  const auto descriptor = PLAdopt(QLFontCopyFontDescriptor(body));
  const auto heavier = PLAdopt(QLFontCreateWithFontDescriptor(
      PLAdopt(QLFontDescriptorCreateCopyWithVariation(descriptor, &kWeightAxis, 650)), 0, nullptr));
  const auto widthIn = [](const QLFont* font) {
    return QLLineGetTypographicBounds(LineOf(u"Weight", InFont(font)), nullptr, nullptr, nullptr);
  };
  EXPECT_GT(widthIn(heavier), widthIn(body));
  EXPECT_FALSE(PLEqual(heavier, body));
  EXPECT_TRUE(QLFontIsTextStyleFont(heavier));
  EXPECT_EQ(QLFontGetAscent(heavier) + QLFontGetLeading(heavier),
            QLFontGetAscent(body) + QLFontGetLeading(body));

  const auto attributes = PLAdopt(QLFontDescriptorCopyAttributes(PLAdopt(QLFontCopyFontDescriptor(heavier))));
  const auto again = PLAdopt(
      QLFontCreateWithFontDescriptor(PLAdopt(QLFontDescriptorCreateWithAttributes(attributes)), 0, nullptr));
  EXPECT_EQ(widthIn(again), widthIn(heavier));
}

TEST(SystemFontText, ThreadsAskWhileFontsAndLanguagesChange) {
  std::atomic<int> running = 8;
  std::vector<std::jthread> threads;
  for (int thread = 0, count = running; thread < count; ++thread) {
    threads.emplace_back([&, thread] {
      constexpr QLFontUIFontType kTypes[] = {kQLUIFontSystem, kQLUIFontSystemEmphasized,
                                             kQLUIFontSystemItalic, kQLUIFontMenuItem};
      for (int i = thread; i < thread + 30; ++i) {
        const ScriptSample& sample = kScriptSamples[size_t(i) % std::size(kScriptSamples)];
        const auto font = PLAdopt(
            QLFontCreateUIFontForLanguage(kTypes[i % 4], 20, i % 3 ? nullptr : String(sample.language)));
        EXPECT_TRUE(QLFontIsSystemUIFont(font));
        const auto scaled = PLMake<PLMutableDictionary>(InBodyOf(sample.language));
        scaled->set(kQLTextScaleAttributeName, kQLTextScaleSecondary);
        const auto line =
            LineOf(String(sample.text)->view(), i % 2 ? InFont(font) : TPLRef<PLDictionary>(scaled));
        EXPECT_GT(QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr), 100);
      }
      --running;
    });
  }
  const auto file = PLURL::MakeWithPath(TEST_FONTS "/Plain.ttf");
  constexpr const char* kLanguages[] = {"ar", "ja", "th", "en"};
  for (int i = 0; running && i < 200; ++i) {
    EXPECT_TRUE(QLFontManagerRegisterFontsForURL(file, kQLFontManagerScopeProcess, nullptr));
    PLLocaleSetPreferredLanguages(Strings({kLanguages[i % 4]}));
    EXPECT_TRUE(PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 0, nullptr)));
    EXPECT_TRUE(QLFontManagerUnregisterFontsForURL(file, kQLFontManagerScopeProcess, nullptr));
  }
}

}  // namespace
