// Draws the installed font families into a PNG picture, each with its own sample, as a font picker would.
#include <quillet/Quillet.h>

#include <cstdio>
#include <cstdlib>

namespace {

constexpr PLIndex kColumns = 5, kCellWidth = 210, kCellHeight = 78, kMargin = 14;

// The sample and its caption both come through here. Position (x, y) is the left end of the
// baseline, not a corner of the text.
void Draw(PLStringRef string, QLFontRef font, double x, double y, DRContextRef context) {
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  PLAttributedStringSetAttribute(text, {0, PLAttributedStringGetLength(text)}, kQLFontAttributeName, font);
  DRContextSetTextPosition(context, x, y);
  QLLineDraw(PLAdopt(QLLineCreateWithAttributedString(text)), context);
}

}  // namespace

int main(int argc, char** argv) {
  // The argument count is tested before argv[2] is read. Text that is no number gives 0 from atol,
  // which the next check turns away.
  const PLIndex step = argc == 3 ? std::atol(argv[2]) : 1;
  if (argc < 2 || argc > 3 || step < 1) {
    std::fprintf(stderr, "list-families FILE [N]   with N, only every Nth family\n");
    return 2;
  }
  const auto installed = PLAdopt(QLFontCollectionCreateFromAvailableFonts(nullptr));
  const auto families = PLAdopt(QLFontCollectionCopyFontAttribute(
      installed, kQLFontFamilyNameAttribute, kQLFontDescriptorsUnique | kQLFontDescriptorsLocalized));
  // Rounds up, so that the last index stays inside the array: 10 families with step 3 give 4
  // cells, for the indexes 0, 3, 6 and 9.
  const PLIndex count = (PLArrayGetCount(families) + step - 1) / step;

  const PLIndex width = kColumns * kCellWidth + kMargin;
  // Rounds up to full rows: 11 cells need 3 rows, so the height is 3 * 78 + 14 = 248.
  const PLIndex height = (count + kColumns - 1) / kColumns * kCellHeight + kMargin;
  const auto context = PLAdopt(DRBitmapContextCreate(width, height));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, {{0, 0}, {double(width), double(height)}});
  const auto label =
      PLAdopt(QLFontCreateWithName(PLAdopt(PLStringCreateWithUTF8("NotoSans-Regular")), 11, nullptr));

  for (PLIndex i = 0; i < count; ++i) {
    // Lent by the families array, which outlives the loop, so it is not adopted.
    const auto family = PLStringRef(PLArrayGetValueAtIndex(families, i * step));
    const auto members =
        PLAdopt(QLFontCollectionCreateMatchingFontDescriptorsForFamily(installed, family, nullptr));
    const auto font = PLAdopt(
        QLFontCreateWithFontDescriptor(QLFontDescriptorRef(PLArrayGetValueAtIndex(members, 0)), 30, nullptr));
    // The cell stays blank, since positions follow from i and later cells do not move up.
    if (!font) continue;
    // y grows upwards, so rows count down from the top edge. At height 248 the rows start at 170,
    // 92 and 14, which leaves the margin at the bottom.
    const double x = double(kMargin + i % kColumns * kCellWidth),
                 y = double(height - (i / kColumns + 1) * kCellHeight);
    Draw(PLAdopt(QLFontCopySampleString(font, QLFontSampleString::Short)), font, x, y + 28, context);
    Draw(family, label, x, y + 4, context);
  }
  const bool isWritten = DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), argv[1]);
  if (!isWritten) std::fprintf(stderr, "%s could not be written\n", argv[1]);
  return isWritten ? 0 : 1;
}
