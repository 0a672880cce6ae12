// Converts between weight and width traits and the weight and width classes of 'OS/2'.
#include <cmath>

#include "core/Algorithms.h"
#include "faces/FontTraits.h"

namespace {

// By weight class in hundreds.
constexpr float kWeightScale[] = {-0.9f, -0.6f, -0.4f, -0.23f, 0, 0.2f, 0.3f, 0.4f, 0.6f, 0.8f, 1};

// Where the value stands on the scale, in entries and parts of them.
double PlaceOnScale(const float (&scale)[11], double value) {
  const auto [low, high] = IndexesBracketing(scale, value, kSameTrait);
  if (low == high) return low;
  return low + float((value - scale[low]) / (scale[high] - scale[low]));
}

}  // namespace

double WeightOfClass(uint16_t weightClass) {
  const unsigned limited = std::min<unsigned>(weightClass, 1000);
  const unsigned low = limited / 100, high = std::min(low, 9u) + 1;
  const float part = float(limited % 100) / 100;
  return kWeightScale[low] + part * (kWeightScale[high] - kWeightScale[low]);
}

uint16_t ClassOfWeight(double weight) {
  return uint16_t(std::round(100 * PlaceOnScale(kWeightScale, weight)));
}

double DistanceBetween(const TTraitsValues& a, const TTraitsValues& b) {
  constexpr double kTraitsPerClass = 0.4 / 300;  // from regular to bold
  constexpr int kGapBelowBold = 200;
  const auto placeOf = [](double weight) {
    return ClassOfWeight(weight) + (weight > kHeaviestMedium ? kGapBelowBold : 0);
  };
  const double weight = kTraitsPerClass * (placeOf(a.weight) - placeOf(b.weight));
  const double width = a.width - b.width, slant = a.slant - b.slant;
  return width * width + weight * weight + slant * slant;
}

uint16_t ClassOfWidth(double width) { return uint16_t(std::round(PlaceOnScale(kWidthScale, width))); }

double WidthPercentOfClass(uint16_t widthClass) {
  return widthClass < std::size(kWidthPercentScale) ? kWidthPercentScale[widthClass] : 100;
}
