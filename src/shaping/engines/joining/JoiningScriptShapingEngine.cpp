/*
 * Chooses the contextual form of each letter in a joining script and limits the font's lookups for
 * a form to the glyphs of the letters that have it. SetFeatures drives this: FindLetters turns
 * glyphs into letters in text order, with context letters from outside the run where it finds
 * them, JoinLetters sets forms pair by pair, and ChooseFurtherForms may replace some. Each step
 * rewrites the same list, so their order must hold. The Arabic engine plans more features after
 * that, and the Syriac one refines the forms of alaph.
 */
#include "shaping/engines/joining/JoiningScriptShapingEngine.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <utility>

#include "core/TCharStreamIterator.h"
#include "faces/VisibleFormatters.h"

namespace {

// They choose a variant of the Mongolian letter before them.
bool IsFreeVariationSelector(char32_t character) {
  // U+180E lies in the gap because it is the Mongolian vowel separator, not a selector.
  return (character >= 0x180B && character <= 0x180D) || character == 0x180F;
}

}  // namespace

uint8_t JoiningScriptShapingEngine::JoinsOf(char32_t character) {
  // Indexed by ICU's UJoiningType, whose order the rows must keep. The second row is for
  // join-causing characters such as ZWJ and tatweel: they let their neighbours join, but are
  // marked non-joining as well and so take no joined form themselves.
  static constexpr uint8_t kJoinsByType[] = {kIsNonJoining,
                                             kIsNonJoining | kJoinsLeft | kJoinsRight,
                                             kJoinsLeft | kJoinsRight,
                                             kJoinsLeft,
                                             kJoinsRight,
                                             kIsTransparent};
  return kJoinsByType[u_getIntPropertyValue(UChar32(character), UCHAR_JOINING_TYPE)];
}

bool JoiningScriptShapingEngine::ApplyScriptShaping(const OTL::GSUB& gsub, OTL::GlyphLookups& plan) {
  fGlyphs.defersAdvances = true;
  const bool hasStretched = ApplyStretching(gsub);
  SetFeatures(gsub, plan);
  return hasStretched;
}

void JoiningScriptShapingEngine::SetFeatures(const OTL::GSUB& gsub, OTL::GlyphLookups& plan) {
  constexpr uint32_t kTags[] = {Tag("isol"), Tag("fina"), Tag("init"), Tag("medi"),
                                Tag("med2"), Tag("fin2"), Tag("fin3")};
  constexpr Form kOrder[] = {kIsolated, kFinal, kFinal2, kFinal3, kMedial, kMedial2, kInitial};
  static_assert(std::size(kTags) == kFormCount && std::size(kOrder) == kFormCount);

  Letters letters = FindLetters();
  JoinLetters(letters, gsub.ScriptTag());
  ChooseFurtherForms(letters);

  // A lookup of several forms goes through the letters of all of them in the order of the text.
  TInlineVector<std::pair<OTL::PlannedLookup, unsigned>, 30> formsOfLookups;
  for (const Form form : kOrder) {
    const bool isRare = form > kMedial;
    if (isRare && std::ranges::find(letters, form, &Letter::form) == letters.end()) continue;
    for (const OTL::PlannedLookup& lookup : gsub.LookupsOf({kTags[form]})) {
      auto known = std::ranges::find_if(formsOfLookups, [&](auto& entry) { return entry.first == lookup; });
      if (known == formsOfLookups.end()) known = &formsOfLookups.emplace_back(lookup, 0);
      // Bit n stands for form n: a lookup found under both 'fina' (1) and 'medi' (3) ends up with
      // 2 + 8 = 10. Consecutive lookups with equal bits share one set of spans below.
      known->second |= 1u << form;
    }
  }
  OTL::GlyphLookups::Spans spans;
  for (auto entry = formsOfLookups.begin(); entry != formsOfLookups.end();) {
    const unsigned forms = entry->second;
    OTL::PlannedLookups lookups;
    for (; entry != formsOfLookups.end() && entry->second == forms; ++entry) lookups.push_back(entry->first);
    spans.clear();
    for (const Letter& letter : letters) {
      if (forms >> letter.form & 1 && letter.glyphs.length > 0) spans.push_back({letter.glyphs});
    }
    for (const OTL::PlannedLookup& lookup : lookups) plan.AddLookup(lookup);
    plan.SetLookupsInSpans(lookups, spans);
  }
}

