#include "platform/substitutes/SubstituteInstances.h"

TPLRef<const FRFont> CreateInstanceForSubstitute(const FRFont* face, const SubstituteFont& font) {
  if (!face || face->axes.empty()) return PLShare(face);
  std::vector<FRAxisValue> values{{Tag("wght"), double(font.weightClass())}};
  if (font.isItalic) values.insert(values.end(), {{Tag("ital"), 1}, {Tag("slnt"), -kItalicAngleOfInterface}});
  return FRFontCreateWithVariation(face, values);
}
