// The named instance of a variable font that comes nearest to the requested coordinates.
#include <quillet/QLFont.h>

#include <cmath>
#include <map>

#include "discovery/TDescriptor.h"
#include "faces/FontAttributes.h"
#include "faces/FontVariation.h"

namespace {

// Where an instance should stand on an axis, and how much it counts that it does.
struct Target {
  double value;
  double standard;
  double weight;
};
using Targets = std::map<uint32_t, Target>;

struct Search {
  Targets targets;
  double bound = 0;           // an instance must come nearer than this
  bool isForStandard = true;  // no other values are asked for
};

// Each request weighs ten times the one before, and each axis that nobody asked about still more.
Search PlanSearch(std::span<const AxisRequest> requests, const PLArray* axes) {
  Search search;
  double weight = 1;
  for (const AxisRequest& request : requests) {
    weight *= 10;
    search.targets.try_emplace(request.tag,
                               request.value ? Target{*request.value, 0, weight} : Target{0, 0, -weight});
  }
  for (PLTypeRef element : *axes) {
    const auto* axis = PLCast<PLDictionary>(element);
    const auto tag = axis ? PLIntegerOf(axis->value(kQLFontVariationAxisIdentifierKey)) : std::nullopt;
    if (!tag) continue;
    const double standard = AxisNumber(axis, kQLFontVariationAxisDefaultValueKey);
    Target target{standard, standard, 0};
    const auto asked = search.targets.find(uint32_t(*tag));
    if (asked == search.targets.end()) {
      target.weight = weight *= 10;
    } else {
      target.weight = std::abs(asked->second.weight);
      if (asked->second.weight > 0) {
        target.value =
            std::min(std::max(asked->second.value, AxisNumber(axis, kQLFontVariationAxisMinimumValueKey)),
                     AxisNumber(axis, kQLFontVariationAxisMaximumValueKey));
        if (target.value != standard) search.isForStandard = false;
      }
    }
    search.targets[uint32_t(*tag)] = target;
    search.bound += std::pow(target.weight * target.value, 2);
  }
  return search;
}

double Distance(const Targets& targets, const PLDictionary* variation) {
  double sum = 0;
  for (const auto& [tag, target] : targets) {
    const double value = (variation ? PLDoubleOf(variation->value(PLNumber::Make(tag))) : std::nullopt)
                             .value_or(target.standard);
    sum += std::pow(target.weight * (target.value - value), 2);
  }
  return std::sqrt(sum);
}

// The fonts of the family that lie in the font's file.
TPLRef<PLArray> CopyInstances(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return nullptr;
  const auto request = PLMake<PLMutableDictionary>();
  if (const auto family = FRFontCopyFamilyName(parserFont)) request->set(kQLFontFamilyNameAttribute, family);
  if (const std::string path = FRFontGetPath(parserFont); !path.empty())
    request->set(kQLFontURLAttribute, PLURL::MakeWithPath(path));
  return TDescriptor(request).CreateMatchingDescriptors(nullptr, kDescriptorSystemUI);
}

// With the default values of all axes that the variation does not name.
TPLRef<PLDictionary> Completed(const PLDictionary* variation, const Targets& targets) {
  auto complete = PLMake<PLMutableDictionary>(variation);
  for (const auto& [tag, target] : targets)
    complete->add(PLNumber::Make(tag), PLNumber::Make(target.standard));
  return complete;
}

}  // namespace

TPLRef<PLDictionary> CreateClosestInstanceVariation(const DRFont* font, std::span<const AxisRequest> requests,
                                                    const PLArray* givenAxes) {
  const auto axes = givenAxes ? PLShare(givenAxes) : CopyVariationAxes(font);
  if (!axes || requests.empty() || requests.size() > size_t(axes->count())) return nullptr;
  const Search search = PlanSearch(requests, axes);
  if (search.isForStandard) return Completed(nullptr, search.targets);

  const auto instances = CopyInstances(font);
  if (!instances) return nullptr;
  TPLRef<PLDictionary> closest;
  double bound = search.bound;
  for (PLTypeRef element : *instances) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    if (!descriptor) continue;
    const auto attribute = descriptor->object.CopyAttribute(kIDVariation, kQLFontVariationAttribute);
    const auto* variation = PLCast<PLDictionary>(attribute);
    const double distance = Distance(search.targets, variation);
    if (distance >= bound) continue;
    bound = distance;
    closest = Completed(variation, search.targets);
    if (distance == 0) break;
  }
  return closest;
}
