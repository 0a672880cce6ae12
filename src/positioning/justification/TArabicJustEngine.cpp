/*
 * Finds where Arabic text can take kashidas, sets how far each glyph may grow or shrink, and
 * writes the action table that inserts them. GenerateMaximas has Classify sort the glyphs, which
 * in turn reads the joining of whole words from JoinedWords and runs the state machine over it.
 * Classify also collects the glyphs that PostcompTable writes out, so the table has to be asked
 * for afterwards.
 */
#include "positioning/justification/TArabicJustEngine.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "faces/TBaseFont.h"
#include "faces/tables/LookupTableWriter.h"
#include "faces/tables/TVXTJustTable.h"
#include "positioning/justification/KashidaPoints.h"
#include "shaping/TScriptRun.h"

namespace {

// How the characters of some glyphs join, with the words that they are a part of.
class JoinedWords {
 public:
  // The range must not be empty, as the smallest and largest index are read from it.
  JoinedWords(const RunOfLine& place, PLRange glyphs) : fUnits(place.text) {
    const TStorageRange& ofRun = place.line.RunAt(place.index).storageRange;
    // Glyphs can stand in either direction, hence the search for both ends. Indices 7, 6 and 4
    // without attachments give characters 4 to 7, including 5, which has no glyph of its own.
    const PLIndex* const indices = ofRun.Storage()->_stringIndices + ofRun.Start() + glyphs.location;
    const auto [first, last] = std::minmax_element(indices, indices + glyphs.length);
    fOwn = {*first, *last + 1 + ofRun.AttachmentCountAt(glyphs.location + (last - indices)) - *first};
    FindWholeWords(place.line.StringRange());
    JoinLetters();
  }

  bool HasLetters() const { return fHasLetters; }
  char16_t CharAt(PLIndex index) { return fUnits.GetChar(index); }
  KashidaClass& ClassAt(PLIndex index) { return fClasses[size_t(index - fWords.location)]; }
  // What a change of colour or the like has cut off from the words at both ends.
  PLRange Before() const { return {fWords.location, fOwn.location - fWords.location}; }
  PLRange After() const { return {fOwn.end(), fWords.end() - fOwn.end()}; }

 private:
  // An index of -1 stands for no letter yet, or for one whose class stays Passed.
  struct Letter {
    PLIndex index = -1;
    char32_t character = 0;
    bool joinsPrevious = false;
    bool reachesNext = false;
  };

  void FindWholeWords(PLRange line) {
    constexpr PLIndex kFarthest = 32;
    // Widening stops at whitespace, at the ends of the line and after 32 characters, which bounds
    // the work for text without spaces.
    const auto isInWord = [&](PLIndex i) { return line.contains(i) && !u_isUWhiteSpace(CharAt(i)); };
    PLIndex start = fOwn.location, end = fOwn.end();
    if (isInWord(start))
      while (start > fOwn.location - kFarthest && isInWord(start - 1)) --start;
    if (isInWord(end - 1))
      while (end < fOwn.end() + kFarthest && isInWord(end)) ++end;
    fWords = {start, end - start};
  }

  static bool IsInGroup(char32_t character, UJoiningGroup group) {
    return u_getIntPropertyValue(UChar32(character), UCHAR_JOINING_GROUP) == group;
  }

