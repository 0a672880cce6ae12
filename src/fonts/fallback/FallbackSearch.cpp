#include "fonts/fallback/FallbackSearch.h"

#include <quillet/QLFont.h>

#include <algorithm>
#include <unordered_set>

#include "core/Containers.h"
#include "core/locale/Languages.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "fonts/fallback/DefaultListOfFace.h"
#include "fonts/fallback/TFallbacksArray.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLUnicode.h"

TPLRef<PLArray> FallbackSearch::GetCascadeListForFallbackStage(FontFallbackStage stage,
                                                               const PLArray* userFonts,
                                                               uint32_t fallbackOption) const {
  TPLRef<PLArray> list;
  switch (stage) {
    case FontFallbackStage::OwnFonts:
      list = fFont.CopyCascadeList();
      break;
    case FontFallbackStage::UserFonts:
      list = PLShare(userFonts);
      break;
    case FontFallbackStage::DefaultFonts:
      if (fFont.CharacterSetCoversCharacters(GetDefaultComposite(fFont, fUI, fallbackOption), fText.data(),
                                             long(fText.size())))
        list = CopyDefaultFallbacks(fFont, fUI, fallbackOption);
      break;
  }
  return list && list->count() ? list : nullptr;
}

// --- A font for characters

namespace {

class ListSearch {
 public:
  ListSearch(const TBaseFont& font, std::u16string_view text, UIFontFlag ui, FontFallbackStage stage,
             QLFontFallbackMode mode)
      : fFont(font),
        fText(text),
        fUI(ui),
        fStage(stage),
        fNeedsAll(mode == QLFontFallbackMode::AllCharacters) {
    if (stage != FontFallbackStage::UserFonts) fHasPrivateUse = std::ranges::any_of(text, IsPrivateUse);
  }

  bool isHopeless() const { return fHasPrivateUse && (fNeedsAll || IsPrivateUse(fText[0])); }

  TPLRef<QLFontDescriptor> find(const PLArray& list, QLEmojiPolicy policy);

 private:
  bool accepts(const TBaseFont& face) const;
  TPLRef<QLFontDescriptor> findAmongKnown(const PLArray& list);
  TPLRef<QLFontDescriptor> findAmongComponents(const PLArray& components);
  TPLRef<QLFontDescriptor> tryFont(TPLRef<QLFontDescriptor> font, bool mayBeItself);

  const TBaseFont& fFont;
  const std::u16string_view fText;
  const UIFontFlag fUI;
  const FontFallbackStage fStage;
  const bool fNeedsAll;
  bool fHasPrivateUse = false;
};

bool ListSearch::accepts(const TBaseFont& face) const {
  const long count = long(fText.size());
  bool hasFirst;
  return face.CharactersCovered(fText.data(), count, &hasFirst) == count || (hasFirst && !fNeedsAll);
}

// A composite font stands for its components.
TPLRef<QLFontDescriptor> ListSearch::tryFont(TPLRef<QLFontDescriptor> font, bool mayBeItself) {
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return nullptr;
  if (const auto components = CopyComponents(*face)) return findAmongComponents(*components);
  return (mayBeItself || !face->Equal(fFont)) && accepts(*face) ? font : nullptr;
}

TPLRef<QLFontDescriptor> ListSearch::findAmongComponents(const PLArray& components) {
  for (PLTypeRef component : components) {
    if (auto found = tryFont(PLShare(PLCast<QLFontDescriptor>(component)), true)) return found;
  }
  return nullptr;
}

// Most characters that are looked for are Chinese, Japanese or Korean.
TPLRef<QLFontDescriptor> ListSearch::findAmongKnown(const PLArray& list) {
  if (fText[0] < CharRangeToDescriptorMap::kFirst || fText[0] >= CharRangeToDescriptorMap::kEnd)
    return nullptr;
  const auto* fonts = dynamic_cast<const TFallbacksArray*>(&list);
  auto font = fonts ? fonts->CopyKnownFontForCharacter(fText[0]) : nullptr;
  return font && accepts(*font->object.GetBaseFont()) ? font : nullptr;
}

TPLRef<QLFontDescriptor> ListSearch::find(const PLArray& list, QLEmojiPolicy policy) {
  if (policy == kQLEmojiPolicyDefault) {
    if (auto found = findAmongKnown(list)) return found;
  }
  const auto emojiFont = [&] {
    const PLArray* own = fStage == FontFallbackStage::UserFonts ? &list : nullptr;
    return TDescriptorSource().CopyEmojiFontDescriptor(own, fUI);
  };
  const bool mayBeItself = policy != kQLEmojiPolicyDefault;
  for (PLIndex i = 0, n = list.count(); i < n; ++i) {
    // The emoji font takes the place of the first one.
    const bool isEmojiFont = i == 0 && policy == kQLEmojiPolicyEmoji;
    auto font = isEmojiFont ? emojiFont() : PLShare(list.at<QLFontDescriptor>(i));
    const TBaseFont* face = BaseFontOf(font);
    if (!face || (policy == kQLEmojiPolicyText && face->IsKestrelColorEmoji())) continue;
    if (auto found = tryFont(std::move(font), mayBeItself)) return found;
  }
  return policy == kQLEmojiPolicyDefault ? tryFont(emojiFont(), mayBeItself) : nullptr;
}

}  // namespace

