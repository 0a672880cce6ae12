#include "discovery/legacy/StippleFamilies.h"

#include <quillet/QLLegacyFonts.h>

#include <algorithm>

#include "core/Containers.h"
#include "faces/FontTraits.h"
#include "platform/faceledger/FaceLedger.h"

PL_STRING_CONSTANT(kQLFontStippleFamilyIdentifierKey, "KXQLFontStippleFamilyIdentifier");
PL_STRING_CONSTANT(kQLFontStippleStyleKey, "KXQLFontStippleFamilyStyle");
PL_STRING_CONSTANT(kQLFontStippleFamilyNameKey, "KXQLFontStippleFamilyName");
PL_STRING_CONSTANT(kQLFontStippleEncodingKey, "KXQLFontStippleFamilyEncoding");

namespace {

struct StippleFamily {
  int16_t number;
  XTGenericFamily family;
};

constexpr StippleFamily kStippleFamilies[] = {
    {3, XTGenericFamily::SansSerif},  {4, XTGenericFamily::Monospaced},  {20, XTGenericFamily::Serif},
    {21, XTGenericFamily::SansSerif}, {22, XTGenericFamily::Monospaced}, {23, XTGenericFamily::SansSerif},
};

int SortStippleInstances(PLTypeRef a, PLTypeRef b) {
  const auto style = [](PLTypeRef record) {
    return int(*PLIntegerOf(PLCast<PLDictionary>(record)->value(kQLFontStippleStyleKey)));
  };
  return style(b) - style(a);
}

// Whether the variation has each axis value of the other.
bool StandsAt(const PLDictionary& variation, const PLDictionary* other) {
  constexpr double kTolerance = 0.01;
  return !other || std::ranges::all_of(other->entries(), [&](const PLDictionary::Entry& axis) {
    const auto value = PLDoubleOf(variation.value(axis.key)), wanted = PLDoubleOf(axis.value);
    return value && wanted && std::abs(*value - *wanted) <= kTolerance;
  });
}

}  // namespace

TPLRef<PLString> CopyStippleFamilyName(int16_t family) {
  const auto* known = std::ranges::find(kStippleFamilies, family, &StippleFamily::number);
  return XTCopyDefaultFamilyName(known == std::end(kStippleFamilies) ? XTGenericFamily::SansSerif
                                                                     : known->family);
}

TPLRef<QLFontDescriptor> CreateStippleDescriptor(const PLString* familyName, uint8_t style) {
  if (!familyName) return nullptr;
  const auto attributes = PLDictionary::Make({{kQLFontFamilyNameAttribute, familyName}});
  const auto plain = PLAdopt(QLFontDescriptorCreateWithAttributes(attributes));
  if (!style) return plain;
  uint32_t traits = 0;
  if (style & kQLStippleStyleBold) traits |= kQLTraitBold;
  if (style & kQLStippleStyleItalic) traits |= kQLTraitItalic;
  const auto styled =
      PLAdopt(QLFontDescriptorCreateCopyWithSymbolicTraits(plain, traits, kQLTraitBold | kQLTraitItalic));
  return styled ? styled : plain;
}

TPLRef<PLArray> CopyStippleInstances(const TBaseFont& face) {
  const uint32_t reference = face.GetPlatformFont();
  if (!reference) return nullptr;
  const auto variation = face.IsInstance() ? face.CopyVariation() : nullptr;
  const TPLMutableArray records;
  for (const auto& [number, family] : kStippleFamilies) {
    const auto name = XTCopyDefaultFamilyName(family);
    for (uint8_t style = 0; style <= (kQLStippleStyleBold | kQLStippleStyleItalic); ++style) {
      const auto descriptor = CreateStippleDescriptor(name, style);
      const TBaseFont* member = BaseFontOf(descriptor);
      if (!member || member->GetPlatformFont() != reference) continue;
      if (variation && !StandsAt(*variation, member->CopyVariation())) break;
      const auto record = PLDictionary::Make(
          {{kQLFontStippleFamilyIdentifierKey, TPLNumber(number).get()},
           {kQLFontStippleStyleKey, TPLNumber(int16_t(style)).get()},
           {kQLFontStippleFamilyNameKey, name.get()},
           {kQLFontStippleEncodingKey, TPLNumber(unsigned(face.GetStringEncoding())).get()}});
      records->append(PLTypeRef(record));
      break;
    }
  }
  if (!records->count()) return nullptr;
  records->sort(SortStippleInstances);
  return records;
}
