#include <gtest/gtest.h>

#include "core/TCharStreamPLString.h"
#include "faces/FontAttributes.h"
#include "faces/features/TFontFeatures.h"
#include "platform/tracery/DRColor.h"
#include "support/Fonts.h"
#include "text/StringAttributes.h"
#include "text/TAttributes.h"
#include "text/TRunDelegate.h"
#include "text/TTextTab.h"

namespace {

using Pairs = std::initializer_list<PLDictionary::Pair>;
using Font = TPLRef<QLFont>;

TPLRef<PLNumber> Number(double value) { return PLNumber::Make(value); }
Font Named(const PLString* name, const DRAffineTransform* matrix = nullptr) {
  return PLAdopt(QLFontCreateWithName(name, 12, matrix));
}
const QLFont* Plain() {
  static const QLFont* const font = Named(PLSTR("NotoSans-Regular")).detach();
  return font;
}

TAttributes Parsed(const PLDictionary* dictionary, const PLString* text = PLSTR("")) {
  const TCharStreamPLString stream(text, nullptr);
  return TAttributes(dictionary, &stream, {0, text->length()}, false);
}
TAttributes Parsed(Pairs attributes, const PLString* text = PLSTR("")) {
  const auto dictionary = PLMake<PLMutableDictionary>(PLDictionary::Make(attributes).get());
  dictionary->add(kQLFontAttributeName, Plain());
  return Parsed(dictionary, text);
}

// "10/1" for each feature that the font was asked for.
std::string FeaturesOf(const TAttributes& attributes) {
  std::string features;
  const auto settings = attributes.Font().CopyAttribute(kIDFeatureSettings, kQLFontFeatureSettingsAttribute);
  const auto* list = PLCast<PLArray>(settings.get());
  for (PLIndex i = 0; list && i < list->count(); ++i) {
    const auto* setting = PLCast<PLDictionary>(list->at(i));
    features += (features.empty() ? "" : " ") + std::to_string(FeatureTypeOf(setting).value_or(0)) + "/" +
                std::to_string(FeatureSelectorOf(setting).value_or(0));
  }
  return features;
}

TEST(Attributes, NoteWhatTextHas) {
  using A = TAttributes;
  const QLRunDelegateCallbacks callbacks{};
  const auto delegate = PLAdopt(QLRunDelegateCreate(&callbacks, nullptr));
  const struct {
    const PLString* name;
    TPLRef<const PLObject> value;
    int drawing, decoration, presence;
  } cases[] = {
      {kQLUnderlineStyleAttributeName, Number(0x201), 0, A::kHasUnderline, 0},
      {kQLUnderlineStyleAttributeName, Number(0x200), 0, 0, 0},  // a pattern without a line
      {kQLStrikethroughStyleAttributeName, PLShare(PLSTR("1")), 0, A::kHasStrikethrough, 0},
      {kQLStrokeWidthAttributeName, Number(0), A::kHasStrokeWidth, 0, 0},
      {kQLStrokeWidthAttributeName, PLDictionary::Make({}), 0, 0, 0},
      {kKXShadowAttributeName, PLShare(PLSTR("shadow")), A::kHasShadow, 0, 0},
      {kKXBackgroundColorAttributeName, PLMake<DRColor>(1, 0, 0, 1), 0, A::kHasBackgroundColor, 0},
      {kKXBackgroundColorAttributeName, PLShare(PLSTR("#f00")), 0, 0, 0},
      {kQLForegroundColorAttributeName, PLMake<DRColor>(1, 0, 0, 1), A::kHasForegroundColor, 0, 0},
      {kQLForegroundColorAttributeName, PLShare(PLSTR("#f00")), 0, 0, 0},
      {kQLAdaptiveImageProviderAttributeName, Number(1), 0, 0, 0},
      {kQLForegroundColorFromContextAttributeName, Number(1), A::kForegroundFromContext, 0, 0},
      {kQLForegroundColorFromContextAttributeName, Number(0), 0, 0, 0},
      {kQLTrackingAttributeName, Number(0), 0, 0, 0},
      {kQLTrackingAttributeName, Number(INFINITY), 0, 0, 0},
      {kQLTrackingAttributeName, Number(-0.5), 0, 0, A::kChangesSpacing},
      {kQLRunDelegateAttributeName, delegate, 0, 0, A::kHasRunDelegate},
      {kQLRunDelegateAttributeName, Number(1), 0, 0, 0},
      {kQLImposedGlyphAttributeName, Number(7), 0, 0, A::kHasImposedGlyph},
      {kQLImposedGlyphAttributeName, PLShare(PLSTR("7")), 0, 0, 0},
      {kQLTextScaleAttributeName, PLString::MakeASCII("KXTextScaleSecondary"), 0, 0, A::kSecondaryTextScale},
      {kQLTextScaleAttributeName, PLShare(PLSTR("Secondary")), 0, 0, 0},
      {kQLRubyAnnotationAttributeName, Number(1), 0, 0, A::kHasRuby},
      {PLSTR("unknown"), Number(1), 0, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Text(c.name) + " = " + Text(c.value));
    const TAttributes attributes = Parsed({{c.name, c.value.get()}});
    EXPECT_EQ(attributes.drawing, c.drawing);
    EXPECT_EQ(attributes.decoration, c.decoration);
    EXPECT_EQ(attributes.presence, c.presence);
  }
}

TEST(Attributes, HaveAFontInAnyCase) {
  const DRColor* const red = DRColorGetBlack();
  const auto noFont = PLDictionary::Make({{kQLForegroundColorAttributeName, red}});
  const auto wrongFont = PLDictionary::Make({{kQLFontAttributeName, PLSTR("Noto Sans")}});
  const TAttributes none = Parsed(nullptr), colored = Parsed(noFont), wrong = Parsed(wrongFont);
  ASSERT_NE(none.FontObject(), nullptr);
  EXPECT_EQ(colored.FontObject(), none.FontObject());
  EXPECT_EQ(wrong.FontObject(), none.FontObject());
  EXPECT_EQ(colored.foregroundColor, red);
  for (const TAttributes* attributes : {&none, &colored, &wrong})
    EXPECT_EQ(attributes->GetDictionary()->value(kQLFontAttributeName), none.FontObject());
  EXPECT_EQ(colored.GetDictionary()->count(), 2);
  EXPECT_FALSE(noFont->contains(kQLFontAttributeName)) << "the client's own";
}

// Of two names for one thing the library's own wins, in whatever order they come.
TEST(Attributes, PreferTheirOwnNames) {
  const auto one = Number(1), two = Number(2);
  const auto red = PLMake<DRColor>(1, 0, 0, 1), blue = PLMake<DRColor>(0, 0, 1, 1);
  for (const TAttributes& attributes : {Parsed({{kQLBaselineOffsetAttributeName, one},
                                                {kKXBaselineOffsetAttributeName, two},
                                                {kQLForegroundColorAttributeName, red},
                                                {kKXColorAttributeName, blue}}),
                                        Parsed({{kKXBaselineOffsetAttributeName, two},
                                                {kQLBaselineOffsetAttributeName, one},
                                                {kKXColorAttributeName, blue},
                                                {kQLForegroundColorAttributeName, red}})}) {
    EXPECT_EQ(attributes.rareData->baselineOffset, 1);
    EXPECT_EQ(attributes.foregroundColor, red);
  }
  const auto noColor = PLSTR("#f00");
  const TAttributes attributes = Parsed({{kQLForegroundColorAttributeName, noColor},
                                         {kKXColorAttributeName, blue},
                                         {kQLUnderlineColorAttributeName, noColor},
                                         {kKXUnderlineColorAttributeName, red},
                                         {kQLStrikethroughColorAttributeName, noColor}});
  EXPECT_EQ(attributes.foregroundColor, blue);
  EXPECT_EQ(attributes.GetDecorationColor(QLLineDecorationType::Underline), red);
  EXPECT_EQ(attributes.GetDecorationColor(QLLineDecorationType::Strikethrough), blue);
}

TEST(Attributes, ChooseFeaturesOfTheFont) {
  const auto n = [](double value) { return Number(value); };
  const struct {
    const PLString* name;
    TPLRef<PLNumber> value;
    TPLRef<PLNumber> tracking;
    const char* features;
  } cases[] = {
      {kQLLigatureAttributeName, n(0), n(0), "1/3"},      {kQLLigatureAttributeName, n(1), n(0), ""},
      {kQLLigatureAttributeName, n(1), n(2), ""},     // asked for
      {kQLLanguageAttributeName, n(1), n(2), "1/3"},  // not asked for
      {kQLLanguageAttributeName, n(1), n(0), ""},         {kQLSuperscriptAttributeName, n(1), n(0), "10/1"},
      {kQLSuperscriptAttributeName, n(-3), n(0), "10/2"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Text(c.name) + " = " + Text(c.value) + ", tracking " + Text(c.tracking));
    const TAttributes attributes = Parsed({{c.name, c.value}, {kQLTrackingAttributeName, c.tracking}});
    EXPECT_EQ(FeaturesOf(attributes), c.features);
    EXPECT_EQ(attributes.OriginalFont(), Plain()) << "what the client gave";
    EXPECT_EQ(attributes.GetDictionary()->value(kQLFontAttributeName), attributes.FontObject());

    const Font bold = Named(PLSTR("NotoSans-Bold"));
    const TAttributes inBold(attributes, bold);
    EXPECT_EQ(FeaturesOf(inBold), c.features) << "in another font as well";
    EXPECT_EQ(Text(inBold.Font().GetBaseFont()->GetPostScriptName()), "NotoSans-Bold");
    EXPECT_EQ(inBold.GetDictionary()->value(kQLFontAttributeName), inBold.FontObject());
  }
  const Font dejaVu = Named(PLSTR("DejaVuSans"));
  EXPECT_EQ(FeaturesOf(Parsed({{kQLFontAttributeName, dejaVu}, {kQLLigatureAttributeName, n(7)}})),
            "1/22 1/4")
      << "all ligatures, of which the usual ones are on anyway";
}

TEST(Attributes, NameTheFontThatStandsInForOneWithAFixedAdvance) {
  const Font inCells = FontOf(BaseFontOf(Plain()), 12, nullptr, {{kQLFontFixedAdvanceAttribute, Number(8)}});
  const Font fallback = Named(PLSTR("DejaVuSans"));
  const TAttributes attributes(Parsed({{kQLFontAttributeName, inCells}}), fallback);
  EXPECT_EQ(attributes.GetDictionary()->value(kQLFontAttributeName), fallback.get());
}

// Fonts keep their metrics and shaping data, so equal text had better have the same one.
TEST(Attributes, ShareFontsAndLanguages) {
  const auto two = Number(2);
  const auto parse = [&](const PLString* name, PLTypeRef value) {
    return Parsed({{name, value}, {kQLLanguageAttributeName, PLString::MakeASCII("iw_IL").get()}});
  };
  for (const auto& [name, value] : {std::pair<PLStringRef, PLTypeRef>{kQLTrackingAttributeName, two},
                                    {kQLLigatureAttributeName, two},
                                    {kQLVerticalFormsAttributeName, kPLBooleanTrue}}) {
    const TAttributes one = parse(name, value), other = parse(name, value);
    EXPECT_EQ(one.FontObject(), other.FontObject()) << Text(name);
    EXPECT_EQ(one.language, other.language);
    EXPECT_EQ(Text(one.language), "he-IL");
  }
}

TEST(Attributes, TurnVerticalTextOnce) {
  const DRAffineTransform skew{2, 0, 0.5, 1, 0, 0};
  const Font skewed = Named(PLSTR("NotoSans-Regular"), &skew);
  EXPECT_EQ(Parsed({{kQLFontAttributeName, skewed}}).textMatrix, skew);
  EXPECT_EQ(Parsed(Pairs{}).textMatrix, std::nullopt);

  const TAttributes vertical =
      Parsed({{kQLFontAttributeName, skewed}, {kQLVerticalFormsAttributeName, kPLBooleanTrue}});
  EXPECT_TRUE(vertical.Font().IsVertical());
  EXPECT_EQ(vertical.textMatrix, (DRAffineTransform{0, 1, -2, 0.5, 0, 0}));
  const TAttributes other(vertical, Plain());
  EXPECT_TRUE(other.Font().IsVertical());
  EXPECT_EQ(other.textMatrix, vertical.textMatrix);

  TAttributes turned = Parsed(Pairs{});
  turned.SetVerticalFont(TAttributes::VerticalCopyOf(Plain()));
  EXPECT_EQ(turned.textMatrix, (DRAffineTransform{0, 1, -1, 0, 0, 0}));
  EXPECT_TRUE(turned.verticalForms && turned.OriginalFont()->object.IsVertical());
}

TEST(Attributes, SetDigitsSideBySide) {
  const struct {
    const PLString* text;
    double wanted;
    int count;
  } cases[] = {
      {PLSTR("12"), 2, 2}, {PLSTR("12a"), 3, 1}, {PLSTR("12a"), 2, 2}, {PLSTR("12"), 3, 2},
      {PLSTR("12"), 5, 0}, {PLSTR("12"), 0, 0},  {PLSTR("𝟏𝟐"), 3, 2},  {PLSTR("٣٤"), 4, 2},
  };
  const Font font = Named(PLSTR("NotoSansCJKjp-Regular"));
  const auto tracking = Number(3);
  for (const auto& [text, wanted, count] : cases) {
    SCOPED_TRACE(Text(text) + " " + std::to_string(wanted));
    const auto number = Number(wanted);
    const TAttributes attributes = Parsed({{kQLFontAttributeName, font},
                                           {kQLHorizontalInVerticalFormsAttributeName, number},
                                           {kQLVerticalFormsAttributeName, kPLBooleanTrue},
                                           {kQLTrackingAttributeName, tracking}},
                                          text);
    EXPECT_EQ(attributes.rareData->digitCount, count);
    const bool isNarrow = count == 2;  // the font has half widths, not narrower ones
    EXPECT_EQ(attributes.Has(TAttributes::kHorizontalInVertical), isNarrow);
    EXPECT_EQ(attributes.GetDictionary()->contains(kQLTrackingAttributeName), !isNarrow);
    EXPECT_EQ(attributes.ParsedDictionary()->value(kQLTrackingAttributeName), tracking.get());
  }
}

TEST(Attributes, SayHowGlyphsAreKerned) {
  const auto zero = Number(0), two = Number(2), three = Number(3);
  const QLRunDelegateCallbacks callbacks{};
  const auto delegate = PLAdopt(QLRunDelegateCreate(&callbacks, nullptr));
  const struct {
    TAttributes attributes;
    bool keepsFontKerning, isTracking;
    double amount;
  } cases[] = {
      {Parsed(Pairs{}), true, false, 0},
      {Parsed({{kQLKernAttributeName, two}}), true, false, 2},
      {Parsed({{kQLKernAttributeName, zero}}), false, false, 0},
      {Parsed({{kQLKernAttributeName, zero}, {kQLTrackingAttributeName, three}}), false, true, 3},
      {Parsed({{kQLTrackingAttributeName, zero}}), true, true, 0},
      {Parsed({{kQLRunDelegateAttributeName, delegate}}), false, false, 0},
  };
  for (const auto& c : cases) {
    double amount = -1;
    bool isTracking = false;
    EXPECT_EQ(c.attributes.GetKernSetting(&amount, &isTracking), c.keepsFontKerning);
    EXPECT_EQ(amount, c.amount);
    EXPECT_EQ(isTracking, c.isTracking);
  }
}

TEST(Attributes, FindTheNextTabStop) {
  const auto style = [](std::initializer_list<double> locations, double interval) {
    const auto stops = PLMake<PLMutableArray>();
    for (const double location : locations)
      stops->append(PLAdopt(QLTextTabCreate(QLTextAlignment::Right, location, nullptr)).get());
    const PLArray* array = stops;
    const QLParagraphStyleSetting settings[] = {
        {QLParagraphStyleSpecifier::TabStops, sizeof array, &array},
        {QLParagraphStyleSpecifier::DefaultTabInterval, sizeof interval, &interval}};
    return PLAdopt(QLParagraphStyleCreate(settings, 2));
  };
  const auto listed = style({100, 200}, 50), endless = style({}, 36), few = style({100}, 0),
             backwards = style({}, -10);
  const auto plain = PLAdopt(QLParagraphStyleCreate(nullptr, 0));
  constexpr auto kLeft = QLTextAlignment::Left, kRight = QLTextAlignment::Right,
                 kNatural = QLTextAlignment::Natural;
  const struct {
    const QLParagraphStyle* style;
    double location;
    double stop;  // -1: none
    QLTextAlignment alignment;
  } cases[] = {
      {nullptr, 0, 28, kNatural},   {nullptr, 30, 56, kNatural},       {nullptr, 336, -1, kNatural},
      {plain, 30, 56, kNatural},    {listed, 150, 200, kRight},        {listed, 250, 300, kNatural},
      {listed, 199.9, 200, kRight}, {listed, 199.9999, 200, kNatural},  // too near to the listed one
      {listed, 300, 350, kNatural}, {endless, 36, 72, kNatural},       {few, 99, 100, kRight},
      {few, 100, -1, kLeft},        {backwards, 5, -1, kLeft},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.location);
    const TAttributes attributes =
        c.style ? Parsed({{kQLParagraphStyleAttributeName, c.style}}) : Parsed(Pairs{});
    TTextTab tab;
    EXPECT_EQ(attributes.GetTabStopForLocation(c.location, &tab), c.stop >= 0);
    if (c.stop < 0) continue;
    EXPECT_DOUBLE_EQ(tab.location, c.stop);
    EXPECT_EQ(tab.alignment, c.alignment);
  }
}

