// Puts small charts into the flow of text: a run delegate keeps the room, and the program draws into it.
#include <quillet/Quillet.h>

#include <vector>

struct Chart {
  static constexpr double kStep = 6, kHeight = 22;
  std::vector<double> bars;  // from 0 to 1

  double Width() const { return kStep * double(bars.size()); }
  void Draw(DRContextRef context, DRPoint at) const {
    for (const double bar : bars) {
      DRContextFillRect(context, {at, {kStep - 1, bar * kHeight}});
      at.x += kStep;
    }
  }
};

static void DrawCharts(QLFrameRef frame, DRPoint corner, DRContextRef context) {
  const PLArrayRef lines = QLFrameGetLines(frame);
  for (PLIndex i = 0; i < PLArrayGetCount(lines); ++i) {
    DRPoint origin;  // from the corner of the frame
    QLFrameGetLineOrigins(frame, {i, 1}, &origin);
    const PLArrayRef runs = QLLineGetGlyphRuns(QLLineRef(PLArrayGetValueAtIndex(lines, i)));
    for (PLIndex j = 0; j < PLArrayGetCount(runs); ++j) {
      const auto run = QLRunRef(PLArrayGetValueAtIndex(runs, j));
      const auto delegate =
          QLRunDelegateRef(PLDictionaryGetValue(QLRunGetAttributes(run), kQLRunDelegateAttributeName));
      if (!delegate) continue;
      DRPoint position;
      QLRunGetPositions(run, {0, 1}, &position);
      static_cast<const Chart*>(QLRunDelegateGetRefCon(delegate))
          ->Draw(context, {corner.x + origin.x + position.x, corner.y + origin.y + position.y});
    }
  }
}

int main(int argc, char** argv) {
  const char* const path = argc > 1 ? argv[1] : "picture.png";
  // Each chart stands for one object replacement character.
  const auto string = PLAdopt(PLStringCreateWithUTF8(
      "The rain \uFFFC came late this year, and the river \uFFFC stayed low until the autumn. Lines break "
      "around a picture as they do around a word."));
  Chart rain{{0.2, 0.1, 0.15, 0.3, 0.6, 1, 0.8, 0.5}},
      river{{0.7, 0.5, 0.4, 0.3, 0.2, 0.2, 0.25, 0.3, 0.5, 0.8, 1, 0.9}};
  const auto name = PLAdopt(PLStringCreateWithUTF8("NotoSerif-Regular"));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  PLAttributedStringSetAttribute(text, {0, PLAttributedStringGetLength(text)}, kQLFontAttributeName,
                                 PLAdopt(QLFontCreateWithName(name, 18, nullptr)));

  QLRunDelegateCallbacks callbacks;
  callbacks.getAscent = [](void*) { return Chart::kHeight; };
  callbacks.getWidth = [](void* chart) { return static_cast<const Chart*>(chart)->Width(); };
  PLAttributedStringSetAttribute(text, {9, 1}, kQLRunDelegateAttributeName,
                                 PLAdopt(QLRunDelegateCreate(&callbacks, &rain)));
  PLAttributedStringSetAttribute(text, {46, 1}, kQLRunDelegateAttributeName,
                                 PLAdopt(QLRunDelegateCreate(&callbacks, &river)));

  const DRRect column{{20, 15}, {340, 115}};
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  const auto frame = PLAdopt(
      QLFramesetterCreateFrame(framesetter, {}, PLAdopt(DRPathCreateWithRect(column, nullptr)), nullptr));

  const auto context = PLAdopt(DRBitmapContextCreate(380, 145));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, {{0, 0}, {380, 145}});
  QLFrameDraw(frame, context);
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(0.15, 0.45, 0.75, 1)));
  DrawCharts(frame, column.origin, context);
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), path) ? 0 : 1;
}
