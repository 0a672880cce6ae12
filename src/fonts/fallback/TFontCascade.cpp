#include "fonts/fallback/TFontCascade.h"

#include <quillet/QLFont.h>
#include <unicode/uchar.h>

#include <cmath>
#include <mutex>
#include <unordered_map>

#include "core/Containers.h"
#include "core/Generations.h"
#include "core/ThreadSettings.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "faces/FontVariation.h"
#include "fonts/FontVariations.h"
#include "fonts/fallback/FallbackSearch.h"
#include "platform/plinth/PLUnicode.h"

namespace {

double WeightOf(const TFont& font) {
  const TTraitsValues* traits = font.GetBaseFont() ? font.GetBaseFont()->CreateTraitsValues() : nullptr;
  return traits ? traits->weight : 0;
}

bool Covers(const TBaseFont* face, std::u16string_view character) {
  return face && face->CharactersCovered(character.data(), long(character.size()), nullptr) > 0;
}

bool Covers(const QLFont* font, std::u16string_view character) {
  return font && Covers(font->object.GetBaseFont(), character);
}

bool IsEmpty(const PLArray* list) { return !list || list->count() == 0; }

// What a font keeps of its fallback fonts, each of which has shaping data of its own.
struct KeptFallbacks final : PLTyped<KeptFallbacks> {
  static constexpr PLType kType{"KeptFallbacks"};
  static constexpr size_t kMost = 32;

  struct Fallback {
    TPLRef<TBaseFont> face;
    uint32_t options;
    std::optional<double> weight;
    TPLRef<QLFont> font;
  };
  using Answers = std::unordered_map<uint64_t, TPLRef<QLFont>>;
  static uint64_t Question(char32_t character, QLEmojiPolicy policy) {
    return uint64_t(policy) << 32 | character;
  }
  // The list for the language of the last text, as long as the fonts and the locale stay. Each word asks for
  // its first letter, so what all lists together gave for that is kept.
  struct LanguageList {
    TPLRef<PLString> language;
    uint32_t generation, localeChanges;
    TPLRef<PLArray> fonts;
    QLEmojiPolicy policy;
    uint32_t number;
    Answers answers;
  };
  static constexpr size_t kMostAnswers = 1024;  // a page of Korean begins words with some hundred syllables

  mutable std::mutex lock;
  mutable std::vector<Fallback> fonts;
  mutable std::optional<LanguageList> list;

  TPLRef<QLFont> find(const TBaseFont* face, uint32_t options, std::optional<double> weight) const {
    const std::lock_guard guard(lock);
    for (const Fallback& known : fonts)
      if (known.face.get() == face && known.options == options && known.weight == weight) return known.font;
    return nullptr;
  }

  TPLRef<QLFont> answer(uint32_t listNumber, char32_t character, QLEmojiPolicy policy) const {
    const std::lock_guard guard(lock);
    if (!list || list->number != listNumber) return nullptr;
    const auto known = list->answers.find(Question(character, policy));
    return known != list->answers.end() ? known->second : nullptr;
  }
  void keepAnswer(uint32_t listNumber, char32_t character, QLEmojiPolicy policy, TPLRef<QLFont> font) const {
    Answers old;  // they go after the lock
    const std::lock_guard guard(lock);
    if (!list || list->number != listNumber) return;
    if (list->answers.size() >= kMostAnswers) old.swap(list->answers);
    list->answers.emplace(Question(character, policy), std::move(font));
  }

  static const KeptFallbacks& Of(const TFont& font) {
    return *static_cast<const KeptFallbacks*>(
        font.copies.fallbacks.get([]() -> TPLRef<const PLObject> { return PLMake<KeptFallbacks>(); }));
  }
};

}  // namespace

void TFontCascade::InitLists() {
  if (fLists) return;
  const TFont& font = fFont->object;
  fDescriptor = font.CopyDescriptor(true);
  fMatrix = font.GetEffectiveMatrix();
  fUI = font.IsSystemUIFontAndForShaping() ? UIFontFlag::UserInterface : UIFontFlag::Document;
  fLists = Lists();
  if (const TBaseFont* face = font.GetBaseFont()) fLists->own = face->CopyCascadeList();
  if (font.GetFallbackOption() == kQLFallbackToNothing) return;
  InitUserFonts();
  fLists->defaults = font.CopyDefaultFallbacks();
}

void TFontCascade::InitUserFonts() {
  const KeptFallbacks& kept = KeptFallbacks::Of(fFont->object);
  const uint32_t generation = TGenerationSeed::Current(), localeChanges = GetLocaleChangedCount();
  {
    const std::lock_guard guard(kept.lock);
    if (const auto& list = kept.list; list && PLEqual(list->language, fLanguage) &&
                                      list->generation == generation &&
                                      list->localeChanges == localeChanges) {
      fLists->user = list->fonts;
      fLists->languagePolicy = list->policy;
      fLists->number = list->number;
      return;
    }
  }
  fLists->user = fFont->object.UserFallbacksForLanguage(fLanguage, &fLists->languagePolicy);
  // The old list goes after the lock.
  std::optional list = KeptFallbacks::LanguageList{
      fLanguage, generation, localeChanges, fLists->user, fLists->languagePolicy, 1, {}};
  const std::lock_guard guard(kept.lock);
  if (kept.list) list->number = kept.list->number + 1;
  fLists->number = list->number;
  kept.list.swap(list);
}

