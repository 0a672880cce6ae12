// Draws a line at the text position of a context: its backgrounds, runs and decorations.
#include <quillet/QLLine.h>

#include <limits>
#include <optional>

#include "layout/drawing/Backgrounds.h"
#include "layout/drawing/LineDecorations.h"
#include "layout/drawing/VisibleBand.h"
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
  constexpr size_t kManyRuns = 8;  // for fewer it costs more than it saves
  std::optional<VisibleBand> visible;
  if (fRuns.size() >= kManyRuns) visible.emplace(context);
  for (const QLRun* object : fRuns) {
    const TRun& run = object->run();
    decoration |= run.attributes.decoration;
    if (run.attributes.Has(TAttributes::kSpecialRun)) {
      session.reset();  // it may call the program
    } else if (const DRPoint pen = DRContextGetTextPosition(context); visible && visible->Hides(run, pen.x)) {
      DRContextSetTextPosition(context, pen.x + run.Width(), pen.y);
      continue;
    } else if (!session) {
      session.emplace(*context);
    }
    run.DrawGlyphs(context, {0, run.GlyphCount()});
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
