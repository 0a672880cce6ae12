/*
 * Splits ranges of text so that known Urdu sequences in the system UI font are shown in a Nastaliq
 * font, while the rest keeps its attributes. The sequences are searched once, from the first range
 * that qualifies to the end of the text. A position in their list then moves forward from range to
 * range, so the ranges have to come in ascending order. Whether the substitution is wanted at all
 * depends on a feature switch and the user's preferred languages.
 */
#include "layout/typesetting/UrduSequences.h"

#include <quillet/QLFont.h>
#include <quillet/QLStringAttributes.h>

#include <algorithm>

#include "core/locale/Languages.h"
#include "core/locale/TLocaleValue.h"
#include "platform/plinth/PLLocale.h"
#include "platform/system/Program.h"
#include "platform/worldwise/Worldwise.h"

namespace {

// The code must be followed by the end or a separator: "ur" and "ur-PK" are Urdu, but "urd" is
// not. A null identifier is no language.
bool IsLanguage(const PLString* identifier, std::u16string_view language) {
  const std::u16string_view text = identifier ? identifier->view() : std::u16string_view();
  return text.starts_with(language) && text.substr(language.size()).find_first_not_of(u"-_") != 0;
}

TPLRef<PLString> Normalized(const PLString* identifier) {
  return LanguageIdentifierByNormalizing(identifier, LanguageIdentifierNormalizationUsage::Fonts);
}

// The first of the user's languages that has an opinion decides.
bool PrefersUrduStyle() {
  const auto languages = PLLocaleCopyPreferredLanguages();
  for (PLIndex i = 0; languages && i < languages->count(); ++i) {
    const auto* const identifier = languages->at<PLString>(i);
    // Tested before normalizing, on the identifier as the user has it. Languages other than these
    // three are passed over: en, ur, ar gives true, and en, ar, ur gives false.
    if (IsLanguage(identifier, u"ks")) return false;
    const auto language = Normalized(identifier);
    if (IsLanguage(language, u"ur")) return true;
    if (IsLanguage(language, u"ar")) return false;
  }
  return false;
}

TPLRef<QLFont> CreateUrduFont(const QLFont* font) {
  constexpr uint32_t kBold = 0x2;
  const bool isBold = QLFontGetSymbolicTraits(font) & kBold;
  return PLAdopt(QLFontCreateWithNameAndOptions(
      isBold ? PLSTR("NotoNastaliqUrdu-Bold") : PLSTR("NotoNastaliqUrdu-Regular"), font->object.GetSize(),
      font->object.GetMatrix(), kQLFontOptionSystemUI | kQLFontOptionNoSubstitute));
}

}  // namespace

bool ShouldCheckForKnownUrduSequences() {
  if (!FeatureEnabled("KnownUrduSequencesAltUIFont")) return false;
  // Never destroyed, so that it can still be asked while the process exits.
  static TLocaleValue<bool>& wanted = *new TLocaleValue<bool>;
  return wanted.Get([](bool& value) { value = PrefersUrduStyle(); });
}

bool StringContainsKnownUrduSequences(const PLString* string, PLRange range) {
  bool found = false;
  WWEnumerateKnownUrduSequencesInString(string, range, [&](PLRange, bool* stop) { found = *stop = true; });
  return found;
}

bool IsInSystemUIFont(const PLDictionary* attributes) {
  const auto* const font = attributes ? attributes->value<QLFont>(kQLFontAttributeName) : nullptr;
  return font && font->object.IsSystemUIFontAndForShaping();
}

// Words with nothing but spaces between them go together.
void UrduSubstitution::FindSequences(PLIndex start) {
  // The list exists from here on even if nothing is found, which keeps ForEachPart from searching
  // again.
  fSequences.emplace();
  const std::u16string_view text = fText->view();
  WWEnumerateKnownUrduSequencesInString(fText, {start, fText->length() - start}, [&](PLRange found, bool*) {
    if (!fSequences->empty()) {
      PLRange& last = fSequences->back();
      const auto between = text.substr(size_t(last.end()), size_t(found.location - last.end()));
      // Sequences that touch are joined as well. With one space between them, {0, 4} and {5, 3}
      // become {0, 8}, and the space gets the same font as the words.
      if (between.find_first_not_of(u' ') == between.npos) {
        last.length = found.end() - last.location;
        return;
      }
    }
    fSequences->push_back(found);
  });
}

// The parts are visited in order and cover the range without gaps. The attributes for Urdu live
// only as long as this call, so a visitor must not keep a reference to them.
void UrduSubstitution::ForEachPart(PLRange range, const TAttributes& attributes, const Visitor& visit) {
  PLIndex done = range.location;
  if (fIsWanted && !IsLanguage(Normalized(attributes.language), u"ar") &&
      IsInSystemUIFont(attributes.ParsedDictionary())) {
    if (!fSequences) FindSequences(range.location);
    std::optional<TAttributes> ofUrdu;
    for (; fNext < fSequences->size(); ++fNext) {
      // For the range {10, 10} and the sequence {15, 10}, {10, 5} is visited as it was and {15, 5}
      // in the Urdu font. The position stays at this sequence, so that a next range from 20 on
      // gets its last 5 units.
      const PLRange sequence = (*fSequences)[fNext];
      const PLIndex start = std::max(sequence.location, range.location);
      const PLIndex end = std::min(sequence.end(), range.end());
      // It ended before this range, for instance in text of another font, and is passed for good.
      if (sequence.end() <= range.location) continue;
      if (start >= end) break;
      if (!ofUrdu) {
        const auto font = CreateUrduFont(attributes.FontObject());
        // Without the font, the text from here on is visited below with its own attributes.
        if (!font) break;
        ofUrdu.emplace(attributes, font);
      }
      if (done < start) visit({done, start - done}, attributes);
      visit({start, end - start}, *ofUrdu);
      done = end;
      if (sequence.end() > range.end()) break;  // the rest is for the next text
    }
  }
  if (done < range.end()) visit({done, range.end() - done}, attributes);
}
