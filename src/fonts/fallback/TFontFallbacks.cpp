#include "fonts/fallback/TFontFallbacks.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <span>
#include <utility>

#include "core/Containers.h"
#include "core/Generations.h"
#include "core/Strings.h"
#include "core/locale/LanguageCaches.h"
#include "core/locale/Languages.h"
#include "discovery/MatchingRequest.h"
#include "fonts/fallback/DefaultListOfFace.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLFormat.h"

// --- The lists as they are written down

namespace {

struct LanguageFont {
  std::u16string_view language, font;
};

// One font, for all of its characters or for some, or one for each language.
struct ListedFont {
  constexpr ListedFont(const char16_t* font) : font(font) {}
  constexpr ListedFont(const char16_t* font, std::u16string_view characters)
      : font(font), characters(characters) {}
  template <size_t N>
  constexpr ListedFont(const LanguageFont (&fonts)[N]) : byLanguage(fonts) {}

  std::u16string_view font, characters;  // as an ICU pattern
  std::span<const LanguageFont> byLanguage;
};

struct GenericFamily {
  std::u16string_view name;
  std::span<const ListedFont> fonts;
};

#include "fonts/fallback/FallbackLists.inc"

TPLRef<PLObject> ObjectOf(const ListedFont& listed) {
  if (!listed.characters.empty())
    return PLDictionary::Make(
        {{kQLFontNameAttribute, PLString::Borrow(listed.font).get()},
         {kQLFontCharacterSetAttribute, PLCharacterSet::MakePattern(listed.characters).get()}});
  if (listed.byLanguage.empty()) return PLString::Borrow(listed.font);
  auto fonts = PLMake<PLMutableDictionary>();
  for (const auto& [language, font] : listed.byLanguage)
    fonts->set(PLString::Borrow(language).get(), PLString::Borrow(font).get());
  return fonts;
}

TPLRef<PLDictionary> ObjectOf(std::span<const GenericFamily> lists) {
  auto families = PLMake<PLMutableDictionary>();
  for (const GenericFamily& family : lists) {
    auto fonts = PLMake<PLMutableArray>();
    for (const ListedFont& listed : family.fonts) fonts->append(ObjectOf(listed).get());
    families->set(PLString::Borrow(family.name).get(), PLArrayImmutableCopy(fonts).get());
  }
  return PLDictionaryImmutableCopy(families);
}

// Set by whoever works the presets out, who must not get the old ones.
bool IsGeneratingPresets() {
  static const bool isSet = std::getenv("QL_PRESET_FALLBACKS_AND_COMBO_CHARSETS_GENERATION");
  return isSet;
}

}  // namespace

const PLDictionary* TFontFallbacks::GetDefaultFontFallbacks() {
  static const PLDictionary* const lists = ObjectOf(kDefaultFontFallbacks).detach();
  return lists;
}

const PLArray* TFontFallbacks::GetPresetList(const PLString* key) {
  static const PLDictionary* const lists = ObjectOf(kPresetFallbacks).detach();
  return key && !IsGeneratingPresets() ? lists->value<PLArray>(key) : nullptr;
}

TPLRef<PLCharacterSet> TDescriptorSource::CopyPredefinedCharacterSet(const PLString* name, bool force) {
  if (!name || (!force && IsGeneratingPresets())) return nullptr;
  for (const auto& [setName, pattern] : kPredefinedCharacterSets) {
    if (name->view() == setName) return PLCharacterSet::MakePattern(pattern);
  }
  return nullptr;
}

// --- The lists as they are searched

namespace {

bool IsInstalled(const PLString* name) {
  return XTCopyFontWithName(name, kXTScopeAll, kXTPostScriptNameOnly) != nullptr;
}

// The cut of a listed font that the interface prefers: "NotoSansLaoUI-Regular" has lower lines than
// "NotoSansLao-Regular".
TPLRef<PLString> InterfaceCutOf(const PLString* name) {
  for (const auto& [font, cut] : kInterfaceNames) {
    if (name->view() == font && IsInstalled(name)) return PLString::Borrow(cut);
  }
  const size_t hyphen = name->view().find(u'-');
  if (!name->view().starts_with(u"Noto") || hyphen == std::u16string_view::npos ||
      std::ranges::count(kWithoutInterfaceCut, name->view().substr(0, hyphen)))
    return PLShare(name);
  const auto cut = PLString::Make(std::u16string(name->view()).insert(hyphen, u"UI"));
  return IsInstalled(cut) ? cut : PLShare(name);
}

class ListMaker {
 public:
  ListMaker(const PLString* family, const PLArray* languages)
      : fUI(PLEqual(family, PLSTR("default")) || family->view().starts_with(u"ui-")
                ? UIFontFlag::UserInterface
                : UIFontFlag::Document),
        fWantedLanguages(CreateWantedLanguages(languages)),
        fLanguages(CreateOrderedLanguages(languages)) {}

