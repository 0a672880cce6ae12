// Arabic joining as one contextual subtable: its classes, its states and its four lookup tables.
#include "conversion/ArabicJoining.h"

#include <unicode/uset.h>

#include "conversion/MorxContextualSubtableBuilder.h"
#include "conversion/SingleSubstitutions.h"
#include "core/Strings.h"
#include "faces/TBaseFont.h"

namespace {
namespace joining {

enum Class : uint16_t {
  // The four predefined classes come first, which makes kClassCount 7, the width of a row in
  // kStateArray. AddClassesOfCharacters creates its classes in this order, so the two have to
  // change together.
  kDual = ClassTableBuilder::kFirstClass,  // and what causes joining
  kRight,
  kTransparent,
  kClassCount
};
// A dual-joining letter is marked, and stays as it is until the next letter or the end of the word tells its
// form.
enum State : uint16_t {
  kStart = 0,
  // Three dual-joining letters in a row run like this: the first is marked (entry 1); the second
  // makes it initial and takes the mark (entry 5, to kMarkedAndJoined); the third makes the second
  // medial and takes the mark (entry 9); the end of the text makes the third final (entry 8).
  // Transparent glyphs keep both state and mark (entries 3 and 7), so a vowel mark does not break
  // the join.
  kMarked = 2,
  kMarkedAndJoined,  // to the letter before it
};
// These values index the array given to SetSubstitutionTable, so both callers must list their
// tables in this order. kSame leaves the glyph alone.
enum Form : uint16_t { kInitial, kMedial, kFinal, kIsolated, kSame = kNoMorxIndex };  // the lookup tables
constexpr uint16_t kSetMark = MorxContextualEntry::kSetMark;

// The new state, flags, and the forms of the marked and of the current glyph.
constexpr MorxStateEntryTwo kEntries[] = {
    {kStart, 0, kSame, kSame},                      // 0
    {kMarked, kSetMark, kSame, kSame},              // 1
    {kStart, 0, kSame, kIsolated},                  // 2
    {kMarked, 0, kSame, kSame},                     // 3
    {kStart, 0, kIsolated, kSame},                  // 4
    {kMarkedAndJoined, kSetMark, kInitial, kSame},  // 5
    {kStart, 0, kInitial, kFinal},                  // 6
    {kMarkedAndJoined, 0, kSame, kSame},            // 7
    {kStart, 0, kFinal, kSame},                     // 8
    {kMarkedAndJoined, kSetMark, kMedial, kSame},   // 9
    {kStart, 0, kMedial, kFinal},                   // 10
};

// By state and class: end of text, no class, deleted, end of line, then the joining types.
constexpr uint16_t kStateArray[][kClassCount] = {
    {0, 0, 0, 0, 1, 2, 0},   // start of text
    {0, 0, 0, 0, 1, 2, 0},   // start of line
    {4, 4, 3, 4, 5, 6, 3},   // kMarked
    {8, 8, 7, 8, 9, 10, 7},  // kMarkedAndJoined
};

// Intersects the Arabic blocks and the bidi controls with one joining type. If ICU cannot open the
// pattern the result is empty, and the class simply gets no glyphs from it.
std::u16string ArabicCharactersWithJoiningType(std::u16string_view type) {
  std::u16string pattern =
      u"[[[:block=Arabic:][:block=Arabic_Supplement:][:block=Arabic_Extended_A:][:Bidi_Control:]]"
      u"&[:Joining_Type=";
  pattern.append(type).append(u":]]");
  UErrorCode status = U_ZERO_ERROR;
  std::u16string characters;
  USet* const set = uset_openPattern(pattern.data(), int32_t(pattern.size()), &status);
  if (!set) return characters;
  IterateItemRanges(set, &status, [&](char32_t first, char32_t end) {
    // The end is exclusive, and characters beyond U+FFFF are left out because they do not fit one
    // char16_t.
    for (char32_t character = first; character < end && character <= 0xFFFF; ++character)
      characters += char16_t(character);
  });
  uset_close(set);
  return characters;
}

// False when a glyph stands for characters that join in different ways.
bool AddClassesOfCharacters(ClassTableBuilder& classes, const TBaseFont& font) {
  // Tatweel and ZWJ have the type Join_Causing, which the pattern does not select, so they are
  // added by hand. These four strings are built once and never destroyed, which avoids work at
  // exit.
  static const auto& sQuads = *new std::u16string(ArabicCharactersWithJoiningType(u"Dual_Joining") +
                                                  u"\u0640\u200D");  // tatweel and ZWJ
  static const auto& sDoubles = *new std::u16string(ArabicCharactersWithJoiningType(u"Right_Joining"));
  static const auto& sIgnores = *new std::u16string(ArabicCharactersWithJoiningType(u"Transparent"));
  // These get no class of their own, so in the state table they end a join as any unknown glyph
  // does. ZWNJ lies outside the blocks of the pattern and has to be added.
  static const auto& sOthers =
      *new std::u16string(ArabicCharactersWithJoiningType(u"Non_Joining") + u'\u200C');

  bool isUnambiguous = true;
  GlyphList glyphs;
  const auto forEachGlyph = [&](std::u16string_view characters, const auto& visit) {
    glyphs.assign(characters.size(), 0);
    font.GetGlyphsForCharacters(characters.data(), glyphs.data(), std::ssize(characters));
    for (const uint16_t glyph : glyphs)
      if (glyph) visit(glyph);
  };
  for (const std::u16string_view characters : {sQuads, sDoubles, sIgnores}) {
    const uint16_t glyphClass = classes.NewClass();  // in the order of Class
    forEachGlyph(characters, [&](uint16_t glyph) {
      // A glyph without a class, or with this same one, is fine. On a conflict the loop goes on
      // and the later class wins, because a caller without lookups uses the classes all the same.
      isUnambiguous &= classes.ClassOf(glyph).value_or(glyphClass) == glyphClass;
      classes.Set(glyph, glyphClass);
    });
  }
  // A non-joining character must not share its glyph with a character of any class above.
  forEachGlyph(sOthers, [&](uint16_t glyph) { isUnambiguous &= !classes.ClassOf(glyph); });
  return isUnambiguous;
}

// A ligature joins like its first component, if the others do so too or are transparent.
bool InheritClass(ClassTableBuilder& classes, const LigInput& input) {
  // Components must not be empty. A glyph without a class counts as 0 here.
  const uint16_t ofFirst = classes.ClassOf(input.components.front()).value_or(0);
  bool hasSeenClass = false;
  for (const uint16_t component : input.components) {
    const auto own = classes.ClassOf(component);
    // Dual then transparent passes, and the ligature becomes dual. Dual then right-joining, as in
    // lam and alef, fails: such a ligature joins before but not after, while its first letter does
    // both. A component without a class fails once one with a class has been seen.
    if (own ? *own != ofFirst && *own != kTransparent : hasSeenClass) return false;
    hasSeenClass |= own.has_value();
  }
  if (hasSeenClass) classes.Set(input.ligature, ofFirst);
  return true;
}

}  // namespace joining
}  // namespace

