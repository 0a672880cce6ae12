// Puts small charts into the flow of text: a run delegate keeps the room, and the program draws into it.
#include "Shorthand.h"

// A bar chart that stands in a line like a letter. The width that it reports and the steps that it
// draws both come from kStep, so they have to change together: 8 bars take 48 points.
struct Chart {
  static constexpr double kStep = 6, kHeight = 22;
  std::vector<double> bars;  // from 0 to 1
  double descent = 0;

  double Width() const { return kStep * double(bars.size()); }
  void Draw(DRContextRef context, DRPoint at) const {
    // The point given lies on the baseline, and the bars stand on a line `descent` below it.
    at.y -= descent;
    for (const double bar : bars) {
      // One point of each step stays empty as a gap. A bar of 0.5 is 5 points wide and 11 high.
      DRContextFillRect(context, {at, {kStep - 1, bar * kHeight}});
      at.x += kStep;
    }
  }
};

// Finds the charts by going through the lines and their runs: a run with a delegate leads to its
// Chart through the delegate's pointer. `corner` has to be the origin of the frame's path, since
// line origins count from there.
static void DrawCharts(QLFrameRef frame, DRPoint corner, bool isVertical, DRContextRef context) {
  const PLArrayRef lines = QLFrameGetLines(frame);
  for (PLIndex i = 0; i < PLArrayGetCount(lines); ++i) {
    DRPoint origin;  // from the corner of the frame
    QLFrameGetLineOrigins(frame, {i, 1}, &origin);
    const double x = corner.x + origin.x, y = corner.y + origin.y;
    // Saved for each line, as the matrices would otherwise add up. In a column the point (50, 0)
    // of the line lands at (x, y - 50) on the page.
    DRContextSaveGState(context);
    // The x axis of a column runs down the page.
    DRContextConcatCTM(
        context, isVertical ? DRAffineTransform{0, -1, 1, 0, x, y} : DRAffineTransform{1, 0, 0, 1, x, y});
    const PLArrayRef runs = QLLineGetGlyphRuns(QLLineRef(PLArrayGetValueAtIndex(lines, i)));
    for (PLIndex j = 0; j < PLArrayGetCount(runs); ++j) {
      const auto run = QLRunRef(PLArrayGetValueAtIndex(runs, j));
      const auto delegate =
          QLRunDelegateRef(PLDictionaryGetValue(QLRunGetAttributes(run), kQLRunDelegateAttributeName));
      // Runs without a delegate are ordinary text, which QLFrameDraw has drawn.
      if (!delegate) continue;
      DRPoint position;
      QLRunGetPositions(run, {0, 1}, &position);
      static_cast<const Chart*>(QLRunDelegateGetRefCon(delegate))->Draw(context, position);
    }
    DRContextRestoreGState(context);
  }
}

int main(int argc, char** argv) {
  const char* const path = argc > 1 ? argv[1] : "picture.png";
  QLRunDelegateCallbacks callbacks;
  // Ascent and descent add up to kHeight whatever the descent is: 22 and 0 in a horizontal line,
  // 11 and 11 in a column. The lambdas capture nothing, so that they can be plain function
  // pointers; the chart comes in as their argument.
  callbacks.getAscent = [](void* chart) {
    return Chart::kHeight - static_cast<const Chart*>(chart)->descent;
  };
  callbacks.getDescent = [](void* chart) { return static_cast<const Chart*>(chart)->descent; };
  callbacks.getWidth = [](void* chart) { return static_cast<const Chart*>(chart)->Width(); };

  const DRRect page{{0, 0}, {550, 180}};
  const auto context = PLAdopt(DRBitmapContextCreate(PLIndex(page.size.width), PLIndex(page.size.height)));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, page);
  // The charts are filled with this colour, as DrawCharts sets none.
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(0.15, 0.45, 0.75, 1)));

  const double spacing = 6;
  const QLParagraphStyleSetting setting{QLParagraphStyleSpecifier::LineSpacingAdjustment, sizeof spacing,
                                        &spacing};
  const auto style = PLAdopt(QLParagraphStyleCreate(&setting, 1));

  // Each chart stands for one object replacement character.
  const struct {
    const char *font, *text;
    // Indices of the two replacement characters in UTF-16 units. They have to be counted again
    // when the text changes: "The rain " has 9 characters, so the first picture is at 9.
    PLIndex rain, river;
    DRRect room;
    bool isVertical;
  } texts[] = {
      {"NotoSerif-Regular",
       "The rain \uFFFC came late this year, and the river \uFFFC stayed low until the autumn. Lines "
       "break around a picture as they do around a word.",
       9,
       46,
       {{20, 15}, {340, 150}},
       false},
      {"NotoSerifCJKjp-Regular",
       "今年の雨\uFFFCは遅く、川\uFFFCの水は秋まで低いままでした。",
       4,
       10,
       {{390, 15}, {140, 150}},
       true}};
  for (const auto& [font, characters, rainAt, riverAt, room, isVertical] : texts) {
    const double descent = isVertical ? Chart::kHeight / 2 : 0;  // in the middle of a column
    // The delegates get only the addresses of the charts, so both have to live until the text is
    // laid out and drawn at the end of this round.
    Chart rain{{0.2, 0.1, 0.15, 0.3, 0.6, 1, 0.8, 0.5}, descent};
    Chart river{{0.7, 0.5, 0.4, 0.3, 0.2, 0.2, 0.25, 0.3, 0.5, 0.8, 1, 0.9}, descent};
    const auto text = Text(characters, PLAdopt(QLFontCreateWithName(String(font), 18, nullptr)));
    PLAttributedStringSetAttribute(text, {0, PLAttributedStringGetLength(text)},
                                   kQLParagraphStyleAttributeName, style);
    PLAttributedStringSetAttribute(text, {rainAt, 1}, kQLRunDelegateAttributeName,
                                   PLAdopt(QLRunDelegateCreate(&callbacks, &rain)));
    PLAttributedStringSetAttribute(text, {riverAt, 1}, kQLRunDelegateAttributeName,
                                   PLAdopt(QLRunDelegateCreate(&callbacks, &river)));
    // Vertical text needs two settings that agree: this one for the typesetter, which lays out the
    // lines, and the progression for the frame, which stacks them from right to left.
    const auto options =
        Dictionary({{kQLTypesetterOptionVerticalLayout, isVertical ? kPLBooleanTrue : kPLBooleanFalse}});
    const auto progression = PLAdopt(PLNumberCreateWithInteger(isVertical ? kQLFrameProgressionRightToLeft
                                                                          : kQLFrameProgressionTopToBottom));
    const auto framesetter = PLAdopt(QLFramesetterCreateWithTypesetter(
        PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(text, options))));
    const auto frame =
        PLAdopt(QLFramesetterCreateFrame(framesetter, {}, PLAdopt(DRPathCreateWithRect(room, nullptr)),
                                         Dictionary({{kQLFrameProgressionAttributeName, progression}})));
    QLFrameDraw(frame, context);
    // The frame has left the charts' places empty. They are filled from the same origin that its
    // path has.
    DrawCharts(frame, room.origin, isVertical, context);
  }
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), path) ? 0 : 1;
}
