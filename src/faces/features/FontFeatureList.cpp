// The list of a font's features, as callers see it, from the font's tables.
#include <quillet/QLFont.h>

#include <algorithm>
#include <map>

#include "faces/FontNameTable.h"
#include "faces/TBaseFont.h"
#include "faces/features/FeatureConversion.h"
#include "faces/features/FeatureNames.h"
#include "faces/features/FeatureTable.h"
#include "faces/features/FontOTFeatures.h"
#include "faces/features/MasterFeatureMap.h"
#include "faces/features/TFontFeatures.h"
#include "faces/tables/MorxTable.h"
#include "platform/facereader/FRNameTable.h"
#include "platform/plinth/PLFormat.h"

PL_STRING_CONSTANT(kQLFontFeatureTypeExclusiveKey, "QLFeatureTypeExclusive");
PL_STRING_CONSTANT(kQLFontFeatureTypeSelectorsKey, "QLFeatureTypeSelectors");
PL_STRING_CONSTANT(kQLFontFeatureTypeNameKey, "QLFeatureTypeName");
PL_STRING_CONSTANT(kQLFontFeatureTypeNameIDKey, "QLFeatureTypeNameID");
PL_STRING_CONSTANT(kQLFontFeatureSampleTextKey, "QLFeatureSampleText");
PL_STRING_CONSTANT(kQLFontFeatureSampleTextNameIDKey, "QLFontFeatureSampleTextNameID");
PL_STRING_CONSTANT(kQLFontFeatureTooltipTextKey, "QLFeatureTooltipText");
PL_STRING_CONSTANT(kQLFontFeatureTooltipTextNameIDKey, "QLFontFeatureTooltipTextNameID");
PL_STRING_CONSTANT(kQLFontFeatureSelectorNameKey, "QLFeatureSelectorName");
PL_STRING_CONSTANT(kQLFontFeatureSelectorNameIDKey, "QLFeatureSelectorNameID");
PL_STRING_CONSTANT(kQLFontFeatureSelectorDefaultKey, "QLFeatureSelectorDefault");
PL_STRING_CONSTANT(kQLFontFeatureSelectorSettingKey, "QLFeatureSelectorSetting");

namespace {

TPLRef<PLNumber> Number(int32_t value) { return PLNumber::Make(value); }

// By type the selector that a morph table has on by itself.
std::map<uint16_t, uint16_t> DefaultsOfMorphTable(TableView morx) {
  std::map<uint16_t, uint16_t> defaults;
  size_t at = sizeof(MorxTable::Header);
  for (uint32_t i = 0; i < morx.header<MorxTable::Header>().nChains; ++i) {
    // Chains lie one behind the other, each starting with its own length.
    const auto& chain = morx.from(at).header<MorxTable::ChainHeader>();
    const TableView table = morx.part(at, chain.chainLength);
    // A chain shorter than its header ends the walk. This also stops at a length of 0, which would
    // otherwise read the same chain again for as many times as the header claims.
    if (table.size() < sizeof(chain)) break;
    for (const auto& feature : table.array<MorxChain::Feature>(sizeof(chain), chain.nFeatureEntries)) {
      // A feature is on by itself when the chain's default flags share a bit with those it
      // enables. One selector is kept for a type: emplace leaves the first one found in place when
      // later chains name another.
      if (feature.enableFlags & chain.defaultFlags) defaults.emplace(feature.type, feature.setting);
    }
    at += chain.chainLength;
  }
  return defaults;
}

// Collects the features as mutable dictionaries and hands them out as one array. AddTypes must
// come before AddCustomFeatures, which may borrow a name from a typed selector, and Localized
// comes last, as it puts texts in the place of the name IDs that the other two have set. The face
// and the table are held by reference and must outlive the maker.
class FeatureListMaker {
 public:
  FeatureListMaker(const TBaseFont& face, const TFontFeatureTable& table) : fFace(face), fTable(table) {}

  void AddTypes();
  void AddCustomFeatures();
  TPLRef<PLArray> Localized() const;

 private:
  using Dictionary = TPLRef<PLMutableDictionary>;
  // The selectors stay outside the dictionary until Localized, so that they can still be found and
  // changed.
  struct Feature {
    Dictionary dictionary;
    std::vector<Dictionary> selectors;
  };
  // More than any sound font has. A damaged one may name one long list in thousands of features.
  static constexpr size_t kMostSelectors = 0x10000, kMostCustomFeatures = 1000;

