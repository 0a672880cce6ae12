// Finds a fallback font for a string.
#include <quillet/QLFont.h>

#include "core/Containers.h"
#include "core/locale/Languages.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "fonts/FontMaker.h"
#include "fonts/fallback/DefaultListOfFace.h"
#include "fonts/fallback/EmojiPolicy.h"
#include "fonts/fallback/FallbackSearch.h"
#include "platform/plinth/PLText.h"
#include "platform/plinth/PLUnicode.h"

// --- The lists that a font goes by

namespace {

UIFontFlag UIFlagOf(const TFont& font) {
  return font.IsSystemUIFontAndForShaping() ? UIFontFlag::UserInterface : UIFontFlag::Document;
}

}  // namespace

TPLRef<PLArray> TFont::CopyDefaultFallbacks() const {
  return fBaseFont ? ::CopyDefaultFallbacks(*fBaseFont, UIFlagOf(*this), GetFallbackOption()) : nullptr;
}

TPLRef<PLArray> TFont::CreateDefaultCascadeList(const PLArray* languages) const {
  if (!fBaseFont) return nullptr;
  return CreateFallbacks(*fBaseFont, UIFlagOf(*this), GetFallbackOption(),
                         CreateCanonicalLanguages(languages));
}

TPLRef<PLArray> TFont::UserFallbacksForLanguage(const PLString* language, QLEmojiPolicy* policy) const {
  const PLString* const asked = language  ? language
                                : fExtras ? fExtras->value<PLString>(kQLFontDescriptorLanguageAttribute)
                                          : nullptr;
  const auto normalized = LanguageIdentifierByNormalizing(asked, LanguageIdentifierNormalizationUsage::Fonts);
  TPLRef<PLArray> list = PLShare(fExtras ? fExtras->value<PLArray>(kQLFontCascadeListAttribute) : nullptr);
  if (!list && TDescriptorSource::CanLanguageAffectCascadeList(normalized))
    list = CreateDefaultCascadeList(PLArray::Make({asked}));

  const auto putFirst = [&list](const QLFontDescriptor* font) {
    if (!font) return;
    const TPLMutableArray changed(list);
    changed->insert(0, font);
    list = changed;
  };
  const QLEmojiPolicy ofLanguage = GetEmojiPolicyFromLocale(language);
  if (policy) *policy = ofLanguage;
  if (ofLanguage != kQLEmojiPolicyDefault) {
    const TDescriptorSource source;
    const auto defaults = list ? nullptr : CreateDefaultCascadeList(nullptr);
    if (defaults) list = defaults;
    putFirst(ofLanguage == kQLEmojiPolicyEmoji
                 ? source.CopyEmojiFontDescriptor(defaults, UIFlagOf(*this))
                 : source.CopySystemFontDescriptorByName(PLSTR("Quarry-Regular"), UIFlagOf(*this), 0));
  }
  // A font of coloured glyphs shows its own even where others come first.
  if (fBaseFont && ofLanguage != kQLEmojiPolicyText &&
      fBaseFont->GetSymbolicTraitsInternal() & kQLTraitColorGlyphs)
    putFirst(fDescriptor);
  return list;
}

// --- Making the font

void FontMaker::MakeStandIn(const TFont& font, TPLRef<QLFontDescriptor> match, uint32_t options,
                            bool takesFeatures) {
  font.DerivedOpticalFont(match, font.GetSize(), options);
  if (!match) {
    match = TDescriptorSource().CopyTailguard();
    options |= kFontExtrasNotFromRequest;
  }
  const PLDictionary* extras = takesFeatures ? font.GetExtras() : nullptr;
  fFont.fFlags = options;
  SetFace(match, font.GetSize(), font.GetMatrix(), nullptr);
  SetExtras(match, extras ? extras->value<PLArray>(kQLFontOriginalFeatureSettingsAttribute) : nullptr);
  SetFlags(font.GetFlags(), nullptr);
  Finish(nullptr);
}

