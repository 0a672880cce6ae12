/*
 * Settles the script of the text, then places its glyphs with the font's 'GPOS' lookups, or by
 * simpler means where there are none for it. The constructors choose the script and with it the
 * table's reader; PositionRuns then takes the rules for marks from the script and runs the
 * lookups. Marks may lose their widths before or after that, as the rules say. Then attached marks
 * are put on their letters, and in some scripts those that still hide each other are moved apart.
 */
#include "shaping/TOpenTypePositioningEngine.h"

#include "core/TCharStreamIterator.h"
#include "faces/TBaseFont.h"
#include "shaping/MarkWidths.h"
#include "shaping/TLayoutTables.h"
#include "shaping/TPositioningLookups.h"
#include "shaping/engines/joining/JoiningScriptShapingEngine.h"
#include "shaping/engines/universal/UniversalClassTable.h"
#include "shaping/marks/MarkPlacement.h"

namespace {

// Lends the view a list of deltas while lookups run. It leaves null behind and not the former
// pointer, so two of these must not be nested on one view.
class AttachedDeltas {
 public:
  explicit AttachedDeltas(TRunGlue& glyphs) : fGlyphs(glyphs) { glyphs.deltas = &deltas; }
  ~AttachedDeltas() { fGlyphs.deltas = nullptr; }

  TGlyphDeltaList deltas;

 private:
  TRunGlue& fGlyphs;
};

}  // namespace

// --- The script

TOpenTypePositioningEngine::TOpenTypePositioningEngine(TRunGlue& glyphs, const TCharStream* text)
    : fGlyphs(glyphs), fFont(glyphs.Font()), fText(text) {
  const TRun& first = glyphs.Line().RunAt(glyphs.FirstRun());
  const ScriptAndLangSys system = first.attributes.GetScriptAndLangSys();
  // Set before the script, since SetScript finds the reader by both.
  fLangSys = system.langSys;
  SetScript(system.script == USCRIPT_INVALID_CODE ? first.scriptCode : system.script);
  // If no script is known, or the attributes name another than the run's own, the characters
  // decide. When all of them are Common, the choice above stays.
  if (fScript == USCRIPT_INVALID_CODE || fScript != first.scriptCode) SetScriptFromText(glyphs.CharRange());
}

TOpenTypePositioningEngine::TOpenTypePositioningEngine(TRunGlue& glyphs, const TCharStream* text,
                                                       ScriptAndLangSys system, PLRange& characters)
    : fGlyphs(glyphs), fFont(glyphs.Font()), fText(text), fLangSys(system.langSys) {
  const int32_t script = glyphs.NarrowToScript(characters);
  SetScript(script == USCRIPT_INVALID_CODE ? system.script : script);
  if (fScript == USCRIPT_INVALID_CODE) SetScriptFromText(characters);
  glyphs.SetCharRange(characters);
}

void TOpenTypePositioningEngine::SetScript(int32_t script) {
  fScript = script;
  fGPOS = fFont.GetBaseFont()->GetCommonTable(Tag("GPOS"))
              ? &TLayoutTables::Of(fFont).GPOSFor(ScriptTagForScriptCode(script), fLangSys)
              : nullptr;
}

void TOpenTypePositioningEngine::SetScriptFromText(PLRange characters) {
  if (!fText || (fGPOS && fFont.GetBaseFont()->IgnoresScriptAnalysis())) return;
  TCharStreamIterator text(*fText);
  for (PLIndex i = characters.location; i < characters.end(); ++i) {
    const int32_t script = ScriptCodeForLongCharacter(text.GetFullChar(i));
    if (script != USCRIPT_COMMON) return SetScript(script);
  }
}

TOpenTypePositioningEngine::ScriptRules TOpenTypePositioningEngine::RulesOfScript() const {
  const uint32_t tag = ScriptTagForScriptCode(fScript);
  // The rules by script hold only if the table was found under the script's own tag. If it has
  // fallen back to another, the general ones below apply.
  if (fGPOS->ScriptTag() == tag) {
    switch (fScript) {
      case USCRIPT_ARABIC:
      case USCRIPT_SYRIAC:
      case USCRIPT_THAI:
        return {MarkWidths::ZeroAfter, false};
      case USCRIPT_BENGALI:
      case USCRIPT_DEVANAGARI:
      case USCRIPT_GUJARATI:
      case USCRIPT_GURMUKHI:
      case USCRIPT_KANNADA:
      case USCRIPT_KHMER:
      case USCRIPT_MALAYALAM:
      case USCRIPT_ORIYA:
      case USCRIPT_TAMIL:
      case USCRIPT_TELUGU:
        return {MarkWidths::Keep, true};
      case USCRIPT_HANGUL:
        return {MarkWidths::Keep, false};
      case USCRIPT_MYANMAR:
        return {MarkWidths::ZeroBefore, true};
      default:
        break;
    }
  }
  // Han and kana come in many short runs, and are answered without a search.
  const bool isUniversal = fScript != USCRIPT_INVALID_CODE && fScript != USCRIPT_LATIN &&
                           fScript != USCRIPT_HAN && fScript != USCRIPT_KATAKANA_OR_HIRAGANA &&
                           UniversalClassTable::FirstBlockForScript(tag);
  return {isUniversal ? MarkWidths::ZeroBefore : MarkWidths::ZeroAfter, true};
}

