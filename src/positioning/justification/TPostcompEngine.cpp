/*
 * Works through the postcompensation of a line in two passes. The first lets the actions of each
 * run substitute or stretch glyphs, take ligatures apart and collect kashidas, and it ends at the
 * first run whose glyphs changed, because the deltas then no longer fit the line. Only when no run
 * changed does the second pass insert what was collected. Each pass makes a fresh engine for a
 * run, so candidates and flags last for one call, while the kashida lists carry over.
 */
#include "positioning/justification/TPostcompEngine.h"

#include <algorithm>

bool TPostcompEngine::DoActions(TLine& line, const PostcompList& list, const JustDeltas& deltas) {
  const auto engineFor = [&](const PostcompRun& entry) {
    return TVXTPostcompEngine(line.RunAt(entry.runIndex), deltas.data() + entry.glyphOffset);
  };
  TInlineVector<KashidaEntries, 2> kashidas(list.size());
  for (size_t i = 0; i < list.size(); ++i) {
    const TRun& run = line.RunAt(list[i].runIndex);
    const PLIndex count = run.GlyphCount();
    if (!engineFor(list[i]).DoActions(list[i], kashidas[i])) continue;
    line.InsertedGlyphs(run.GlyphCount() - count);
    return true;
  }
  PLIndex inserted = 0;
  // The offsets in the list stay right while runs grow, since the deltas keep one entry for each
  // glyph as it was before.
  for (size_t i = 0; i < list.size(); ++i) inserted += engineFor(list[i]).ApplyKashidas(kashidas[i]);
  line.InsertedGlyphs(inserted);
  if (inserted > 0) ApplyArabicLowConnections(line);
  return false;
}

bool TVXTPostcompEngine::DoActions(const PostcompRun& actions, KashidaEntries& kashidas) {
  const TVXTPostcompTable table(actions.subtable.get());
  for (PLIndex glyph = actions.glyphs.location; glyph < actions.glyphs.end() && !fHasSubstituted; ++glyph) {
    if (fRun.storageRange.IsDeleted(glyph)) continue;
    const uint16_t category = actions.categories.empty() ? 0 : actions.categories[size_t(glyph)];
    const auto act = [&](const PostcompAction& action) {
      Act(action, glyph, kashidas);
      return !fHasSubstituted;
    };
    if (!table.ForEachAction(fRun.storageRange.GlyphAt(glyph), category, act)) break;
  }
  if (fCandidates.empty()) return fHasSubstituted;

  // One ligature at a time comes apart, and not always the first one of a line.
  kashidas.clear();
  // The glyph count of the run picks the start: with 3 candidates and 10 glyphs, 10 % 3 is 1, so
  // candidates 1, 2 and 0 are tried in turn until one comes apart.
  const size_t count = fCandidates.size(), first = size_t(fRun.GlyphCount()) % count;
  for (size_t i = 0; i < count; ++i)
    if (Decompose(fCandidates[(first + i) % count])) return true;
  return fHasSubstituted;
}

void TVXTPostcompEngine::Act(const PostcompAction& action, PLIndex glyph, KashidaEntries& kashidas) {
  // Comes before the test of the delta, as a ligature may come apart where space is taken away
  // too.
  if (action.type == PostcompAction::kDecomposition) return NoteDecomposition(action.data, glyph);
  const double delta = fDeltas[glyph];
  if (!(delta > 0)) return;
  // The space of a glyph can be filled only once.
  const auto add = [&](uint16_t added, bool isSingle) {
    // Glyphs are visited in ascending order, so an entry for this one can only be the last. The
    // first action to add wins, and the list ascends as ApplyKashidas needs it.
    if (kashidas.empty() || kashidas.back().glyphIndex != glyph) kashidas.push_back({glyph, added, isSingle});
  };
  switch (action.type) {
    case PostcompAction::kUnconditionalAddGlyph:
      if (const auto* const data = action.data.record<PostcompAction::UnconditionalAddGlyph>())
        add(data->glyph, true);
      break;
    case PostcompAction::kConditionalAddGlyph:
      if (const auto* const data = action.data.record<PostcompAction::ConditionalAddGlyph>()) {
        // With a threshold of 0.5 em at size 12 the delta must reach 6. A substitute equal to the
        // present glyph counts as no change, or the line would be measured again for nothing.
        fHasSubstituted = delta >= data->threshold.ems() * fRun.Font().GetSize() &&
                          data->substitute != fRun.storageRange.GlyphAt(glyph);
        if (fHasSubstituted) fRun.storageRange.SetGlyphID(glyph, data->substitute);
        if (data->addGlyph != kNoGlyph) add(data->addGlyph, true);
      }
      break;
    case PostcompAction::kStretchGlyph:
      Stretch(glyph);
      break;
    case PostcompAction::kRepeatedAddGlyph:
      if (const auto* const data = action.data.record<PostcompAction::RepeatedAddGlyph>();
          data && !fRun.attributes.verticalForms)
        add(data->glyph, false);
      break;
  }
}

