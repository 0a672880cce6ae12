// Draws the fonts of the user interface into a PNG picture: text styles, weights, designs and languages.
#include <quillet/Quillet.h>

#include <cmath>
#include <cstdio>
#include <initializer_list>
#include <utility>

namespace {

// In points, except for kPixelsPerPoint: the page of 900 by 470 points becomes a bitmap of 1800 by
// 940 pixels.
constexpr double kWidth = 900, kHeight = 470, kMargin = 20, kGap = 7, kStep = 44, kPixelsPerPoint = 2;

// The result owns its string, so one that is made inside a call lives until that whole statement
// has ended.
TPLRef<PLString> String(const char* text) { return PLAdopt(PLStringCreateWithUTF8(text)); }

// Sets lines one below the other. Columns with the same step share their baselines.
struct Column {
  // Moves down first and draws then, so y is the baseline of the line drawn last. With a step of
  // 44 the first baseline is 470 - 44 = 426.
  void draw(const char* utf8, QLFontRef font, PLStringRef language = nullptr) {
    const auto text = PLAdopt(PLAttributedStringCreateMutable(String(utf8), nullptr));
    const PLRange all{0, PLAttributedStringGetLength(text)};
    PLAttributedStringSetAttribute(text, all, kQLFontAttributeName, font);
    if (language) PLAttributedStringSetAttribute(text, all, kQLLanguageAttributeName, language);
    // Without a step, the height comes from the font of the new line, not of the one above it.
    // Metrics that add up to 25.5 are rounded to 26, and with the gap the line moves down by 33.
    y -= step ? step
              : std::round(QLFontGetAscent(font) + QLFontGetDescent(font) + QLFontGetLeading(font)) + kGap;
    DRContextSetTextPosition(context, x, y);
    QLLineDraw(PLAdopt(QLLineCreateWithAttributedString(text)), context);
  }

  // Borrowed: the caller keeps the context alive while the column draws. The members are filled by
  // position in main, as in {context, 250, kStep}, so their order matters, and y is left at the
  // top of the page.
  DRContextRef context;
  double x;
  double step = 0;  // 0: as high as each font says
  double y = kHeight;
};

// The column is a copy, so its moving y does not reach the caller. The styles differ in size,
// which is why main gives this column no step and lets each font set its line's height.
void DrawTextStyles(Column column) {
  const auto platform = PLAdopt(PLNumberCreateWithInteger(kQLFontTextStylePlatformTouch));
  // Two parallel arrays, one key to one value. The 1 in the next statement is their common length.
  const PLTypeRef keys[] = {kQLFontTextStylePlatformAttribute}, values[] = {platform};
  const auto attributes = PLAdopt(PLDictionaryCreate(keys, values, 1));
  for (const auto& [name, style] : std::initializer_list<std::pair<const char*, PLStringRef>>{
           {"Extra large", kQLUIFontTextStyleExtraLargeTitle},
           {"Title 0", kQLUIFontTextStyleTitle0},
           {"Title 1", kQLUIFontTextStyleTitle1},
           {"Title 2", kQLUIFontTextStyleTitle2},
           {"Title 3", kQLUIFontTextStyleTitle3},
           {"Headline", kQLUIFontTextStyleHeadline},
           {"Body", kQLUIFontTextStyleBody},
           {"Emphasized body", kQLUIFontTextStyleEmphasizedBody},
           {"Italic body", kQLUIFontTextStyleItalicBody},
           {"Callout", kQLUIFontTextStyleCallout},
           {"Subhead", kQLUIFontTextStyleSubhead},
           {"Footnote", kQLUIFontTextStyleFootnote},
           {"Caption 1", kQLUIFontTextStyleCaption1},
           {"Caption 2", kQLUIFontTextStyleCaption2}}) {
    const auto descriptor = PLAdopt(
        QLFontDescriptorCreateWithTextStyleAndAttributes(style, kQLFontContentSizeCategoryL, attributes));
    // The other columns ask for 22 or 24 points. The 0 here leaves the size to the descriptor,
    // which was made for a text style and a content size category.
    column.draw(name, PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 0, nullptr)));
  }
}