// --- Positioning

bool TOpenTypePositioningEngine::PositionRuns(SyncState& sync, KerningStatus& kerning) {
  if (!fGPOS || !*fGPOS) {
    if (fScript != USCRIPT_ARABIC && fScript != USCRIPT_SYRIAC) return true;
    if (fText) JoiningScriptShapingEngine::MakePositioningAdjustments(*fText, fGlyphs);
    sync.changed = true;
    return true;
  }
  const ScriptRules rules = RulesOfScript();
  if (rules.marks == MarkWidths::ZeroBefore && fGPOS->GlyphDefinitions())
    sync.changed |= ZeroMarkWidths(fGlyphs);
  if (HasFeatures()) return ApplyLookups(rules, sync, kerning);
  PositionWithoutFeatures(rules, sync, kerning);
  return true;
}

bool TOpenTypePositioningEngine::ApplyLookups(const ScriptRules& rules, SyncState& sync,
                                              KerningStatus& kerning) {
  OTL::FeatureBuffer markFeatures;
  if (rules.hasMarkFeatures) markFeatures = {{Tag("abvm"), 1}, {Tag("blwm"), 1}};
  const TPositioningLookups::Found& found = TPositioningLookups::Of(fFont).Get(
      fFont.GetFeatureSettings(), *fGPOS, {fScript, fLangSys, fGlyphs.IsVertical(), kerning}, markFeatures);
  kerning = found.kerning;
  AttachedDeltas attached(fGlyphs);
  if (!found.lookups.empty()) fGPOS->ApplyLookups(fGlyphs, found.lookups, sync);
  // Comes after the lookups, which may change widths, but before marks are piled up: PileUpMarks
  // moves a mark only if the one before it has no width.
  if (rules.marks == MarkWidths::ZeroAfter) sync.changed |= ZeroMarkWidths(fGlyphs);
  const std::vector<PLIndex> attachments = fGlyphs.PlaceAttachedMarks();
  // In Hebrew, Arabic and Indic scripts marks share a place on purpose, as the dot and the vowel of में do.
  const bool pilesUp =
      rules.marks == MarkWidths::ZeroAfter && fGlyphs.Direction() > 0 && !fGlyphs.IsVertical();
  if (pilesUp) PileUpMarks(attachments);
  if (fScript == USCRIPT_HEBREW && fText && !fGlyphs.IsVertical()) PartVowels(attachments);
  return attached.deltas.empty();
}

// The box is given as if the font were upright, so that the ink of slanted marks can be compared
// straight up and down.
DRRect TOpenTypePositioningEngine::InkOf(PLIndex index) const {
  const Slant slant(fFont);
  const DRPoint origin = slant.Undo(fGlyphs.GetOrigin(index));
  return DRRectOffset(slant.UprightInkOf(fGlyphs.GetGlyphID(index)), origin.x, origin.y);
}