namespace {

struct StandIn {
  TPLRef<QLFontDescriptor> match;
  uint32_t options = kFontExtrasNotFromRequest;
};

// Goes through the lists of a font. The function looks for a font in one of them.
template <class FindInList>
StandIn FindInLists(const FallbackSearch& search, std::u16string_view text, const PLArray* userFonts,
                    uint32_t fallbackOption, const FindInList& findInList) {
  if (!text.data()) return {};
  for (const FontFallbackStage stage : kFallbackStages) {
    if (stage != FontFallbackStage::OwnFonts && fallbackOption == kQLFallbackToNothing) break;
    const auto list = search.GetCascadeListForFallbackStage(stage, userFonts, fallbackOption);
    if (!list) continue;
    auto found = text.empty() ? search.DefaultFallbackDescriptor(*list) : findInList(*list, stage);
    // The program may have said how its own fonts are to be used.
    if (found && stage == FontFallbackStage::UserFonts) return {std::move(found), 0};
    if (found) return {std::move(found)};
  }
  return {};
}

std::u16string_view TextOf(const char16_t* characters, long count) {
  return {characters, characters ? size_t(std::max(count, 0L)) : 0};
}

// Up to the first character that the font lacks.
long LengthCovered(const TBaseFont& face, std::u16string_view text) {
  size_t covered = 0;
  for (size_t before = 0, next = 0; next < text.size(); covered = next) {
    const size_t start = next;
    const char32_t character = PLNextCodePoint(text, next);
    // With the character before it, which an emoji modifier needs, and a variation selector too.
    const std::u16string_view part = text.substr(before, next - before);
    if (face.CharactersCovered(part.data(), long(part.size()), nullptr) != long(part.size())) break;
    if (!PLIsVariationSelector(character)) before = start;
  }
  return long(covered);
}

}  // namespace

TFont::TFont(const TFont& font, const char16_t* characters, long count, const PLString* language,
             uint32_t fallbackOption, QLFontFallbackMode mode, long* covered) {
  UIFontFlag ui;
  StandIn standIn{font.DefaultDescriptor(&ui)};
  if (const TBaseFont* face = font.GetBaseFont()) {
    const std::u16string_view text = TextOf(characters, count);
    const FallbackSearch search(*face, text, ui);
    QLEmojiPolicy ofLanguage;
    const auto userFonts = font.UserFallbacksForLanguage(language, &ofLanguage);
    QLEmojiPolicy asked = EmojiPolicyOfText(text);
    if (!asked && ofLanguage == kQLEmojiPolicyText) asked = ofLanguage;
    const QLEmojiPolicy usual = asked ? asked : UsualEmojiPolicyOfText(text);
    // A program's own fonts show emoji as they have them.
    bool isOfUser = false;
    const bool hasOwnList = font.GetExtras() && font.GetExtras()->contains(kQLFontCascadeListAttribute);
    standIn = FindInLists(
        search, text, userFonts, fallbackOption, [&](const PLArray& list, FontFallbackStage stage) {
          const QLEmojiPolicy policy =
              stage == FontFallbackStage::DefaultFonts || !hasOwnList ? usual : asked;
          auto found = search.FindFallbackDescriptorForCharacters(list, stage, mode, policy);
          isOfUser = found && stage == FontFallbackStage::UserFonts;
          return isOfUser ? CopyPossibleSystemUIFontDescriptor(std::move(found), ui) : std::move(found);
        });
    if (!standIn.match)
      standIn.match = TDescriptorSource().CopySystemWideFallbackDescriptorForCharacters(
          face, characters, count, ui, fallbackOption, usual);
    const auto firstPrivate = isOfUser ? text.end() : std::ranges::find_if(text, IsPrivateUse);
    const TBaseFont* const found = BaseFontOf(standIn.match);
    *covered = found ? LengthCovered(*found, {text.begin(), firstPrivate}) : 0;
  }
  FontMaker(*this).MakeStandIn(font, std::move(standIn.match), standIn.options, true);
}