  // Fonts by language that are listed twice come first for the languages that are wanted, and for others
  // later.
  void append(const PLArray& fonts) {
    for (PLIndex i = 0; i < fonts.count(); ++i) {
      const auto* const entry = fonts.at<PLDictionary>(i);
      if (!entry) {
        append(fonts.at<PLString>(i));
        continue;
      }
      if (entry->contains(kQLFontNameAttribute)) {
        fList->append(PLMake<QLFontDescriptor>(entry, options()).get());
        continue;
      }
      bool comesAgain = false;
      for (PLIndex k = i + 1; k < fonts.count(); ++k) comesAgain |= PLEqual(fonts.at(k), entry);
      for (PLTypeRef language : comesAgain ? *fWantedLanguages : *fLanguages)
        append(entry->value<PLString>(language));
    }
  }
  void appendEmojiFont() {
    if (const auto emoji = TDescriptorSource().CopyEmojiFontDescriptor(nullptr, fUI))
      fList->append(emoji.get());
  }
  TPLRef<PLArray> list() const { return PLArrayImmutableCopy(fList); }

 private:
  // Languages may share a font.
  void append(const PLString* listed) {
    if (!listed) return;
    const auto name = fUI == UIFontFlag::UserInterface ? InterfaceCutOf(listed) : PLShare(listed);
    if (fNames->contains(name)) return;
    fNames->add(name);
    fList->append(PLMake<QLFontDescriptor>(name, 0.0, options()).get());
  }
  uint32_t options() const {
    return fUI == UIFontFlag::UserInterface ? uint32_t(kQLMatchSystemUI)
                                            : kQLMatchSystemUICopy | kQLMatchNoActivation;
  }

  const UIFontFlag fUI;
  const TPLRef<PLArray> fWantedLanguages, fLanguages;
  const TPLMutableSet fNames;
  const TPLMutableArray fList;
};

TPLRef<PLArray> MakeList(const PLString* family, const PLArray* languages) {
  const PLDictionary* families = TFontFallbacks::GetDefaultFontFallbacks();
  const auto* fonts = families->value<PLArray>(family);
  if (!fonts) return nullptr;
  ListMaker maker(family, languages);
  maker.append(*fonts);
  maker.append(*families->value<PLArray>(PLSTR("common")));
  maker.appendEmojiFont();
  return maker.list();
}

// Those that lists have fonts for; null when there are none.
TPLRef<PLArray> CopyLanguagesWithFonts(const PLArray* languages) {
  auto kept = PLMake<PLMutableArray>();
  for (PLIndex i = 0; languages && i < languages->count(); ++i) {
    const auto language = LanguageIdentifierByNormalizing(languages->at<PLString>(i),
                                                          LanguageIdentifierNormalizationUsage::Fonts);
    if (language && GetOrderedLanguages()->contains(language)) kept->append(language.get());
  }
  return kept->count() ? kept : nullptr;
}

// Lists from before a change of the fonts or the locale must not pass for ones of today.
struct Moment {
  uint32_t generation = TGenerationSeed::Current();
  uint32_t localeChanges = GetLocaleChangedCount();
  friend bool operator==(const Moment&, const Moment&) = default;
};

struct KeptLists {
  Moment moment;
  TPLRef<PLMutableDictionary> lists = PLMake<PLMutableDictionary>();
};

constinit std::mutex sFontFallbacksLock;

KeptLists& GetKeptLists() {
  static KeptLists& kept = *new KeptLists;
  return kept;
}

}  // namespace

TPLRef<PLArray> TFontFallbacks::CopyFontFallbacksForLanguages(const PLString* family,
                                                              const PLArray* languages) {
  const auto known = CopyLanguagesWithFonts(languages);
  const auto key = known ? PLFormat("%@,%@", family, ArrayComponentsJoinedByString(known, PLSTR(",")).get())
                         : PLShare(family);
  const Moment now;
  KeptLists old;  // dies after the lock is free
  {
    const std::lock_guard lock(sFontFallbacksLock);
    KeptLists& kept = GetKeptLists();
    if (kept.moment != now) old = std::exchange(kept, {.moment = now});
    if (const auto* list = kept.lists->value<PLArray>(key)) return PLShare(list);
  }
  auto list = MakeList(family, languages);  // looks for the emoji font, which takes other locks
  if (!list) return nullptr;
  const std::lock_guard lock(sFontFallbacksLock);
  KeptLists& kept = GetKeptLists();
  if (kept.moment != now) return list;
  if (kept.lists->count() >= kMostCachedLanguages) old = std::exchange(kept, {.moment = now});
  kept.lists->add(key, list.get());
  return PLShare(kept.lists->value<PLArray>(key));
}

TPLRef<PLArray> TDescriptorSource::CreatePresetFallbacks(const PLString* key, const PLArray* languages) {
  const PLArray* fonts = TFontFallbacks::GetPresetList(key);
  if (!fonts) return nullptr;
  ListMaker maker(PLSTR("default"), languages);
  maker.append(*fonts);
  return maker.list();
}

void TFontFallbacks::Clear() {
  ForgetDefaultFallbacks();
  KeptLists old;
  const std::lock_guard lock(sFontFallbacksLock);
  std::swap(GetKeptLists(), old);
}