TPLRef<QLFontDescriptor> FallbackSearch::FindFallbackDescriptorForCharacters(const PLArray& list,
                                                                             FontFallbackStage stage,
                                                                             QLFontFallbackMode mode,
                                                                             QLEmojiPolicy policy) const {
  ListSearch search(fFont, fText, fUI, stage, mode);
  return fText.empty() || search.isHopeless() ? nullptr : search.find(list, policy);
}

// --- A font for any of the characters, and a font for none

TPLRef<QLFontDescriptor> FallbackSearch::FindFallbackDescriptorForCharacterRange(const PLArray& list,
                                                                                 PLRange& range) const {
  for (PLTypeRef element : list) {
    const TBaseFont* face = BaseFontOf(PLCast<QLFontDescriptor>(element));
    if (!face) continue;
    if (const auto components = CopyComponents(*face)) {
      if (auto found = FindFallbackDescriptorForCharacterRange(*components, range)) return found;
    } else if (!face->Equal(fFont)) {
      const PLRange covered = face->CharacterRangeCovered(fText.data(), long(fText.size()));
      if (covered.length <= 0) continue;
      range = covered;
      return PLShare(PLCast<QLFontDescriptor>(element));
    }
  }
  return nullptr;
}

TPLRef<QLFontDescriptor> FallbackSearch::DefaultFallbackDescriptor(const PLArray& list) const {
  TPLRef<QLFontDescriptor> first = PLShare(list.at<QLFontDescriptor>(0));
  const TBaseFont* face = BaseFontOf(first);
  const auto components = face && face->IsSpliced() ? face->CopyCascadeList() : nullptr;
  if (components && components->count()) first = PLShare(components->at<QLFontDescriptor>(0));
  return CopyPossibleSystemUIFontDescriptor(std::move(first), fUI);
}

// --- Any installed font

namespace {

// The font that suits a script best, where the registry would find whichever has the character.
struct ScriptFont {
  char32_t first, last;
  PLString font;
};
constinit const ScriptFont kScriptFonts[] = {
#include "fonts/fallback/ScriptFonts.inc"
};

void ReportMissingFont(const PLString& name) {
  static constinit std::mutex lock;
  static auto& reported = *new std::unordered_set<std::u16string_view>;
  {
    const std::lock_guard guard(lock);
    if (!reported.insert(name.view()).second) return;
  }
  PLLog(PLLogLevel::Error, "Failed to find %@ for system-wide fallbacks", &name);
}

long CountCovered(const QLFontDescriptor* font, std::u16string_view text) {
  return BaseFontOf(font)->CharactersCovered(text.data(), long(text.size()), nullptr);
}

TPLRef<QLFontDescriptor> CopyFontForScript(const TDescriptorSource& source, char32_t character,
                                           std::u16string_view text) {
  const auto* script = std::ranges::lower_bound(kScriptFonts, character, {}, &ScriptFont::last);
  if (script == std::end(kScriptFonts) || script->first > character) return nullptr;
  auto found = source.CopyFontDescriptorPerPostScriptName(
      &script->font, kQLMatchNames | kQLMatchNoSplicedFonts | kQLMatchSystemUICopy,
      kNameLookupPostScriptNameOnly | kNameLookupKeepHiddenNames);
  if (!BaseFontOf(found)) {
    ReportMissingFont(script->font);
    return nullptr;
  }
  return CountCovered(found, text) > 0 ? found : nullptr;
}

// As bold or italic as the model, unless that member of the family has fewer of the characters.
TPLRef<QLFontDescriptor> CopyRelativeForText(TPLRef<QLFontDescriptor> font, const TBaseFont& model,
                                             std::u16string_view text) {
  auto relative = FindRelative(font, model);
  return CountCovered(relative, text) >= CountCovered(font, text) ? relative : font;
}

}  // namespace

