/*
 * Takes the limits of each glyph from the font's table, which is loaded and tested when the engine
 * is made. Categories are worked out at that time for the whole run, so that GenerateMaximas can
 * look them up by glyph index for any part. A table found damaged leaves fTable empty;
 * GenerateMaximas then answers false and there is no postcompensation, which sends TRunJustifier
 * on to its other engines.
 */
#include "positioning/justification/TVXTJustEngine.h"

#include "core/TCharStreamIterator.h"
#include "faces/TBaseFont.h"
#include "platform/plinth/PLLog.h"

TVXTJustEngine::TVXTJustEngine(const RunOfLine& place) : TJustEngineImplementation(place) {
  const TBaseFont* const face = fRun.Font().GetBaseFont();
  if (face) fData = face->CopyTable(Tag("just"));
  if (!fData) return;
  fTable = TVXTJustTable(fData.get(), fRun.attributes.verticalForms);
  if (!fTable.IsDamaged() && AssignCategories()) return;
  PLLog(PLLogLevel::Warning, "Quillet: Invalid 'just' Table In %@", fRun.attributes.FontObject());
  face->InvalidateTable(Tag("just"));
  fTable = {};
}

bool TVXTJustEngine::AssignCategories() {
  // Having no categories is no damage: the list stays empty, and GenerateMaximas takes 0 for every
  // glyph.
  if (!fTable.HasCategories()) return true;
  const TStorageRange& glyphs = fRun.storageRange;
  TInlineVector<uint16_t, 128> ids;
  // Deleted glyphs get an entry too, or the categories would no longer line up with the glyph
  // indexes.
  for (PLIndex i = 0; i < glyphs.Length(); ++i)
    ids.push_back(glyphs.IsDeleted(i) ? kNoGlyph : glyphs.GlyphAt(i));
  fCategories.resize(ids.size());
  return fTable.AssignCategories(ids, fCategories);
}

bool TVXTJustEngine::GenerateMaximas(const Request& request, JustMaximaList& maxima, bool&) {
  // For white space that the table says nothing of. In points, whatever the size.
  constexpr JustLeftRightMaxima kGrowingSpace{1, 1, kWhitespacePriority};
  constexpr JustLeftRightMaxima kShrinkingSpace{-1, 0, kWhitespacePriority};
  if (!fTable) return false;
  const TStorageRange& glyphs = fRun.storageRange;
  TCharStreamIterator text(fPlace.text);
  const double em = fRun.Font().GetSize();
  const bool grows = request.grows;
  bool hasLimits = false;
  for (PLIndex i = request.glyphs.location; i < request.glyphs.end(); ++i) {
    JustLeftRightMaxima& limits = MaximaOfRun(maxima)[i];
    const uint16_t category = fCategories.empty() ? 0 : fCategories[size_t(i)];
    if (glyphs.IsDeleted(i)) {
      limits.priority = kNotJustifiable;
    } else if (const JustWidthDelta* const delta = fTable.WidthDeltaFor(glyphs.GlyphAt(i), category)) {
      // The table counts in ems: a limit of 0.25 at size 12 becomes 3.
      const double before = (grows ? delta->beforeGrowLimit : delta->beforeShrinkLimit).ems();
      const double after = (grows ? delta->afterGrowLimit : delta->afterShrinkLimit).ems();
      const uint16_t flags = grows ? delta->growFlags : delta->shrinkFlags;
      limits = {before * em, after * em, uint16_t(flags & JustWidthDelta::kPriorityMask),
                bool(flags & JustWidthDelta::kUnlimited)};
      hasLimits |= before != 0 || after != 0;
    } else if (glyphs.PropsAt(i) & kGlyphWhitespace && (request.distribution == Distribution::Tracking ||
                                                        IsWordSpace(text.GetChar(glyphs.StringIndexAt(i))))) {
      limits = grows ? kGrowingSpace : kShrinkingSpace;
    }
  }
  // White space that fell back on the defaults does not count, so outside justification a table
  // without limits for these glyphs leaves them to the other engines.
  return hasLimits || request.distribution == Distribution::Justification;
}

TPLRef<PLData> TVXTJustEngine::PostcompTable() const {
  // The bytes lie inside fData, so that is handed on with them.
  return PLMake<PLData>(fTable.Postcompensation().bytes(), fData);
}