  // By their joining types and groups in Unicode. The next letter tells whether one is final.
  void JoinLetters() {
    fClasses.resize(size_t(fWords.length), KashidaClass::Passed);
    Letter last;
    // A class is settled one letter late, when it is known whether the next one joins. In beh and
    // alef, the alef makes the beh InitialOther, and the end of the text makes the alef
    // FinalOther.
    const auto finishLast = [&](bool joinsNext) {
      if (last.index >= 0)
        ClassAt(last.index) = KashidaClassOf(last.character, last.joinsPrevious, joinsNext);
    };
    for (PLIndex i = fWords.location; i < fWords.end(); ++i) {
      const char16_t character = CharAt(i);
      const int32_t type = u_getIntPropertyValue(character, UCHAR_JOINING_TYPE);
      // Leaves the last letter in place, so that letters join across marks.
      if (type == U_JT_TRANSPARENT) continue;
      const bool reachesBoth = type == U_JT_DUAL_JOINING || type == U_JT_JOIN_CAUSING;
      const bool joins = last.reachesNext && (reachesBoth || type == U_JT_RIGHT_JOINING);
      fHasLetters |= fOwn.contains(i) && u_isalpha(character);

      // The lam is finished as if nothing followed, so with a joined letter before it, it becomes
      // FinalBeh and takes the kashida for the pair. The alef stays Passed.
      const bool isLamAlef = joins && IsInGroup(last.character, U_JG_LAM) && IsInGroup(character, U_JG_ALEF);
      if (isLamAlef) last.character = U'\u0628';  // takes a kashida where a beh does
      finishLast(joins && !isLamAlef);
      const bool isPassed = isLamAlef || type == U_JT_JOIN_CAUSING;
      last = {isPassed ? -1 : i, character, joins, reachesBoth};
    }
    finishLast(false);
  }

  TCharStreamIterator fUnits;
  PLRange fOwn;
  PLRange fWords;
  bool fHasLetters = false;
  TInlineVector<KashidaClass, 128> fClasses;
};

bool AttachesLetters(const TFont& font) {
  const TBaseFont* const face = font.GetBaseFont();
  return face && face->HasCursiveAttachment();
}

// Nastaliq has no kashidas, nor have letters that a fallback font lends to its words.
bool MayHaveKashidas(const RunOfLine& place, const TRun& run) {
  // The original font is tested here; KashidaGlyphOf tests the one that the run really uses.
  return TScriptRun::FirstScriptOf(place.line, place.text, run) == USCRIPT_ARABIC &&
         !AttachesLetters(run.attributes.OriginalFont()->object);
}

}  // namespace

TArabicJustEngine::TArabicJustEngine(const RunOfLine& place)
    : TJustEngineImplementation(place),
      fKashidaGlyph(MayHaveKashidas(place, fRun) ? KashidaGlyphOf(fRun.Font()) : 0) {}

// Gives 0 when there is no usable tatweel, which makes GenerateMaximas decline. A glyph without
// width could not fill any space.
uint16_t TArabicJustEngine::KashidaGlyphOf(const TFont& font) {
  constexpr char16_t kTatweel = 0x640;
  const TBaseFont* const face = font.GetBaseFont();
  uint16_t glyph = 0;
  double advance = 0;
  if (!face || face->GetGlyphsForCharacters(&kTatweel, &glyph, 1) != 1) return 0;
  face->GetUnscaledAdvances(&glyph, &advance, AdvanceStride::Widths, 1);
  return advance > 0 && !AttachesLetters(font) ? glyph : 0;
}

// An empty result means that the range has no letters of its own, whatever the neighbouring runs
// hold.
TArabicJustEngine::Kinds TArabicJustEngine::Classify(PLRange range) {
  const TStorageRange& glyphs = fRun.storageRange;
  JoinedWords words(fPlace, range);
  if (!words.HasLetters()) return {};
  // Sized before the first step, because the machine keeps pointers into it.
  fCategories.resize(size_t(glyphs.Length()));
  Kinds kinds(size_t(range.length), Kind::Fixed);
  TKashidaStateMachine machine;
  // Takes the categories of characters outside the range. They go through the machine only so that
  // a word cut into several runs gets its preference in the right place.
  uint16_t elsewhere = 0;
  const auto pass = [&](PLRange characters) {
    for (PLIndex i = characters.location; i < characters.end(); ++i)
      machine.Step(words.ClassAt(i), elsewhere);
  };
  pass(words.Before());
  for (PLIndex passed = 0; passed < range.length; ++passed) {
    // The machine needs the order of the text, so in a right-to-left run a range of glyphs 2 to 4
    // is visited as 4, 3, 2.
    const PLIndex glyph = fRun.IsRightToLeft() ? range.end() - 1 - passed : range.location + passed;
    Kind& kind = kinds[size_t(glyph - range.location)];
    KashidaClass letter = KashidaClass::Passed;
    if (!glyphs.IsDeleted(glyph) && !(glyphs.PropsAt(glyph) & (kGlyphInserted | kGlyphInsertedAsKashida))) {
      const PLIndex index = glyphs.StringIndexAt(glyph);
      letter = words.ClassAt(index);
      if (IsWordSpace(words.CharAt(index))) kind = Kind::Space;
    }
    if (TakesKashida(letter)) {
      kind = Kind::TakesKashida;
      fGlyphsWithKashida.push_back(glyphs.GlyphAt(glyph));
    }
    machine.Step(letter, fCategories[size_t(glyph)]);
  }
  // Letters behind the range can still make a glyph marked in it the preferred one.
  pass(words.After());
  return kinds;
}

