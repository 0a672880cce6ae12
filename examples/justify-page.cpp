// Justifies three columns: Latin by its spaces, Arabic by kashidas, Japanese between its characters.
#include <quillet/Quillet.h>

namespace {

// Both functions compute from these: DrawColumn places the columns, and main sizes the page to
// hold three of them.
constexpr double kWidth = 250, kHeight = 260, kMargin = 24;

// Lays out one text as a justified column and draws it. Nothing is kept between calls but the
// pixels in the context, so the columns can be drawn in any order. `index` counts from 0 at the
// left.
void DrawColumn(DRContextRef context, int index, const char* fontName, double size, const char* language,
                const char* utf8) {
  const auto alignment = QLTextAlignment::Justified;
  const double spacing = 8;
  // The settings point at the two local values, which have to live until the style is made. The 2
  // passed below is the length of this array.
  const QLParagraphStyleSetting settings[] = {
      {QLParagraphStyleSpecifier::Alignment, sizeof alignment, &alignment},
      {QLParagraphStyleSpecifier::ParagraphSpacing, sizeof spacing, &spacing}};
  const auto style = PLAdopt(QLParagraphStyleCreate(settings, 2));
  const auto font = PLAdopt(QLFontCreateWithName(PLAdopt(PLStringCreateWithUTF8(fontName)), size, nullptr));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(PLAdopt(PLStringCreateWithUTF8(utf8)), nullptr));
  // Font, language and style are set over the whole text, so each column has one of each.
  const PLRange all{0, PLAttributedStringGetLength(text)};
  PLAttributedStringSetAttribute(text, all, kQLFontAttributeName, font);
  PLAttributedStringSetAttribute(text, all, kQLLanguageAttributeName,
                                 PLAdopt(PLStringCreateWithUTF8(language)));
  PLAttributedStringSetAttribute(text, all, kQLParagraphStyleAttributeName, style);

  // The columns begin at 24, 298 and 572. The last ends at 822, one margin before the right edge
  // of the page at 846.
  const DRRect column{{kMargin + index * (kWidth + kMargin), kMargin}, {kWidth, kHeight}};
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  const auto path = PLAdopt(DRPathCreateWithRect(column, nullptr));
  // The path ends the text as well: lines that find no room in the 260 points of height are not
  // drawn.
  QLFrameDraw(PLAdopt(QLFramesetterCreateFrame(framesetter, {}, path, nullptr)), context);
}

}  // namespace

int main(int argc, char** argv) {
  const char* const path = argc > 1 ? argv[1] : "justified.png";
  // Three columns and the four margins around them make 846 points, and the height is 308. Another
  // column would need both factors raised.
  const DRRect page{{0, 0}, {3 * kWidth + 4 * kMargin, kHeight + 2 * kMargin}};
  const auto context = PLAdopt(DRBitmapContextCreate(PLIndex(page.size.width), PLIndex(page.size.height)));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  // The ground is painted once, before the columns, as it would cover those drawn already.
  DRContextFillRect(context, page);
  DrawColumn(
      context, 0, "NotoSerif-Regular", 16, "en",
      "All human beings are born free and equal in dignity and rights. They are endowed with reason and "
      "conscience and should act towards one another in a spirit of brotherhood.\n"
      "Everyone has the right to freedom of movement and residence within the borders of each State.\n");
  DrawColumn(
      context, 1, "NotoNaskhArabic-Regular", 18, "ar",
      "يولد جميع الناس أحرارًا متساوين في الكرامة والحقوق. وقد وهبوا عقلاً وضميرًا وعليهم أن يعامل بعضهم "
      "بعضًا بروح الإخاء.\n"
      "لكل فرد حرية التنقل واختيار محل إقامته داخل حدود كل دولة. يحق لكل فرد أن يغادر أية بلاد بما في ذلك "
      "بلده كما يحق له العودة إليه.\n");
  DrawColumn(context, 2, "NotoSerifCJKjp-Regular", 16, "ja",
             "すべての人間は、生まれながらにして自由であり、かつ、尊厳と権利とについて平等である。"
             "人間は、理性と良心とを授けられており、互いに同胞の精神をもって行動しなければならない。\n"
             "すべて人は、各国の境界内において自由に移転及び居住する権利を有する。\n");
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), path) ? 0 : 1;
}