TEST(Attributes, PlaceBaselines) {
  const auto one = Number(1), two = Number(2);
  const auto info = PLDictionary::Make({{kQLBaselineClassHanging, one}, {PLSTR("unknown"), two}});
  const auto reference =
      PLDictionary::Make({{kQLBaselineReferenceFont, Plain()}, {kQLBaselineClassMath, two}});
  const TAttributes attributes = Parsed({{kQLBaselineClassAttributeName, kQLBaselineClassIdeographicHigh},
                                         {kQLBaselineInfoAttributeName, info},
                                         {kQLBaselineReferenceInfoAttributeName, reference}});
  const TBaselineAttributes& baseline = *attributes.baseline;
  EXPECT_EQ(baseline.baselineClass, 5);
  EXPECT_TRUE(baseline.info[3].isSet && baseline.info[3].value == 1);
  EXPECT_TRUE(baseline.referenceInfo[4].isSet && baseline.referenceInfo[4].value == 2);
  EXPECT_FALSE(baseline.info[0].isSet || baseline.referenceInfo[3].isSet);
  EXPECT_EQ(baseline.referenceFont, Plain());
  EXPECT_EQ(Parsed({{kQLBaselineClassAttributeName, one}, {kQLBaselineInfoAttributeName, one}}).baseline,
            nullptr);
}