// --- The search

TPLRef<QLFont> TFontCascade::CreateFallback(const TFont& font, std::u16string_view text,
                                            QLEmojiPolicy policy) {
  if (!fFont) return nullptr;
  InitLists();
  QLEmojiPolicy standing = policy;
  if (standing == kQLEmojiPolicyDefault) standing = PerThreadEmojiPolicy();
  if (standing == kQLEmojiPolicyDefault) standing = fLists->languagePolicy;
  if (standing == kQLEmojiPolicyDefault) standing = kQLEmojiPolicyText;

  const bool isFree = policy == kQLEmojiPolicyDefault;
  for (size_t end = 0; end < text.size();) {
    const size_t start = end;
    const char32_t code = PLNextCodePoint(text, end);
    const bool isEmoji =
        isFree && IsEmpty(fLists->user) && u_hasBinaryProperty(UChar32(code), UCHAR_EMOJI_PRESENTATION);
    const Character character{text.substr(start, end - start), code,
                              isEmoji ? kQLEmojiPolicyEmoji : standing};
    if (auto found = FindFont(font, character, isFree)) return found;
  }

  if (text.empty() || !font.GetBaseFont()) return nullptr;
  const auto descriptor = TDescriptorSource().CopySystemWideFallbackDescriptorForCharacters(
      font.GetBaseFont(), text.data(), long(text.size()), fUI, font.GetFallbackOption(), policy);
  if (!descriptor) return nullptr;
  return fSystemWideFont = KeepFallback(descriptor);
}

TPLRef<QLFont> TFontCascade::FindFont(const TFont& font, const Character& character, bool mayEndWithEmoji) {
  const bool beginsWithEmoji = character.policy == kQLEmojiPolicyEmoji;
  if (beginsWithEmoji && Covers(InitEmojiFont(), character.units)) return PLShare(InitEmojiFont());
  if (auto found = FindInLists(font, character)) return found;
  if (mayEndWithEmoji && !beginsWithEmoji) {
    const QLFont* emoji = InitEmojiFont();
    if (emoji && &emoji->object != &font && Covers(emoji, character.units)) return PLShare(emoji);
  }
  return Covers(fSystemWideFont, character.units) ? fSystemWideFont : nullptr;
}

TPLRef<QLFont> TFontCascade::FindInLists(const TFont& font, const Character& character) {
  const KeptFallbacks& kept = KeptFallbacks::Of(fFont->object);
  const bool isOwn = &font == &fFont->object;  // others may have another weight
  if (auto known = isOwn ? kept.answer(fLists->number, character.code, character.policy) : nullptr)
    return known;
  auto found = FindInList(font, fLists->own, false, character);
  if (!found) found = FindInList(font, fLists->user, true, character);
  if (!found) found = FindInList(font, fLists->defaults, false, character);
  if (found && isOwn) kept.keepAnswer(fLists->number, character.code, character.policy, found);
  return found;
}

TPLRef<QLFont> TFontCascade::FindInList(const TFont& font, const PLArray* list, bool isUserList,
                                        const Character& character) {
  if (!list || (IsPrivateUse(character.code) && !isUserList)) return nullptr;
  const uint32_t options = isUserList ? 0u : kFontExtrasNotFromRequest;
  for (PLTypeRef element : *list) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    if (!descriptor) continue;
    descriptor->object.InitBaseFont(kDescriptorOpticalSizeChosen);
    if (isUserList && character.policy == kQLEmojiPolicyText) {
      const TBaseFont* face = descriptor->object.GetBaseFont();
      if (face && face->IsKestrelColorEmoji()) continue;
    }
    if (auto found = UseIfCovered(font, descriptor, options, character.units)) return found;
  }
  return nullptr;
}

TPLRef<QLFont> TFontCascade::UseIfCovered(const TFont& font, const QLFontDescriptor* descriptor,
                                          uint32_t options, std::u16string_view character) {
  const TBaseFont* face = descriptor->object.GetBaseFont();
  if (!face) return nullptr;
  if (!face->IsSpliced()) {
    if (!Covers(face, character)) return nullptr;
    return PLShare(GetFallbackFont(face, descriptor, options, WeightOf(font)));
  }
  const auto components = face->CopyCascadeList();
  for (PLIndex i = 0; components && i < components->count(); ++i) {
    const auto* component = components->at<QLFontDescriptor>(i);
    const TBaseFont* componentFace = BaseFontOf(component);
    if (!Covers(componentFace, character)) continue;
    const bool wantsBoldText =
        PLIntegerOf(font.CopyAttribute(kIDLegibilityWeight, kQLFontLegibilityWeightAttribute)) == 1;
    const double weight =
        wantsBoldText ? QLFontGetAccessibilityBoldWeightOfWeight(WeightOf(font)) : WeightOf(font);
    return PLShare(GetFallbackFont(face->IsOpticalFont() ? face : componentFace, component, options, weight));
  }
  return nullptr;
}

