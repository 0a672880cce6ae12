/*
 * Chooses fonts by fontconfig's rules, for single characters and for family names. For characters,
 * the constructor has all faces sorted once; find() then takes the first face in that order that
 * passes the filter and draws the character, and remembers the answer. For families, a request is
 * built and completed by the system's rules, and either matched against given fonts or read for
 * the names that the rules put into it.
 */
#include "platform/faceledger/CharacterSearch.h"

#include <algorithm>
#include <unordered_map>

#include "platform/faceledger/FontLanguages.h"
#include "platform/faceledger/NameIndex.h"
#include "platform/plinth/PLLocale.h"

namespace {

const FcChar8* Text(const char* text) { return reinterpret_cast<const FcChar8*>(text); }

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

// Fontconfig's rules name none of the Liberation fonts. Where there are no others, it would take Liberation
// Mono for all text, since that is the first.
constexpr struct GenericFont {
  std::string_view family;
  const char* font;
  int spacing;
} kGenericFonts[] = {
    {"sans-serif", "Liberation Sans", FC_PROPORTIONAL},
    {"serif", "Liberation Serif", FC_PROPORTIONAL},
    {"monospace", "Liberation Mono", FC_MONO},
};

// A request for text in the family and the languages, completed by the system's rules.
Pattern RequestFor(FcConfig* configuration, const char* family, const PLArray& languages) {
  Pattern request(FcPatternCreate(), FcPatternDestroy);
  FcPatternAddString(request.get(), FC_FAMILY, Text(family));
  for (const GenericFont& generic : kGenericFonts) {
    // The family is compared as text with the table's. A name that is not generic passes through
    // the loop without additions.
    if (family != generic.family) continue;
    const FcValue font{.type = FcTypeString, .u = {.s = Text(generic.font)}};
    // Appended after the family and bound weakly: in fontconfig a weak family counts less than the
    // language, so this font is a suggestion that doesn't displace one for the user's language.
    FcPatternAddWeak(request.get(), FC_FAMILY, font, FcTrue);
    FcPatternAddInteger(request.get(), FC_SPACING, generic.spacing);
  }
  for (PLTypeRef language : languages) {
    const std::string name = FontconfigLanguage(PLCast<PLString>(language)->utf8());
    FcPatternAddString(request.get(), FC_LANG, Text(name.c_str()));
  }
  // The order matters: the configuration's rules see the request as it was made, and the defaults
  // then fill in what is still missing.
  FcConfigSubstitute(configuration, request.get(), FcMatchPattern);
  FcDefaultSubstitute(request.get());
  return request;
}

Pattern RequestInEnglish(FcConfig* configuration, const char* family) {
  return RequestFor(configuration, family, *PLArray::Make({PLSTR("en")}));
}

// Fontconfig puts languages before families, so that "monospace" would be proportional for many users:
// fallback finds the fonts for other letters. Chinese, Japanese and Korean count all the same, since signs
// and digits among their letters belong to the same font.
Pattern RequestForFamily(FcConfig* configuration, const char* family) {
  const auto languages = PLLocaleCopyPreferredLanguages();
  const std::string first = languages->count() ? languages->at<PLString>(0)->utf8() : std::string();
  // "zh-Hans" gives "zh" and keeps the user's languages; "de-AT" gives "de" and is asked in
  // English. Without a hyphen the whole text is the code, and an empty list of languages ends in
  // English too.
  const std::string code = first.substr(0, first.find('-'));
  return code == "zh" || code == "ja" || code == "ko" ? RequestFor(configuration, family, *languages)
                                                      : RequestInEnglish(configuration, family);
}

// Up to the generic one.
std::vector<std::string> FamiliesIn(const Pattern& request) {
  std::vector<std::string> families;
  FcChar8* name = nullptr;
  for (int i = 0; FcPatternGetString(request.get(), FC_FAMILY, i, &name) == FcResultMatch; ++i) {
    const std::string_view text(reinterpret_cast<const char*>(name));
    const auto* generic = std::ranges::find_if(
        kGenericFonts, [&](const GenericFont& font) { return EqualIgnoringCase(font.family, text); });
    const bool isGeneric = generic != std::end(kGenericFonts);
    // A generic name is stored in the table's spelling, so that callers can compare it exactly. As
    // the loop ends there, a generic family can only be the last element; without one, the list
    // holds every name in the request.
    families.emplace_back(isGeneric ? generic->family : text);
    if (isGeneric) break;
  }
  return families;
}

}  // namespace

