// Arabic joining as one contextual subtable: its classes, its states and its four lookup tables.
#include "conversion/ArabicJoining.h"

#include <unicode/uset.h>

#include "conversion/MorxContextualSubtableBuilder.h"
#include "conversion/SingleSubstitutions.h"
#include "core/Strings.h"
#include "fonts/face/TBaseFont.h"

namespace {
namespace joining {

enum Class : uint16_t {
  kDual = ClassTableBuilder::kFirstClass,
  kRight,
  kTransparent,
  kJoinCausing,
  kClassCount
};
enum State : uint16_t {
  kStart = 0,
  kMarked = 2,   // a dual-joining letter that joins nothing yet
  kMarkedFinal,  // one that joins the letter before it; it becomes medial when another follows
  kAfterJoiner,
  kAfterLetterAndJoiner,
};
enum Form : uint16_t { kInitial, kMedial, kFinal, kIsolated, kSame = kNoMorxIndex };  // the lookup tables
constexpr uint16_t kSetMark = MorxContextualEntry::kSetMark;

// The new state, flags, and the forms of the marked and of the current glyph.
constexpr MorxStateEntryTwo kEntries[] = {
    {kStart, 0, kSame, kSame},                    // 0
    {kMarked, kSetMark, kSame, kSame},            // 1
    {kMarked, 0, kSame, kSame},                   // 2
    {kMarkedFinal, kSetMark, kInitial, kFinal},   // 3
    {kStart, 0, kInitial, kFinal},                // 4
    {kMarkedFinal, 0, kSame, kSame},              // 5
    {kMarkedFinal, kSetMark, kMedial, kFinal},    // 6
    {kStart, 0, kMedial, kFinal},                 // 7
    {kAfterJoiner, 0, kSame, kSame},              // 8
    {kMarkedFinal, kSetMark, kSame, kFinal},      // 9
    {kStart, 0, kSame, kFinal},                   // 10
    {kAfterLetterAndJoiner, 0, kInitial, kSame},  // 11
    {kAfterLetterAndJoiner, 0, kSame, kSame},     // 12
    {kAfterLetterAndJoiner, 0, kMedial, kSame},   // 13
    {kStart, 0, kIsolated, kSame},                // 14
};

// By state and class: end of text, no class, deleted, end of line, then the joining types.
constexpr uint16_t kStateArray[][kClassCount] = {
    {0, 0, 0, 0, 1, 0, 0, 8},      // start of text
    {0, 0, 0, 0, 1, 0, 0, 8},      // start of line
    {14, 14, 2, 14, 3, 4, 2, 11},  // kMarked
    {0, 0, 5, 0, 6, 7, 5, 13},     // kMarkedFinal
    {0, 0, 8, 0, 9, 10, 8, 8},     // kAfterJoiner
    {0, 0, 12, 0, 9, 10, 12, 12},  // kAfterLetterAndJoiner
};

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
    for (char32_t character = first; character < end && character <= 0xFFFF; ++character)
      characters += char16_t(character);
  });
  uset_close(set);
  return characters;
}

void AddClassesOfCharacters(ClassTableBuilder& classes, const TBaseFont& font) {
  static const auto& sQuads = *new std::u16string(ArabicCharactersWithJoiningType(u"Dual_Joining"));
  static const auto& sDoubles = *new std::u16string(ArabicCharactersWithJoiningType(u"Right_Joining"));
  static const auto& sIgnores = *new std::u16string(ArabicCharactersWithJoiningType(u"Transparent"));
  constexpr std::u16string_view kTatweelAndZWJ = u"\u0640\u200D";

  GlyphList glyphs;
  for (const std::u16string_view characters :
       std::initializer_list<std::u16string_view>{sQuads, sDoubles, sIgnores, kTatweelAndZWJ}) {
    const uint16_t glyphClass = classes.NewClass();  // in the order of Class
    glyphs.assign(characters.size(), 0);
    font.GetGlyphsForCharacters(characters.data(), glyphs.data(), std::ssize(characters));
    for (const uint16_t glyph : glyphs) {
      if (glyph) classes.Set(glyph, glyphClass);
    }
  }
}