// --- The fonts

const QLFont* TFontCascade::InitEmojiFont() {
  if (fEmojiFont) return *fEmojiFont;
  TPLRef<PLArray> list;
  if (!IsEmpty(fLists->user)) {
    const TPLMutableArray asked(fLists->own);
    asked->append(fLists->user);
    list = asked;
  }
  const auto descriptor = TDescriptorSource().CopyEmojiFontDescriptor(list, fDescriptor);
  fEmojiFont = descriptor ? KeepFallback(descriptor) : nullptr;
  return *fEmojiFont;
}

const QLFont* TFontCascade::InitTailguard() {
  if (!fTailguard && fFont) {
    const auto descriptor = TDescriptorSource().CopyTailguard();
    InitLists();
    fTailguard = KeepFallback(descriptor);
  }
  return fTailguard;
}

// The font that was made for an earlier text, or else a new one.
template <class Make>
TPLRef<QLFont> TFontCascade::KeepFont(const TBaseFont* face, uint32_t options, std::optional<double> weight,
                                      const Make& make) const {
  const KeptFallbacks& kept = KeptFallbacks::Of(fFont->object);
  if (auto known = kept.find(face, options, weight)) return known;
  TPLRef<QLFont> font = make();
  std::vector<KeptFallbacks::Fallback> old;  // they go after the lock
  const std::lock_guard guard(kept.lock);
  if (kept.fonts.size() >= KeptFallbacks::kMost) old.swap(kept.fonts);
  kept.fonts.push_back({PLShare(face), options, weight, font});
  return font;
}

TPLRef<QLFont> TFontCascade::KeepFallback(const QLFontDescriptor* descriptor) const {
  return KeepFont(BaseFontOf(descriptor), kFontExtrasNotFromRequest, {},
                  [&] { return CreateFallbackFromDescriptor(descriptor, kFontExtrasNotFromRequest); });
}

TPLRef<QLFont> TFontCascade::CreateFallbackFromDescriptor(const QLFontDescriptor* descriptor,
                                                          uint32_t options) const {
  const TFont& font = fFont->object;
  const DRAffineTransform* matrix = fMatrix == DRAffineTransformIdentity ? nullptr : &fMatrix;
  const QLFontDescriptor* requested = font.GetExtras() ? fDescriptor.get() : nullptr;
  if (requested) options = 0;
  return TPLBase_NEW<QLFont>(descriptor, font.GetSize(), matrix, options | font.GetFlags(), requested);
}

namespace {

// The same variable font in the weight of the text around it.
TPLRef<QLFont> CreateFontWithWeight(const QLFont* font, double weight) {
  const auto physical = PLAdopt(QLFontCopyPhysicalFont(font));
  const auto descriptor = PLAdopt(QLFontCopyFontDescriptor(physical ? physical.get() : font));
  const auto varied = PLAdopt(
      QLFontDescriptorCreateCopyWithVariation(descriptor, &kWeightAxis, double(ClassOfWeight(weight))));
  if (!varied || PLEqual(varied, descriptor)) return nullptr;
  return PLAdopt(QLFontCreateWithFontDescriptorAndOptions(varied, 0, nullptr, kQLFontOptionSystemUI));
}

}  // namespace

const QLFont* TFontCascade::GetFallbackFont(const TBaseFont* face, const QLFontDescriptor* descriptor,
                                            uint32_t options, double weight) {
  for (const auto& [known, font] : fFallbackFonts) {
    if (known.get() == face) return font;
  }
  auto font =
      KeepFont(face, options, weight, [&] { return CreateFallbackFont(face, descriptor, options, weight); });
  return font ? fFallbackFonts.emplace_back(face, std::move(font)).second : nullptr;
}

TPLRef<QLFont> TFontCascade::CreateFallbackFont(const TBaseFont* face, const QLFontDescriptor* descriptor,
                                                uint32_t options, double weight) const {
  TPLRef<QLFontDescriptor> match = PLShare(descriptor);
  if (fUI == UIFontFlag::UserInterface) {
    if (auto derived = DerivedOpticalFontDescriptor(descriptor, face, fFont->object.GetSize())) {
      match = std::move(derived);
      options |= kFontExtrasNotFromRequest;
    } else if (!descriptor->object.IsSystemUIFont()) {
      match = PLMake<QLFontDescriptor>(face, uint32_t(kDescriptorSystemUI));
    }
  }
  auto font = CreateFallbackFromDescriptor(match, options);
  if (font && fUI == UIFontFlag::UserInterface && std::abs(WeightOf(font->object) - weight) >= kSameTrait &&
      font->object.GetBaseFont() && font->object.GetBaseFont()->HasVariations()) {
    if (auto weighted = CreateFontWithWeight(font, weight)) return weighted;
  }
  return font;
}
