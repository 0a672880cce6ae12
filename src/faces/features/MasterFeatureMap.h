// The map between OpenType feature tags and VXT feature types and selectors.
//
// OpenType has a tag for each feature. VXT has types ("Number Spacing") with selectors ("Monospaced
// Numbers"). Of an exclusive type one selector is in force at a time. The selectors of other types come in
// pairs: an even one turns something on, and the odd one after it turns it off.
#pragma once

#include <cstdint>
#include <span>

enum FeatureMapFlags : uint32_t {
  kExclusiveType = 0x1,
  kOnByDefault = 0x2,   // of an exclusive type: the selector that is in force without a setting
  kTurnsOff = 0x4,      // the selector is the one that turns the feature off
  kOnlyOpenType = 0x8,  // has no type and selector
  kVerticalOnly = 0x10,
  kHorizontalOnly = 0x20,
  kValueIsSelector = 0x40,  // chooses one of several alternates
  kLigatures = 0x80,        // without kOptionalLigatures: required ligatures
  kOptionalLigatures = 0x100,
  kReplacesKerning = 0x200,
  kReplacesProportionalWidths = 0x800,
  kKerning = 0x4000,
  kHasVariants = 0x8000,  // a font may offer several alternates

  kPlainSelector = kExclusiveType | kOnByDefault | kTurnsOff,    // leaves out what the type's others do
  kOfShapingEngines = kOnByDefault | kTurnsOff | kOnlyOpenType,  // exactly: scripts need it, no user turns it
};

struct FeatureMapEntry {
  uint32_t tag;
  uint16_t type;
  uint16_t selector;
  uint32_t flags;
};

constexpr uint16_t kLigatureType = 1, kStylisticSetType = 35;
// The seventh stylistic set of the interface's own fonts changes their spacing.
constexpr uint16_t kTextSpacingSelector = 14;

std::span<const FeatureMapEntry> GetMasterFeatureMap();
std::span<const FeatureMapEntry> FeatureMapEntriesOfTag(uint32_t tag);
const FeatureMapEntry* FindMasterFeatureMapEntry(uint32_t tag);  // that which turns the feature on, or null
// Several tags may share a type and selector: one of the sorted ones that the font has, else the first. Null
// when there is none.
const FeatureMapEntry* FindFeatureMapEntry(uint16_t type, uint16_t selector,
                                           std::span<const uint32_t> tagsOfFont = {});

bool IsOTFeatureTurnedOnByShapingEngine(uint32_t tag);
uint16_t DefaultSettingForVXTFeatureType(uint16_t type);  // a selector

struct PseudoFeature {
  uint16_t type;
  uint16_t selector;
  uint32_t flags;
};
enum class VXTEquivalent { None = 0, Feature = 1, ShapingEngine = 2 };
// Writes the feature only when there is one.
VXTEquivalent ConvertOTFeatureToVXTFeature(uint32_t tag, PseudoFeature& feature);
// Whether the feature means something else, or something more, in each font.
bool IsOTFeatureFontSpecific(uint32_t tag);

// The number of 'ss01' to 'ss99' and of 'cv01' to 'cv99'; 0 for other tags.
uint8_t GetStylisticSet(uint32_t tag);
uint8_t GetCharacterVariant(uint32_t tag);
