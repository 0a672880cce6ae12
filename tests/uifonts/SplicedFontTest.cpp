// Spliced fonts and their components, from dictionaries made by hand.
#include <gtest/gtest.h>
#include <quillet/QLFont.h>

#include "faces/FontAttributes.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"
#include "support/Lines.h"
#include "uifonts/spliced/SplicedFonts.h"
#include "uifonts/spliced/TSplicedFont.h"

namespace {

using Pairs = std::initializer_list<PLDictionary::Pair>;

TPLRef<PLNumber> Real(double value) { return PLNumber::Make(value); }

TPLRef<PLDictionary> Named(const char* name, Pairs more = {}) {
  const auto dictionary = PLMake<PLMutableDictionary>(PLDictionary::Make(more));
  dictionary->set(kFOFontNameKey, String(name));
  return dictionary;
}

TPLRef<PLDictionary> Splice(const char* name, const std::vector<TPLRef<PLDictionary>>& components,
                            Pairs more = {}) {
  const auto splice = PLMake<PLMutableDictionary>(Named(name, more));
  splice->set(kFOComponentsKey, PLArray::Make(components));
  return splice;
}

TPLRef<TSplicedFont> Spliced(const char* name, const std::vector<TPLRef<PLDictionary>>& components,
                             Pairs more = {}) {
  return TSplicedFont::Create(Splice(name, components, more));
}

std::string TypesOf(const TBaseFont* font) {
  std::string types;
  for (PLTypeRef component : *font->CopyCascadeList()) {
    const uint32_t type = BaseFontOf(PLCast<QLFontDescriptor>(component))->GetType();
    types += char(type >> 16);
  }
  return types;
}

std::vector<uint16_t> GlyphsIn(const TBaseFont* font, std::u16string_view text, long expectedCount) {
  std::vector<uint16_t> glyphs(text.size(), 0xAAAA);
  EXPECT_EQ(font->GetGlyphsForCharacters(text.data(), glyphs.data(), long(text.size())), expectedCount);
  return glyphs;
}

TEST(SpliceDictionary, MetricsGiveTraits) {
  const struct {
    const PLString* key;
    const char* value;
    std::optional<double> weight;
    double width, slant;
    uint32_t symbolic;
  } cases[] = {
      {kFOWeightClassKey, "w7", kQLFontWeightBold, 0, 0, kQLTraitBold},
      {kFOWeightClassKey, "w5.5", kQLFontWeightMedium + 0.1, 0, 0, 0},
      {kFOWeightClassKey, "W6", {}, 0, 0, kQLTraitBold},
      {kFOWeightClassKey, "w0", {}, 0, 0, 0},
      {kFOWidthClassKey, "3", {}, -0.2f, 0, kQLTraitCondensed},
      {kFOWidthClassKey, "11", {}, 0, 0, kQLTraitExpanded},
      {kFOItalicAngleKey, "18", {}, 0, 0.1, kQLTraitItalic},
      {kFOIsFixedPitchKey, "1", {}, 0, 0, kQLTraitMonospaced},
      {kFOTallTraitKey, "", {}, 0, 0, kQLTraitLooseLeading},
      {PLSTR("familyClass"), "2049", {}, 0, 0, 0x80000000},
  };
  for (const auto& [key, value, weight, width, slant, symbolic] : cases) {
    const TSplicedFontDict splice(
        Named("A", {{kFOFontMetricsKey, PLDictionary::Make({{key, String(value)}})}}));
    StyleValues values;
    uint32_t found = 0;
    splice.GetTraitsValuesFromMetrics(values, found);
    EXPECT_EQ(std::tie(values.weight, values.width, values.slant, found),
              std::tie(weight, width, slant, symbolic))
        << Text(key) << ' ' << value;
  }
}

TEST(SplicedFont, IsNamedAndMeasuredByItsDictionaryBeforeItsPrimaryComponent) {
  const auto name = [](const char* type, const char* text) {
    return PLDictionary::Make({{kFOTypeKey, String(type)}, {kFOStringKey, String(text)}});
  };
  const auto names = PLArray::Make({name("1", "Listed"), name("2", "First"), name("2", "Bold"), kPLNull});
  const auto metrics = PLDictionary::Make({{kFOUnitsPerEmKey, PLSTR("1000")},
                                           {kFOAscenderKey, Real(900)},
                                           {PLSTR("underlinePosition"), PLSTR("-512")}});
  const auto face = Spliced("Mine", {Named("DejaVuSans")},
                            {{kFOFontFamilyNameKey, PLSTR("My Family")},
                             {kFOFontNamesArrayKey, names},
                             {kFOFontMetricsKey, metrics}});
  const auto font = FontOf(face, 10), plain = DejaVuSans(10);
  EXPECT_EQ(Text(face->CopyName(kQLFontFamilyNameKey)), "My Family");
  EXPECT_EQ(Text(face->CopyName(kQLFontSubFamilyNameKey)), "Bold");
  EXPECT_EQ(Text(face->CopyName(kQLFontFullNameKey)), "DejaVu Sans");
  EXPECT_EQ(Text(face->CopyFontURL()), "file://system-synthetic-spliced-font#postscript-name=Mine");
  EXPECT_FALSE(face->IsInvisible());
  EXPECT_EQ(QLFontGetWeight(font), kQLFontWeightBold) << "from the style name";
  EXPECT_DOUBLE_EQ(QLFontGetAscent(font), 9);
  EXPECT_EQ(QLFontGetDescent(font), QLFontGetDescent(plain));
  EXPECT_DOUBLE_EQ(QLFontGetUnderlinePosition(font), -2.5);
}

TEST(SplicedFont, KeepsTheComponentsThatItCanFind) {
  const auto optical = Splice(".Nested", {Named("DejaVuSerif", {{kFOOpticalSize, Real(0)}})});
  const auto plainNested = Splice("DejaVuSansMono", {Named("DejaVuSerif")});
  const std::vector components{Named("Nowhere"), Named("DejaVuSans"), PLDictionary::Make({}), optical,
                               plainNested};
  EXPECT_EQ(TypesOf(Spliced("Shown", components)), "BSC");
  EXPECT_EQ(TypesOf(Spliced(".Hidden", components)), "TTST");
  EXPECT_FALSE(Spliced("Shown", {Named("Nowhere")}));
  EXPECT_FALSE(CreateSplicedFontFromStash(Named("Empty")));
}

TEST(SplicedFont, LaterComponentsShowWhatThePrimaryOneMayNot) {
  const auto face = Spliced(
      ".Mixed", {Named("DejaVuSans", {{kFOUnicodeCharSetKey, PLCharacterSet::MakeCharacters(u"abก")}}),
                 Named("DejaVuSerif"), Named(".ZRThai-Regular")});
  const auto line = LineOf(u"abcก", InFont(FontOf(face, 10)));
  std::string fonts;
  for (PLIndex i = 0; i < line->object.RunCount(); ++i)
    fonts += Text(line->object.RunAt(i).Font().GetBaseFont()->GetPostScriptName()) + ' ';
  EXPECT_EQ(fonts, ".Mixed DejaVuSerif .ZRThai-Regular ");
  EXPECT_TRUE(face->CopyCharacterSet()->containsAll(*PLCharacterSet::MakeCharacters(u"abcก")));
}

TEST(SplicedFont, OpticalComponentsServeTheirSizesAndInterpolateBetweenThem) {
  const auto component = [](const char* name, double size, double tracking, double leading) {
    return Named(name, {{kFOOpticalSize, Real(size)},
                        {kFOTrackingAmount, Real(tracking)},
                        {kFOComponentLeadingOverride, Real(leading)}});
  };
  const auto face =
      Spliced(".Sized", {component("DejaVuSerif", 28, -10, 100), component("DejaVuSans", 8, 30, 300)});
  const std::pair<double, const char*> cases[] = {
      {0, "DejaVuSans"}, {12, "DejaVuSans"}, {27.995, "DejaVuSerif"}, {100, "DejaVuSerif"}};
  for (const auto& [size, name] : cases)
    EXPECT_EQ(Text(face->GetOpticalSizeComponent(size)->GetPostScriptName()), name);
  EXPECT_FALSE(face->GetOpticalSizeComponent(-0.01));

  const auto font = FontOf(face->GetOpticalSizeComponent(13), 13);
  EXPECT_DOUBLE_EQ(QLFontGetLeading(font), 250 * 13 / 2048.0);
  EXPECT_EQ(BaseFontOf(font)->GetUnscaledTrackAmount(nullptr, 13, false, 2000), 40);
  EXPECT_DOUBLE_EQ(InterpolateOpticalValue(17, 5, 17, 0, 28, 1), 5);
  EXPECT_DOUBLE_EQ(InterpolateOpticalValue(22.5, 5, 17, 0, 28, 1), 3);
}

TEST(ComponentFont, ReplacesTheCharacterMapAdvancesAndMatrix) {
  // The count claims more records than there are.
  const char records[] =
      "\xFF\xFF\0\0\0\0\0\1"
      "A\0\0\0\7\0\0\0"
      "B\0\0\0\10\0\0\0"
      "B\0\0\0\11\0\0\0"
      "\0\xF6\1\0\1\1\0\0"
      "\1";
  const auto map = PLData::Copy(std::as_bytes(std::span(records)));
  const auto advances = PLDictionary::Make({{PLNumber::Make(7), PLNumber::Make(1024)}});
  const auto face = Spliced(
      "Own", {Named("DejaVuSans", {{kFOcmapOverrideKey, map},
                                   {kFOGlyphHAdvancesOverrideKey, advances},
                                   {kFOMatrixKey, PLArray::Make({Real(2), Real(0), Real(0), Real(1)})}})});
  EXPECT_EQ(GlyphsIn(face, u"xB😀", 3), (std::vector<uint16_t>{0, 8, 257, 0}));
  EXPECT_EQ(face->Primary().CharacterRangeCovered(u"xABy", 4), (PLRange{1, 2}));
  EXPECT_EQ(face->CopyCharacterSet()->count(), 3);
  const uint16_t glyphs[] = {7, 8};
  EXPECT_DOUBLE_EQ(
      QLFontGetAdvancesForGlyphs(FontOf(face, 10), kQLFontOrientationDefault, glyphs, nullptr, 2), 10);
}

TEST(ComponentFont, ADescriptorWithACharacterSetMatchesAFontLimitedToIt) {
  const auto match = [](const char* name) {
    const auto request =
        PLDictionary::Make({{kQLFontNameAttribute, String(name)},
                            {kQLFontCharacterSetAttribute, PLCharacterSet::MakeRange(u' ', u'A')}});
    return PLAdopt(QLFontCreateWithFontDescriptor(TPLBase_NEW<QLFontDescriptor>(request.get()), 10, nullptr));
  };
  const auto sans = match("DejaVuSans");
  EXPECT_EQ(GlyphsIn(BaseFontOf(sans), u"AB", 1), (std::vector<uint16_t>{36, 0}));
  EXPECT_FALSE(BaseFontOf(sans)->SupportsLanguages(Strings({"en"})));
  EXPECT_FALSE(BaseFontOf(sans)->Equal(*BaseFontOf(match("DejaVuSerif"))));
}

TEST(LazyComponentFont, AnswersFromItsDictionariesAndLooksForItsFileOnce) {
  std::vector<std::string> log;
  PLLogSetSink([&](PLLogLevel, const std::string& message) { log.push_back(message); });
  const auto face =
      Spliced(".Lazy", {Named("Nowhere", {{kFOUnicodeRangeKey, PLCharacterSet::MakeRange(u'a', u'z')}})},
              {{kFOHasVariationsKey, kPLBooleanTrue}});
  const TBaseFont& lazy = face->Primary();
  EXPECT_EQ(lazy.CharactersCovered(u"AB", 2, nullptr), 0);
  EXPECT_TRUE(lazy.HasTable(Tag("trak")));
  EXPECT_FALSE(lazy.HasTable(Tag("COLR")) || lazy.CopyTable(Tag("CBLC")) || lazy.CopyTable(Tag("CBDT")));
  EXPECT_TRUE(log.empty());

  EXPECT_EQ(lazy.CharactersCovered(u"ab", 2, nullptr), 0);
  EXPECT_FALSE(lazy.CopyCharacterSet() || lazy.CopyTable(Tag("head")) || lazy.CopyFontURL());
  EXPECT_EQ(
      log, std::vector<std::string>{"TTenuousComponentFont: Unable to substantiate font with name: Nowhere"});
}

TEST(LazyComponentFont, StandsOnTheOpticalSizeAxisOfItsFont) {
  XTSetFontFolders({TEST_FONTS});
  const auto face =
      Spliced(".Axis", {Named("Optical-Regular", {{kFOOpticalSize, Real(0)}})},
              {{kFOHasVariationsKey, kPLBooleanTrue}, {kFOHasOpticalSizeAxisKey, kPLBooleanTrue}});
  const auto axis = face->Primary().CopyOpticalSizeAxis();
  ASSERT_TRUE(axis);
  const auto drawnAt = [](const TBaseFont* font) {
    const auto variation = CreateVariationDictFromGraphicsFont(font->GetInitializedGraphicsFont());
    return PLDoubleOf(OpticalSizeIn(AddDefaultsToVariation(font->CopyVariationAxes(), variation)));
  };
  EXPECT_EQ(drawnAt(&face->Primary()), AxisNumber(axis, kQLFontVariationAxisMinimumValueKey));
  const auto font = FontOf(&face->Primary(), 20);
  EXPECT_EQ(BaseFontOf(font)->GetType(), Tag("TTFD"));
  EXPECT_EQ(drawnAt(BaseFontOf(font)), 20);
}

}  // namespace
