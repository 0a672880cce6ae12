// The picture of the README: justified columns in several scripts, emoji, and vertical Japanese with ruby.
#include "Shorthand.h"

namespace {

// Gives the whole text one font, one paragraph style and one language. The result is still
// mutable, which JapaneseWithRuby uses to add attributes to single stretches.
auto Paragraph(const char* utf8, const char* fontName, double size, const char* language, double lineHeight) {
  const auto text = Text(utf8, PLAdopt(QLFontCreateWithName(String(fontName), size, nullptr)));
  const auto alignment = QLTextAlignment::Justified;
  // Each setting holds the size and the address of a value, so the values must be named variables
  // that are alive when the style is created, and each size must fit the variable's type. Equal
  // minimum and maximum heights give lines the same pitch, whatever the font's own metrics are.
  const QLParagraphStyleSetting settings[] = {
      {QLParagraphStyleSpecifier::Alignment, sizeof alignment, &alignment},
      {QLParagraphStyleSpecifier::MinimumLineHeight, sizeof lineHeight, &lineHeight},
      {QLParagraphStyleSpecifier::MaximumLineHeight, sizeof lineHeight, &lineHeight}};
  const PLRange all{0, PLAttributedStringGetLength(text)};
  // The 3 is the number of entries in settings and has to change with them.
  PLAttributedStringSetAttribute(text, all, kQLParagraphStyleAttributeName,
                                 PLAdopt(QLParagraphStyleCreate(settings, 3)));
  PLAttributedStringSetAttribute(text, all, kQLLanguageAttributeName, String(language));
  return text;
}

// Lays the text out inside rect, given in page points with the origin at the bottom left.
// isVertical steers two separate settings, one for the typesetter and one for the frame, and they
// have to agree.
void Draw(PLAttributedStringRef text, DRRect rect, DRContextRef context, bool isVertical = false) {
  const auto options =
      Dictionary({{kQLTypesetterOptionVerticalLayout, isVertical ? kPLBooleanTrue : kPLBooleanFalse}});
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(text, options));
  const auto progression = isVertical ? kQLFrameProgressionRightToLeft : kQLFrameProgressionTopToBottom;
  // Dictionaries hold objects, so the enumeration value is wrapped in a number first.
  const auto attributes =
      Dictionary({{kQLFrameProgressionAttributeName, PLAdopt(PLNumberCreateWithInteger(progression))}});
  // Built from the typesetter rather than from the text, because the typesetter carries the
  // vertical layout option.
  const auto framesetter = PLAdopt(QLFramesetterCreateWithTypesetter(typesetter));
  QLFrameDraw(PLAdopt(QLFramesetterCreateFrame(framesetter, {}, PLAdopt(DRPathCreateWithRect(rect, nullptr)),
                                               attributes)),
              context);
}

// A line height of 36 for 18 point text leaves room beside the characters for the ruby.
auto JapaneseWithRuby() {
  const auto text = Paragraph(
      "すべての人間は、生まれながらにして自由であり、かつ、尊厳と権利とについて平等である。（昭和23年）",
      "NotoSerifCJKjp-Regular", 18, "ja", 36);
  // Indexes of the words in the string above, in UTF-16 units: 人間 starts at 4, after the four
  // units of すべての. A change to the text shifts them, and the readings would then stand beside the
  // wrong characters.
  const std::pair<PLIndex, const char*> readings[] = {
      {4, "にんげん"}, {17, "じゆう"}, {26, "そんげん"}, {36, "びょうどう"}};
  for (const auto& [base, reading] : readings) {
    const auto ruby = PLAdopt(QLRubyAnnotationCreateWithAttributes(
        QLRubyAlignment::Auto, QLRubyOverhang::Auto, QLRubyPosition::Before, String(reading), nullptr));
    // The length is fixed at 2 because each of the four words has two characters. A word of
    // another length would need its own length in the table.
    PLAttributedStringSetAttribute(text, {base, 2}, kQLRubyAnnotationAttributeName, ruby);
  }
  // Units 45 and 46 are the digits of 昭和23年. One range over both sets them side by side as a group
  // instead of one below the other.
  PLAttributedStringSetAttribute(text, {45, 2}, kQLHorizontalInVerticalFormsAttributeName,
                                 PLAdopt(PLNumberCreateWithInteger(2)));
  return text;
}

}  // namespace

int main(int argc, char** argv) {
  // The page is measured in points, and the bitmap has two pixels for each: 800 by 390 becomes
  // 1600 by 780. Page, bitmap and scale have to change together.
  constexpr DRRect kPage{{0, 0}, {800, 390}};
  const auto context = PLAdopt(DRBitmapContextCreate(1600, 780));
  DRContextScaleCTM(context, 2, 2);
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 0.995, 0.98, 1)));
  DRContextFillRect(context, kPage);

  // The title's box reaches from 314 to 366, above the two rows of paragraphs at 160 to 300 and 16
  // to 156.
  Draw(Paragraph("Hello 👋🏽 Γειά σου 🌍 안녕 🥳", "NotoSerif-Bold", 32, "en",
                 48),
       {{28, 314}, {570, 52}}, context);
  Draw(Paragraph(
           "All human beings are born free and equal in dignity and rights. They are endowed with reason and "
           "conscience and should act towards one another in a spirit of brotherhood.",
           "NotoSerif-Regular", 15, "en", 23),
       {{28, 160}, {270, 140}}, context);
  // The second column starts at 326, which is 28 points after the first one ends at 28 + 270 =
  // 298.
  Draw(Paragraph(
           "يولد جميع الناس أحرارًا متساوين في الكرامة والحقوق. وقد وهبوا عقلاً وضميرًا وعليهم أن يعامل بعضهم "
           "بعضًا بروح الإخاء.",
           "NotoNaskhArabic-Regular", 19, "ar", 30),
       {{326, 160}, {270, 140}}, context);
  Draw(Paragraph("सभी मनुष्यों को गौरव और अधिकारों के मामले में जन्मजात स्वतन्त्रता और समानता प्राप्त है। उन्हें बुद्धि और "
                 "अन्तरात्मा की देन प्राप्त है और परस्पर उन्हें भाईचारे के भाव से बर्ताव करना चाहिये।",
                 "NotoSerifDevanagari-Regular", 15, "hi", 26),
       {{28, 16}, {270, 140}}, context);
  Draw(Paragraph(
           "เราทุกคนเกิดมาอย่างอิสระ เราทุกคนมีความคิดและความเข้าใจเป็นของเราเอง เราทุกคนควรได้รับการปฏิบัติในทางเดียวกัน",
           "NotoSerifThai-Regular", 17, "th", 30),
       {{326, 16}, {270, 140}}, context);
  // At 36 points for a column, the width of 150 has room for four. The box starts at 624, again 28
  // points after its neighbour ends at 596.
  Draw(JapaneseWithRuby(), {{624, 44}, {150, 306}}, context, true);
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), argc > 1 ? argv[1] : "showcase.png")
             ? 0
             : 1;
}
