#include "uifonts/SplicedFontStash.h"

#include <bit>
#include <cfloat>
#include <mutex>

#include "core/Algorithms.h"
#include "core/Generations.h"
#include "core/locale/TallScripts.h"
#include "discovery/SystemFonts.h"
#include "platform/plinth/PLFormat.h"
#include "uifonts/recipes/SpliceRequest.h"
#include "uifonts/recipes/TrimSets.h"
#include "uifonts/styles/TextStyles.h"

namespace {

constinit std::mutex gSplicedFontsLock;

// The language that tells the request from one without a language; null when it would get the same font.
TPLRef<PLString> EffectiveLanguage(const PLString* language) {
  if (!language)
    return CurrentLocaleIsExuberated() ? _ExuberatedGroupForPreferredLanguages().language : nullptr;
  const bool isLikeUsers = GetLocalizedTrimSetKey(language).kind == GetLocalizedTrimSetKey(nullptr).kind &&
                           !GetExuberatedGroupForLanguage(language) &&
                           !ExuberatedGroupForTallPseudolanguageIfEnabled();
  return isLikeUsers ? nullptr : PLStringImmutableCopy(language);
}

// The key of a font that was asked for with more than its name.
struct _QLSplicedFontKey final : PLTyped<_QLSplicedFontKey> {
  static constexpr PLType kType{"_QLSplicedFontKey"};

  struct Parameters {
    // The bits of doubles, so that NaN equals itself.
    static constexpr uint64_t kAbsent = std::bit_cast<uint64_t>(DBL_MAX);
    static uint64_t Bits(const PLNumber* number) {
      return number ? std::bit_cast<uint64_t>(number->real() + 0.0) : kAbsent;
    }

    uint64_t lineHeightRatio = kAbsent, lineSpacingOverride = kAbsent, weight = kAbsent, width = kAbsent;
    int64_t sizeCategory = kDefaultSizeCategory;
    int32_t legibilityWeight = 0;
    bool ignoreLegibilityWeight = false;
    uint32_t grade = 0;
    QLFontTextStylePlatform platform = kQLFontTextStylePlatformDefault;
    uint32_t modifier = 0;
    bool operator==(const Parameters&) const = default;
  };

  _QLSplicedFontKey(const SpliceRequest& request, TPLRef<PLString> language, const Parameters& parameters)
      : name(&request.font.name),
        language(std::move(language)),
        design(PLStringImmutableCopy(request.wishes.design)),
        variableSize(PLStringImmutableCopy(request.wishes.variableSize)),
        parameters(parameters) {}

  uint64_t hash() const override {
    const Parameters& p = parameters;
    return STL::hash_val(p.lineHeightRatio, p.lineSpacingOverride, p.legibilityWeight,
                         p.ignoreLegibilityWeight, p.sizeCategory, p.weight, p.width, p.grade, p.platform,
                         p.modifier) ^
           PLHash(name) ^ PLHash(language) ^ PLHash(design) ^ PLHash(variableSize);
  }
  bool equal(const PLObject& object) const override {
    const auto& other = static_cast<const _QLSplicedFontKey&>(object);
    return name == other.name && parameters == other.parameters && PLEqual(language, other.language) &&
           PLEqual(design, other.design) && PLEqual(variableSize, other.variableSize);
  }
  TPLRef<PLString> describe() const override {
    return PLFormat("%@/<%p>/%lu/%g/%g", name, this, parameters.sizeCategory,
                    std::bit_cast<double>(parameters.weight), std::bit_cast<double>(parameters.width));
  }

  const PLString* const name;  // a constant
  const TPLRef<PLString> language, design, variableSize;
  const Parameters parameters;
};

TPLRef<const PLObject> StashKeyFor(const SpliceRequest& request) {
  using Parameters = _QLSplicedFontKey::Parameters;
  const SystemFontWishes& wishes = request.wishes;
  const Parameters parameters{.lineHeightRatio = Parameters::Bits(wishes.lineHeightRatio),
                              .lineSpacingOverride = Parameters::Bits(wishes.lineSpacingOverride),
                              .weight = Parameters::Bits(wishes.weight),
                              .width = Parameters::Bits(wishes.width),
                              .sizeCategory = request.sizeCategory,
                              .legibilityWeight = request.legibilityWeight,
                              .ignoreLegibilityWeight = wishes.ignoreLegibilityWeight,
                              .grade = request.grade,
                              .platform = request.platform,
                              .modifier = wishes.modifier};
  auto language = EffectiveLanguage(wishes.language);
  if (parameters == Parameters() && !language && !wishes.design && !wishes.variableSize)
    return PLShare(&request.font.name);
  return PLMake<_QLSplicedFontKey>(request, std::move(language), parameters);
}

// Under the lock. Null when it was purged.
constinit PLMutableDictionary* gSplicedFonts = nullptr;
constinit uint32_t gSplicedFontsGeneration = 0;
// Each keeps some 60 to 150 KB of shaping data, and an animated grade or weight asks for one after the other.
constexpr PLIndex kMostSplicedFonts = 128;

constinit std::atomic<uint32_t> gSplicedFontPurges{0};

// Returns the old fonts after a change and when they are too many. The caller releases them once the lock is
// free.
TPLRef<PLDictionary> EnsureSplicedFontStash() {
  const uint32_t generation = TGenerationSeed::Current();
  if (gSplicedFonts && gSplicedFontsGeneration == generation && gSplicedFonts->count() < kMostSplicedFonts)
    return nullptr;
  gSplicedFontsGeneration = generation;
  return PLAdopt(std::exchange(gSplicedFonts, new PLMutableDictionary));
}

}  // namespace

TPLRef<QLFontDescriptor> CopySpliceFontForName(const SystemFont& font, const SystemFontWishes& wishes) {
  const QLFontTextStylePlatform platform = TextStylePlatformOf(wishes.platform);
  const bool hasLegibility = wishes.legibilityWeight != -1 && !wishes.ignoreLegibilityWeight;
  const SpliceRequest request{
      .font = font,
      .wishes = wishes,
      .sizeCategory = wishes.sizeCategory ? EffectiveSizeCategory(wishes.sizeCategory->integer(), platform)
                                          : int64_t(kDefaultSizeCategory),
      .platform = platform,
      .grade = wishes.grade ? uint32_t(wishes.grade->integer()) : 0,
      .legibilityWeight = hasLegibility ? wishes.legibilityWeight : 0};
  const auto key = StashKeyFor(request);
  RegisterFontsOfRecipe(font);

  TPLRef<PLDictionary> outdated;
  const std::lock_guard lock(gSplicedFontsLock);
  outdated = EnsureSplicedFontStash();
  if (const auto* known = gSplicedFonts->value<QLFontDescriptor>(key)) return PLShare(known);
  auto made = MakeSpliceDescriptor(request, key);
  if (made) gSplicedFonts->set(key, made);
  return made;
}

void PurgeFromSplicedFonts(PLTypeRef key) {
  TPLRef<PLDictionary> all;
  const std::lock_guard lock(gSplicedFontsLock);
  if (!key) {
    all = PLAdopt(std::exchange(gSplicedFonts, nullptr));
  } else if (gSplicedFonts) {
    gSplicedFonts->remove(key);
  }
  ++gSplicedFontPurges;
}

uint64_t SplicedFontStashVersion() { return uint64_t(TGenerationSeed::Current()) << 32 | gSplicedFontPurges; }
