// What a font knows before it shapes text: which glyphs can change, in which languages, with which features.
#include <quillet/QLFont.h>

#include <algorithm>
#include <cstring>

#include "core/Generations.h"
#include "core/locale/LanguageSystems.h"
#include "faces/FontAttributes.h"
#include "faces/ShapingLanguages.h"
#include "faces/features/TFontFeatures.h"
#include "fonts/FontShapingGlyphs.h"
#include "shaping/ShapingGlyphs.h"

// --- The sets of glyphs, which all fonts of a face share

namespace {

// A view and no copy: the values must outlive the span that is returned.
template <class T>
std::span<const std::byte> BytesOf(const T& values) {
  return std::as_bytes(std::span(values));
}

// The order of the two sets is fixed by ShapingGlyphs::Has, which reads the second at an offset of
// 0x10000 / 8 = 8192 bytes. Each set must therefore be exactly that long, also in a
// FoundShapingGlyphs in which nothing was found.
TPLRef<PLData> SerializedSets(const FoundShapingGlyphs& found) {
  std::vector<std::byte> sets;
  for (const auto* set : {&found.inDefaultLanguage, &found.inAnyLanguage})
    sets.insert(sets.end(), BytesOf(*set).begin(), BytesOf(*set).end());
  return PLMake<PLData>(std::move(sets));
}

// The face's attribute cache, in which each orientation and each list of feature settings has its place.
class KeptShapingGlyphs {
 public:
  // The settings and the face are borrowed from the font, so this object must not outlive it. The
  // key follows from two questions, whether there are settings and whether the font is vertical,
  // which makes four places that don't overwrite one another.
  explicit KeptShapingGlyphs(const TFont& font)
      : fFace(font.GetBaseFont()),
        fSettings(font.GetFeatureSettings().GetSettings()),
        fKey(fSettings           ? font.IsVertical() ? kQLFontVerticalShapingGlyphsFFSAttribute
                                                     : kQLFontShapingGlyphsFFSAttribute
             : font.IsVertical() ? kQLFontVerticalShapingGlyphsAttribute
                                 : kQLFontShapingGlyphsAttribute) {}

  bool isForPlainText() const { return fKey == kQLFontShapingGlyphsAttribute; }

  TPLRef<PLData> CopySets() const {
    // This reference has to last until the return: the data taken from it below is a plain pointer
    // until PLShare adds a reference of its own.
    const auto kept = fFace->Attributes().Copy(fKey);
    // Without settings the attribute is the data itself. With them it is a dictionary from lists
    // of settings to data, as Keep writes it.
    if (!fSettings) return PLShare(PLCast<PLData>(kept));
    const auto* bySettings = PLCast<PLDictionary>(kept);
    return PLShare(bySettings ? bySettings->value<PLData>(fSettings) : nullptr);
  }
  TPLRef<PLData> CopyLanguageSystems() const {
    return PLShare(PLCast<PLData>(fFace->Attributes().Copy(kQLFontLangSysListAttribute)));
  }

  // Null language systems leave those already kept in place. They have one entry for the whole
  // face, whatever the orientation and the settings.
  void Keep(const PLData* sets, const PLData* languageSystems) const {
    fFace->Attributes().Access([&](PLMutableDictionary& attributes) {
      if (languageSystems) attributes.set(kQLFontLangSysListAttribute, languageSystems);
      if (!fSettings) return attributes.set(fKey, sets);
      // Others may be reading the dictionary that is there.
      auto bySettings = PLMake<PLMutableDictionary>(attributes.value<PLDictionary>(fKey));
      bySettings->set(fSettings, sets);
      attributes.set(fKey, bySettings);
    });
  }

 private:
  const TBaseFont* fFace;
  const PLArray* fSettings;
  const PLString* fKey;
};

// The hidden Chinese faces of the interface have the same glyphs in all weights. What was found for one of
// them serves the others of its region.
class RegionalShapingGlyphs {
 public:
  static bool Serves(const TBaseFont& face) { return face.IsTesseraFont() && face.IsInvisible(); }