TEST(Attributes, TakeOverridesForDrawing) {
  const DRColor* const red = DRColorGetBlack();
  const auto blue = PLMake<DRColor>(0, 0, 1, 1);
  const auto one = Number(1), dots = Number(0x100);
  const TAttributes attributes = Parsed({{kQLForegroundColorAttributeName, red},
                                         {kKXBackgroundColorAttributeName, red},
                                         {kQLUnderlineStyleAttributeName, one},
                                         {kQLStrikethroughStyleAttributeName, one}});
  EXPECT_EQ(attributes.GetDecorationColor(QLLineDecorationType::Underline), red);

  const auto overrides = PLDictionary::Make({{kKXColorAttributeName, kPLNull},
                                             {kKXBackgroundColorAttributeName, kPLNull},
                                             {kQLUnderlineStyleAttributeName, kPLNull},
                                             {kQLStrikethroughStyleAttributeName, dots},
                                             {kQLStrikethroughColorAttributeName, blue}});
  const TAttributes drawn(attributes, overrides);
  EXPECT_EQ(drawn.drawing, 0);
  EXPECT_EQ(drawn.foregroundColor, nullptr);
  EXPECT_EQ(drawn.decoration, TAttributes::kHasStrikethrough);
  EXPECT_EQ(drawn.rareData->decorationStyles[0], 0);
  EXPECT_EQ(drawn.rareData->decorationStyles[1], 0x100);
  EXPECT_EQ(drawn.GetDecorationColor(QLLineDecorationType::Strikethrough), blue);
  EXPECT_FALSE(drawn.GetDictionary()->contains(kKXBackgroundColorAttributeName));

  EXPECT_EQ(attributes.rareData->decorationStyles[0], 1) << "the copy has its own";
  EXPECT_TRUE(attributes.GetDictionary()->contains(kKXBackgroundColorAttributeName));
}

}  // namespace