  // Takes the whole number or nothing. Both kinds of features draw on the same supply, so it
  // limits the size of the entire list.
  bool Spend(size_t selectors) {
    if (selectors > fSelectorsLeft) return false;
    fSelectorsLeft -= selectors;
    return true;
  }
  void InitDefaults();
  Dictionary MakeSelector(const FeatureTypeRecord& type, const FeatureSettingRecord& setting,
                          size_t index) const;
  bool IsDefault(const FeatureTypeRecord& type, uint16_t selector, size_t index) const;

  Feature MakeCustomFeature(const PLString* tag, uint16_t variants) const;
  void NameCustomFeature(Feature& feature, uint32_t tag, const PLString* tagString) const;
  void NameByFont(Feature& feature, const CharacterVariantNameIDs& ids) const;
  bool NameByType(Feature& feature, const PLString* tagString) const;
  Dictionary FindSelector(uint16_t type, uint16_t selector) const;

  const TBaseFont& fFace;
  const TFontFeatureTable& fTable;
  // Initialized from fFace, so it has to be declared after it.
  const std::vector<uint32_t> fTags = GetOTFeatures(fFace);
  std::map<uint16_t, uint16_t> fDefaults;  // selectors by type, where the morph table tells them
  std::vector<Feature> fFeatures;
  size_t fSelectorsLeft = kMostSelectors;
};

// --- Features with a type

void FeatureListMaker::InitDefaults() {
  // A made table tells its defaults in its own flags and selectors. fDefaults stays empty for it,
  // which is how IsDefault knows.
  if (fTable.isMadeOfTags()) return;
  fDefaults = DefaultsOfMorphTable(fFace.GetCommonTable(Tag("morx")));
  for (const FeatureTypeRecord& type : fTable.Types()) {
    // An exclusive type for which the morph table has nothing on falls back to selector 0.
    // Defaults already found are kept, since emplace doesn't overwrite.
    if (type.flags & type.kExclusive) fDefaults.emplace(type.type, 0);
  }
}

void FeatureListMaker::AddTypes() {
  InitDefaults();
  for (const FeatureTypeRecord& type : fTable.Types()) {
    const bool isExclusive = type.flags & type.kExclusive;
    const auto settings = fTable.SettingsOf(type);
    // An exclusive type with a single selector offers no choice, and a type without any has
    // nothing to show.
    if (settings.size() < (isExclusive ? 2u : 1u)) continue;
    // Once a type asks for more than is left, the rest are dropped too, but the features added so
    // far remain in the list.
    if (!Spend(settings.size())) return;
    Feature feature{PLMake<PLMutableDictionary>(), {}};
    for (size_t i = 0; i < settings.size(); ++i)
      feature.selectors.push_back(MakeSelector(type, settings[i], i));
    feature.dictionary->set(kQLFontFeatureTypeIdentifierKey, Number(type.type));
    feature.dictionary->set(kQLFontFeatureTypeNameIDKey, Number(type.name));
    if (isExclusive) feature.dictionary->set(kQLFontFeatureTypeExclusiveKey, kPLBooleanTrue);
    fFeatures.push_back(std::move(feature));
  }
}

FeatureListMaker::Dictionary FeatureListMaker::MakeSelector(const FeatureTypeRecord& type,
                                                            const FeatureSettingRecord& setting,
                                                            size_t index) const {
  const bool isExclusive = type.flags & type.kExclusive;
  // Selectors of a type that isn't exclusive come in pairs, even for on and odd for off. Callers
  // see the even one: a setting of 5 in the table is listed as 4.
  const auto identifier = uint16_t(isExclusive ? setting.selector : setting.selector & ~1);
  auto selector = PLMake<PLMutableDictionary>();
  selector->set(kQLFontFeatureSelectorIdentifierKey, Number(identifier));
  selector->set(kQLFontFeatureSelectorNameIDKey, Number(setting.name));
  // Takes the selector as the table has it, not the identifier, because its lowest bit may tell
  // the default.
  if (IsDefault(type, setting.selector, index))
    selector->set(kQLFontFeatureSelectorDefaultKey, kPLBooleanTrue);
  // Type 0, all typographic features, stands for no single tag. The font's tags are passed so
  // that, where several tags mean the same, one that this font has is chosen. The result may still
  // be null, as for the default of an exclusive type, and the selector then has no tag.
  const auto tag = fTable.isMadeOfTags() && type.type != 0
                       ? CopyOTFeatureSettingForTypeAndSelector(type.type, identifier, fTags)
                       : nullptr;
  if (tag) {
    selector->set(kQLFontOpenTypeFeatureTag, OpenTypeTagOf(tag));
    selector->set(kQLFontOpenTypeFeatureValue, OpenTypeValueOf(tag));
  }
  return selector;
}

bool FeatureListMaker::IsDefault(const FeatureTypeRecord& type, uint16_t selector, size_t index) const {
  // With defaults from the morph table the selector must match exactly, and a type missing from
  // the map has no default at all.
  if (!fDefaults.empty()) {
    const auto found = fDefaults.find(type.type);
    return found != fDefaults.end() && found->second == selector;
  }
  // An even selector means that the feature is on by itself.
  if (!(type.flags & type.kExclusive)) return !(selector & 1);
  // Exclusive types get this far only from a made table, since InitDefaults gives those of any
  // other table an entry. There the low byte of the flags is an index: 0xC002 makes the third
  // setting the default, whatever its selector.
  const bool isNamed = fTable.isMadeOfTags() && type.flags & type.kHasDefault;
  return index == (isNamed ? type.flags & type.kDefaultMask : 0u);
}

// --- Features that have a tag and no type, each with as many selectors as the font has alternates

void FeatureListMaker::AddCustomFeatures() {
  std::vector<uint32_t> tags = CustomOTFeatures(fFace, true);
  // The tags are sorted, so a font with too many loses those at the end of the order.
  tags.resize(std::min(tags.size(), kMostCustomFeatures));
  for (const uint32_t tag : tags) {
    const uint16_t variants = NumberOfGlyphVariants(fFace, tag);
    // Features without a usable substitution are skipped. That includes those found only in
    // 'GPOS', as variants are counted in 'GSUB' alone.
    if (variants == 0) continue;
    // One more than the alternates, for the selector that means off.
    if (!Spend(variants + 1u)) return;
    // The setting is a temporary that ends with this statement, so the string gets a reference of
    // its own.
    const TPLRef<PLString> tagString(OpenTypeTagOf(QLFeatureSetting::MakeOpenType(tag, 1)));
    Feature feature = MakeCustomFeature(tagString, variants);
    NameCustomFeature(feature, tag, tagString);
    fFeatures.push_back(std::move(feature));
  }
}

FeatureListMaker::Feature FeatureListMaker::MakeCustomFeature(const PLString* tag, uint16_t variants) const {
  Feature feature{PLMake<PLMutableDictionary>(), {}};
  feature.dictionary->set(kQLFontOpenTypeFeatureTag, tag);
  feature.dictionary->set(kQLFontFeatureTypeExclusiveKey, kPLBooleanTrue);
  // The counter is wider than the limit on purpose. With 0xFFFF variants a 16-bit one would wrap
  // to 0 and the loop would never end.
  for (uint32_t value = 0; value <= variants; ++value) {
    auto selector = PLMake<PLMutableDictionary>();
    // One variant gives "Off" and "On". Three give "Off", "1", "2" and "3", where the number is
    // also the value of the tag.
    const auto name = value == 0      ? CopyLocalizedFeatureText(u"Off")
                      : variants == 1 ? CopyLocalizedFeatureText(u"On")
                                      : CopyLocalizedFeatureText(u"%d", value);
    selector->set(kQLFontOpenTypeFeatureTag, tag);
    selector->set(kQLFontOpenTypeFeatureValue, PLNumber::Make(value));
    selector->set(kQLFontFeatureSelectorNameKey, name);
    if (value == 0) selector->set(kQLFontFeatureSelectorDefaultKey, kPLBooleanTrue);
    feature.selectors.push_back(std::move(selector));
  }
  return feature;
}

// Tries the sources of a name from the most specific tag to the least. Numbered variants and sets
// get a general name first, then the name IDs that the font has for them. Other tags get a name of
// the library, that of a typed selector, or in the end the tag itself in quotes.
void FeatureListMaker::NameCustomFeature(Feature& feature, uint32_t tag, const PLString* tagString) const {
  const auto setName = [&](const PLString* name) {
    feature.dictionary->set(kQLFontFeatureTypeNameKey, name);
  };
  if (const uint8_t variant = GetCharacterVariant(tag)) {
    setName(CopyLocalizedFeatureText(u"Character Variant %d", variant));
    if (const auto ids = NameIDsForCharacterVariant(fFace, variant)) NameByFont(feature, *ids);
  } else if (const uint8_t set = GetStylisticSet(tag)) {
    setName(CopyLocalizedFeatureText(u"Stylistic Set %d", set));
    if (const auto id = NameIDForStylisticSet(fFace, set))
      feature.dictionary->set(kQLFontFeatureTypeNameIDKey, Number(*id));
  } else if (const auto name = CopyLocalizedOTFeatureName(tagString)) {
    setName(name);
  } else if (!NameByType(feature, tagString)) {
    setName(PLFormat("'%@'", tagString));
  }
}

void FeatureListMaker::NameByFont(Feature& feature, const CharacterVariantNameIDs& ids) const {
  const auto set = [&](const PLString* key, uint16_t id) {
    // An ID of 0 means that the font gives no such name.
    if (id) feature.dictionary->set(key, Number(id));
  };
  set(kQLFontFeatureTypeNameIDKey, ids.label);
  set(kQLFontFeatureSampleTextNameIDKey, ids.sampleText);
  set(kQLFontFeatureTooltipTextNameIDKey, ids.tooltip);
  // The font names its alternates from the first on, while selector 0 is off, hence the shift by
  // one. With 2 names and 3 alternates, selectors 1 and 2 get the font's names and 3 keeps only
  // its number. Names beyond the last selector are ignored.
  for (size_t i = 0; i < ids.parameters.size() && i + 1 < feature.selectors.size(); ++i)
    feature.selectors[i + 1]->set(kQLFontFeatureSelectorNameIDKey, Number(ids.parameters[i]));
}

// A swash has a type too, whose selector lends its name and learns the tag.
bool FeatureListMaker::NameByType(Feature& feature, const PLString* tagString) const {
  // No face is passed, so a known tag comes back with its type and selector rather than as a bare
  // tag.
  const auto setting = CopyFeatureSettingForTag(tagString, 1);
  if (!setting) return false;
  const auto type = FeatureTypeOf(setting), selector = FeatureSelectorOf(setting);
  // The dictionary found is the one in fFeatures, not a copy, so the two values set below show up
  // in the typed feature. It is found only if AddTypes has run and the table has that selector.
  const Dictionary known = type && selector ? FindSelector(*type, *selector) : nullptr;
  if (!known) return false;
  known->set(kQLFontOpenTypeFeatureTag, tagString);
  known->set(kQLFontOpenTypeFeatureValue, Number(1));
  // The new feature as a whole takes the name ID of that one selector. This works only while the
  // ID is still there, before Localized.
  feature.dictionary->set(kQLFontFeatureTypeNameIDKey, known->value(kQLFontFeatureSelectorNameIDKey));
  return true;
}

FeatureListMaker::Dictionary FeatureListMaker::FindSelector(uint16_t type, uint16_t selector) const {
  for (const Feature& feature : fFeatures) {
    // Custom features have no type in their dictionary, so they never match here.
    if (FeatureTypeOf(feature.dictionary) != type) continue;
    for (const Dictionary& known : feature.selectors) {
      if (FeatureSelectorOf(known) == selector) return known;
    }
  }
  return nullptr;
}

// --- Names in the place of their numbers

TPLRef<PLArray> FeatureListMaker::Localized() const {
  // One name table serves all replacements, so the font's names are opened once.
  const FRNameTable names(DRFontGetParserFont(fFace.GetInitializedGraphicsFont()));
  const auto replace = [&](const Dictionary& dictionary, const PLString* numberKey, const PLString* nameKey,
                           const PLString* translations) {
    ReplaceNameIDKeyWithLocalizedName(*dictionary, numberKey, nameKey, names, nullptr, translations);
  };
  auto features = PLMake<PLMutableArray>();
  // The method and the loop are const, but the dictionaries are shared and are changed in place.
  for (const auto& [feature, selectors] : fFeatures) {
    const PLString* translations = PLSTR("FeatureTypeNames");
    replace(feature, kQLFontFeatureTypeNameIDKey, kQLFontFeatureTypeNameKey, translations);
    replace(feature, kQLFontFeatureSampleTextNameIDKey, kQLFontFeatureSampleTextKey, translations);
    replace(feature, kQLFontFeatureTooltipTextNameIDKey, kQLFontFeatureTooltipTextKey, translations);
    for (const Dictionary& selector : selectors)
      replace(selector, kQLFontFeatureSelectorNameIDKey, kQLFontFeatureSelectorNameKey,
              PLSTR("FeatureSelectorNames"));
    // Joins each feature with its selectors, which until now were kept beside it.
    feature->set(kQLFontFeatureTypeSelectorsKey, PLArray::Make(selectors));
    features->append(feature.get());
  }
  return PLArrayImmutableCopy(features);
}

}  // namespace

TFontFeatures::TFontFeatures(const TBaseFont& face, bool withCustomFeatures) {
  const TFontFeatureTable table(face);
  if (!table) {
    // A face with a 'feat' table that can't be used gets an empty list. One that has no such
    // table, and no tags to make one of, leaves the list unset.
    if (face.HasTable(Tag("feat"))) fFeatures = PLArray::Make({});
    return;
  }
  FeatureListMaker maker(face, table);
  maker.AddTypes();
  // Features known just by tag are listed only when the table itself comes from tags, not when the
  // font's own table and its morph tables are in force.
  if (withCustomFeatures && table.isMadeOfTags()) maker.AddCustomFeatures();
  fFeatures = maker.Localized();
}