// Order matters: PrepareArabicStateTable walks the list from the front, so a ligature can be a
// component of a later one only if its own input was added earlier.
void AddPrevLigaturesFromLigInputs(ArabicLookups& lookups, const LigInputs& inputs) {
  lookups.prevLigatures.insert(lookups.prevLigatures.end(), inputs.begin(), inputs.end());
}

// A single substitution is kept as a ligature of one component, so the substitute inherits the
// joining class of the glyph it replaces.
void AddPrevLigaturesFromSingleSubstitutionLookupTable(ArabicLookups& lookups, const PLData* table) {
  ForEachSubstitute(table, [&](uint16_t glyph, uint16_t substitute) {
    lookups.prevLigatures.push_back({{glyph}, substitute});
  });
}

void AddPrevLigaturesFromInsertionInputs(ArabicLookups& lookups, const InsertionInputs& inputs) {
  for (const InsertionInput& input : inputs) {
    // With nothing inserted this is a plain replacement and passes its class on like one.
    // Otherwise no single glyph could inherit the class, so the glyph is only noted, for
    // PrepareArabicStateTable to check.
    if (input.inserted.empty()) {
      lookups.prevLigatures.push_back({{input.glyph}, input.replacement});
    } else {
      lookups.expandedGlyphs.push_back(input.glyph);
    }
  }
}