// A word may go on in another font, size or line. Its nearest letter there is joining context without glyphs.
void JoiningScriptShapingEngine::AddContextLetter(PLIndex from, int step, Letters& letters) const {
  constexpr int kMaxMarks = 32;  // on one letter
  TCharStreamIterator text(fText);
  // After 33 transparent characters in a row no letter is added, so the list need not have a
  // context letter at either end.
  for (int marks = 0; marks <= kMaxMarks; ++marks) {
    PLRange units;
    const char32_t character = text.GetFullChar(from, &units);
    const uint8_t joins = JoinsOf(character);
    if (!(joins & kIsTransparent)) return letters.push_back({{}, character, joins});
    from = step > 0 ? units.end() : units.location - 1;
  }
}

JoiningScriptShapingEngine::Letters JoiningScriptShapingEngine::FindLetters() {
  Letters letters;
  AddContextLetter(fGlyphs.CharRange().location - 1, -1, letters);
  TCharStreamIterator text(fText);
  PLIndex lastCharacter = -1, lastLetter = -1;
  const PLIndex count = fGlyphs.length();
  const int direction = fGlyphs.Direction();
  for (PLIndex i = direction > 0 ? 0 : count - 1; i >= 0 && i < count; i += direction) {
    const uint32_t props = fGlyphs.GetGlyphProps(i);
    const PLIndex index = fGlyphs.GetStringIndex(i);
    // ZWJ and ZWNJ still decide about joining when their glyphs are deleted.
    if (props & kGlyphDeleted && !IsJoinControl(text.GetChar(index))) continue;
    // A further glyph of the same character is no letter of its own.
    const bool isInserted = props & (kGlyphInserted | kGlyphInsertedAsKashida);
    const bool isFurther = isInserted || index == lastCharacter;
    if (!isInserted) lastCharacter = index;
    PLIndex unit = index;
    const char32_t character = text.GetFullChar(unit);
    const uint8_t joins = isFurther ? uint8_t(kIsTransparent) : JoinsOf(character);
    if (!(joins & kIsTransparent)) {
      letters.push_back({{i, 1}, character, joins});
      lastLetter = index;
      continue;
    }
    // Which of the letter's glyphs has the form is up to the font.
    const bool isOfLetter = isFurther && index == lastLetter;
    if (!letters.empty()) letters.back().hasMarks |= !isOfLetter;
    // Until the run has a letter of its own, back() can be the context letter, which must stay
    // without glyphs; the test of lastLetter sees to that. Right-to-left glyphs come in falling
    // order, so a letter at {7, 1} with a further glyph at 6 becomes {6, 2}.
    if (lastLetter >= 0 && (isOfLetter || IsFreeVariationSelector(character))) {
      PLRange& glyphs = letters.back().glyphs;
      const PLIndex start = std::min(glyphs.location, i);
      glyphs = {start, std::max(glyphs.end(), i + 1) - start};
    } else if (!fKeepsUnmappedMarks && fGlyphs.GetGlyphID(i) == 0) {
      // Glyph 0 is the font's missing glyph, so a mark that the font lacks disappears instead of
      // showing as a box.
      fGlyphs.Delete(i);
    }
  }
  AddContextLetter(fGlyphs.CharRange().end(), 1, letters);
  return letters;
}

