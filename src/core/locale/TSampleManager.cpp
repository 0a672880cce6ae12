/*
 * Finds letters to show a font with, going from the best source to the poorest. Copy leads through
 * the steps: texts written for a language that the font and the preferences share, letters derived
 * from a language, any written text that the font covers in full, and at last the font's bare
 * characters. A step without a result returns no letters, which sends Copy on to the next. The
 * request, with the form, the kind and the font's characters, stays the same throughout.
 */
#include "core/locale/TSampleManager.h"

#include <algorithm>
#include <memory>

#include "core/locale/Languages.h"
#include "core/locale/Scripts.h"
#include "platform/plinth/PLLocale.h"

namespace {

enum SampleType : uint8_t { Alphabet, Text };

// The number of the kind is the index into the texts, so IsTextKind has to be asked before TextOf.
struct SampleText {
  std::u16string_view key;
  SampleType type;
  std::u16string_view texts[3];  // by kind

  std::u16string_view TextOf(QLFontSampleString kind) const { return texts[uint32_t(kind)]; }
};

constexpr SampleText kSamples[] = {
#include "core/locale/SampleTexts.inc"
};
// FindSample searches by halves and would miss keys in an unsorted table.
static_assert(std::ranges::is_sorted(kSamples, {}, &SampleText::key));

// Languages whose letters are well shown by the sample of another.
constexpr struct {
  // No sample named here is itself a language of this table, so a single pass in FindSample
  // resolves every entry.
  std::u16string_view language, sample;
} kLocaleToSample[] = {
    {u"af", u"en"}, {u"ca", u"en"}, {u"da", u"nb"},  {u"de", u"en"}, {u"eu", u"en"},      {u"fi", u"sv"},
    {u"fr", u"en"}, {u"ga", u"en"}, {u"gl", u"es"},  {u"id", u"en"}, {u"it", u"en"},      {u"mr", u"hi"},
    {u"ms", u"en"}, {u"ne", u"hi"}, {u"nl", u"en"},  {u"nn", u"nb"}, {u"no", u"nb"},      {u"pt", u"en"},
    {u"sl", u"hr"}, {u"sw", u"en"}, {u"fil", u"en"}, {u"yi", u"he"}, {u"sr-Latn", u"hr"},
};

// Finds whole keys only: "da" is replaced by "nb" and then looked up. Identifiers that need
// matching go through FindSampleForLanguage.
const SampleText* FindSample(std::u16string_view key) {
  for (const auto& mapping : kLocaleToSample) {
    if (mapping.language == key) key = mapping.sample;
  }
  const auto* sample = std::ranges::lower_bound(kSamples, key, {}, &SampleText::key);
  return sample != std::end(kSamples) && sample->key == key ? sample : nullptr;
}

// Who reads Azerbaijani may well read Russian, but not in a sample of Azerbaijani.
bool HaveSameScript(const PLString* a, const PLString* b) {
  // Two languages whose scripts ICU does not know compare as equal, since both give
  // USCRIPT_INVALID_CODE.
  return ScriptCodeForLanguage(a) == ScriptCodeForLanguage(b);
}

// Serbian has two. The first preference for a language decides.
bool IsInPreferredScript(const PLString* language, const PLArray& preferred) {
  // Only language codes are compared at first. With the preferences sr-Cyrl, sr-Latn the first one
  // decides, and sr-Latn is refused although it is in the list.
  const auto code = PLLocaleCreateComponentsFromLocaleIdentifier(language).language;
  for (PLTypeRef value : preferred) {
    const auto* wanted = PLCast<PLString>(value);
    if (PLEqual(PLLocaleCreateComponentsFromLocaleIdentifier(wanted).language, code))
      return HaveSameScript(language, wanted);
  }
  // A language that the preferences do not name is not held to any script.
  return true;
}

const SampleText* FindSampleForLanguage(const PLString* language) {
  // Made once and kept for the life of the process. The strings may borrow their text because both
  // tables are constants.
  static const PLArray* const keys = [] {
    PLMutableArray array;
    array.append(PLSTR("zxx"));  // no language at all: what is nearer to it than to any other has no sample
    for (const auto& sample : kSamples) array.append(PLString::Borrow(sample.key));
    for (const auto& mapping : kLocaleToSample) array.append(PLString::Borrow(mapping.language));
    return PLArrayImmutableCopy(&array).detach();
  }();
  // An exact key needs no matching. Otherwise the nearest key is taken, which may be that of
  // another language, hence the comparison of scripts.
  if (const SampleText* sample = FindSample(language->view())) return sample;
  const auto matches = PLBundleCopyLocalizationsForPreferences(keys, PLArray::Make({language}));
  const auto* match = matches->count() > 0 ? matches->at<PLString>(0) : nullptr;
  return match && HaveSameScript(match, language) ? FindSample(match->view()) : nullptr;
}

SampleLetters LettersOfSample(const SampleText& sample, QLFontSampleString kind) {
  return CreateLettersFromString(PLString::Borrow(sample.TextOf(kind)));
}

// Kinds without a written text can still get derived letters, since Derived passes the kind on
// unchecked.
bool IsTextKind(QLFontSampleString kind) { return uint32_t(kind) < std::size(SampleText().texts); }

// The order of the arrays is kept and matters: in a list of preferences, the languages of an
// earlier array weigh more.
TPLRef<PLArray> Joined(std::initializer_list<const PLArray*> arrays) {
  PLMutableArray joined;
  for (const PLArray* array : arrays) joined.append(array);
  return PLArrayImmutableCopy(&joined);
}

}  // namespace

