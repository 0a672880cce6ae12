// Draws a line at the text position of a context: its background, runs and decorations.
#include <quillet/QLLine.h>

#include <algorithm>
#include <limits>

#include "layout/drawing/LineDecorations.h"
#include "layout/typesetting/TTypesetter.h"
#include "platform/tracery/DRContextText.h"

void TLine::DrawGlyphs(DRContext* context) const {
  if (Has(kLineTransformed)) return DrawTransformedGlyphs(context);
  DrawBackground(context);
  const TLineDrawContext drawing(context, TLineDrawContext::Placement::ByAdvances);
  const DRPoint position = DRContextGetTextPosition(context);
  DRContextSetTextPosition(context, position.x - GetLeftHangingWidth(), position.y);
  uint8_t decoration = 0;
  for (const QLRun* run : fRuns) {
    run->run().DrawGlyphs(context, {0, run->run().GlyphCount()});
    decoration |= run->run().attributes.decoration;
  }
  DrawDecorations(*this, drawing, decoration);
}

// All backgrounds come before the text: a glyph may reach over that of its neighbour.
void TLine::DrawBackground(DRContext* context) const {
  if (!fBackground) {
    for (const QLRun* run : fRuns) run->run().DrawBackground(context, {0, run->run().GlyphCount()}, nullptr);
    return;
  }
  if (fRuns.empty()) return;
  const TRun& first = RunAt(0);
  if (!first.attributes.SetContextAttributesForBackground(context)) return;
  const double descent = std::max(first.Font().GetWindowsDescent(), fDescent);
  const DRPoint position = DRContextGetTextPosition(context);
  const double below = DRContextHasFlippedText(context) ? fAscent : descent;
  DRRect rect{{position.x - GetLeftHangingWidth(), position.y - below}, {fWidth, descent + fAscent}};
  if (first.attributes.decoration & TAttributes::kTrimsWhitespaceBackground) {
    const double whitespace = GetTrailingWhitespace().width;
    rect.size.width -= whitespace;
    if (Has(kLineRightToLeftParagraph)) rect.origin.x += whitespace;
  }
  DRContextFillRect(context, rect);
  DRContextRestoreGState(context);
}

// --- Texts that are laid out only to be drawn

static void DrawWhole(TTypesetter&& typesetter, DRContext* context) {
  TLine line(typesetter.SharedStream());
  typesetter.FillLine(line, std::numeric_limits<double>::max(), 0);
  for (PLIndex i = 0; i < line.RunCount(); ++i) line.RunAt(i).line = &line;
  line.DrawGlyphs(context);
}

void QLLineDraw(QLLineRef line, DRContextRef context) {
  if (line && context) line->object.DrawGlyphs(context);
}

void QLLineDrawAttributedString(PLAttributedStringRef string, DRContextRef context) {
  if (string && context) DrawWhole(TTypesetterAttrString(string), context);
}

void QLLineDrawCharsWithUnicodeProvider(QLCharacterProvider provider, DRContextRef context, void* refCon) {
  if (provider && context) DrawWhole(TTypesetterUniChar(provider, nullptr, refCon), context);
}
