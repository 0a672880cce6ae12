#include "fonts/fallback/TFallbacksArray.h"

#include <quillet/QLFont.h>

#include <algorithm>
#include <cmath>

#include "core/Generations.h"
#include "core/TPurgeableCache.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/TInstanceFont.h"
#include "platform/substitutes/SubstitutionTable.h"

// --- Chinese, Japanese and Korean characters

void CharRangeToDescriptorMap::AddRangesForDescriptor(const PLCharacterSet& characters,
                                                      const QLFontDescriptor* descriptor) {
  std::vector<Range> merged;
  merged.reserve(fRanges.size());
  size_t next = 0;  // of the old ranges
  characters.forEachRange([&](char32_t first, char32_t last) {
    const char32_t end = std::min<char32_t>(last + 1, kEnd);
    first = std::max(first, kFirst);
    while (first < end) {
      while (next < fRanges.size() && fRanges[next].end <= first) merged.push_back(fRanges[next++]);
      const char32_t gapEnd = next < fRanges.size() ? std::min(fRanges[next].first, end) : end;
      if (first < gapEnd) merged.push_back({first, gapEnd, descriptor});
      first = next < fRanges.size() ? fRanges[next].end : end;
    }
  });
  if (merged.size() + fRanges.size() - next == fRanges.size()) return;
  merged.insert(merged.end(), fRanges.begin() + ptrdiff_t(next), fRanges.end());
  fRanges = std::move(merged);
  fDescriptors.push_back(PLShare(descriptor));
}

const QLFontDescriptor* CharRangeToDescriptorMap::GetDescriptorForChar(char32_t character) const {
  const auto range = std::ranges::upper_bound(fRanges, character, {}, &Range::end);
  return range != fRanges.end() && range->first <= character ? range->descriptor : nullptr;
}

// --- Families

namespace {

// The members of families that fonts were looked for in, until fonts or the locale change.
class TFallbacksSource {
 public:
  static TPLRef<PLArray> CopyDescriptorsForFamily(const PLString* family) {
    const TPurgeableCache& cache = GetCache();
    if (const auto known = cache.RetainedValueForKey(family)) return PLShare(PLCast<PLArray>(known));
    constexpr uint32_t kOptions =
        kQLMatchNoActivation | kQLMatchNames | kQLMatchUncached | kQLMatchPlainNames | kQLMatchSystemUICopy;
    auto members = TDescriptorSource().CopyMatchingDescriptorsForFamily(family, kOptions, nullptr);
    cache->set(family, members && members->count() ? members.get() : nullptr);
    return members;
  }

 private:
  static const TPurgeableCache& GetCache() {
    static const TPurgeableCache& cache = *new TPurgeableCache("kestrelhq.Quillet.TFallbacksSource");
    static std::atomic<uint32_t> generation{TGenerationSeed::Current()};
    const uint32_t now = TGenerationSeed::Current();
    if (generation.exchange(now) != now) cache->removeAll();
    return cache;
  }
};

constexpr double kSameStyle = 1e-6;

TPLRef<TBaseFont> CopyFace(const TBaseFont& face) {
  if (face.IsInstance()) return PLMake<TInstanceFont>(static_cast<const TInstanceFont&>(face));
  return PLMake<TBaseFont>(face);
}

// A font of the substitution table has all weights by name. The installed family that stands for it has
// them too, but with other line heights.
TPLRef<QLFontDescriptor> CopySubstituteOfWeight(const QLFontDescriptor* font, double weight) {
  const PLString* postScriptName = font->object.GetBaseFont()->GetPostScriptName();
  const std::string name = postScriptName ? postScriptName->utf8() : std::string();
  const auto substitute = FindSubstituteFont(name);
  if (!substitute) return nullptr;
  const auto nearest = std::ranges::min_element(kQLFontDefaultWeights, {},
                                                [&](double known) { return std::abs(known - weight); });
  const std::string_view word = kWeightWords[nearest - std::begin(kQLFontDefaultWeights)];
  const auto other = PLString::MakeASCII(name.substr(0, name.find('-')) + '-' + std::string(word) +
                                         (substitute->isItalic ? "Italic" : ""));
  auto found = TPLBase_NEW<QLFontDescriptor>(other, 0.0, font->object.Options());
  return found && found->object.GetBaseFont() ? found : PLShare(font);
}

// A face in its own list would stay until fonts change.
TPLRef<QLFontDescriptor> CopyUnlessModel(const QLFontDescriptor* found, const TBaseFont& model) {
  const TBaseFont* face = found->object.GetBaseFont();
  return face->Equal(model) ? TPLBase_NEW<QLFontDescriptor>(CopyFace(*face).get()) : PLShare(found);
}

}  // namespace

