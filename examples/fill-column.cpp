// Fills a column with text in several scripts.
#include <quillet/Quillet.h>

int main(int argc, char** argv) {
  const char* const path = argc > 1 ? argv[1] : "column.png";
  // Each sentence ends with a line break and so is a paragraph of its own, which is what the
  // paragraph spacing below acts on.
  const auto string = PLAdopt(PLStringCreateWithUTF8(
      "Every human being has the right to life, liberty and the security of person.\n"
      "Каждый человек имеет право на жизнь, на свободу и на личную неприкосновенность.\n"
      "لكل فرد الحق في الحياة والحرية وسلامة شخصه.\n"
      "प्रत्येक व्यक्ति को जीवन, स्वाधीनता और वैयक्तिक सुरक्षा का अधिकार है।\n"
      "すべて人は、生命、自由及び身体の安全に対する権利を有する。\n"
      "כל אדם יש לו הזכות לחיים, לחרות ולבטחון אישי.\n"));
  const auto name = PLAdopt(PLStringCreateWithUTF8("NotoSans-Regular"));
  // Noto Sans has no Japanese characters, for instance, so parts of the text depend on other fonts
  // being found for them.
  const auto font = PLAdopt(QLFontCreateWithName(name, 16, nullptr));
  const double spacing = 8;
  const QLParagraphStyleSetting setting{QLParagraphStyleSpecifier::ParagraphSpacing, sizeof spacing,
                                        &spacing};
  const auto style = PLAdopt(QLParagraphStyleCreate(&setting, 1));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  const PLRange all{0, PLAttributedStringGetLength(text)};
  PLAttributedStringSetAttribute(text, all, kQLFontAttributeName, font);
  PLAttributedStringSetAttribute(text, all, kQLParagraphStyleAttributeName, style);

  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  const double width = 260, margin = 20;
  // The height of 0 sets no limit: the width is given, and the height that the text needs at that
  // width comes back.
  const DRSize size =
      QLFramesetterSuggestFrameSizeWithConstraints(framesetter, {}, nullptr, {width, 0}, nullptr);
  // Only the height is taken from the measured size. The width stays the one that was measured
  // with, since a narrower column could break the lines elsewhere and need more height.
  const auto column = PLAdopt(DRPathCreateWithRect({{margin, margin}, {width, size.height}}, nullptr));
  const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {}, column, nullptr));

  // The page is 300 points wide. A fraction in its height is cut off by the cast below, 340.6 to
  // 340, which costs the margin less than a pixel.
  const DRRect page{{0, 0}, {width + 2 * margin, size.height + 2 * margin}};
  const auto context = PLAdopt(DRBitmapContextCreate(PLIndex(page.size.width), PLIndex(page.size.height)));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, page);
  QLFrameDraw(frame, context);
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), path) ? 0 : 1;
}