// A ligature joins like its first component, if the others do so too or are transparent.
bool InheritClass(ClassTableBuilder& classes, const LigInput& input) {
  const uint16_t ofFirst = classes.ClassOf(input.components.front()).value_or(0);
  bool hasSeenClass = false;
  for (const uint16_t component : input.components) {
    const auto own = classes.ClassOf(component);
    if (own ? *own != ofFirst && *own != kTransparent : hasSeenClass) return false;
    hasSeenClass |= own.has_value();
  }
  if (hasSeenClass) classes.Set(input.ligature, ofFirst);
  return true;
}

}  // namespace joining
}  // namespace

void AddPrevLigaturesFromLigInputs(ArabicLookups& lookups, const LigInputs& inputs) {
  lookups.prevLigatures.insert(lookups.prevLigatures.end(), inputs.begin(), inputs.end());
}

void AddPrevLigaturesFromSingleSubstitutionLookupTable(ArabicLookups& lookups, const PLData* table) {
  ForEachSubstitute(table, [&](uint16_t glyph, uint16_t substitute) {
    lookups.prevLigatures.push_back({{glyph}, substitute});
  });
}

void AddPrevLigaturesFromInsertionInputs(ArabicLookups& lookups, const InsertionInputs& inputs) {
  for (const InsertionInput& input : inputs) {
    if (input.inserted.empty()) {
      lookups.prevLigatures.push_back({{input.glyph}, input.replacement});
    } else {
      lookups.expandedGlyphs.push_back(input.glyph);
    }
  }
}

bool MorxContextualSubtableBuilder::PrepareArabicStateTable(const TBaseFont& font,
                                                            const LigInputs& prevLigatures,
                                                            const GlyphList& expandedGlyphs) {
  ClassTableBuilder classes(size_t(font.GetGlyphCount()));
  joining::AddClassesOfCharacters(classes, font);
  for (const LigInput& input : prevLigatures) {
    if (!joining::InheritClass(classes, input)) return false;
  }
  for (const uint16_t glyph : expandedGlyphs) {
    if (classes.ClassOf(glyph)) return false;
  }
  fClassCount = joining::kClassCount;
  fClassTable = classes.CreateLookupTable();
  for (const auto& row : joining::kStateArray) fStateArray.append(std::begin(row), std::end(row));
  fEntries.assign(std::begin(joining::kEntries), std::end(joining::kEntries));
  return true;
}

bool MorxContextualSubtableBuilder::FromArabicLookups(const TBaseFont& font, ConversionLimits& limits,
                                                      MorxSubtableOptions options,
                                                      const ArabicLookups& lookups) {
  options.coverage |= MorxSubtable::kDescending;
  From(limits.GlyphCount(), options, MorxSubtable::Type::Contextual);
  if (!PrepareArabicStateTable(font, lookups.prevLigatures, lookups.expandedGlyphs)) return false;

  const auto formsOf = [&](OTL::LookupSubtable lookup) {
    if (!lookup.table) return GlyphTableBuilder(limits.GlyphCount(), nullptr).Take();
    return CreateSingleSubstitutionLKTHandle(limits, lookup, &fBitmap, [](uint16_t) { return true; });
  };
  const auto tableOf = [&](OTL::LookupSubtable lookup) {
    return LKTCreateLookupTable(formsOf(lookup).get());
  };
  const auto finalForms = tableOf(lookups.finaLookup);
  // A letter is made final first, and medial when the next one joins it.
  const LKTOwner medialForms = formsOf(lookups.mediLookup);
  ForEachSubstitute(finalForms, [&](uint16_t letter, uint16_t finalForm) {
    const uint32_t medial = LKTGetValue(medialForms.get(), letter);
    if (medial & kLKTPresent) LKTAddRange(medialForms.get(), finalForm, finalForm, uint16_t(medial));
  });
  return BuildArabicSubtableData(tableOf(lookups.initLookup), LKTCreateLookupTable(medialForms.get()),
                                 finalForms, tableOf(lookups.isolLookup));
}