// Without lookups this always succeeds. With them it fails when classes cannot be carried reliably
// from characters to the glyphs that reach this subtable.
bool MorxContextualSubtableBuilder::PrepareArabicStateTable(const TBaseFont& font,
                                                            const ArabicLookups* lookups) {
  ClassTableBuilder classes(size_t(font.GetGlyphCount()));
  const bool isUnambiguous = joining::AddClassesOfCharacters(classes, font);
  if (lookups) {
    if (!isUnambiguous) return false;
    for (const LigInput& input : lookups->prevLigatures) {
      if (!joining::InheritClass(classes, input)) return false;
    }
    // Runs after the inheritance above, so that glyphs which got their class from a substitution
    // are caught as well.
    for (const uint16_t glyph : lookups->expandedGlyphs) {
      if (classes.ClassOf(glyph)) return false;
    }
  }
  fClassCount = joining::kClassCount;
  fClassTable = classes.CreateLookupTable();
  // Rows are laid end to end: state 2 with class 5 is at 2 * 7 + 5 = 19, which holds entry 6.
  for (const auto& row : joining::kStateArray) fStateArray.append(std::begin(row), std::end(row));
  fEntries.assign(std::begin(joining::kEntries), std::end(joining::kEntries));
  return true;
}

bool MorxContextualSubtableBuilder::FromArabicLookups(const TBaseFont& font, ConversionLimits& limits,
                                                      MorxSubtableOptions options,
                                                      const ArabicLookups& lookups) {
  From(limits.GlyphCount(), options, MorxSubtable::Type::Contextual);
  if (!PrepareArabicStateTable(font, &lookups)) return false;

  // Folds lookups that apply one after another into one table from letter to last form. With 10 to
  // 20 in the first lookup, and 20 to 30 and 11 to 31 in the second, the result is 10 to 30, 20 to
  // 30 and 11 to 31.
  const auto tableOf = [&](const std::vector<OTL::LookupSubtable>& lookups) -> TPLRef<PLData> {
    std::map<uint16_t, uint16_t> forms;
    for (const OTL::LookupSubtable lookup : lookups) {
      const auto table =
          CreateSingleSubstitutionLookupTable(limits, lookup, &fBitmap, [](uint16_t) { return true; });
      std::map<uint16_t, uint16_t> own;
      ForEachSubstitute(table, [&](uint16_t letter, uint16_t form) { own.emplace(letter, form); });
      if (!table || !limits.Spend(limits.kStepsPerRecord * (forms.size() + own.size()))) return nullptr;
      // Has to precede the merge, which would otherwise add letters of this lookup and send them
      // through it twice.
      for (auto& [letter, form] : forms)
        if (const auto next = own.find(form); next != own.end()) form = next->second;
      // Keeps what is already there: a letter that an earlier lookup replaced is no longer seen by
      // this one under its old glyph.
      forms.merge(own);
    }
    GlyphTableBuilder table(limits.GlyphCount(), nullptr);
    for (const auto& [letter, form] : forms) table.Add(letter, form);
    return table.CreateLookupTable();
  };
  return SetSubstitutionTable(std::array{tableOf(lookups.initLookups), tableOf(lookups.mediLookups),
                                         tableOf(lookups.finaLookups), tableOf(lookups.isolLookups)});
}
