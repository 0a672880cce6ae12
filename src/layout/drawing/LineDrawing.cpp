// Draws a line at the text position of a context: its backgrounds, runs and decorations.
#include <quillet/QLLine.h>

#include <limits>
#include <optional>

#include "layout/drawing/Backgrounds.h"
#include "layout/drawing/LineDecorations.h"
#include "layout/typesetting/TTypesetter.h"
#include "platform/tracery/DRContextText.h"

void TLine::DrawGlyphs(DRContext* context) const {
  DrawBackgrounds(context);
  DrawForeground(context);
}

void TLine::DrawForeground(DRContext* context) const {
  if (Has(kLineTransformed)) return DrawTransformedGlyphs(context);
  const TLineDrawContext drawing(context, TLineDrawContext::Placement::ByAdvances);
  const DRPoint position = DRContextGetTextPosition(context);
  DRContextSetTextPosition(context, position.x - GetLeftHangingWidth(), position.y);
  uint8_t decoration = 0;
  std::optional<DRContext::Session> session;
  for (const QLRun* run : fRuns) {
    if (run->run().attributes.Has(TAttributes::kSpecialRun)) {
      session.reset();  // it may call the program
    } else if (!session) {
      session.emplace(*context);
    }
    run->run().DrawGlyphs(context, {0, run->run().GlyphCount()});
    decoration |= run->run().attributes.decoration;
  }
  DrawDecorations(*this, drawing, decoration);
}

void TLine::DrawBackgrounds(DRContext* context) const {
  if (!Has(kLineBackgrounds)) return;
  Backgrounds backgrounds(context);
  for (const QLRun* run : fRuns)
    backgrounds.Add(run->run(), {0, run->run().GlyphCount()}, run->run().attributes);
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