TPLRef<QLFontDescriptor> TDescriptorSource::CopySystemWideFallbackDescriptorForCharacters(
    const TBaseFont* baseFont, const char16_t* characters, long count, UIFontFlag ui, uint32_t fallbackOption,
    QLEmojiPolicy policy) const {
  if (!fallbackOption || !characters || count <= 0) return nullptr;
  const uint32_t options = (ui == UIFontFlag::UserInterface ? kXTPreferSystemFonts : kXTNoHiddenFonts) |
                           (policy == kQLEmojiPolicyText ? kXTForText : 0u);
  const std::u16string_view text(characters, size_t(count));
  for (size_t i = 0; i < text.size();) {
    const char32_t character = PLNextCodePoint(text, i);
    if (IsPrivateUse(character)) continue;
    auto found = CopyFontForScript(*this, character, text);
    if (!found) found = CopyDescriptorForFontURL(XTCopyFontForCharacter(character, kXTScopeAll, options));
    if (baseFont && BaseFontOf(found)) found = CopyRelativeForText(std::move(found), *baseFont, text);
    const TBaseFont* face = BaseFontOf(found);
    if (!face || (baseFont && face->Equal(*baseFont))) continue;
    return ui == UIFontFlag::UserInterface
               ? TPLBase_NEW<QLFontDescriptor>(face, uint32_t(kDescriptorSystemUI))
               : found;
  }
  return nullptr;
}

// --- The emoji font

TPLRef<QLFontDescriptor> TDescriptorSource::CopyEmojiFontDescriptor(const PLArray* descriptors,
                                                                    UIFontFlag ui) const {
  for (PLIndex i = 0; descriptors && i < descriptors->count(); ++i) {
    const auto* descriptor = descriptors->at<QLFontDescriptor>(i);
    if (!(QLFontDescriptorGetSymbolicTraits(descriptor) & kQLTraitColorGlyphs)) continue;
    const auto characters = descriptor->object.CopyAttribute(kIDCharacterSet, kQLFontCharacterSetAttribute);
    const auto* set = PLCast<PLCharacterSet>(characters);
    // Many emoji fonts have the selector only in their 'cmap' subtable for variation sequences.
    if (set && (set->contains(kEmojiSelector) || set->contains(U'\U0001F600'))) return PLShare(descriptor);
  }
  return CopySystemFontDescriptorByName(_QLGetEmojiFontName(ui == UIFontFlag::UserInterface), ui, 0);
}

TPLRef<QLFontDescriptor> TDescriptorSource::CopyEmojiFontDescriptor(
    const PLArray* descriptors, const QLFontDescriptor* descriptor) const {
  const bool isForInterface = descriptor && descriptor->object.IsSystemUIFont();
  auto emoji =
      CopyEmojiFontDescriptor(descriptors, isForInterface ? UIFontFlag::UserInterface : UIFontFlag::Document);
  const auto timeout = emoji && descriptor
                           ? descriptor->object.CopyAttribute(kIDEmojiMLUpscalingTimeout,
                                                              kQLFontEmojiMLUpscalingTimeoutAttribute)
                           : nullptr;
  if (!timeout) return emoji;
  const auto attributes = PLDictionary::Make({{kQLFontEmojiMLUpscalingTimeoutAttribute, timeout.get()}});
  return TPLBase_NEW<QLFontDescriptor>(emoji->object, attributes.get());
}

bool TDescriptorSource::CanLanguageAffectCascadeList(const PLString* language) {
  return language && GetOrderedLanguages()->contains(language);
}