void JoiningScriptShapingEngine::JoinLetters(Letters& letters, uint32_t scriptTag) const {
  const bool isLeftToRight = fGlyphs.Direction() > 0;
  uint8_t toPrevious = kJoinsRight, toNext = kJoinsLeft;
  Form final = kFinal, initial = kInitial;
  // Arabic that is forced left-to-right gets the forms that join visual neighbours.
  if (isLeftToRight && scriptTag == Tag("arab")) {
    // The previous letter is now the left neighbour, so it joins with its right side, and the
    // first letter of a joined group takes the final form.
    std::swap(toPrevious, toNext);
    std::swap(final, initial);
  }
  for (size_t i = 1; i < letters.size(); ++i) {
    Letter &previous = letters[i - 1], &letter = letters[i];
    if (!(previous.joins & toNext) || !(letter.joins & toPrevious)) continue;
    // The forms combine as bits. The middle one of three dual-joining letters gets kFinal (1) from
    // the first pair, and 1 | 2 makes it 3, kMedial, in the second.
    if (!(previous.joins & kIsNonJoining)) previous.form = Form(previous.form | initial);
    if (!(letter.joins & kIsNonJoining)) letter.form = final;
  }
}

bool JoiningScriptShapingEngine::MakePositioningAdjustments(const TCharStream& stream, TRunGlue& glyphs) {
  TCharStreamIterator text(stream);
  bool changed = false;
  for (PLIndex i = 0; i < glyphs.length(); ++i) {
    if (glyphs.IsDeleted(i)) continue;
    PLIndex index = glyphs.GetStringIndex(i);
    // The test is Unicode's combining class of the character, so a mark of class 0 keeps its
    // advance.
    if (u_getCombiningClass(UChar32(text.GetFullChar(index))) == 0) continue;
    glyphs.SetAdvance(i, {});
    changed = true;
  }
  return changed;
}

bool ArabicShapingEngine::ApplyScriptShaping(const OTL::GSUB& gsub, OTL::GlyphLookups& plan,
                                             const uint32_t*& features) {
  // Both lists are static because the pointer handed out in features outlives this call.
  static constexpr uint32_t kMarkFeatures[] = {Tag("mset"), 0};
  static constexpr uint32_t kContextualFeatures[] = {Tag("calt"), Tag("rclt"), Tag("mset"), 0};
  const bool hasStretched = JoiningScriptShapingEngine::ApplyScriptShaping(gsub, plan);
  plan.SetLookupsInRange(gsub.LookupsOf({Tag("rlig")}), {0, -1});
  features = kContextualFeatures;
  // Without 'rclt', the lookups of 'calt' are planned here, behind 'rlig', and 'calt' is left out
  // of the list handed back.
  if (!gsub.HasFeature(Tag("rclt"))) {
    plan.SetLookupsInRange(gsub.LookupsOf({Tag("calt")}), {0, -1});
    features = kMarkFeatures;
  }
  return hasStretched;
}

// Alaph has forms of its own ('med2', 'fin2', 'fin3') where a word or a joined part of it ends.
void SyriacShapingEngine::ChooseFurtherForms(Letters& letters) const {
  const auto isJoining = [](const Letter& letter) { return !(letter.joins & kIsNonJoining); };
  const auto groupOf = [](const Letter& letter) {
    return u_getIntPropertyValue(UChar32(letter.character), UCHAR_JOINING_GROUP);
  };
  for (size_t i = 1; i < letters.size(); ++i) {
    const Letter& previous = letters[i - 1];
    Letter& letter = letters[i];
    if (!isJoining(previous) || groupOf(letter) != U_JG_ALAPH) continue;
    // Compared as a whole: a join-causing neighbour has further bits set and does not end the
    // word.
    const bool endsWord = i + 1 == letters.size() || letters[i + 1].joins == kIsNonJoining;
    if (previous.joins & kJoinsLeft) {
      // JoinLetters has already made this alaph final, since the letter before it joins to it.
      // That form stays only at the end of a word and without marks.
      if (!endsWord || letter.hasMarks) letter.form = kMedial2;
    } else if (endsWord) {
      letter.form = groupOf(previous) == U_JG_DALATH_RISH ? kFinal3 : kFinal2;
    }
  }
}