CharacterSearch::CharacterSearch(FcConfig* configuration, const std::vector<KnownFace>& faces) {
  std::vector<FcPattern*> records;
  std::unordered_map<const FcPattern*, const KnownFace*> faceOf;
  for (const KnownFace& known : faces) {
    FcPattern* const record = known.face->record();
    // Faces may share a record. The first of them stands for it and the record is listed once, so
    // that the order has no duplicates.
    if (!known.face->isLastResort() && faceOf.emplace(record, &known).second) records.push_back(record);
  }
  // Borrows the vector's storage. This set must not go to FcFontSetDestroy, which would free
  // memory that it doesn't own.
  FcFontSet set{int(records.size()), int(records.size()), records.data()};
  FcFontSet* sets[] = {&set};
  FcResult result;
  const Pattern request = RequestFor(configuration, "sans-serif", *PLLocaleCopyPreferredLanguages());
  // FcFalse keeps fonts that add no characters to those before them. They are needed, as a filter
  // may turn the earlier ones away. The result refers to the same patterns that went in, so each
  // is found in faceOf.
  FcFontSet* const sorted = FcFontSetSort(configuration, sets, 1, request.get(), FcFalse, nullptr, &result);
  if (!sorted) return;
  for (int i = 0; i < sorted->nfont; ++i) fOrder.push_back(faceOf.at(sorted->fonts[i]));
  FcFontSetDestroy(sorted);
}

// Returns the size of the order when no face fits, which find() can remember like any other
// position. Text skips coloured faces, even where they are the only ones with the character.
size_t CharacterSearch::positionOf(char32_t character, const FaceFilter& filter) const {
  const bool isForText = filter.options & kXTForText;
  size_t position = 0;
  for (; position < fOrder.size(); ++position) {
    const KnownFace& known = *fOrder[position];
    if (filter.admits(known) && !(isForText && known.face->isColored()) && known.face->draws(character))
      break;
  }
  return position;
}

const KnownFace* CharacterSearch::find(char32_t character, const FaceFilter& filter) const {
  // Larger values would run into the marker bit above the character and could be taken for another
  // question.
  if (character > 0x10FFFF) return nullptr;
  const uint32_t distinctions = (filter.scopes & kXTScopeAll) << 3 | bool(filter.options & kXTForText) << 2 |
                                bool(filter.options & kXTDisabledToo) << 1 |
                                bool(filter.options & kXTNoHiddenFonts);
  // The character takes bits 6 to 26, below the marker at bit 27. For "A" (65) without
  // distinctions this is 0x8000000 + 65 * 64 = 0x8001040. Everything that the search depends on
  // must be part of it, or one filter would get the answer of another.
  const uint64_t question = 1u << 27 | uint32_t(character) << 6 | distinctions;  // never 0
  // "A" (65) and U+0241 (577) share place 65, since 577 - 512 = 65, and displace each other.
  auto& answer = fAnswers[character % fAnswers.size()];
  const uint64_t remembered = answer.load(std::memory_order_relaxed);
  size_t position = uint32_t(remembered);
  // Question and position travel in one atomic word, the question in the upper half, so a reader
  // can't pair one with the other's answer. Relaxed order is enough: threads that collide at worst
  // search again.
  if (remembered >> 32 != question) {
    position = positionOf(character, filter);
    answer.store(question << 32 | position, std::memory_order_relaxed);
  }
  return position < fOrder.size() ? fOrder[position] : nullptr;
}

std::string FamilyFor(const char* family, FcConfig* configuration, std::vector<FcPattern*> records) {
  FcFontSet set{int(records.size()), int(records.size()), records.data()};
  const auto choose = [&](const Pattern& request) {
    FcFontSet* sets[] = {&set};
    FcResult result;
    // The match is a new pattern, which Pattern destroys; the family name is copied out before
    // that happens.
    const Pattern font(FcFontSetMatch(configuration, sets, 1, request.get(), &result), FcPatternDestroy);
    return font ? std::string(Face(font.get(), false).name(Face::NameKind::Family)) : std::string();
  };
  const Pattern request = RequestForFamily(configuration, family);
  std::string chosen = choose(request);
  // The only font for a language may have neither serifs nor one width.
  const auto named = FamiliesIn(request);
  const bool isPlain = named.empty() || named.back() == "sans-serif";
  // A chosen font that the rules didn't name won by its language, not by its family. For "serif"
  // or "monospace" it may then have the wrong shape, so the question is put again in English.
  // Plain sans-serif takes any font that suits the language.
  if (isPlain || std::ranges::find(named, chosen) != named.end()) return chosen;
  return choose(RequestInEnglish(configuration, family));
}

std::vector<std::string> FamiliesLike(const char* family, FcConfig* configuration) {
  return FamiliesIn(RequestForFamily(configuration, family));
}
