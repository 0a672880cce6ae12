// Frames for tests, and what they hold.
#pragma once

#include <quillet/QLFramesetter.h>
#include <quillet/QLParagraphStyle.h>

#include "frames/TFrame.h"
#include "support/Cells.h"

inline TPLRef<PLDictionary> With(std::initializer_list<PLDictionary::Pair> attributes) {
  return PLDictionary::Make(attributes);
}

inline TPLRef<QLFrame> FrameOf(const PLAttributedString* text, const DRPath* path,
                               const PLDictionary* attributes = nullptr, PLRange range = {}) {
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  return PLAdopt(QLFramesetterCreateFrame(framesetter, range, path, attributes));
}
inline TPLRef<DRPath> RectPath(DRRect rect) { return PLAdopt(DRPathCreateWithRect(rect, nullptr)); }
inline TPLRef<QLFrame> FrameOf(const PLAttributedString* text, DRSize size,
                               const PLDictionary* attributes = nullptr) {
  return FrameOf(text, RectPath({{7, 9}, size}), attributes);
}

// The lines as their lengths and origins: "8 at 0,92; 11 at 0,81".
inline std::string LinesOf(const QLFrame* frame) {
  std::string text;
  for (size_t i = 0; i < frame->object.LineOrigins().size(); ++i) {
    const DRPoint origin = frame->object.LineOrigins()[i];
    char line[100];
    std::snprintf(line, sizeof line, "%s%ld at %.4g,%.4g", i ? "; " : "",
                  frame->object.GetLineAtIndex(PLIndex(i))->object.StringRange().length, origin.x + 0.0,
                  origin.y + 0.0);
    text += line;
  }
  return text;
}

struct StyleSetting {
  QLParagraphStyleSpecifier specifier;
  double value;
};

inline void Set(QLParagraphStyle& style, const StyleSetting& setting) {
  using enum QLParagraphStyleSpecifier;
  const auto [specifier, value] = setting;
  const uint8_t byte = uint8_t(value);
  const bool isByte =
      specifier == Alignment || specifier == LineBreakMode || specifier == BaseWritingDirection;
  style.object.Set(isByte ? QLParagraphStyleSetting{specifier, sizeof byte, &byte}
                          : QLParagraphStyleSetting{specifier, sizeof value, &value});
}