TPLRef<PLArray> CopyComponents(const TBaseFont& font) {
  return font.IsSpliced() && !font.IsOpticalFont() ? font.CopyCascadeList() : nullptr;
}

// --- The array

TFallbacksArray::TFallbacksArray(const TBaseFont& face, const PLArray& fonts, UIFontFlag ui)
    : fFace(face), fUI(ui) {
  for (PLTypeRef element : fonts) {
    const auto* font = PLCast<QLFontDescriptor>(element);
    const auto name = font->object.CopyAttribute(kIDName, kQLFontNameAttribute);
    if (!PLEqual(name, face.GetPostScriptName())) fFonts.push_back(PLShare(font));
  }
  fMatches = std::make_unique<TPublished<TPLRef<QLFontDescriptor>>[]>(fFonts.size());
  fHasRanges.resize(fFonts.size());
}

PLTypeRef TFallbacksArray::at(PLIndex index) const {
  const auto& match = fMatches[size_t(index)];
  if (const QLFontDescriptor* known = match.get()) return known;
  return match.publish(MatchFont(fFonts[size_t(index)]));
}

TPLRef<QLFontDescriptor> TFallbacksArray::MatchFont(const QLFontDescriptor* font) const {
  if (!font->object.GetBaseFont()) return PLShare(font);
  auto match = FindRelative(font, fFace);
  const auto* const listed = font->object.GetAttributes(false);
  PLTypeRef characters = listed ? listed->value(kQLFontCharacterSetAttribute) : nullptr;
  const TBaseFont* const face = BaseFontOf(match);
  // The search knows the font itself, and passes over it, only without a limit.
  if (characters && match.get() != font && !face->Equal(fFace)) {
    const auto limited = PLDictionary::Make(
        {{kQLFontNameAttribute, face->GetPostScriptName()}, {kQLFontCharacterSetAttribute, characters}});
    match = TPLBase_NEW<QLFontDescriptor>(limited.get(), font->object.Options());
  }
  return CopyPossibleSystemUIFontDescriptor(std::move(match), fUI);
}

TPLRef<QLFontDescriptor> FindRelative(const QLFontDescriptor* font, const TBaseFont& model) {
  const TBaseFont* own = font->object.GetBaseFont();
  const TTraitsValues* wanted = model.GetPhysicalTraitsValues();
  double shortest = wanted ? own->TraitsDistance(*wanted) : 0;
  if (shortest <= kSameStyle || own->IsKestrelColorEmoji()) return PLShare(font);
  if (const auto substitute = CopySubstituteOfWeight(font, wanted->weight))
    return CopyUnlessModel(substitute, model);
  const auto family = own->CopyName(kQLFontSyntheticFamilyNameKey);
  const auto members = family ? TFallbacksSource::CopyDescriptorsForFamily(family) : nullptr;
  if (!members || members->count() < 2) return PLShare(font);

  const QLFontDescriptor* nearest = font;
  for (PLTypeRef element : *members) {
    const auto* member = PLCast<QLFontDescriptor>(element);
    const TBaseFont* face = BaseFontOf(member);
    const double distance = face && face != own ? face->TraitsDistance(*wanted) : shortest;
    if (!(distance < shortest - kSameStyle)) continue;
    nearest = member;
    shortest = distance;
    if (distance <= kSameStyle) break;
  }
  return CopyUnlessModel(nearest, model);
}

void TFallbacksArray::AddRangesOf(const QLFontDescriptor* font) const {
  const auto add = [this](const QLFontDescriptor* descriptor) {
    const TBaseFont* face = BaseFontOf(descriptor);
    if (!face || face->Equal(fFace) || face->CopyRepertoireRange()) return;
    if (const auto characters = face->CopyCharacterSet())
      fRanges.AddRangesForDescriptor(*characters, descriptor);
  };
  const TBaseFont* face = font->object.GetBaseFont();
  const auto components = face ? CopyComponents(*face) : nullptr;
  if (!components) return add(font);
  for (PLTypeRef component : *components) add(PLCast<QLFontDescriptor>(component));
}

// Layout looks at many fonts and never asks this, so that ranges are read here.
TPLRef<QLFontDescriptor> TFallbacksArray::CopyKnownFontForCharacter(char32_t character) const {
  const std::lock_guard lock(fRangesLock);
  for (size_t i = 0; i < fFonts.size(); ++i) {
    const QLFontDescriptor* const font = fMatches[i].get();
    if (!font || fHasRanges[i]) continue;
    fHasRanges[i] = true;
    AddRangesOf(font);
  }
  return PLShare(fRanges.GetDescriptorForChar(character));
}