  static bool Copy(const TBaseFont& face, TPLRef<PLData>& sets, TPLRef<PLData>& languageSystems) {
    const std::lock_guard lock(sLock);
    const Last& last = GetLast();
    // An empty region means that nothing has been kept so far. It needs its own test, because an
    // empty string is found in every name and would make the search succeed.
    if (last.region.empty() || face.GetPostScriptName()->view().find(last.region) == std::u16string::npos)
      return false;
    sets = last.sets;
    languageSystems = last.languageSystems;
    return true;
  }

  // Only the last region is remembered: a face of another region takes the place of the one
  // before.
  static void Replace(const TBaseFont& face, const PLData* sets, const PLData* languageSystems) {
    const std::u16string_view name = face.GetPostScriptName()->view();
    const size_t hyphen = name.find(u'-');  // behind the two letters of the region
    // A name without a hyphen, or with fewer than two characters before it, has no region and
    // changes nothing. In "SampleHK-Bold" the hyphen is at 8, and the two characters from 6 on
    // give "HK".
    if (hyphen == name.npos || hyphen < 2) return;
    Last replacement{std::u16string(name.substr(hyphen - 2, 2)), PLShare(sets), PLShare(languageSystems)};
    const std::lock_guard lock(sLock);
    // After the swap the old data is in the local variable. That was declared before the lock, so
    // it is destroyed after the lock is released, and no memory is freed while other threads wait.
    std::swap(GetLast(), replacement);
  }

 private:
  struct Last {
    std::u16string region;
    TPLRef<PLData> sets, languageSystems;
  };
  static Last& GetLast() {
    // Allocated and never destroyed, so that threads still running at exit don't meet a dead
    // object.
    static Last& last = *new Last;
    return last;
  }
  static constinit std::mutex sLock;
};
constinit std::mutex RegionalShapingGlyphs::sLock;

}  // namespace

// Looks in three places, the cheapest first: the face's attributes, then what another face of the
// region left behind, and last a search through the font. What comes from the second or the third
// is written to the attributes, so that the next font of this face finds it in the first.
void TFont::InitShapingGlyphs() const {
  fShapingGlyphs.get([this] {
    auto glyphs = std::make_unique<ShapingGlyphs>();
    if (!fBaseFont) {
      // Has reads the sets without a null check, so even a font without a face gets them, made
      // from an empty result.
      glyphs->sets = SerializedSets({});
      return glyphs;
    }
    // Called without an argument, this tells only whether the font is one of the user interface.
    // The narrower answer, for shaping, goes to the optional pointer.
    const bool keepsLanguages = IsSystemUIFontAndForShaping();
    const KeptShapingGlyphs kept(*this);
    glyphs->sets = kept.CopySets();
    if (keepsLanguages) glyphs->languageSystems = kept.CopyLanguageSystems();
    // Sets alone are not enough for a font of the user interface: another font of the face may
    // have kept them without language systems. In that case the search below is made again for
    // both.
    if (glyphs->sets && (!keepsLanguages || glyphs->languageSystems)) return glyphs;

    // The data of a region is for horizontal text without feature settings, the only case in which
    // isForPlainText() is true.
    const bool isRegional =
        !glyphs->sets && kept.isForPlainText() && RegionalShapingGlyphs::Serves(*fBaseFont);
    if (!isRegional || !RegionalShapingGlyphs::Copy(*fBaseFont, glyphs->sets, glyphs->languageSystems)) {
      const FoundShapingGlyphs found = FindShapingGlyphs(*this);
      glyphs->sets = SerializedSets(found);
      if (keepsLanguages) glyphs->languageSystems = PLData::Copy(BytesOf(found.languageSystems));
      if (isRegional) RegionalShapingGlyphs::Replace(*fBaseFont, glyphs->sets, glyphs->languageSystems);
    }
    kept.Keep(glyphs->sets, glyphs->languageSystems);
    return glyphs;
  });
}

bool TFont::HasShapingGlyphs() const { return fShapingGlyphs.isPublished(); }

// Errs on the side of shaping: until InitShapingGlyphs has published the sets, each call answers
// true, and this function doesn't start the search itself. A negative count is taken as 0, which
// gives false once the sets are there.
bool TFont::NeedsShapingForGlyphs(const uint16_t* glyphs, long count, const PLString* language) const {
  const ShapingGlyphs* shaping = fShapingGlyphs.get();
  if (!shaping) return true;
  const bool anyLanguage = language || ShapesAnyPreferredLanguage();
  return std::any_of(glyphs, glyphs + std::max(count, 0L),
                     [&](uint16_t glyph) { return shaping->Has(glyph, anyLanguage); });
}

