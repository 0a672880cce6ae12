#include "uifonts/TextScaleData.h"

#include <algorithm>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"

namespace {

struct ScaleRow {
  double ratio, weight, baselineOffset, tracking;
};
struct ScaleRowsOfSize {
  double size, automaticRatio;
  ScaleRow rows[5];
};

// For a regular sans-serif: smaller text is heavier, so that its stems look like those around it. The other
// weights move by as much.
constexpr double kWeightOfRows = 400, kLightestWeight = 100, kHeaviestWeight = 900;
constexpr ScaleRowsOfSize kScaleRows[] = {
    {17, 80, {{33, 510, 0, 0.25}, {80, 510, 0, 0.25}, {92, 400, 0, 0}, {100, 400, 0, 0}, {200, 190, 0, 0}}},
    {70, 46, {{33, 700, 0, 0}, {80, 489.55, 0, 0}, {92, 435.82, 0, 0}, {100, 400, 0, 0}, {200, 201, 0, 0}}},
};

constexpr std::u16string_view kScaledFamilies[] = {u"Inter",         u"Inter Variable",    u".ZRKX",
                                                   u".ZRKXFallback", u".ZRKXRounded",      u".ZRKXSoft",
                                                   u".ZRCompact",    u".ZRCompactRounded", u".ZRCompactSoft"};

TPLRef<PLArray> NumbersOf(std::initializer_list<double> values) {
  const auto numbers = PLMake<PLMutableArray>();
  for (const double value : values) numbers->append(PLNumber::Make(value));
  return numbers;
}

TPLRef<PLDictionary> MakeScaleEntry(double weight) {
  const auto automatic = PLMake<PLMutableArray>(), recipes = PLMake<PLMutableArray>();
  for (const auto& [size, automaticRatio, rows] : kScaleRows) {
    automatic->append(static_cast<PLTypeRef>(NumbersOf({size, automaticRatio}).get()));
    const auto tuple = PLMake<PLMutableArray>(NumbersOf({size}));
    for (const ScaleRow& row : rows) {
      const double moved = std::clamp(row.weight + weight - kWeightOfRows, kLightestWeight, kHeaviestWeight);
      tuple->append(
          static_cast<PLTypeRef>(NumbersOf({row.ratio, moved, row.baselineOffset, row.tracking}).get()));
    }
    recipes->append(static_cast<PLTypeRef>(tuple.get()));
  }
  return PLDictionary::Make({{PLSTR("auto"), automatic}, {PLSTR("recipes"), recipes}});
}

}  // namespace

const PLArray* TextScaleSecondary(const PLString* family) {
  if (!family || !std::ranges::count(kScaledFamilies, family->view())) return nullptr;
  static const PLArray* const data = [] {
    std::vector<TPLRef<PLArray>> tuples;
    for (double weight = kLightestWeight; weight <= kHeaviestWeight; weight += 100) {
      tuples.push_back(PLArray::Make(
          {PLNumber::Make(weight), PLDictionary::Make({{PLSTR("default"), MakeScaleEntry(weight)}})}));
    }
    return PLArray::Make(tuples).detach();
  }();
  return data;
}

const PLString* TextScaleKeyForFamily(const PLString* family) {
  const std::u16string_view name = family ? family->view() : u"";
  if (name == u".ZRCompact") return PLSTR("compact");
  if (name == u".ZRCompactRounded" || name == u".ZRCompactSoft") return PLSTR("compact-rounded");
  return name == u".ZRKXRounded" || name == u".ZRKXSoft" ? PLSTR("rounded") : PLSTR("default");
}

const PLString* NextTextScaleKey(const PLString* key) {
  if (key->view() == u"compact-rounded") return PLSTR("compact");
  return key->view() == u"default" ? nullptr : PLSTR("default");
}
