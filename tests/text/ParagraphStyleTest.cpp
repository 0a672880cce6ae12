/*
 * Checks paragraph styles and text tabs through their public functions. A style is made from a
 * list of settings, each a specifier, a size and a pointer to the value, and is read back one
 * specifier at a time with the size of the receiving variable. The tests cover the defaults, which
 * settings are taken or ignored, and how equality, hashes and descriptions follow from the values.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/plinth/PLNumber.h"
#include "support/Objects.h"
#include "text/TParagraphStyle.h"
#include "text/TTextTab.h"

using Specifier = QLParagraphStyleSpecifier;
using Style = TPLRef<QLParagraphStyle>;

namespace {

Style StyleWith(std::initializer_list<QLParagraphStyleSetting> settings) {
  return PLAdopt(QLParagraphStyleCreate(settings.begin(), settings.size()));
}

// The size passed is that of Value, so the type has to suit the specifier: a length must be read
// as a double. If reading fails, the test is marked as failed and a zero value comes back.
template <class Value>
Value Get(const Style& style, Specifier specifier) {
  Value value{};
  EXPECT_TRUE(QLParagraphStyleGetValueForSpecifier(style, specifier, sizeof value, &value));
  return value;
}

std::string DescriptionOf(const Style& style) { return style->object.DebugDescription()->utf8(); }

TEST(ParagraphStyle, IsNaturalAtFirst) {
  const Style style = StyleWith({});
  EXPECT_EQ(Get<QLTextAlignment>(style, Specifier::Alignment), QLTextAlignment::Natural);
  EXPECT_EQ(Get<QLWritingDirection>(style, Specifier::BaseWritingDirection), QLWritingDirection::Natural);
  EXPECT_EQ(Get<double>(style, Specifier::MaximumLineSpacing), 10'000'000);
  const auto* stops = Get<PLArrayRef>(style, Specifier::TabStops);
  ASSERT_EQ(stops->count(), 12);
  EXPECT_EQ(QLTextTabGetLocation(stops->at<QLTextTab>(11)), 336);
  // Compares just the beginning, which is why the expected text breaks off within a word.
  EXPECT_EQ(DescriptionOf(style).substr(0, 91),
            "base writing direction = natural, alignment = natural, line break mode = word wrapping, def");
  EXPECT_NE(DescriptionOf(style).find("336L"), std::string::npos);
}

TEST(ParagraphStyle, GivesItsLengthsBack) {
  const Specifier lengths[] = {
      Specifier::FirstLineHeadIndent, Specifier::HeadIndent,         Specifier::TailIndent,
      Specifier::DefaultTabInterval,  Specifier::LineHeightMultiple, Specifier::MaximumLineHeight,
      Specifier::MinimumLineHeight,   Specifier::ParagraphSpacing,   Specifier::ParagraphSpacingBefore,
      Specifier::MaximumLineSpacing,  Specifier::MinimumLineSpacing, Specifier::LineSpacingAdjustment,
  };
  std::vector<QLParagraphStyleSetting> settings;
  std::vector<double> values;
  // Adding the specifier's number makes each value different, so a length stored in the wrong
  // place would be noticed.
  for (const Specifier specifier : lengths) values.push_back(int(specifier) + 0.25);
  // The settings point into the vector of values, so that one is filled completely first; growing
  // it later could move its elements and leave the pointers dangling.
  for (size_t i = 0; i < values.size(); ++i) settings.push_back({lengths[i], sizeof(double), &values[i]});
  const Style style = PLAdopt(QLParagraphStyleCreate(settings.data(), settings.size()));
  for (size_t i = 0; i < values.size(); ++i) EXPECT_EQ(Get<double>(style, lengths[i]), values[i]);
  EXPECT_EQ(Get<double>(style, Specifier::LineSpacing), values[10]) << "another name of the minimum";

  const Style copy = PLAdopt(QLParagraphStyleCreateCopy(style));
  EXPECT_TRUE(PLEqual(copy, style));
  EXPECT_EQ(PLHash(copy), PLHash(style));
  EXPECT_FALSE(PLEqual(copy, StyleWith({})));
}

TEST(ParagraphStyle, TakesOnlySettingsOfTheRightSize) {
  const float indent = 12.5;
  const auto alignment = QLTextAlignment::Right;
  const PLArray* noStops = nullptr;
  const auto past = Specifier(18);
  // A float is accepted for a length and widened, and 12.5 is exact in both types. A size of 2, a
  // null pointer to a value and an unknown specifier are skipped, leaving the defaults. A null
  // array of tab stops is a real value, however, and replaces the default stops. The second
  // alignment has the wrong size, so the first one stays.
  const Style style = StyleWith({{Specifier::FirstLineHeadIndent, sizeof indent, &indent},
                                 {Specifier::HeadIndent, 2, &indent},
                                 {Specifier::TailIndent, sizeof(double), nullptr},
                                 {Specifier::TabStops, sizeof noStops, &noStops},
                                 {Specifier::Alignment, sizeof alignment, &alignment},
                                 {Specifier::Alignment, sizeof indent, &indent},
                                 {past, sizeof indent, &indent}});
  EXPECT_EQ(Get<double>(style, Specifier::FirstLineHeadIndent), 12.5);
  EXPECT_EQ(Get<double>(style, Specifier::HeadIndent), 0);
  EXPECT_EQ(Get<double>(style, Specifier::TailIndent), 0);
  EXPECT_EQ(Get<QLTextAlignment>(style, Specifier::Alignment), QLTextAlignment::Right);
  EXPECT_EQ(Get<PLArrayRef>(style, Specifier::TabStops), nullptr);

  double buffer = 3;
  // Reading is stricter than setting: 4 bytes are enough to give a length but not to receive one.
  // A call that fails leaves the buffer as it was.
  EXPECT_FALSE(QLParagraphStyleGetValueForSpecifier(style, Specifier::HeadIndent, 4, &buffer));
  EXPECT_FALSE(QLParagraphStyleGetValueForSpecifier(style, past, sizeof buffer, &buffer));
  EXPECT_FALSE(QLParagraphStyleGetValueForSpecifier(nullptr, Specifier::HeadIndent, 8, &buffer));
  EXPECT_EQ(buffer, 3);
}

TEST(ParagraphStyle, IsAnObjectWhateverItsLengths) {
  const double odd[] = {NAN, INFINITY, -1e300};
  for (const double& indent : odd) {
    const Style style = StyleWith({{Specifier::HeadIndent, sizeof indent, &indent}});
    // The indent has no part in the hash, so even NaN gives the hash of the default style. Unequal
    // styles may share a hash, equal ones must.
    EXPECT_EQ(PLHash(style), PLHash(StyleWith({})));
    // NaN isn't equal to itself under ==, yet two styles holding it must be, or such a style could
    // not be found again in a collection.
    EXPECT_TRUE(PLEqual(style, StyleWith({{Specifier::HeadIndent, sizeof indent, &indent}})));
  }
  const uint8_t unknown = 9;
  // A value without a name is described by its number.
  EXPECT_NE(DescriptionOf(StyleWith({{Specifier::Alignment, 1, &unknown}})).find("alignment = 9"),
            std::string::npos);
}

TEST(ParagraphStyle, KnowsWhoseCompositionItHas) {
  const Style style = StyleWith({});
  EXPECT_EQ(QLParagraphStyleGetCompositionLanguage(style), QLCompositionLanguage::Unset);
  // Changes the existing style in place, unlike the settings, which are given at creation.
  QLParagraphStyleSetCompositionLanguage(style, QLCompositionLanguage::Japanese);
  EXPECT_EQ(QLParagraphStyleGetCompositionLanguage(style), QLCompositionLanguage::Japanese);
  EXPECT_NE(DescriptionOf(style).find("composition language = Japanese"), std::string::npos);
  // Without a style the answer is Off, while a style that was never given a language says Unset.
  EXPECT_EQ(QLParagraphStyleGetCompositionLanguage(nullptr), QLCompositionLanguage::Off);
  EXPECT_EQ(QLParagraphStyleGetCompositionLanguageForLanguage(PLSTR("zh-Hant-TW")),
            QLCompositionLanguage::TraditionalChinese);
  EXPECT_EQ(QLParagraphStyleGetCompositionLanguageForLanguage(PLSTR("fr")), QLCompositionLanguage::Off);
}

TEST(TextTab, HasALocationAnAlignmentAndOptions) {
  const auto none = PLDictionary::Make({});
  const auto point = PLDictionary::Make({{kQLTabColumnTerminatorsAttributeName, PLSTR(".")}});
  const auto tab = [](QLTextAlignment alignment, const PLDictionary* options) {
    return PLAdopt(QLTextTabCreate(alignment, 72, options));
  };
  const auto right = tab(QLTextAlignment::Right, none), column = tab(QLTextAlignment::Right, point);
  // The description is the location and a letter for the alignment. Empty options add nothing to
  // it, others are appended.
  EXPECT_EQ(Text(right->object.DebugDescription()), "72R");
  EXPECT_EQ(Text(tab(QLTextAlignment::Natural, nullptr)->object.DebugDescription()), "72N");
  EXPECT_EQ(Text(column->object.DebugDescription()), "72R" + Text(point));
  EXPECT_EQ(QLTextTabGetOptions(column), point.get());
  // Options are compared by content, so two separate empty dictionaries are equal. None at all is
  // a different case.
  EXPECT_TRUE(PLEqual(right, tab(QLTextAlignment::Right, PLDictionary::Make({}))));
  EXPECT_FALSE(PLEqual(right, tab(QLTextAlignment::Right, nullptr))) << "no options are not empty ones";
  EXPECT_FALSE(PLEqual(right, column));
  // An alignment outside the known values gives no tab, and a null tab has location 0.
  EXPECT_EQ(QLTextTabCreate(QLTextAlignment(5), 72, nullptr), nullptr);
  EXPECT_EQ(QLTextTabGetLocation(nullptr), 0);
}

}  // namespace