void TFont::IterateShapingGlyphs(const uint16_t* glyphs, long count, bool anyLanguage,
                                 const std::function<void(long index)>& visit) const {
  // Without published sets each index is visited, in line with the true of NeedsShapingForGlyphs.
  const ShapingGlyphs* shaping = fShapingGlyphs.get();
  for (long i = 0; i < count; ++i) {
    if (!shaping || shaping->Has(glyphs[i], anyLanguage)) visit(i);
  }
}

// --- Languages

bool TFont::ShapesAnyPreferredLanguage() const {
  const ShapingGlyphs* shaping = fShapingGlyphs.get();
  if (!shaping || !shaping->languageSystems) return false;
  const auto known = shaping->LanguageSystems();
  constexpr int kIgnored = 2;
  if (fBaseFont->GetScriptAnalysisValue() == kIgnored) {
    const uint32_t tag = ScriptAndLangSysForPreferredLanguage().langSys;
    // The binary search relies on the ascending order of the language systems. A tag of 0 stands
    // for no language system and gives false.
    return tag && std::ranges::binary_search(known, tag);
  }
  // One word, so that no thread takes an old answer for one of today.
  const uint64_t now = uint64_t(GetLocaleChangedCount()) + 1;
  // Relaxed order is enough, since the word refers to no other memory. Threads that find it
  // outdated at the same time each work out the answer and store it.
  uint64_t word = fShapesPreferredLanguage.load(std::memory_order_relaxed);
  if (word >> 1 != now) {
    word = now << 1 | IsAnyLangSysTagInPreferredLanguages(known);
    fShapesPreferredLanguage.store(word, std::memory_order_relaxed);
  }
  return word & 1;
}

// Null when there is no face or the face gives no list. The set drops the order of the list and
// its duplicates.
TPLRef<PLSet> TFont::ShapingLanguages() const {
  const auto languages = fBaseFont ? CopyShapingLanguages(*fBaseFont, false) : nullptr;
  if (!languages) return nullptr;
  auto set = PLMake<PLMutableSet>();
  for (PLTypeRef language : *languages) set->add(language);
  return set;
}

// The two answers differ for a system UI font requested as Chinese: the result is true, but
// forShaping gets false.
bool TFont::IsSystemUIFontAndForShaping(bool* forShaping) const {
  const bool isSystemUI = fDescriptor && fDescriptor->object.IsSystemUIFont();
  if (forShaping) *forShaping = isSystemUI && !(fFlags & kFontRequestIsChinese);
  return isSystemUI;
}

// --- Features

void TFont::UpdateFeatureSettings(PLMutableDictionary& extras, const PLArray* settings) {
  fFeatureSettings.Emplace(fBaseFont ? TFontFeatures::CopyNonDefaultSettings(*fBaseFont, settings) : nullptr);
  // The extras get the list that fFeatureSettings now holds and not the one passed in, so the two
  // agree. When no settings remain, nothing is written.
  if (const PLArray* kept = fFeatureSettings.GetSettings()) extras.set(kQLFontFeatureSettingsAttribute, kept);
}

// The face is tested before its name is read, because a system UI font is recognized by its
// descriptor and may have no face.
bool TFont::ShouldPropagateFeatureSetting(const TFontFeatureSettingList& settings, uint16_t type,
                                          uint16_t selector) const {
  return IsSystemUIFontAndForShaping() && settings.IndexOfVXTSetting(type, selector) != settings.kNone &&
         fBaseFont && fBaseFont->GetPostScriptName()->view().starts_with(u".ZR");
}

// --- Public functions

void QLFontInitializeShapingGlyphs(QLFontRef font) {
  if (font) font->object.InitShapingGlyphs();
}

PLSetRef QLFontCopyShapingLanguages(QLFontRef font) {
  // Two kinds of nothing: a null font gives an empty set, while a font without a list of languages
  // gives null.
  return (font ? font->object.ShapingLanguages() : PLSet::Make({})).detach();
}
