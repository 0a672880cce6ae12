#include "faces/features/FeatureConversion.h"

#include <quillet/QLFont.h>

#include <algorithm>

#include "core/Strings.h"
#include "faces/features/FontOTFeatures.h"
#include "faces/features/MasterFeatureMap.h"

namespace {

uint16_t SelectorForValue(const FeatureMapEntry& entry, uint32_t value) {
  if (!(entry.flags & kExclusiveType)) return uint16_t(value ? entry.selector & ~1 : entry.selector | 1);
  if (value == 0) {
    // The tag's other entry names what is in force without the feature.
    for (const FeatureMapEntry& other : FeatureMapEntriesOfTag(entry.tag)) {
      if ((other.flags ^ entry.flags) & kOnByDefault) return other.selector;
    }
  }
  return entry.flags & kValueIsSelector ? uint16_t(value) : entry.selector;
}

}  // namespace

TPLRef<QLFeatureSetting> CopyFeatureSettingForTag(const PLString* tag, uint32_t value, const TBaseFont* face,
                                                  TagInFont* found) {
  const uint32_t code = FourCharCodeFromString(tag);
  if (!code) return nullptr;
  const FeatureMapEntry* entry = FindMasterFeatureMapEntry(code);
  if (found) {
    // Features that scripts require are applied by their engines, glyph by glyph. A setting would apply them
    // everywhere.
    const bool isForSettings = entry || FeatureMapEntriesOfTag(code).empty();
    found->isInFont = face && isForSettings && std::ranges::binary_search(GetOTFeatures(*face), code);
    found->isOnByDefault = entry && entry->flags & kOnByDefault;
  }
  const auto number = PLNumber::Make(value);
  const auto asTag = [&] { return QLFeatureSetting::Make(nullptr, nullptr, tag, number); };
  if (!entry) return asTag();
  if (found && found->isInFont && value > 1 && entry->flags & kHasVariants &&
      NumberOfGlyphVariants(*face, code) >= value)
    return asTag();

  const uint16_t selector = SelectorForValue(*entry, value);
  // Without its tag the selector for off would mean all features that have no type.
  if (entry->flags & kOnlyOpenType && value) return QLFeatureSetting::MakeVXT(entry->type, selector);
  return QLFeatureSetting::Make(PLNumber::Make(int32_t(entry->type)), PLNumber::Make(int32_t(selector)), tag,
                                number);
}

TPLRef<QLFeatureSetting> CopyOTFeatureSettingForTypeAndSelector(uint16_t type, uint16_t selector,
                                                                std::span<const uint32_t> tagsOfFont) {
  const FeatureMapEntry* entry = FindFeatureMapEntry(type, selector, tagsOfFont);
  if (!entry || (entry->flags & kExclusiveType && entry->flags & (kOnByDefault | kOnlyOpenType)))
    return nullptr;
  // Of kerning, which is on by itself, the selector that is no default turns it off.
  return QLFeatureSetting::MakeOpenType(entry->tag, entry->flags & kKerning ? 0 : 1);
}

bool IsFontSpecificFeatureSetting(const PLDictionary* setting) {
  const PLString* tag = OpenTypeTagOf(setting);
  TPLRef<QLFeatureSetting> converted;
  if (const auto type = FeatureTypeOf(setting)) {
    converted = CopyOTFeatureSettingForTypeAndSelector(*type, FeatureSelectorOf(setting).value_or(0));
    if (converted) {
      tag = OpenTypeTagOf(converted);
    } else if (std::ranges::any_of(GetMasterFeatureMap(), [&](const FeatureMapEntry& entry) {
                 return entry.type == *type && entry.flags & (kHasVariants | kValueIsSelector);
               })) {
      return true;
    }
  }
  return tag && IsOTFeatureFontSpecific(FourCharCodeFromString(tag));
}