// Many fonts have no mark-to-mark anchors, or not for all marks. Those on the same anchor of a letter hide
// each other then: the tone of ɔ̃́ is lost in the tilde.
void TOpenTypePositioningEngine::PileUpMarks(std::span<const PLIndex> attachments) {
  const auto top = [](DRRect box) { return box.origin.y + box.size.height; };
  const double gap = fFont.GetSize() / 16;
  // The ink of the marks stacked so far, beginning with the first on a letter. A mark clear of it
  // begins a new pile, as a dot below the letter does after an accent above.
  DRRect pile;
  for (size_t i = 1; i < attachments.size(); ++i) {
    const PLIndex mark = PLIndex(i), letter = attachments[i];
    if (letter < 0 || attachments[i - 1] != letter || fGlyphs.GetAdvance(mark - 1) != DRSize()) continue;
    if (i == 1 || attachments[i - 2] != letter) pile = InkOf(mark - 1);
    const DRRect ink = InkOf(mark);
    if (!HideEachOther(pile, ink)) {
      pile = ink;
      continue;
    }
    const DRRect base = InkOf(letter);
    const double middle = base.origin.y + base.size.height / 2;
    // At size 16 the gap is 1. Over a pile that ends at 12, a mark with its foot at 10 rises by 12
    // + 1 - 10 = 3. Below the letter, with the pile's foot at -2 and the mark's top at -1, the
    // rise is -2 - 1 + 1 = -2, so the mark goes down. One that lies across the letter's middle
    // stays.
    double rise = 0;
    if (ink.origin.y > middle) rise = top(pile) + gap - ink.origin.y;
    if (top(ink) < middle) rise = pile.origin.y - gap - top(ink);
    // The rise was measured upright, so it is slanted before it is added. In a slanted font the
    // mark thus moves sideways too.
    const DRPoint origin = fGlyphs.GetOrigin(mark), shift = Slant(fFont).Apply({0, rise});
    fGlyphs.SetOrigin(mark, {origin.x + shift.x, origin.y + shift.y});
    pile = DRRectUnion(pile, DRRectOffset(ink, 0, rise));
  }
}

// A Hebrew letter with two vowels, as in "Jerusalem", has the second one on the left. Few fonts have a lookup
// for it.
void TOpenTypePositioningEngine::PartVowels(std::span<const PLIndex> attachments) {
  TCharStreamIterator text(*fText);
  const auto isVowel = [&](PLIndex mark) {
    const char16_t character = text.GetChar(fGlyphs.GetStringIndex(mark));
    return character >= 0x05B0 && character <= 0x05BB;
  };
  PLIndex first = -1;
  // Goes from the last glyph to the first, and compares each vowel with the one met just before
  // it. The one that moves is thus the earlier of the two in the view.
  for (PLIndex mark = std::ssize(attachments) - 1; mark >= 0; --mark) {
    const PLIndex letter = attachments[size_t(mark)];
    if (letter < 0 || !isVowel(mark)) continue;
    const PLIndex other = std::exchange(first, mark);
    if (other < 0 || attachments[size_t(other)] != letter) continue;
    DRRect others = InkOf(other);
    // Marks between the two vowels must be cleared as well.
    for (PLIndex i = other - 1; i > mark; --i) others = DRRectUnion(others, InkOf(i));
    const DRRect ink = InkOf(mark);
    if (!HideEachOther(others, ink)) continue;
    const DRPoint origin = fGlyphs.GetOrigin(mark);
    // The ink ends up half its width to the left of the others. If theirs starts at 100 and its
    // own at 104 with a width of 40, it moves by 100 - 104 - 60 = -64 and lies from 40 to 80.
    fGlyphs.SetOrigin(mark, {origin.x + others.origin.x - ink.origin.x - 1.5 * ink.size.width, origin.y});
  }
}

// A 'kern' table has its turn later, but for scripts whose marks need more than that.
void TOpenTypePositioningEngine::PositionWithoutFeatures(const ScriptRules& rules, SyncState& sync,
                                                         KerningStatus& kerning) {
  if (rules.marks != MarkWidths::ZeroAfter) return;
  if (fScript == USCRIPT_HEBREW || fScript == USCRIPT_ARABIC) {
    sync.changed |= ZeroCombiningMarkWidths(fGlyphs);
  } else if (fFont.GetBaseFont()->GetCommonTable(Tag("kern"))) {
    // Kerning isn't marked as done here, so that the 'kern' table still gets its turn.
    return;
  } else {
    // Must come before the widths are set to zero, as they tell how far to move.
    MoveMarksOverLetters();
    sync.changed |= ZeroMarkWidths(fGlyphs);
  }
  kerning = KerningStatus::Done;
}

// Typewriter fonts draw marks in cells of their own. Without their widths these would lie over the next
// letter.
void TOpenTypePositioningEngine::MoveMarksOverLetters() {
  for (PLIndex i = 1; i < fGlyphs.length() && fGlyphs.Direction() > 0; ++i) {
    const double width = fGlyphs.GetAdvance(i).width;
    if (width == 0 || !(fGlyphs.GetGlyphProps(i) & kGlyphFormerMark)) continue;
    // A mark with a width of 600 and its ink from 150 on goes back by 600, over the letter before
    // it. Ink that starts left of 0 already reaches over that letter and stays.
    if (InkOf(i).origin.x >= 0) fGlyphs.SetOrigin(i, {-width, 0});
  }
}
