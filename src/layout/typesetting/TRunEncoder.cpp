/*
 * Wraps glyphs of a client's storage in a run and turns the option bits into attributes and flags
 * on it. When reordering is asked for, the run goes through a temporary line and the bidi engine,
 * which may split it. The exported function checks its arguments first, then gives the caller
 * either one run or an array of runs.
 */
#include "layout/typesetting/TRunEncoder.h"

#include "core/TCharStreamPLString.h"
#include "layout/typesetting/TBidiEngine.h"
#include "layout/typesetting/TTypesetter.h"

TPLRef<const PLObject> TRunEncoder::Encode(_QLGlyphStorage* storage, PLRange glyphs, uint32_t options,
                                           const PLDictionary* dictionary) const {
  const TPLRef<QLRun> object =
      TPLBase_NEW<QLGlyphRun>(storage, glyphs, TAttributes(dictionary, nullptr, {}, true));
  if (!object) return nullptr;
  TRun& run = object->run();
  storage->resetOrigins(glyphs);
  run.storageRange.SyncWithStorage();

  run.attributes.SetRareAttributes(TAttributes::kClientGlyphs);
  if (options & kQLRunWithoutFontKerning) run.attributes.SetRareAttributes(TAttributes::kFontKerningOff);
  if (options & kQLRunRightToLeft) run.attributes.SetRareAttributes(TAttributes::kRightToLeftBase);
  if (options & kQLRunHasTabs) run.storageRange.SetFlag(TStorageRange::kHasTabs);
  // Marks are announced twice, as a shaping bit on the run and as a rare attribute.
  if (options & kQLRunHasCombiningMarks) {
    run.shapingBits |= TRun::kHasCombiningMarks;
    run.attributes.SetRareAttributes(TAttributes::kMarksToResolve);
  }
  if (options & kQLRunRepeatsCharacters) run.glyphOrder = TRun::GlyphOrder::Repeats;
  // Comes last: the bidi engine reads the base direction from the attributes set above, and the
  // run should be complete before it is split.
  return options & kQLRunReordersGlyphs ? ReorderGlyphs(object, options) : object;
}

// The run is split where its bidi level changes.
TPLRef<const PLObject> TRunEncoder::ReorderGlyphs(const TPLRef<QLRun>& run, uint32_t options) const {
  const PLRange text = run->run().stringRange;
  // Text that is refused for its length comes back as the single run, unsplit, rather than as
  // null.
  if (!TTypesetter::CanLayout(options & kQLRunAllowsUnboundedLayout, text.length)) return run;
  const auto stream =
      std::make_shared<TCharStreamCopyCallback>(text.location, text.length, fCopyCharacters, fRefCon);
  const uint8_t* const levels = fBidiLevels ? fBidiLevels(text.location, text.length, fRefCon) : nullptr;
  // The provider copies the levels, so the client's array is needed only up to here. Its base is
  // the text's location: with text from 100, index 103 reads level 3. Without levels it answers
  // null and the engine leaves the run whole.
  TCallbackBidiLevelsProvider provider(text, levels, {});

  TLine line(stream);
  line.AppendRun(run);
  line.SetStringRange(text);
  line.LinkRuns();
  TBidiEngine(provider, *stream).ReorderGlyphs(line);
  // The runs get their positions from the line that they are for, and this one is not it.
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    TRun& part = line.RunAt(i);
    // The line is local and dies on return, so a pointer to it would dangle.
    part.line = nullptr;
    part.previous = part.next = nullptr;
  }
  // The result's type depends on the split, so callers must tell a run from an array.
  return line.RunCount() == 1 ? TPLRef<const PLObject>(line.RunObjectAt(0))
                              : TPLRef<const PLObject>(line.GetRunPLArray());
}

PLTypeRef QLRunCreateMutableRunsWithStorageAndOptions(QLGlyphStorageRef storage, PLRange glyphs,
                                                      PLDictionaryRef attributes, uint32_t options,
                                                      QLRunCopyCharactersCallback copyCharacters,
                                                      QLRunBidiLevelsCallback bidiLevels, void* refCon) {
  if (!storage || storage->isNative() || !attributes || !copyCharacters || !glyphs.isWithin(storage->_count))
    return nullptr;
  // A length of 0 means all glyphs up to the end: location 4 in a storage of 10 gives 6.
  if (glyphs.length == 0) glyphs.length = storage->_count - glyphs.location;
  // Detaching passes the reference to the caller, who must release it.
  return TRunEncoder(copyCharacters, bidiLevels, refCon)
      .Encode(storage, glyphs, options, attributes)
      .detach();
}