// When this returns false, neither the maxima nor pendingBoundary have been touched.
bool TArabicJustEngine::GenerateMaximas(const Request& request, JustMaximaList& maxima,
                                        bool& pendingBoundary) {
  if (!fKashidaGlyph || request.glyphs.length == 0) return false;
  const Kinds kinds = Classify(request.glyphs);
  if (kinds.empty()) return false;
  pendingBoundary = false;
  const double em = fRun.Font().GetSize();
  // At a size of 12, a preferred place grows by up to 9.6, another place or a space by 6. When
  // shrinking, only spaces give way, by up to 6 each.
  const double ofSpace = request.grows ? 0.5 * em : -0.5 * em, growth = request.grows ? em : 0;
  PLIndex glyph = request.glyphs.location;
  for (const Kind kind : kinds) {
    JustLeftRightMaxima& limits = MaximaOfRun(maxima)[glyph];
    if (kind == Kind::Space) {
      limits = {0, ofSpace, kInterLetterPriority};
    } else if (kind == Kind::Fixed) {
      limits = {0, 0, kInterLetterPriority};
    } else if (fCategories[size_t(glyph)] == TKashidaStateMachine::kPreferred) {
      limits = {0, 0.8 * growth, kKashidaPriority};
    } else {
      // Being unlimited, these places take what is left once their turn comes, but only when
      // growing.
      limits = {0, 0.5 * growth, kWhitespacePriority, request.grows};
    }
    ++glyph;
  }
  return true;
}

TPLRef<PLData> TArabicJustEngine::PostcompTable() const {
  const LKTOwner lookup(NewLKTHandle(fRun.Font().GetGlyphCount(), 0));
  const auto writeWithValue = [&](uint16_t value) {
    // A glyph may be in the list several times; each time it gets the same value.
    for (const uint16_t glyph : fGlyphsWithKashida) LKTAddRange(lookup.get(), glyph, glyph, value);
    return LKTCreateLookupTable(lookup.get());
  };
  // The values are the offset of the actions, which follow the lookup table; so its size is needed first.
  const auto measured = writeWithValue(1);
  if (!measured) return nullptr;
  // The offset is right only if both passes write tables of equal length, so they must add the
  // same glyphs.
  const auto written = writeWithValue(uint16_t(measured->length()));

  constexpr uint16_t kCategories = 2;
  constexpr uint16_t kLength = sizeof(PostcompAction::Header) + sizeof(PostcompAction::RepeatedAddGlyph);
  std::vector<std::byte> bytes(written->bytes().begin(), written->bytes().end());
  bytes.reserve(bytes.size() + sizeof(BE32) + kCategories * kLength);
  AppendRecord(bytes, BE32(kCategories));
  // Category 0 and kPreferred get the same action, as they differ only in their limits.
  for (uint16_t category = 0; category < kCategories; ++category) {
    AppendRecord(bytes, PostcompAction::Header{BE16(category), BE16(PostcompAction::kRepeatedAddGlyph),
                                               BE32(kLength)});
    AppendRecord(bytes, PostcompAction::RepeatedAddGlyph{.flags = {}, .glyph = BE16(fKashidaGlyph)});
  }
  return PLMake<PLData>(std::move(bytes));
}