struct TSampleManagerImp::Request {
  SampleForm form;
  QLFontSampleString kind;
  TPLRef<PLCharacterSet> characters;

  // Leaves out the letters that the font lacks, and returns none unless more than half remain: 6
  // of 10 are a sample, 5 of 10 are not.
  SampleLetters Covered(const SampleLetters& letters) const {
    return SampleLettersSpanningCharacterSet(letters, characters);
  }
  SampleLetters Derived(const PLString* language) const {
    return Covered(SampleLettersForLanguage(form, kind, characters, language));
  }
};

TSampleManagerImp::TSampleManagerImp() : fLanguages(CopyPreferredAndSystemLanguages()) {
  // The list must never be empty, as CopySampleLettersForLanguage takes its first language without
  // asking.
  if (fLanguages->count() == 0) fLanguages = PLArray::Make({PLSTR("en")});
}

SampleLetters TSampleManagerImp::CopySampleLettersForLanguage(QLFontSampleString kind,
                                                              const PLString* language) const {
  if (!IsTextKind(kind)) return {};
  if (!language) language = fLanguages->at<PLString>(0);
  const SampleText* sample = FindSampleForLanguage(language);
  if (!sample) return {};
  SampleLetters letters = LettersOfSample(*sample, kind);
  // The digits are added whether or not a font has them; callers with a font pass the result
  // through Covered.
  if (sample->type == Alphabet && kind == QLFontSampleString::Long)
    letters.push_back(DigitsForLanguage(language));
  return letters;
}

// Of the available languages those that the preferences ask for, best first.
TSample TSampleManagerImp::CopyPreferredSampleLetters(const Request& request, const PLArray* available,
                                                      const PLArray* preferred) const {
  if (!available || available->count() == 0) return {};
  const auto matches = PLBundleCopyLocalizationsForPreferences(available, preferred);
  for (PLTypeRef match : *matches) {
    const auto* language = PLCast<PLString>(match);
    if (!IsInPreferredScript(language, *preferred)) continue;
    SampleLetters letters = request.Covered(CopySampleLettersForLanguage(request.kind, language));
    // Derived letters for this language come before the written text of the next, so the order of
    // preference outweighs the kind of source.
    if (letters.empty()) letters = request.Derived(language);
    if (!letters.empty()) return {std::move(letters), PLShare(language)};
  }
  return {};
}

TSample TSampleManagerImp::CopyFirstDerivedSample(const Request& request, const PLArray* languages) const {
  for (PLIndex i = 0; languages && i < languages->count(); ++i) {
    const auto* language = languages->at<PLString>(i);
    SampleLetters letters = request.Derived(language);
    if (!letters.empty()) return {std::move(letters), PLShare(language)};
  }
  return {};
}

