// Parses the baseline attributes of a text.
#include "text/StringAttributes.h"
#include "text/TAttributes.h"

// The position in the list is the number of the class, by which info and referenceInfo are
// indexed. A name may therefore not move, and a new one needs room in both arrays.
std::optional<uint8_t> TBaselineAttributes::BaselineClassFromName(PLTypeRef name) {
  static const PLStringRef names[] = {
      kQLBaselineClassRoman,          kQLBaselineClassIdeographicCentered,
      kQLBaselineClassIdeographicLow, kQLBaselineClassHanging,
      kQLBaselineClassMath,           kQLBaselineClassIdeographicHigh,
      kQLBaselineClassICFBottom,      kQLBaselineClassICFTop,
  };
  for (uint8_t number = 0; number < std::size(names); ++number) {
    if (PLEqual(name, names[number])) return number;
  }
  return {};
}

static void SetOffset(TBaselineAttributes::Offset* offsets, PLTypeRef name, PLTypeRef value) {
  const auto number = TBaselineAttributes::BaselineClassFromName(name);
  const auto offset = PLDoubleOfText(value);
  // The true marks the offset as given, which tells an explicit 0 from none. Unknown names and
  // values that are no numbers are skipped.
  if (number && offset) offsets[*number] = {*offset, true};
}

void TBaselineAttributes::ApplyBaselineInfo(const PLDictionary& offsets) {
  hasInfo = true;
  for (const auto& entry : offsets.entries()) SetOffset(info, entry.key, entry.value);
}

void TBaselineAttributes::ApplyBaselineReferenceInfo(const PLDictionary& offsets) {
  hasReferenceInfo = true;
  for (const auto& entry : offsets.entries()) SetOffset(referenceInfo, entry.key, entry.value);
  // The font shares the dictionary with the offsets. The loop passes over its key, which names no
  // class, so it is fetched here.
  if (PLTypeRef font = offsets.value(kQLBaselineReferenceFont)) referenceFont.Retain(PLObjectOf(font));
}
