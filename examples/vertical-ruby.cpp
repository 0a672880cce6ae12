// Sets Japanese in columns, with ruby and with digits that stand side by side.
#include <quillet/Quillet.h>

// The addresses of the two parameters serve as arrays of one element. The dictionary keeps its key
// and value alive, so a caller may pass a temporary object.
static auto DictionaryOf(PLTypeRef key, PLTypeRef value) {
  return PLAdopt(PLDictionaryCreate(&key, &value, 1));
}

int main(int argc, char** argv) {
  const char* const path = argc > 1 ? argv[1] : "vertical.png";
  const auto string = PLAdopt(PLStringCreateWithUTF8(
      "世界人権宣言は、昭和23年12月10日に採択された。\n"
      "すべての人間は、生まれながらにして自由であり、かつ、尊厳と権利とについて平等である。"
      "人間は、理性と良心とを授けられており、互いに同胞の精神をもって行動しなければならない。"));
  const auto name = PLAdopt(PLStringCreateWithUTF8("NotoSerifCJKjp-Regular"));
  const auto font = PLAdopt(QLFontCreateWithName(name, 24, nullptr));
  const double pitch = 46;  // the same for columns with and without ruby
  // Both settings point to pitch, which therefore has to be a variable of type double that is
  // alive when the style is created.
  const QLParagraphStyleSetting settings[] = {
      {QLParagraphStyleSpecifier::MinimumLineHeight, sizeof pitch, &pitch},
      {QLParagraphStyleSpecifier::MaximumLineHeight, sizeof pitch, &pitch}};
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  const PLRange all{0, PLAttributedStringGetLength(text)};
  PLAttributedStringSetAttribute(text, all, kQLFontAttributeName, font);
  PLAttributedStringSetAttribute(text, all, kQLParagraphStyleAttributeName,
                                 PLAdopt(QLParagraphStyleCreate(settings, 2)));

  // Ranges count UTF-16 units from the start of the whole string, and the line break counts as
  // one: it is unit 26, so the second paragraph starts at 27 and its 人間 at 31. Any edit of the
  // text shifts the ranges behind it. The range of 授 has length 1, as the reading covers that
  // character alone and not the kana after it.
  const struct {
    PLRange base;
    const char* reading;
  } readings[] = {{{8, 2}, "しょうわ"},  {{20, 2}, "さいたく"},   {{31, 2}, "にんげん"},
                  {{53, 2}, "そんげん"}, {{63, 2}, "びょうどう"}, {{73, 2}, "りせい"},
                  {{80, 1}, "さず"},     {{91, 2}, "どうほう"}};
  for (const auto& [base, reading] : readings) {
    const auto ruby = PLAdopt(QLRubyAnnotationCreateWithAttributes(
        QLRubyAlignment::Auto, QLRubyOverhang::Auto, QLRubyPosition::Before,
        PLAdopt(PLStringCreateWithUTF8(reading)), nullptr));
    PLAttributedStringSetAttribute(text, base, kQLRubyAnnotationAttributeName, ruby);
  }
  // Starts of the pairs 23, 12 and 10 in the date. Each pair gets a range of its own, so that its
  // two digits form one group.
  for (const PLIndex digits : {10, 13, 16})
    PLAttributedStringSetAttribute(text, {digits, 2}, kQLHorizontalInVerticalFormsAttributeName,
                                   PLAdopt(PLNumberCreateWithInteger(2)));

  // It takes both: the typesetter stands the glyphs upright, and the frame turns the lines.
  const auto options = DictionaryOf(kQLTypesetterOptionVerticalLayout, kPLBooleanTrue);
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(text, options));
  const auto framesetter = PLAdopt(QLFramesetterCreateWithTypesetter(typesetter));
  const auto attributes = DictionaryOf(kQLFrameProgressionAttributeName,
                                       PLAdopt(PLNumberCreateWithInteger(kQLFrameProgressionRightToLeft)));
  // Room for 8 columns, each 384 / 24 = 16 characters long. The first paragraph takes 23 places,
  // as its digit pairs count once, and so 2 columns. The second has 85 characters and takes 6.
  const auto columns = PLAdopt(DRPathCreateWithRect({{20, 20}, {8 * pitch, 384}}, nullptr));
  const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {}, columns, attributes));

  // The size follows from the columns and 20 points around them: 8 * 46 + 40 = 408 and 384 + 40 =
  // 424. With another pitch or column count these numbers have to change too, here and in the fill
  // below.
  const auto context = PLAdopt(DRBitmapContextCreate(408, 424));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, {{0, 0}, {408, 424}});
  QLFrameDraw(frame, context);
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), path) ? 0 : 1;
}
