/*
 * Turns feature settings into the buffer of tags and values to apply. The main function walks the
 * font's features, looks each up in the master map and decides from the settings, the defaults and
 * the direction of the text whether it gets a value. While doing so it gathers the flags of the
 * features that are on. The tags at the end of the settings are added next, and last the gathered
 * flags remove kerning or proportional widths that other features replace.
 */
#include "faces/features/RequestedOTFeatures.h"

#include <algorithm>
#include <optional>

#include "core/Strings.h"
#include "faces/features/MasterFeatureMap.h"
#include "faces/features/QLFeatureSetting.h"
#include "platform/facereader/TableView.h"

namespace {

using OTL::FeatureBuffer;

FeatureBuffer::iterator Find(FeatureBuffer& buffer, uint32_t tag) {
  return std::ranges::find(buffer, tag, &OTL::RequestedFeature::tag);
}

void Erase(FeatureBuffer& buffer, uint32_t tag) {
  if (const auto found = Find(buffer, tag); found != buffer.end()) buffer.erase(found);
}

bool AppliesTo(const FeatureMapEntry& entry, bool vertical) {
  return !(entry.flags & (vertical ? kHorizontalOnly : kVerticalOnly));
}

bool IsDefault(const FeatureMapEntry& entry, bool vertical) {
  return entry.flags & kOnByDefault && AppliesTo(entry, vertical);
}

// Several tags may share a type and selector, as 'vert' and 'vrt2' do. A setting that names one of them means
// no other, and one that names none means all.
bool HasSettingFor(uint32_t tag, uint16_t type, uint16_t selector, const TFontFeatureSettingList& settings,
                   bool mustNameIt = false) {
  return std::ranges::any_of(settings.IndexesOfVXTSetting(type, selector), [&](size_t index) {
    // The list indexes only settings that are dictionaries with a type and a selector, so the
    // element is not null here.
    const PLString* named = OpenTypeTagOf(settings.GetSettings()->at<PLDictionary>(PLIndex(index)));
    return named ? FourCharCodeFromString(named) == tag : !mustNameIt;
  });
}

// A setting of an exclusive type turns off what is on by itself, unless that is asked for by its tag.
bool IsTurnedOff(const FeatureMapEntry& entry, const TFontFeatureSettingList& settings) {
  // For an exclusive type even a setting with this entry's own selector turns it off, unless that
  // setting names the entry's tag.
  if (entry.flags & kExclusiveType)
    return settings.GetVXTSettingOfType(entry.type) &&
           !HasSettingFor(entry.tag, entry.type, entry.selector, settings, true);
  // Selectors that come in pairs differ in the lowest bit: for an entry with selector 2 the one
  // that turns it off is 3.
  const uint16_t off = entry.selector ^ 1;
  if (entry.flags & kOnlyOpenType) return HasSettingFor(entry.tag, entry.type, off, settings);
  return settings.IndexOfVXTSetting(entry.type, off) != settings.kNone;
}

// The value that a setting gives the feature; none when no setting asks for it.
std::optional<uint32_t> RequestedValue(const FeatureMapEntry& entry,
                                       const TFontFeatureSettingList& settings) {
  if (entry.flags & kValueIsSelector) {
    const PLDictionary* setting = settings.GetVXTSettingOfType(entry.type);
    // The selector itself is the value, so selector 3 asks for alternate 3. Of several settings of
    // the type the earliest in the list decides.
    return setting ? FeatureSelectorOf(setting) : std::nullopt;
  }
  const bool isRequested = HasSettingFor(entry.tag, entry.type, entry.selector, settings);
  return isRequested ? std::optional(1u) : std::nullopt;
}

std::optional<uint32_t> ValueBySettings(const FeatureMapEntry& entry, const TFontFeatureSettingList& settings,
                                        FeatureDefaults defaults) {
  // Features that are off by default, or all of them under Leave, need a setting that asks for
  // them. The others are on with value 1 until a setting turns them off.
  if (defaults == FeatureDefaults::Leave || !(entry.flags & kOnByDefault))
    return RequestedValue(entry, settings);
  return IsTurnedOff(entry, settings) ? std::nullopt : std::optional(1u);
}

// The settings at the end that are nothing but a tag count whatever the font has.
void AddTrailingTags(const PLArray& settings, FeatureBuffer& buffer) {
  // Goes backwards and stops at the first setting that has a type or lacks a tag, so tags before
  // that one are not added here. The last setting is appended first.
  for (PLIndex i = settings.count(); i-- > 0;) {
    const auto* setting = settings.at<PLDictionary>(i);
    const PLString* tag = setting && !FeatureTypeOf(setting) ? OpenTypeTagOf(setting) : nullptr;
    if (!tag) return;
    const uint32_t code = FourCharCodeFromString(tag);
    const auto value = PLIntegerOf(OpenTypeValueOf(setting));
    // A value of 0, or one that is no integer, adds nothing, but the walk goes on to the setting
    // before it.
    if (code && value.value_or(0) != 0) buffer.push_back({code, uint32_t(*value)});
  }
}

// What features do to others.
void ApplyEffects(uint32_t effects, FeatureBuffer& buffer, KerningStatus* kerning) {
  // Off is treated as if some feature replaced kerning, which takes the same path to the erasures
  // below. The status then stays Off.
  if (kerning && *kerning == KerningStatus::Off) {
    effects |= kReplacesKerning;
  } else if (kerning && effects & kKerning) {
    *kerning = KerningStatus::Done;
  }
  if (effects & kReplacesKerning) {
    Erase(buffer, Tag("kern"));
    Erase(buffer, Tag("vkrn"));
  }
  if (effects & kReplacesProportionalWidths) Erase(buffer, Tag("palt"));
}

}  // namespace

