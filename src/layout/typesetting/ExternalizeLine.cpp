// Prepares a line for a client: hides deleted glyphs and folds glyph origins into advances.
#include <unicode/uchar.h>

#include "core/TCharStreamIterator.h"
#include "layout/typesetting/TTypesetter.h"

namespace {

constexpr DRPoint kNoOrigin;

// The alef of a lam-alef may be an access key.
bool IsUnderlinedLetter(const TRun& run, const TCharStream& text) {
  return run.attributes.decoration & TAttributes::kHasUnderline &&
         u_isalpha(TCharStreamIterator(text).GetChar(run.stringRange.location));
}

// Clients see no deleted glyphs, but for one that stands for the line's first character, for a run that takes
// room all the same, as that of a run delegate, or for a letter with an underline of its own.
void HideDeletedGlyphs(TLine& line) {
  const PLIndex start = line.StringRange().location;
  TRun* const first = line.FirstRun() ? line.FirstRun() : &line.RunAt(line.FindRunWithCharIndex(start));
  if (first->GlyphCount() > 0) {
    const PLIndex glyph = first->IsRightToLeft() ? first->GlyphCount() - 1 : 0;
    const TStorageRange& glyphs = first->storageRange;
    if (glyphs.GlyphAt(glyph) == kNoGlyph && glyphs.StringIndexAt(glyph) == start)
      first->keptDeletedGlyph = glyph;
  }
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    TRun& run = line.RunAt(i);
    if (!run.HasOnlyDeletedGlyphs()) continue;
    const bool takesRoom = run.attributes.Has(TAttributes::kSpecialRun) && run.Width() != 0;
    if (takesRoom || IsUnderlinedLetter(run, *line.Stream())) run.keptDeletedGlyph = 0;
  }
  line.DeleteInvisibleRuns(*first);
}

void MarkDeletedGlyphs(TStorageRange& glyphs) {
  for (PLIndex i = 0; i < glyphs.Length(); ++i) {
    if (glyphs.GlyphAt(i) == kNoGlyph) glyphs.SetProps(i, glyphs.PropsAt(i) | kGlyphDeleted);
  }
}

// Glyphs stay where they are drawn, by their advances alone: a glyph that is offset from the pen is reached
// by the advance before it, and its own advance leads back.
void TurnOriginsIntoAdvances(TRun& run) {
  TStorageRange& glyphs = run.storageRange;
  glyphs.DetachStorage();
  DRSize pending;
  for (PLIndex i = glyphs.Length(); --i >= 0;) {
    if (glyphs.GlyphAt(i) == kNoGlyph) {
      glyphs.SetProps(i, glyphs.PropsAt(i) | kGlyphDeleted);
      continue;
    }
    const DRPoint origin = glyphs.OriginAt(i);
    if (pending == DRSize() && origin == kNoOrigin) continue;
    const DRSize advance = glyphs.AdvanceAt(i);
    glyphs.SetAdvance(i,
                      {advance.width + pending.width - origin.x, advance.height + pending.height - origin.y});
    glyphs.SetOrigin(i, kNoOrigin);
    pending = {origin.x, origin.y};
  }
  if (pending != DRSize()) run.AdvanceInitialAdvance(pending);
}

bool HasOriginsOfItsOwn(const TStorageRange& glyphs) {
  return glyphs.Has(TStorageRange::kHasOrigins) && !glyphs.Storage()->implementsOrigins();
}

}  // namespace

TPLRef<QLLine> ExternalizeLine(TPLRef<QLLine> object) {
  if (!object) return nullptr;
  TLine& line = object->object;
  for (PLIndex i = 0; i < line.RunCount(); ++i) line.RunAt(i).line = &line;
  if (line.Has(TLine::kLineDeletedGlyphs)) HideDeletedGlyphs(line);
  if (line.Has(TLine::kLineGlyphFixups)) line.DoGlyphFixups();
  return object;
}

// Only clients keep glyphs in ways that need it.
void DoGlyphFixupsCheck(TLine& line) {
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TStorageRange& glyphs = line.RunAt(i).storageRange;
    const uint16_t* const first = glyphs.Storage()->_glyphs + glyphs.Start();
    if (HasOriginsOfItsOwn(glyphs) ||
        std::find(first, first + glyphs.Length(), kNoGlyph) != first + glyphs.Length())
      return line.SetFlag(TLine::kLineGlyphFixups);
  }
}

void TLine::DoGlyphFixups() {
  for (PLIndex i = 0; i < RunCount(); ++i) {
    TRun& run = RunAt(i);
    if (HasOriginsOfItsOwn(run.storageRange)) {
      TurnOriginsIntoAdvances(run);
    } else {
      MarkDeletedGlyphs(run.storageRange);
    }
  }
}