// Shows each type at the same 24 points, so that lines differ in weight or design and not in the
// size asked for. The fixed step then keeps neighbouring columns level.
void DrawTypes(Column column, std::initializer_list<std::pair<const char*, QLFontUIFontType>> types) {
  for (const auto& [name, type] : types)
    column.draw(name, PLAdopt(QLFontCreateUIFontForLanguage(type, 24, nullptr)));
}

// Ten lines at a step of 44 end at 470 - 440 = 30. An eleventh would fall to -14, below the page.
void DrawLanguages(Column column) {
  for (const auto& [code, text] :
       std::initializer_list<std::pair<const char*, const char*>>{{"en", "Open 12 files"},
                                                                  {"vi", "Mở 12 tệp tin"},
                                                                  {"ru", "Открыть 12 файлов"},
                                                                  {"he", "פתיחת 12 קבצים"},
                                                                  {"ar", "فتح 12 ملفًا"},
                                                                  {"hi", "12 फ़ाइलें खोलें"},
                                                                  {"th", "เปิด 12 ไฟล์"},
                                                                  {"zh-Hans", "打开 12 个文件"},
                                                                  {"ja", "12 個のファイルを開く"},
                                                                  {"ko", "파일 12개 열기"}}) {
    // Held in a variable because it is needed twice: for the choice of the font, and as the
    // language attribute of the text drawn in it.
    const auto language = String(code);
    column.draw(text, PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 22, language)), language);
  }
}

}  // namespace

int main(int argc, char** argv) {
  // The file name is required, and the exit code tells the cases apart: 2 for wrong arguments, 1
  // for a picture that could not be written, 0 for success.
  if (argc != 2) {
    std::fprintf(stderr, "specimen FILE\n");
    return 2;
  }
  const auto context =
      PLAdopt(DRBitmapContextCreate(PLIndex(kWidth * kPixelsPerPoint), PLIndex(kHeight * kPixelsPerPoint)));
  // Comes before any drawing, so that everything after it, the white background included, is
  // measured in points.
  DRContextScaleCTM(context, kPixelsPerPoint, kPixelsPerPoint);
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, {{0, 0}, {kWidth, kHeight}});

  DrawTextStyles({context, kMargin});
  // Nine lines here and nine in the next call, with the same step and the same start, so both
  // columns share baselines from 426 down to 74.
  DrawTypes({context, 250, kStep}, {{"Ultra light", kQLUIFontSystemUltraLight},
                                    {"Thin", kQLUIFontSystemThin},
                                    {"Light", kQLUIFontSystemLight},
                                    {"Regular", kQLUIFontSystem},
                                    {"Medium", kQLUIFontSystemMedium},
                                    {"Semibold", kQLUIFontSystemSemibold},
                                    {"Bold", kQLUIFontSystemBold},
                                    {"Heavy", kQLUIFontSystemHeavy},
                                    {"Black", kQLUIFontSystemBlack}});
  DrawTypes({context, 420, kStep}, {{"Italic", kQLUIFontSystemItalic},
                                    {"Compact", kQLUIFontCompactRegular},
                                    {"Condensed", kQLUIFontCondensedRegular},
                                    {"Rounded", kQLUIFontRoundedRegular},
                                    {"Rounded bold", kQLUIFontRoundedBold},
                                    {"Serif", kQLUIFontSerifRegular},
                                    {"Serif bold italic", kQLUIFontSerifBoldItalic},
                                    {"Monospaced", kQLUIFontMonospacedRegular},
                                    {"Mono bold", kQLUIFontMonospacedBold}});
  // Begins at 640 and has 260 points up to the right edge. Lines are not wrapped, so a longer
  // sample would run off the page.
  DrawLanguages({context, 640, kStep});

  if (DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), argv[1])) return 0;
  std::fprintf(stderr, "%s could not be written\n", argv[1]);
  return 1;
}