bool IsKerningTurnedOff(const TFontFeatureSettingList& settings) {
  // The result of the lookup is not tested, so the map has to keep an entry for 'kern' that can be
  // found by its tag.
  return settings.GetSettings() && IsTurnedOff(*FindMasterFeatureMapEntry(Tag("kern")), settings);
}

void ConvertSettingsToOTFeatures(const OTL::FeatureList& fontFeatures,
                                 const TFontFeatureSettingList& settings, bool vertical,
                                 FeatureBuffer& buffer, bool (*isRequired)(uint32_t tag),
                                 KerningStatus* kerning, FeatureDefaults defaults) {
  const PLArray* list = settings.GetSettings();
  const bool hasSettings = list && list->count();
  uint32_t effects = 0;
  for (const uint32_t tag : fontFeatures) {
    const FeatureMapEntry* entry = FindMasterFeatureMapEntry(tag);
    // Tags that the map doesn't know are left as they are in the buffer and have no effects.
    if (!entry) continue;
    // The iterator is good until the buffer changes, and each pass changes it once at most, after
    // the last use.
    const auto found = Find(buffer, tag);
    const bool isInBuffer = found != buffer.end();
    std::optional<uint32_t> value;
    if (!hasSettings) {
      // Without settings, what the caller put in the buffer stays. It is given a value here just
      // so that its flags are counted below.
      if (isInBuffer || IsDefault(*entry, vertical)) value = 1;
    } else if (AppliesTo(*entry, vertical)) {
      value = ValueBySettings(*entry, settings, defaults);
      // A required feature is left alone: it stays if it was in the buffer, but is not added if it
      // wasn't.
      if (!value && isRequired && isRequired(tag)) continue;
    }
    if (value) {
      // A feature that is already in the buffer keeps the value it had there.
      if (!isInBuffer) buffer.push_back({tag, *value});
      effects |= entry->flags;
    } else if (hasSettings && isInBuffer) {
      // With settings this also takes out features that don't fit the direction of the text, whose
      // value was never set.
      buffer.erase(found);
    }
  }
  if (hasSettings) AddTrailingTags(*list, buffer);
  ApplyEffects(effects, buffer, kerning);
}

void GetOTFeaturesForOptionalLigatures(const OTL::FeatureList& fontFeatures, FeatureBuffer& buffer) {
  for (const FeatureMapEntry& entry : GetMasterFeatureMap()) {
    if (entry.flags & kOptionalLigatures && fontFeatures.Has(entry.tag)) buffer.push_back({entry.tag, 1});
  }
}