double TVXTPostcompEngine::NominalAdvanceOf(uint16_t glyph) const {
  double advance = 0;
  fRun.Font().GetUnsummedAdvancesForGlyphs(&glyph, &advance, AdvanceStride::Widths, 1,
                                           kQLFontOrientationDefault);
  return advance;
}

void TVXTPostcompEngine::Stretch(PLIndex glyph) {
  const double nominal = NominalAdvanceOf(fRun.storageRange.GlyphAt(glyph));
  if (nominal == 0) return;
  fRun.InitStretchFactors();
  // The advance already holds the given space: 9 over a nominal 6 makes a factor of 1.5.
  fRun.rareData->stretchFactors[size_t(glyph)].width = fRun.storageRange.AdvanceWidthAt(glyph) / nominal;
}

// --- Ligatures that come apart

void TVXTPostcompEngine::NoteDecomposition(TableView data, PLIndex glyph) {
  const auto* const record = data.record<PostcompAction::Decomposition>();
  if (!record || !data.holds(sizeof *record, sizeof(BE16)) || record->order > fLowestOrder) return;
  const double delta = fDeltas[glyph], em = fRun.Font().GetSize();
  if (delta >= record->lowerLimit.ems() * em && delta <= record->upperLimit.ems() * em) return;
  const PLIndex index = fRun.storageRange.StringIndexAt(glyph);
  PLIndex next = glyph;
  if (fRun.GetNextChar(index, &next) - index < 2) return;
  const auto components = data.arrayThatFits<BE16>(sizeof *record, record->glyphCount);
  // Putting a glyph in its own place would report a change at every pass.
  if (components.size() == 1 && components[0] == fRun.storageRange.GlyphAt(glyph)) return;
  fLowestOrder = record->order;
  fCandidates.push_back({glyph, components});
}

// The components take the slots of the ligature's deleted glyphs, or else get new ones.
bool TVXTPostcompEngine::Decompose(const Candidate& candidate) {
  TStorageRange& glyphs = fRun.storageRange;
  PLIndex first = candidate.glyph, next = first;
  const PLIndex index = glyphs.StringIndexAt(first), attached = glyphs.AttachmentCountAt(first);
  const auto count = PLIndex(candidate.components.size());
  // Each component needs a character of its own, so a ligature of 2 characters cannot become 3
  // glyphs.
  if (count == 0 || count > fRun.GetNextChar(index, &next) - index) return false;
  const int step = fRun.IsRightToLeft() ? -1 : 1;

  if (attached < 1) {
    // In a right-to-left run next lies below first: from 7 to 5 with step -1 makes 2 slots, which
    // must be exactly as many as the components.
    if ((next - first) * step != count) return false;
  } else if (count > 1) {
    if (count > attached + 1) return false;
    // Right to left, the new slots go in before the ligature and push it up: with 3 components at
    // 4 it moves to 6, and the others fill 5 and 4.
    glyphs.InsertGlyphs({step > 0 ? first + 1 : first, count - 1});
    if (step < 0) first += count - 1;
    for (PLIndex k = 1; k < count; ++k) glyphs.SetGlyphEntry(first + k * step, {});
    // Characters that get no glyph of their own stay with the last one, which stands before them.
    glyphs.SetAttachmentCount(first, 0);
    // With 2 attached and 2 components, the first ends up with 0 and the last with 1.
    glyphs.SetAttachmentCount(first + (count - 1) * step, attached - (count - 1));
  }
  for (PLIndex k = 0; k < count; ++k) {
    const PLIndex glyph = first + k * step;
    glyphs.SetGlyphID(glyph, candidate.components[size_t(k)]);
    // Reused slots still carry the deleted mark, which would have the component skipped like any
    // deleted glyph.
    glyphs.SetProps(glyph, glyphs.PropsAt(glyph) & ~uint32_t(kGlyphDeleted));
    glyphs.SetStringIndex(glyph, index + k);
  }
  return true;
}