TFont::TFont(const TFont& font, const char16_t* characters, long count, PLRange* range) {
  UIFontFlag ui;
  StandIn standIn{font.DefaultDescriptor(&ui)};
  if (const TBaseFont* face = font.GetBaseFont()) {
    const std::u16string_view text = TextOf(characters, count);
    const FallbackSearch search(*face, text, ui);
    standIn = FindInLists(search, text, font.UserFallbacksForLanguage(nullptr, nullptr),
                          font.GetFallbackOption(), [&](const PLArray& list, FontFallbackStage) {
                            return search.FindFallbackDescriptorForCharacterRange(list, *range);
                          });
    if (!standIn.match) {
      standIn.match = TDescriptorSource().CopySystemWideFallbackDescriptorForCharacters(
          face, characters, count, ui, font.GetFallbackOption(), kQLEmojiPolicyDefault);
      if (const TBaseFont* found = BaseFontOf(standIn.match))
        *range = found->CharacterRangeCovered(characters, count);
    }
  }
  FontMaker(*this).MakeStandIn(font, std::move(standIn.match), standIn.options, false);
}

// --- Public functions

QLFontRef QLFontCreateForString(QLFontRef font, PLStringRef string, PLRange range) {
  return QLFontCreateForStringWithLanguage(font, string, range, nullptr);
}

QLFontRef QLFontCreateForStringWithLanguage(QLFontRef font, PLStringRef string, PLRange range,
                                            PLStringRef language) {
  if (!font || !string || range.location < 0 || range.length < 0 || range.location > string->length() ||
      range.length > string->length() - range.location)
    return nullptr;
  const std::u16string_view text = string->view(range);
  const TBaseFont* face = font->object.GetBaseFont();
  const PLRange covered = face ? face->CharacterRangeCovered(text.data(), range.length) : PLRange();
  if (covered == PLRange{0, range.length}) return PLShare(font).detach();
  if (range.length > 0) {
    PLRange cluster = PLStringGetRangeOfCharacterClusterAtIndex(
        string, range.location, PLStringCharacterClusterType::ComposedCharacter);
    cluster.location -= range.location;
    if (covered == cluster) return PLShare(font).detach();
  }
  long length = 0;
  return TPLBase_NEW<QLFont>(font->object, text.data(), range.length, language,
                             font->object.GetFallbackOption(), QLFontFallbackMode::FirstCharacter, &length)
      .detach();
}

QLFontRef QLFontCreateForCharacters(QLFontRef font, const char16_t* characters, PLIndex count,
                                    PLIndex* covered) {
  return QLFontCreateForCharactersWithLanguage(font, characters, count, nullptr, covered);
}

QLFontRef QLFontCreateForCharactersWithLanguage(QLFontRef font, const char16_t* characters, PLIndex count,
                                                PLStringRef language, PLIndex* covered) {
  return QLFontCreateForCharactersWithLanguageAndOption(font, characters, count, language,
                                                        kQLFallbackOptionOfFont, covered);
}

QLFontRef QLFontCreateForCharactersWithLanguageAndOption(QLFontRef font, const char16_t* characters,
                                                         PLIndex count, PLStringRef language, int32_t option,
                                                         PLIndex* covered) {
  if (!font || count < 0) return nullptr;
  const TBaseFont* face = font->object.GetBaseFont();
  if (face && face->CharacterRangeCovered(characters, count).length == count) {
    if (covered) *covered = count;
    return PLShare(font).detach();
  }
  const uint32_t fallbackOption =
      option == kQLFallbackOptionOfFont ? font->object.GetFallbackOption() : uint32_t(option);
  const auto mode = covered ? QLFontFallbackMode::FirstCharacter : QLFontFallbackMode::AllCharacters;
  long length = 0;
  auto standIn =
      TPLBase_NEW<QLFont>(font->object, characters, count, language, fallbackOption, mode, &length);
  if (covered) *covered = length;
  return length >= (covered ? 1 : count) ? standIn.detach() : nullptr;
}

QLFontRef QLFontCreateForCharacterRange(QLFontRef font, const char16_t* characters, PLIndex count,
                                        PLRange* covered) {
  if (!font) return nullptr;
  PLRange range;
  auto standIn = TPLBase_NEW<QLFont>(font->object, characters, count, &range);
  if (covered) *covered = range;
  return standIn.detach();
}

QLFontRef QLFontCreateEmojiFontForFont(QLFontRef font) {
  if (!font) return nullptr;
  if (QLFontIsKestrelColorEmoji(font)) return PLShare(font).detach();
  const auto emoji =
      TDescriptorSource().CopyEmojiFontDescriptor(nullptr, font->object.CopyDescriptor(false).get());
  return QLFontCreateWithFontDescriptor(emoji, font->object.GetSize(), nullptr);
}