// Symbol fonts are asked first: their letters, if they have any, are not what they are for.
SampleLetters TSampleManagerImp::CopyFirstCoveredSample(const Request& request) const {
  if (!IsTextKind(request.kind)) return {};
  // The subtraction needs an "emoji" entry in the table; FindSample returns null for an unknown
  // key.
  const size_t first = size_t(FindSample(u"emoji") - kSamples);
  for (size_t i = 0; i < std::size(kSamples); ++i) {
    // Goes around the table once: with 40 samples and emoji at 10, the order is 10 to 39, then 0
    // to 9.
    const SampleText& sample = kSamples[(first + i) % std::size(kSamples)];
    SampleLetters letters = LettersOfSample(sample, request.kind);
    // Equal counts mean that no letter was left out. Here the font has to cover the whole text,
    // not just more than half.
    if (GetCountOfLetters(LettersSpanningCharacterSet(letters, request.characters)) !=
        GetCountOfLetters(letters))
      continue;
    if (sample.type == Alphabet && request.kind == QLFontSampleString::Long) {
      // Wrapping comes before the digits are added, so that these stay on a line of their own.
      if (request.form == SampleForm::String) letters = LinesByWrapping(letters);
      AppendDigitLine(letters, DigitsForLanguage(nullptr), request.characters);
    }
    return letters;
  }
  return {};
}

TSample TSampleManagerImp::Copy(SampleForm form, const TSampleFont& font, QLFontSampleString kind,
                                const PLArray* languages) const {
  const Request request{form, kind, font.CopyCharacterSet()};
  if (!request.characters) return {};

  const auto designLanguages = font.CopyDesignLanguages();
  // With no languages given, or just the user's, the design languages are tried alone first.
  // Otherwise a language that the font merely supports could win over one it was designed for.
  if (!languages || languages->count() == 0 || PLEqual(languages, PLLocaleCopyPreferredLanguages())) {
    TSample sample = CopyPreferredSampleLetters(request, designLanguages, fLanguages);
    if (!sample.letters.empty()) return sample;
  }
  const auto candidates = Joined({designLanguages, font.CopyLocales(), font.CopyShapingLanguages()});
  // The design languages also stand among the preferences, after the caller's and before the
  // user's. So a font can be shown in its own language when the caller's do not fit.
  TSample sample =
      CopyPreferredSampleLetters(request, candidates, Joined({languages, designLanguages, fLanguages}));
  if (!sample.letters.empty()) return sample;
  // This ends the search: the braille text is returned without a look at the font's characters.
  if (font.HasBraille()) return {CopySampleLettersForLanguage(kind, PLSTR("braille"))};
  sample = CopyFirstDerivedSample(request, languages);
  if (!sample.letters.empty()) return sample;

  SampleLetters letters = CopyFirstCoveredSample(request);
  // The text for the user's first language needs only more than half of its letters, so it comes
  // after the samples covered in full.
  if (letters.empty()) letters = request.Covered(CopySampleLettersForLanguage(kind, nullptr));
  if (!letters.empty()) return {std::move(letters)};
  sample = CopyFirstDerivedSample(request, candidates);
  if (!sample.letters.empty()) return sample;

  // As a last resort the font's own characters are shown. Private use characters have no agreed
  // meaning, so most of them are taken out of this copy, but U+F800 to U+F8FF and U+10FC00 to
  // U+10FFFD stay. The last range holds two noncharacters.
  PLMutableCharacterSet assigned(request.characters);
  assigned.removeRange(0xE000, 0xF7FF);
  assigned.removeRange(0xF0000, 0x10FBFF);
  assigned.removeRange(0x10FFFE, 0x10FFFF);
  return {SampleLettersFromUSet(form, kind, request.characters, assigned.icuSet(), nullptr)};
}

// The manager is made on first use and never destroyed, so the reference stays valid even while
// the process exits. The user's languages are read at that moment and not again.
TSampleManager::TSampleManager()
    : fManager([]() -> const TSampleManagerImp& {
        static const auto& manager = *new TSampleManagerImp;
        return manager;
      }()) {}

TPLRef<PLString> TSampleManager::CopySampleString(const TSampleFont& font, QLFontSampleString kind,
                                                  const PLArray* languages,
                                                  TPLRef<PLString>* language) const {
  const TSample sample = fManager.Copy(SampleForm::String, font, kind, languages);
  // The language is set even when no sample was found.
  if (language) *language = sample.language;
  return CreateStringWithLetters(sample.letters);
}

// No font takes part, so nothing is left out for lack of coverage. The caller owns the string
// returned.
PLStringRef QLCopySampleStringForLanguage(PLStringRef language, QLFontSampleString kind) {
  return CreateStringWithLetters(TSampleManager()->CopySampleLettersForLanguage(kind, language)).detach();
}

PLStringRef QLFontCopySampleStringForLanguage(PLStringRef language, QLFontSampleString kind) {
  return QLCopySampleStringForLanguage(language, kind);
}
