/*
 * Follows feature settings from what a caller writes to the OpenType tags that text is shaped
 * with. A setting names a feature by type and selector, by tag and value, or by both, and the map
 * between the two forms carries most of the rules tested here. After the settings and the map come
 * the list of features requested for shaping, and then the features a font offers, from its layout
 * tables or its morph tables. Fonts are made by replacing tables of Plain.ttf, and results are
 * turned into short texts, so the expectations can be read without the dictionaries behind them.
 */
#include <gmock/gmock.h>
#include <quillet/QLFont.h>

#include "core/Strings.h"
#include "faces/features/FeatureConversion.h"
#include "faces/features/FeatureNames.h"
#include "faces/features/FontOTFeatures.h"
#include "faces/features/MasterFeatureMap.h"
#include "faces/features/RequestedOTFeatures.h"
#include "faces/features/TFontFeatures.h"
#include "support/Fonts.h"
#include "support/Lines.h"
#include "support/NameTable.h"

using testing::ElementsAre;

namespace {

TPLRef<PLNumber> Number(int value) { return PLNumber::Make(value); }

// "1/2" for a type and selector, "smcp=1" for a tag and value, "1/2 liga=1" for both.
std::string Brief(const PLDictionary* setting) {
  if (!setting) return "none";
  std::string text;
  if (setting->contains(kQLFontFeatureTypeIdentifierKey)) {
    text = Text(setting->value(kQLFontFeatureTypeIdentifierKey));
    // The selector is printed only where there is one, so a setting with a type alone reads "42",
    // and "0 cv01=true" is a type without a selector beside a tag.
    if (PLTypeRef selector = setting->value(kQLFontFeatureSelectorIdentifierKey))
      text += "/" + Text(selector);
  }
  if (const PLString* tag = OpenTypeTagOf(setting))
    text += (text.empty() ? "" : " ") + Text(tag) + "=" + Text(OpenTypeValueOf(setting));
  return text;
}
std::vector<std::string> Brief(const PLArray* settings) {
  std::vector<std::string> texts;
  // A null list gives no texts, just like an empty one. Tests that care about the difference
  // compare with nullptr instead.
  for (PLIndex i = 0; settings && i < settings->count(); ++i)
    texts.push_back(Brief(settings->at<PLDictionary>(i)));
  return texts;
}

TPLRef<PLArray> List(std::initializer_list<TPLRef<QLFeatureSetting>> settings) {
  return PLArray::Make(std::vector<TPLRef<QLFeatureSetting>>(settings));
}
TPLRef<QLFeatureSetting> VXT(uint16_t type, uint16_t selector) {
  return QLFeatureSetting::MakeVXT(type, selector);
}
TPLRef<QLFeatureSetting> OT(const char (&tag)[5], uint32_t value = 1) {
  return QLFeatureSetting::MakeOpenType(Tag(tag), value);
}
// The null object as a value asks for the feature's own default again, which is neither on nor
// off.
TPLRef<QLFeatureSetting> Reset(const PLString* tag) {
  return QLFeatureSetting::Make(nullptr, nullptr, tag, kPLNull);
}

TEST(FeatureSettings, AreReadFromWhatCallersWrite) {
  const auto tagOnly = PLDictionary::Make({{kQLFontOpenTypeFeatureTag, PLSTR("smcp")}});
  const auto noSelector = PLDictionary::Make({{kQLFontFeatureTypeIdentifierKey, Number(3).get()}});
  const auto typeZero = PLDictionary::Make(
      {{kQLFontFeatureTypeIdentifierKey, Number(0).get()}, {kQLFontOpenTypeFeatureTag, PLSTR("cv01")}});
  const auto pair = PLArray::Make({Number(1).get(), Number(2).get()});
  const auto tagAndValue = PLArray::Make({PLSTR("ss03"), Number(0).get()});
  const auto badValue = PLArray::Make({PLSTR("ss03"), PLSTR("on")});
  const auto made = VXT(6, 1);
  // Ten entries go in and six come out, in the same order. Dropped are the empty array, the type 3
  // without a selector or tag, the pair whose value is a text, and the null object. Type 0 has no
  // selector either, but is kept for its tag. A bare number counts as a type, and a tag without a
  // value means true.
  const auto settings = CreateFeatureSettingsByConverting(
      PLArray::Make({pair.get(), tagOnly.get(), Number(42).get(), made.get(), PLArray::Make({}).get(),
                     noSelector.get(), tagAndValue.get(), badValue.get(), kPLNull, typeZero.get()}));
  EXPECT_THAT(Brief(settings), ElementsAre("1/2", "smcp=true", "42", "6/1", "ss03=0", "0 cv01=true"));
  // A finished setting is passed on as the same object, not rebuilt.
  EXPECT_EQ(settings->at(3), made.get());
  // If nothing usable is left, the result is null and not an empty list. The same goes for a
  // single dictionary that was not put into an array.
  EXPECT_EQ(CreateFeatureSettingsByConverting(PLArray::Make({badValue.get()})), nullptr);
  EXPECT_EQ(CreateFeatureSettingsByConverting(tagOnly), nullptr);
}

TEST(FeatureSettings, AreEqualWhenTheyAskForTheSame) {
  // This setting has both the type 1 with selector 2 and the tag, yet equals one without the tag.
  // Its hash may therefore use only type and selector, 1 << 16 | 2 = 65538, because equal objects
  // must have equal hashes. Settings with nothing but a tag are compared by tag and value.
  const auto liga = CopyFeatureSettingForTag(PLSTR("liga"), 1);
  EXPECT_TRUE(PLEqual(liga, VXT(1, 2)));
  EXPECT_EQ(PLHash(liga), 1u << 16 | 2);
  EXPECT_FALSE(PLEqual(liga, VXT(1, 3)));
  EXPECT_TRUE(PLEqual(OT("smcp"), OT("smcp")));
  EXPECT_EQ(PLHash(OT("smcp")), PLHash(OT("smcp")));
  EXPECT_FALSE(PLEqual(OT("smcp", 0), OT("smcp")));
  // A setting also equals a plain dictionary with the same type and selector.
  EXPECT_TRUE(
      PLEqual(VXT(17, 3), PLDictionary::Make({{kQLFontFeatureTypeIdentifierKey, Number(17).get()},
                                              {kQLFontFeatureSelectorIdentifierKey, Number(3).get()}})));
}

TEST(FeatureSettings, AreFoundByTypeAndTag) {
  // The positions matter below: 22/1 is at 0 and again at 4, smcp at 1, 1/2 at 2 and 22/7 at 3.
  const TFontFeatureSettingList list(List({VXT(22, 1), OT("smcp"), VXT(1, 2), VXT(22, 7), VXT(22, 1)}));
  EXPECT_EQ(list.IndexOfVXTSetting(22, 7), 3u);
  EXPECT_EQ(list.IndexOfVXTSetting(22, 2), list.kNone);
  EXPECT_THAT(list.IndexesOfVXTSetting(22, 1), ElementsAre(0, 4));
  EXPECT_EQ(Brief(list.GetVXTSettingOfType(22)), "22/1");
  EXPECT_EQ(list.GetVXTSettingOfType(3), nullptr);
  EXPECT_EQ(list.IndexOfOpenTypeSetting(PLSTR("smcp")), 1u);
  EXPECT_EQ(list.IndexOfOpenTypeSetting(PLSTR("c2sc")), list.kNone);
  // With false as the last argument the selector has to belong to the same feature: 1/3 switches
  // off what 1/2 switches on, while 1/4 is another ligature. With true any selector of the type
  // will do, so 22/5 counts as there because of 22/1 and 22/7.
  EXPECT_TRUE(list.ContainsVXTSetting(1, 3, false)) << "the same feature, turned off";
  EXPECT_FALSE(list.ContainsVXTSetting(1, 4, false));
  EXPECT_TRUE(list.ContainsVXTSetting(22, 5, true)) << "one of an exclusive type stands for all";
}

// --- Tags, and types with selectors

TEST(FeatureMap, TurnsTagsIntoSettings) {
  struct Case {
    const PLString* tag;
    uint32_t value;
    const char* setting;
    const char* why;
  };
  // For a type with pairs of selectors, off is the neighbour of on: liga is 1/2 and 1/3. For a
  // type with one choice, off is the default selector, as in 11/0 for frac. kern is itself the
  // default of type 22, so off needs 22/8. The tag is kept beside the type, except where rlig is
  // on and becomes 0/0. A tag that the map doesn't know keeps only its tag and value, and a text
  // that isn't four letters long gives null.
  const Case cases[] = {
      {PLSTR("liga"), 1, "1/2 liga=1", ""},
      {PLSTR("liga"), 0, "1/3 liga=0", ""},
      {PLSTR("frac"), 1, "11/2 frac=1", ""},
      {PLSTR("frac"), 0, "11/0 frac=0", "what the type has by itself"},
      {PLSTR("kern"), 1, "22/7 kern=1", ""},
      {PLSTR("kern"), 0, "22/8 kern=0", "on by itself, so off is the other one"},
      {PLSTR("aalt"), 3, "17/3 aalt=3", "the value is the choice"},
      {PLSTR("rlig"), 1, "0/0", "no type of its own"},
      {PLSTR("rlig"), 0, "0/1 rlig=0", "and not all others without one"},
      {PLSTR("cv01"), 2, "cv01=2", "unknown to the map"},
      {PLSTR("ligature"), 1, "none", "no tag"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(Brief(CopyFeatureSettingForTag(c.tag, c.value)), c.setting) << Text(c.tag) << ' ' << c.why;
}

TEST(FeatureMap, TurnsTypesAndSelectorsIntoTags) {
  // The way back from type and selector to a tag. It isn't the exact reverse of the test above:
  // liga=0 gives 1/3 there, but 1/3 gives no tag here, while 22/8 does give kern=0.
  const auto tagOf = [](uint16_t type, uint16_t selector) {
    return Brief(CopyOTFeatureSettingForTypeAndSelector(type, selector));
  };
  EXPECT_EQ(tagOf(6, 1), "pnum=1");
  EXPECT_EQ(tagOf(4, 0), "vert=1") << "the first of two";
  // 22/0 stands for more than one tag. With the font's own tags given, the one that the font has
  // is chosen; without them it is the first in the map, as with 4/0 above.
  const uint32_t tagsOfFont[] = {Tag("kern"), Tag("pwid"), Tag("vrt2")};
  EXPECT_EQ(Brief(CopyOTFeatureSettingForTypeAndSelector(22, 0, tagsOfFont)), "pwid=1")
      << "and not 'pkna', which the font lacks";
  EXPECT_EQ(tagOf(22, 8), "kern=0");
  EXPECT_EQ(tagOf(6, 4), "none") << "what the type has by itself";
  EXPECT_EQ(tagOf(1, 3), "none");
  EXPECT_EQ(tagOf(17, 0), "none") << "a choice that differs by font";
  // For type 22 the default is 7, the selector of kern, which is why proportional widths and
  // kerning shut each other out. An unknown type such as 99 gets 0.
  EXPECT_EQ(DefaultSettingForVXTFeatureType(22), 7);
  EXPECT_EQ(DefaultSettingForVXTFeatureType(1), 18);
  EXPECT_EQ(DefaultSettingForVXTFeatureType(34), 0);
  EXPECT_EQ(DefaultSettingForVXTFeatureType(99), 0);
}

// This conversion has its own rules: rlig becomes 1/0 here, though a setting made for the tag has
// 0/0. Type and selector stay 0 unless the answer is Feature, so the answer has to be checked
// before they are used.
TEST(FeatureMap, ConvertsTagsForMorphTables) {
  struct Case {
    uint32_t tag;
    VXTEquivalent equivalent;
    uint16_t type = 0, selector = 0;
  };
  const Case cases[] = {
      {Tag("liga"), VXTEquivalent::Feature, 1, 2},  {Tag("rlig"), VXTEquivalent::Feature, 1, 0},
      {Tag("ccmp"), VXTEquivalent::Feature, 27, 0}, {Tag("aalt"), VXTEquivalent::Feature, 17, 1},
      {Tag("abvs"), VXTEquivalent::ShapingEngine},  {Tag("mark"), VXTEquivalent::None},
      {Tag("size"), VXTEquivalent::None},           {Tag("cv01"), VXTEquivalent::None},
  };
  for (const Case& c : cases) {
    PseudoFeature feature{};
    EXPECT_EQ(ConvertOTFeatureToVXTFeature(c.tag, feature), c.equivalent) << c.tag;
    EXPECT_EQ(feature.type, c.type) << c.tag;
    EXPECT_EQ(feature.selector, c.selector) << c.tag;
  }
}

TEST(FeatureMap, KnowsWhatOnlyOneFontMeans) {
  for (const char* tag : {"ss05", "cv01", "swsh", "aalt"})
    EXPECT_TRUE(
        IsFontSpecificFeatureSetting(QLFeatureSetting::Make(nullptr, nullptr, PLString::MakeASCII(tag))));
  for (const char* tag : {"liga", "ccmp", "abvs"})
    EXPECT_FALSE(
        IsFontSpecificFeatureSetting(QLFeatureSetting::Make(nullptr, nullptr, PLString::MakeASCII(tag))));
  EXPECT_TRUE(IsFontSpecificFeatureSetting(VXT(35, 4)));
  EXPECT_TRUE(IsFontSpecificFeatureSetting(VXT(17, 2)));
  EXPECT_FALSE(IsFontSpecificFeatureSetting(VXT(6, 1)));
  // Both digits have to be there, and 0 means that the tag is not a stylistic set.
  EXPECT_EQ(GetStylisticSet(Tag("ss07")), 7);
  EXPECT_EQ(GetStylisticSet(Tag("ss7a")), 0);
  EXPECT_EQ(GetCharacterVariant(Tag("cv99")), 99);
}

TEST(FeatureNames, StandForNegativeNumbers) {
  const auto nameOf = [](int code) { return Text(CopyStaticOTFeatureName(code, nullptr).get()); };
  EXPECT_EQ(nameOf(-201), "On");
  EXPECT_EQ(nameOf(-3604), "Alternate 3");
  EXPECT_EQ(nameOf(-7205), "Stylistic Set 2");
  // Numbers that are not negative have no name, nor have negative ones outside the known choices.
  // INT_MIN is among them because its positive counterpart doesn't fit into an int.
  for (const int code : {0, 201, -203, -1403, INT_MIN}) EXPECT_EQ(nameOf(code), "none") << code;
  EXPECT_EQ(Text(CopyLocalizedOTFeatureName(PLSTR("numr")).get()), "Numerators");
  EXPECT_EQ(CopyLocalizedOTFeatureName(PLSTR("liga")), nullptr);
}

// --- The features that text is shaped with

TEST(RequestedFeatures, FollowSettingsAndDefaults) {
  struct Case {
    std::vector<uint32_t> ofFont;  // ascending
    TPLRef<PLArray> settings;
    bool vertical;
    std::vector<OTL::RequestedFeature> features;
    const char* why;
  };
  // Holds more than any one direction uses. Horizontal text takes curs, dist and kern but none of
  // vert, vkrn and vrt2, and vertical text the reverse. smcp is in neither result, since it is
  // never on without a setting.
  const std::vector<uint32_t> defaults = {Tag("calt"), Tag("clig"), Tag("curs"), Tag("dist"), Tag("kern"),
                                          Tag("liga"), Tag("mark"), Tag("mkmk"), Tag("rclt"), Tag("rlig"),
                                          Tag("smcp"), Tag("vert"), Tag("vkrn"), Tag("vrt2")};
  const auto on = [](std::initializer_list<uint32_t> tags) {
    std::vector<OTL::RequestedFeature> features;
    for (const uint32_t tag : tags) features.push_back({tag, 1});
    return features;
  };
  // The features are compared in order: those of the font by ascending tag, then any that the font
  // lacks. Type 22 holds one choice, so 22/1 or 22/5 replaces kern, which is its default. Settings
  // made by tag keep kern and palt side by side. A tag that the font lacks gets through only in
  // the run of plain tags at the end, so cv01 passes there but not with 6/1 behind it. cv02 in
  // that row is dropped because its value is 0.
  const Case cases[] = {
      {defaults, nullptr, false,
       on({Tag("calt"), Tag("clig"), Tag("curs"), Tag("dist"), Tag("kern"), Tag("liga"), Tag("mark"),
           Tag("mkmk"), Tag("rclt"), Tag("rlig")}),
       "no settings"},
      {defaults, nullptr, true,
       on({Tag("calt"), Tag("clig"), Tag("liga"), Tag("mark"), Tag("mkmk"), Tag("rclt"), Tag("rlig"),
           Tag("vert"), Tag("vkrn"), Tag("vrt2")}),
       "both features of vertical forms, since fonts divide them"},
      {{Tag("kern"), Tag("liga"), Tag("smcp")},
       List({VXT(1, 3), VXT(37, 1)}),
       false,
       on({Tag("kern"), Tag("smcp")}),
       "ligatures off, small capitals on"},
      {{Tag("fwid"), Tag("kern"), Tag("palt")},
       List({VXT(22, 1)}),
       false,
       on({Tag("fwid")}),
       "full widths leave no room for kerning"},
      {{Tag("kern"), Tag("palt")},
       List({CopyFeatureSettingForTag(PLSTR("palt"), 1), CopyFeatureSettingForTag(PLSTR("kern"), 1)}),
       false,
       on({Tag("kern"), Tag("palt")}),
       "proportional widths, and kerning that is asked for by its tag"},
      {{Tag("kern"), Tag("palt")}, List({VXT(22, 5)}), false, on({Tag("palt")}), "or else no kerning"},
      {{Tag("aalt")}, List({VXT(17, 3)}), false, {{Tag("aalt"), 3}}, "the third alternate"},
      {{Tag("mark"), Tag("rlig")},
       List({CopyFeatureSettingForTag(PLSTR("rlig"), 0)}),
       false,
       on({Tag("mark")}),
       "marks stay where they are without ligatures"},
      {{Tag("mark"), Tag("rlig")}, List({VXT(0, 1)}), false, {}, "all typographic features off"},
      {{Tag("vert"), Tag("vrt2")},
       List({QLFeatureSetting::Make(Number(4), Number(0), PLSTR("vert"))}),
       false,
       {},
       "for vertical text only"},
      {{Tag("liga")},
       List({OT("cv02", 0), OT("cv01", 2)}),
       false,
       {{Tag("liga"), 1}, {Tag("cv01"), 2}},
       "a tag at the end counts though the font lacks it"},
      {{Tag("liga")},
       List({OT("cv01", 2), VXT(6, 1)}),
       false,
       on({Tag("liga")}),
       "but not before another setting"},
  };
  for (const Case& c : cases) {
    // Both buffers are new for each case, because the conversion adds to what it finds in them, as
    // the next test shows.
    OTL::FeatureList font;
    font.append(c.ofFont.begin(), c.ofFont.end());
    OTL::FeatureBuffer buffer;
    ConvertSettingsToOTFeatures(font, TFontFeatureSettingList(c.settings), c.vertical, buffer, nullptr,
                                nullptr, FeatureDefaults::Apply);
    EXPECT_THAT(buffer, testing::ElementsAreArray(c.features)) << c.why;
  }
}

TEST(RequestedFeatures, RespectTheCaller) {
  OTL::FeatureList font;
  for (const uint32_t tag : {Tag("kern"), Tag("liga"), Tag("smcp")}) font.push_back(tag);
  const TFontFeatureSettingList settings(List({VXT(1, 3), VXT(37, 1)}));
  // The buffer is taken by value, so each call starts with its own copy and the ligatures below
  // can be used again. Only the tags are returned, in the order of the buffer.
  const auto tags = [&](OTL::FeatureBuffer buffer, bool (*isRequired)(uint32_t), KerningStatus* kerning,
                        FeatureDefaults defaults) {
    ConvertSettingsToOTFeatures(font, settings, false, buffer, isRequired, kerning, defaults);
    std::vector<uint32_t> found;
    for (const auto& feature : buffer) found.push_back(feature.tag);
    return found;
  };
  // The caller has already put liga into the buffer, while the settings turn it off with 1/3. It
  // is removed unless the caller's function calls it required; then it stays in its place in front
  // of the added ones.
  const OTL::FeatureBuffer ligatures = {{Tag("liga"), 1}};
  EXPECT_THAT(tags(ligatures, nullptr, nullptr, FeatureDefaults::Apply),
              ElementsAre(Tag("kern"), Tag("smcp")));
  EXPECT_THAT(tags(
                  ligatures, [](uint32_t) { return true; }, nullptr, FeatureDefaults::Apply),
              ElementsAre(Tag("liga"), Tag("kern"), Tag("smcp")));
  // Without the defaults kern is missing, because no setting asks for it, and only 37/1 adds its
  // smcp.
  EXPECT_THAT(tags({}, nullptr, nullptr, FeatureDefaults::Leave), ElementsAre(Tag("smcp")));

  // The status works in both directions. Off keeps kern out although it is a default; Open lets it
  // in and is changed to Done, which tells the caller that kerning was taken care of.
  KerningStatus off = KerningStatus::Off, open = KerningStatus::Open;
  EXPECT_THAT(tags({}, nullptr, &off, FeatureDefaults::Apply), ElementsAre(Tag("smcp")));
  EXPECT_THAT(tags({}, nullptr, &open, FeatureDefaults::Apply), ElementsAre(Tag("kern"), Tag("smcp")));
  EXPECT_EQ(open, KerningStatus::Done);
}

// --- The features of a font

// Tags with one lookup each, which chooses among so many glyphs for glyph 2; none for a single substitution.
std::string SubstitutionTable(const std::vector<std::pair<uint32_t, int>>& features) {
  TableWriter featureList, lookupList;
  // The number of entries comes first in both lists. Feature i then refers to lookup i alone, so
  // the two lists must be filled in step. Callers give their tags in ascending order, as the
  // format wants them.
  featureList.u16({int(features.size())});
  lookupList.u16({int(features.size())});
  for (size_t i = 0; i < features.size(); ++i) {
    const auto& [tag, variants] = features[i];
    featureList.u32(tag).offset16(TableWriter().u16({0, 1, int(i)}));
    // A coverage table in format 1 with a single glyph, number 2.
    const TableWriter coverage = TableWriter().u16({1, 1, 2});
    TableWriter subtable;
    if (variants) {
      TableWriter choice;
      // The alternates are glyphs 3, 4 and so on: three variants give 3, 4 and 5.
      choice.u16({variants});
      for (int n = 0; n < variants; ++n) choice.u16({3 + n});
      subtable.u16({1}).offset16(coverage).u16({1}).offset16(choice);
    } else {
      // A single substitution in format 1 adds a number to the glyph, here 1, so glyph 2 becomes
      // 3.
      subtable.u16({1}).offset16(coverage).u16({1});
    }
    // The first number is the type of the lookup, 3 for a choice among alternates and 1 for a
    // single substitution. It must fit the subtable written above.
    lookupList.offset16(TableWriter().u16({variants ? 3 : 1, 0, 1}).offset16(subtable));
  }
  // Version 1.0, then the lists of scripts, features and lookups. The list of scripts is empty, so
  // a reader has to take the features from their own list and not by way of a script.
  return BytesOf(
      TableWriter().u16({1, 0}).offset16(TableWriter().u16({0})).offset16(featureList).offset16(lookupList));
}

TEST(FontOTFeatures, AreThoseOfItsTables) {
  const std::string table = SubstitutionTable(
      {{Tag("cswh"), 1}, {Tag("cv01"), 2}, {Tag("liga"), 0}, {Tag("priv"), 0}, {Tag("swsh"), 3}});
  const auto face =
      FixtureFace("Plain.ttf", {{Tag("GSUB"), table}, {Tag("GPOS"), SubstitutionTable({{Tag("kern"), 0}})}});
  // The tags of both tables come as one ascending list, with kern from GPOS between those of GSUB.
  EXPECT_THAT(GetOTFeatures(*face),
              ElementsAre(Tag("cswh"), Tag("cv01"), Tag("kern"), Tag("liga"), Tag("priv"), Tag("swsh")));
  // Custom features are those that types and selectors can't fully express. swsh joins them only
  // when asked for with true, because the map has 36/2 for it but not its three variants. cswh is
  // in neither list.
  EXPECT_THAT(CustomOTFeatures(*face, false), ElementsAre(Tag("cv01"), Tag("priv")));
  EXPECT_THAT(CustomOTFeatures(*face, true), ElementsAre(Tag("cv01"), Tag("priv"), Tag("swsh")));
  // A single substitution counts as one variant, and a feature that the font lacks as 0.
  EXPECT_EQ(NumberOfGlyphVariants(*face, Tag("swsh")), 3);
  EXPECT_EQ(NumberOfGlyphVariants(*face, Tag("liga")), 1);
  EXPECT_EQ(NumberOfGlyphVariants(*face, Tag("smcp")), 0);

  TagInFont found;
  // The font has three variants, so the value 3 is kept as a plain tag that names one of them. The
  // value 4 names none, and the setting falls back to type 36 with selector 2.
  EXPECT_EQ(Brief(CopyFeatureSettingForTag(PLSTR("swsh"), 3, face, &found)), "swsh=3") << "one of three";
  EXPECT_TRUE(found.isInFont);
  EXPECT_EQ(Brief(CopyFeatureSettingForTag(PLSTR("swsh"), 4, face, &found)), "36/2 swsh=4");
  // Only what is reported through the last argument counts here. Being on by default is a matter
  // of the tag, whether or not the font has it.
  CopyFeatureSettingForTag(PLSTR("clig"), 1, face, &found);
  EXPECT_FALSE(found.isInFont);
  EXPECT_TRUE(found.isOnByDefault);
}

// Damage must not make the count run on, nor read past the table.
TEST(FontOTFeatures, SurviveDamage) {
  const std::string sound = SubstitutionTable({{Tag("aalt"), 2}, {Tag("cv01"), 4}, {Tag("swsh"), 3}});
  // A fixed start gives the same damage in each run, so a failure can be repeated. The product may
  // wrap around, which is well defined for unsigned numbers.
  uint32_t random = 1;
  for (int round = 0; round < 3000; ++round) {
    // Each round starts from the sound table, so damage doesn't add up until nothing readable is
    // left.
    std::string damaged = sound;
    for (int i = 0; i < 4; ++i) {
      random = random * 1664525 + 1013904223;
      // The top eight bits give the new byte and the bits above the lowest eight give the place.
      // The same place may be hit twice, so up to four bytes change.
      damaged[(random >> 8) % damaged.size()] = char(random >> 24);
    }
    const auto face = FixtureFace("Plain.ttf", {{Tag("GSUB"), damaged}});
    // The results are dropped, as a damaged table has no right answer; what counts is that the
    // calls come back.
    for (const uint32_t tag : {Tag("aalt"), Tag("cv01"), Tag("swsh")}) NumberOfGlyphVariants(*face, tag);
    face->CopyFeatures(true);
  }
}

// A list of features as faces have it: ligatures common (on), rare and historical, letter case, small
// capitals.
TFontFeatures SomeFeatures() {
  // The key for the default is set only where it applies. Readers test whether it is there and
  // never look for false.
  const auto selector = [](int number, bool isDefault) {
    auto dictionary = PLMake<PLMutableDictionary>();
    dictionary->set(kQLFontFeatureSelectorIdentifierKey, Number(number).get());
    if (isDefault) dictionary->set(kQLFontFeatureSelectorDefaultKey, kPLBooleanTrue);
    return dictionary;
  };
  const auto type = [](int number, bool isExclusive, std::initializer_list<PLTypeRef> selectors) {
    return PLDictionary::Make({{kQLFontFeatureTypeIdentifierKey, Number(number).get()},
                               {kQLFontFeatureTypeExclusiveKey, PLBooleanOf(isExclusive)},
                               {kQLFontFeatureTypeSelectorsKey, PLArray::Make(selectors).get()}});
  };
  // Type 1 isn't exclusive: its even selectors 2, 4 and 22 turn a ligature on, and the odd one
  // after each turns it off without being listed. Types 37 and 38 are exclusive, so one selector
  // holds at a time and 0 is the default.
  return TFontFeatures(PLArray::Make({
      type(1, false, {selector(0, true), selector(2, true), selector(4, false), selector(22, false)}).get(),
      type(37, true, {selector(0, true), selector(1, false)}).get(),
      type(38, true, {selector(0, true), selector(1, false)}).get(),
  }));
}

TEST(FontFeatures, KeepWhatChangesSomething) {
  const auto face = FixtureFace("Plain.ttf");
  struct Case {
    TPLRef<PLArray> settings;
    std::vector<std::string> kept;
    const char* why;
  };
  // What comes later in the list wins, and the result is in reverse order, so {1/3, 1/4, 37/1}
  // comes back as 37/1, 1/4, 1/3. A setting that ends at the default disappears: 37/1 followed by
  // 37/0 leaves nothing. Tags and types meet in the same feature, so liga=0 is undone by a later
  // 1/2, and 1/3 by a later liga. The settings are measured against SomeFeatures, not against the
  // features of the face.
  const Case cases[] = {
      {List({VXT(1, 2), VXT(37, 0)}), {}, "so it is anyway"},
      {List({VXT(1, 3), VXT(1, 4), VXT(37, 1)}), {"37/1", "1/4", "1/3"}, "the last one first"},
      {List({VXT(1, 3), VXT(1, 3)}), {"1/3"}, "once"},
      {List({VXT(37, 1), VXT(37, 0)}), {}, "the last one wins"},
      {List({VXT(22, 1)}), {}, "the font has no such type"},
      {List({OT("dlig"), OT("liga", 0)}), {"1/3 liga=0", "1/4 dlig=1"}, "by tag"},
      {List({OT("liga", 0), Reset(PLSTR("liga"))}), {}, "back to what it was"},
      {List({OT("liga", 0), VXT(1, 2)}), {}, "the last one wins over a tag"},
      {List({OT("smcp"), VXT(37, 0)}), {}, "also of an exclusive type"},
      {List({VXT(1, 3), VXT(37, 1), OT("liga"), OT("smcp", 0)}), {}, "and a tag over types"},
      {List({VXT(3, 8)}), {"38/1"}, "an old name for capitals"},
      {List({VXT(1, 20)}), {}, "needs a font with OpenType features"},
      {List({OT("cv01")}), {}, "the font lacks the tag"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(Brief(SomeFeatures().CopyNonDefault(*face, c.settings)), c.kept) << c.why;

  // Now the face has two tags of its own. cv01 has no type, so it can be kept only as a tag, and
  // it is placed behind the types even when it was set before them.
  const auto withTags =
      FixtureFace("Plain.ttf", {{Tag("GSUB"), SubstitutionTable({{Tag("cv01"), 2}, {Tag("init"), 0}})}});
  const Case ofTags[] = {
      {List({OT("cv01", 2), VXT(37, 1)}), {"37/1", "cv01=2"}, "tags come last"},
      {List({OT("cv01", 2), VXT(37, 1), OT("cv01", 0)}), {"37/1"}, "turned off again"},
      {List({OT("cv01", 2), Reset(PLSTR("cv01"))}), {}, "back to what it was"},
      {List({OT("init")}), {}, "only an engine knows which letters are the first"},
  };
  for (const Case& c : ofTags)
    EXPECT_EQ(Brief(SomeFeatures().CopyNonDefault(*withTags, c.settings)), c.kept) << c.why;
}

// "Number Spacing (6): Monospaced Numbers 0, Proportional Numbers 1, Default 4*"; a star marks the default.
std::vector<std::string> Described(const PLArray* features) {
  std::vector<std::string> texts;
  for (PLIndex i = 0; features && i < features->count(); ++i) {
    const auto* feature = features->at<PLDictionary>(i);
    // Takes the number where there is one and otherwise the tag or value, so that features with a
    // type and those with only a tag are written in the same form.
    const auto identify = [](const PLDictionary* dictionary, const PLString* numberKey, const PLString* key) {
      return Text(dictionary->contains(numberKey) ? dictionary->value(numberKey) : dictionary->value(key));
    };
    std::string text = Text(feature->value(kQLFontFeatureTypeNameKey)) + " (" +
                       identify(feature, kQLFontFeatureTypeIdentifierKey, kQLFontOpenTypeFeatureTag) + "):";
    const auto* selectors = feature->value<PLArray>(kQLFontFeatureTypeSelectorsKey);
    for (PLIndex n = 0; n < selectors->count(); ++n) {
      const auto* selector = selectors->at<PLDictionary>(n);
      text += (n ? ", " : " ") + Text(selector->value(kQLFontFeatureSelectorNameKey)) + ' ' +
              identify(selector, kQLFontFeatureSelectorIdentifierKey, kQLFontOpenTypeFeatureValue);
      if (selector->contains(kQLFontFeatureSelectorDefaultKey)) text += '*';
    }
    texts.push_back(text);
  }
  return texts;
}

TEST(FontFeatures, AreMadeOfTheTagsOfAFont) {
  const std::string table = SubstitutionTable({{Tag("aalt"), 2},
                                               {Tag("cv01"), 2},
                                               {Tag("dlig"), 0},
                                               {Tag("liga"), 0},
                                               {Tag("numr"), 0},
                                               {Tag("priv"), 0},
                                               {Tag("smcp"), 0},
                                               {Tag("ss01"), 0},
                                               {Tag("swsh"), 2}});
  const auto face = FixtureFace("Plain.ttf", {{Tag("GSUB"), table}});
  // The features that have a type, in the order of their numbers. Tags without one, here cv01,
  // numr and priv, are missing. The two variants of aalt become the selectors 1 and 2 beside the
  // default 0. Type 36 has no star, as swsh alone gives it no default.
  const std::vector<std::string> byType = {
      "All Typographic Features (0): On 0*",
      "Ligatures (1): Common Ligatures 2*, Rare Ligatures 4",
      "Alternates (17): No Alternates 0*, Alternate 1 1, Alternate 2 2",
      "Alternative Stylistic Sets (35): Stylistic Set 1 2",
      "Contextual Alternates (36): Swash Alternates 2",
      "Lower Case (37): Default 0*, Small Capitals 1",
  };
  EXPECT_EQ(Described(face->CopyFeatures(false)), byType);
  EXPECT_TRUE(face->HasFeature(1, 4));
  // The selector that turns a feature off counts as present although the list shows only the one
  // that turns it on.
  EXPECT_TRUE(face->HasFeature(1, 5)) << "rare ligatures off";
  EXPECT_FALSE(face->HasFeature(1, 18));
  EXPECT_FALSE(face->HasFeature(4, 2));
  auto all = byType;
  // With tags included, the features by type stay as they are and the others follow in ascending
  // order. swsh is there twice: as 36/2, which can only turn it on, and as a tag with a choice of
  // its two variants. A tag that nobody knows is named by itself in quotes.
  all.insert(all.end(), {"Character Variant 1 (cv01): Off 0*, 1 1, 2 2", "Numerators (numr): Off 0*, On 1",
                         "'priv' (priv): Off 0*, On 1", "Swash Alternates (swsh): Off 0*, 1 1, 2 2"});
  EXPECT_EQ(Described(PLAdopt(QLFontCopyFeatures(FontOf(face, 12)))), all);
  // A font without features gives null, so callers have to check before they count.
  EXPECT_EQ(QLFontCopyFeatures(FontOf(FixtureFace("Plain.ttf"), 12)), nullptr);

  // Only what changes something comes back: liga is on anyway and falls away. The types come last
  // one first, 1/4 before 37/1, and cv01 follows behind them.
  const auto settings = List({OT("smcp"), OT("liga"), OT("cv01", 2), VXT(1, 4)});
  const auto font = FontOf(face, 12, nullptr, {{kQLFontFeatureSettingsAttribute, settings.get()}});
  EXPECT_THAT(Brief(PLAdopt(QLFontCopyFeatureSettings(font))), ElementsAre("1/4", "37/1 smcp=1", "cv01=2"));
}

TEST(FontFeatures, HaveTheNamesThatTheirFontGivesThem) {
  // Numbers in the font's list of names: of the feature and of the first of two variants. 0 is none.
  const auto variant = [](int name, int firstVariant) {
    // The offset leads to the parameters of a character variant: format 0, the number of its name,
    // none for a tooltip or a sample text, two named variants, the name of the first, and no
    // characters. After the offset come the number of lookups, 1, and the index 0, which both
    // features share.
    return TableWriter().offset16(TableWriter().u16({0, name, 0, 0, 2, firstVariant, 0})).u16({1, 0});
  };
  // Glyph 2 has the alternates 3 and 4. These two variants are what the numbers in the parameters
  // have to agree with.
  const auto choice = TableWriter()
                          .u16({1})
                          .offset16(TableWriter().u16({1, 1, 2}))
                          .u16({1})
                          .offset16(TableWriter().u16({2, 3, 4}));
  const auto features = TableWriter()
                            .u16({2})
                            .u32(Tag("cv01"))
                            .offset16(variant(256, 257))
                            .u32(Tag("cv02"))
                            .offset16(variant(0, 0));
  const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({3, 0, 1}).offset16(choice));
  const auto layout =
      TableWriter().u16({1, 0}).offset16(TableWriter().u16({0})).offset16(features).offset16(lookups);
  const auto face = FixtureFace("Plain.ttf", {{Tag("GSUB"), BytesOf(layout)},
                                              {Tag("name"), NameTable({{kEnglish, 0, u"Copyright"},
                                                                       {kEnglish, 1, u"Plain"},
                                                                       {kEnglish, 256, u"Tails"},
                                                                       {kEnglish, 257, u"Short"},
                                                                       {kEnglish, 258, u"Long"}})}});
  // The names of variants are numbered in a row from the first one: 257 is "Short" and 258 "Long".
  // cv02 has 0 for its names, so it gets the library's "Character Variant 2" and plain numbers for
  // its variants.
  const auto list = face->CopyFeatures(true);
  EXPECT_THAT(Described(list),
              ElementsAre("All Typographic Features (0): On 0*", "Tails (cv01): Off 0*, Short 1, Long 2",
                          "Character Variant 2 (cv02): Off 0*, 1 1, 2 2"));
  // The parameters give no sample text, and then the key must be absent rather than hold an empty
  // text.
  EXPECT_FALSE(list->at<PLDictionary>(1)->contains(kQLFontFeatureSampleTextKey));
}

// Ligatures of which morph tables have the rare ones on by themselves, and an exclusive type.
TEST(FontFeatures, AreThoseOfAMorphTable) {
  // Pairs of a selector and the number of its name. The font has no texts for the numbers from 300
  // to 305, so "none" is printed for the names below.
  const TableWriter ligatures = TableWriter().u16({2, 300, 4, 301});
  const TableWriter cases = TableWriter().u16({0, 302, 1, 303});
  TableWriter feat;
  // The header has version 1.0 and two features. For each follow the type, the number of
  // selectors, the offset to them, the flags and the number of the name; 0x8000 marks type 37 as
  // exclusive.
  feat.u32(0x00010000).u16({2, 0}).u32(0);
  feat.u16({1, 2}).offset32(ligatures).u16({0, 304}).u16({37, 2}).offset32(cases).u16({0x8000, 305});
  TableWriter morx;
  // One chain of 28 bytes, 16 for its head and 12 for its one entry, and no subtables. The entry
  // ties 1/4 to flag 1. The chain's default flags are also 1, so 4 gets the star and 2 does not.
  // Type 37 has no entry, and its first selector is the default.
  morx.u16({2, 0}).u32(1).u32(1).u32(28).u32(1).u32(0).u16({1, 4}).u32(1).u32(0);
  const auto face = FixtureFace("Plain.ttf", {{Tag("feat"), BytesOf(feat)}, {Tag("morx"), BytesOf(morx)}});
  EXPECT_THAT(Described(face->CopyFeatures(true)),
              ElementsAre("none (1): none 2, none 4*", "none (37): none 0*, none 1"));
  // Four bytes are too few even for the header. The object then holds an empty list, while the
  // face answers with null, so the two have to be checked differently.
  const auto damaged = FixtureFace("Plain.ttf", {{Tag("feat"), "feat"}, {Tag("morx"), BytesOf(morx)}});
  EXPECT_EQ(TFontFeatures(*damaged, true).GetFeatures()->count(), 0);
  EXPECT_EQ(damaged->CopyFeatures(true), nullptr);
}

TEST(FontFeatures, ExpressTheLevelOfLigatures) {
  const auto face = FixtureFace("Plain.ttf");
  const auto settings = [&](LigatureSetting level) {
    return Brief(CreateFeatureSettingsForLigatureSetting(*face, level));
  };
  // This comes before the attribute is set, while the face still has no ligatures to express.
  EXPECT_THAT(settings(LigatureSetting::All), ElementsAre());
  // The features are put in by hand. From here on the levels are built from the selectors 0, 2, 4
  // and 22 of type 1: Required keeps 0 and turns the others off with the odd number after each,
  // All turns them on, and Default says nothing about them.
  face->Attributes().Set(PLSTR("KXQLFontFeaturesInternalAttribute"), SomeFeatures().GetFeatures());
  EXPECT_THAT(settings(LigatureSetting::Required), ElementsAre("1/0", "1/3", "1/5", "1/23"));
  EXPECT_THAT(settings(LigatureSetting::All), ElementsAre("1/0", "1/2", "1/4", "1/22"));
  EXPECT_THAT(settings(LigatureSetting::Default), ElementsAre("1/0"));
}

TEST(FontFeatures, KeepKerningThatIsAskedForBesideProportionalWidths) {
  // Measures "AV" at size 20, a pair that kerning brings closer together. With palt alone kerning
  // is left out, so asking for kern by its tag as well has to make the line narrower. The test
  // needs the named Noto font to be installed.
  const auto widthWith = [](const PLArray* settings) {
    const auto descriptor = PLAdopt(QLFontDescriptorCreateWithAttributes(
        PLDictionary::Make({{kQLFontNameAttribute, PLSTR("NotoSansCJKjp-Regular")},
                            {kQLFontFeatureSettingsAttribute, settings}})));
    const auto font = PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 20, nullptr));
    return LineOf(u"AV", InFont(font))->object.Width();
  };
  const auto proportional = CopyFeatureSettingForTag(PLSTR("palt"), 1);
  EXPECT_LT(widthWith(PLArray::Make({proportional, CopyFeatureSettingForTag(PLSTR("kern"), 1)})),
            widthWith(PLArray::Make({proportional})));
}

}  // namespace
