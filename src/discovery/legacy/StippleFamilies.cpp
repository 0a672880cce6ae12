#include "discovery/legacy/StippleFamilies.h"

#include <quillet/QLLegacyFonts.h>

#include <algorithm>

#include "core/Containers.h"
#include "faces/FontTraits.h"
#include "faces/TInstanceFont.h"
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

// The registry's token serves as the reference, for fonts in files and in memory alike.
uint32_t TBaseFont::GetPlatformFont() const {
  if (const uint32_t known = fPlatformFont.load(std::memory_order_relaxed)) return known;
  const uint32_t reference = XTFontGetFontToken(CopyFontURL());
  fPlatformFont.store(reference, std::memory_order_relaxed);
  return reference;
}

TPLRef<PLArray> TBaseFont::CopyStippleInstances() const {
  const uint32_t reference = GetPlatformFont();
  if (!reference) return nullptr;
  const TPLMutableArray records;
  for (const auto& [number, family] : kStippleFamilies) {
    const auto name = XTCopyDefaultFamilyName(family);
    for (uint8_t style = 0; style <= (kQLStippleStyleBold | kQLStippleStyleItalic); ++style) {
      const auto member = CreateStippleDescriptor(name, style);
      const TBaseFont* face = BaseFontOf(member);
      if (!face || face->GetPlatformFont() != reference) continue;
      const auto record =
          PLDictionary::Make({{kQLFontStippleFamilyIdentifierKey, TPLNumber(number).get()},
                              {kQLFontStippleStyleKey, TPLNumber(int16_t(style)).get()},
                              {kQLFontStippleFamilyNameKey, name.get()},
                              {kQLFontStippleEncodingKey, TPLNumber(unsigned(GetStringEncoding())).get()}});
      records->append(PLTypeRef(record));
      break;
    }
  }
  if (!records->count()) return nullptr;
  records->sort(SortStippleInstances);
  return records;
}

TPLRef<PLArray> TInstanceFont::CopyStippleInstances() const {
  const auto records = TBaseFont::CopyStippleInstances();
  if (!records || !fVariation) return records;
  const TPLMutableArray kept;
  for (PLTypeRef value : *records) {
    const auto* record = PLCast<PLDictionary>(value);
    const auto member = CreateStippleDescriptor(record->value<PLString>(kQLFontStippleFamilyNameKey),
                                                uint8_t(*PLIntegerOf(record->value(kQLFontStippleStyleKey))));
    const TBaseFont* face = BaseFontOf(member);
    if (face && StandsAt(*fVariation, face->CopyVariation())) kept->append(value);
  }
  if (!kept->count()) return nullptr;
  return kept;
}
