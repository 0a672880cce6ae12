/*
 * Checks how fonts come into being from names, descriptors, graphics fonts and tokens, and what
 * they keep of the size, matrix and attributes they were given. The tests of the Fonts fixture set
 * the font folder first, then make fonts through its helpers and read them back through the public
 * calls or the object inside. A font leads to a descriptor and a descriptor back to a font, which
 * the middle tests follow in both directions before they turn to equality and hashing. The last
 * ones share fonts between threads, take away file descriptors and pass null.
 */
#include <gmock/gmock.h>
#include <quillet/QLFontManager.h>
#include <quillet/QLSettings.h>

#include <array>
#include <barrier>
#include <filesystem>
#include <thread>

#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "fonts/FontMaker.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/system/Folders.h"
#include "support/FileDescriptors.h"
#include "support/Lines.h"

namespace {

using Font = TPLRef<QLFont>;
using Descriptor = TPLRef<QLFontDescriptor>;

TPLRef<PLNumber> Number(double value) { return PLNumber::Make(value); }

// The folders are set again before each test. The FontsOfAProcess tests do without this fixture
// and ask for DejaVu fonts instead.
class Fonts : public testing::Test {
 protected:
  void SetUp() override { XTSetFontFolders({TEST_FONTS}); }

  static Font Named(const char* name, double size = 12, const DRAffineTransform* matrix = nullptr) {
    return PLAdopt(QLFontCreateWithName(PLString::MakeASCII(name), size, matrix));
  }
  static Descriptor With(std::initializer_list<PLDictionary::Pair> attributes) {
    return PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make(attributes)));
  }
  // With size 0 the size in the descriptor decides.
  static Font Of(const Descriptor& descriptor, double size = 0) {
    return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, size, nullptr));
  }
  // The caller's attributes go in after the name, so they could replace it. The size of 12 beats a
  // size attribute, so a test that wants the attribute to count passes 0.
  static Font Plain(std::initializer_list<PLDictionary::Pair> attributes, double size = 12) {
    auto all = PLMake<PLMutableDictionary>();
    all->set(kQLFontNameAttribute, PLSTR("Plain-Regular"));
    for (const auto& [key, value] : attributes) all->set(key, value);
    return Of(PLAdopt(QLFontDescriptorCreateWithAttributes(all)), size);
  }
  // The answer "none" stands for a null font and also for a font without a name, which the test of
  // nameless fonts relies on.
  static std::string NameOf(const Font& font) {
    return font ? Text(PLAdopt(QLFontCopyPostScriptName(font)).get()) : "none";
  }
  static std::string Attribute(const Font& font, const PLString* key) {
    return Text(TPLRef<const PLObject>::Adopt(PLObjectOf(QLFontCopyAttribute(font, key))).get());
  }
};

TEST_F(Fonts, HaveTheSizeThatWasAskedFor) {
  EXPECT_EQ(QLFontGetSize(Named("Plain-Regular", 14)), 14);
  // A positive size argument wins over the attribute, as 14 does over 18. Zero leaves it to the
  // attribute, and when neither is positive the default of 12 applies.
  EXPECT_EQ(QLFontGetSize(Plain({{kQLFontSizeAttribute, Number(18)}}, 0)), 18);
  EXPECT_EQ(QLFontGetSize(Plain({{kQLFontSizeAttribute, Number(18)}}, 14)), 14);
  EXPECT_EQ(QLFontGetSize(Plain({{kQLFontSizeAttribute, Number(-1)}}, -1)), 12);
  QLFontSwapDefaultSize(9);
  EXPECT_EQ(QLFontGetSize(Named("Plain-Regular", 0)), 9);
  // The swap returns the value it replaces, so this line checks the 9 and also restores 12 for the
  // tests that follow.
  EXPECT_EQ(QLFontSwapDefaultSize(12), 9);
}

TEST_F(Fonts, HaveAMatrixWithoutTranslation) {
  const DRAffineTransform asked = {2, 0.5, 0, 2, 5, 7}, kept = {2, 0.5, 0, 2, 0, 0};
  EXPECT_EQ(QLFontGetMatrix(Named("Plain-Regular", 12, &asked)), kept);
  // An identity matrix that was passed in is kept rather than dropped, so comparing fonts has to
  // treat it like no matrix.
  EXPECT_NE(Named("Plain-Regular", 12, &DRAffineTransformIdentity)->object.GetMatrix(), nullptr);

  // Callers write floats or doubles, and perhaps the translation behind them.
  const float floats[6] = {2, 0.5, 0, 2, 5, 7};
  const double* const doubles = &asked.a;
  // The length in bytes tells the format: 16 and 24 are four and six floats, 32 and 48 are four
  // and six doubles. 15 is too short for four floats and 31 fits neither kind, so both give the
  // identity.
  const auto matrixIn = [&](const void* numbers, size_t length) {
    const auto data = PLData::Copy({static_cast<const std::byte*>(numbers), length});
    return QLFontGetMatrix(Plain({{kQLFontMatrixAttribute, data.get()}}));
  };
  EXPECT_EQ(matrixIn(floats, 16), kept);
  EXPECT_EQ(matrixIn(floats, 24), kept);
  EXPECT_EQ(matrixIn(doubles, 32), kept);
  EXPECT_EQ(matrixIn(doubles, 48), kept);
  EXPECT_EQ(matrixIn(doubles, 15), DRAffineTransformIdentity);
  EXPECT_EQ(matrixIn(doubles, 31), DRAffineTransformIdentity) << "neither four floats nor four doubles";
}

TEST_F(Fonts, StandInForMissingOnes) {
  // The name of the substitute is asked for instead of written down, so the test holds whichever
  // font is the standard one.
  const auto standard = NameOf(Named("", 0));
  EXPECT_NE(standard, "none");
  EXPECT_EQ(NameOf(Named("Nowhere-Regular")), standard);
  EXPECT_EQ(NameOf(Of(With({{kQLFontNameAttribute, PLSTR("Nowhere-Regular")}}))), standard);
  EXPECT_EQ(NameOf(PLAdopt(QLFontCreateWithGraphicsFont(nullptr, 12, nullptr, nullptr))), standard);
  const auto orNothing = [](const PLString* name) {
    return PLAdopt(QLFontCreateWithNameAndOptions(name, 12, nullptr, kQLFontOptionNoSubstitute));
  };
  EXPECT_EQ(orNothing(PLSTR("Nowhere-Regular")), nullptr);
  EXPECT_EQ(orNothing(nullptr), nullptr);
  EXPECT_EQ(NameOf(orNothing(PLSTR("Plain-Bold"))), "Plain-Bold");
  // A null descriptor gets no substitute, unlike the null graphics font above.
  EXPECT_EQ(QLFontCreateWithFontDescriptor(nullptr, 12, nullptr), nullptr);
}

TEST_F(Fonts, AreFoundByEachOfTheirNames) {
  for (const char* name : {"Plain-Bold", "Plain Bold"}) EXPECT_EQ(NameOf(Named(name)), "Plain-Bold");
  EXPECT_EQ(NameOf(Named("Plain")), "Plain-Regular");
}

TEST_F(Fonts, SearchAsTheirOptionsSay) {
  // The options are translated and not just masked: 0x200 is in the result but not in 0x200000A7,
  // while 0x85 is carried over and 0x22 is dropped.
  EXPECT_EQ(MatchingOptionsOf(0x200000A7), 0x285u);
  EXPECT_EQ(MatchingOptionsOf(0x20400), 0x10400u);
  EXPECT_EQ(DescriptorOptionsOf(0x2), 0u);
}

TEST_F(Fonts, AreMadeFromGraphicsFontsAndTokens) {
  const Font bold = Named("Variable-Bold", 20);
  const auto graphicsFont = PLAdopt(QLFontCopyGraphicsFont(bold, nullptr));
  EXPECT_EQ(NameOf(PLAdopt(QLFontCreateWithGraphicsFont(graphicsFont, 12, nullptr, nullptr))),
            "Variable-Bold");
  const auto variation = PLDictionary::Make({{&kWeightAxis, Number(400).get()}});
  // The variation in the descriptor has to beat the bold one that the graphics font brings along,
  // so the weight comes out as 0.
  const auto regular = With({{kQLFontVariationAttribute, variation.get()}});
  EXPECT_EQ(QLFontGetWeight(PLAdopt(QLFontCreateWithGraphicsFont(graphicsFont, 12, nullptr, regular))), 0);

  const uint32_t token = QLFontGetFontToken(Named("Plain-Regular"));
  ASSERT_NE(token, 0u);
  EXPECT_EQ(NameOf(PLAdopt(QLFontCreateWithFontToken(token, 12, nullptr, nullptr))), "Plain-Regular");
  // Zero stands for no token, which is why the test stops above if the font has none.
  EXPECT_EQ(QLFontCreateWithFontToken(0, 12, nullptr, nullptr), nullptr);
  EXPECT_EQ(NameOf(TPLBase_NEW<QLFont>(token, 12.0, nullptr, nullptr)), "Plain-Regular");
}

TEST_F(Fonts, AreCopiedWithOtherAttributes) {
  const Font font =
      Plain({{kQLFontTrackAttribute, Number(3)}, {kQLFontBaselineAdjustAttribute, Number(2)}}, 14);
  const auto copy = [&](double size, const QLFontDescriptor* attributes) {
    return PLAdopt(QLFontCreateCopyWithAttributes(font, size, nullptr, attributes));
  };
  // With nothing to change, the copy is the same object and not merely an equal one.
  EXPECT_EQ(copy(14, nullptr), font);
  EXPECT_EQ(QLFontGetSize(copy(0, nullptr)), 14);
  // New attributes are merged with those the font has: the baseline adjustment of 2 survives
  // beside the fixed advance.
  const Font fixed = copy(20, With({{kQLFontFixedAdvanceAttribute, Number(8)}}));
  EXPECT_EQ(NameOf(fixed), "Plain-Regular");
  EXPECT_EQ(QLFontGetSize(fixed), 20);
  EXPECT_EQ(Attribute(fixed, kQLFontBaselineAdjustAttribute), "2");
  EXPECT_TRUE(fixed->object.HasFixedAdvance());
  EXPECT_EQ(Attribute(fixed, kQLFontTrackAttribute), "none") << "only for fonts with an optical size";
}

TEST_F(Fonts, KeepHowTheyAreUsed) {
  const auto list = PLArray::Make({With({{kQLFontNameAttribute, PLSTR("Upright-Regular")}}).get()});
  const auto colors = PLDictionary::Make({});
  const Font font = Plain({
      {kQLFontOrientationAttribute, PLNumber::Make(2).get()},
      {kQLFontCacheGlyphImagesAttribute, kPLBooleanFalse},
      {kQLFontDisableColorBitmapSizeModificationAttribute, PLSTR("1")},
      {kQLFontDescriptorLanguageAttribute, PLSTR("zh_TW")},
      {kQLFontFallbackOptionAttribute, PLNumber::Make(1).get()},
      {kQLFontCascadeListAttribute, list.get()},
      {kQLFontPaletteColorsAttribute, colors.get()},
      {kQLFontPaletteAttribute, PLSTR("1")},
      {kQLFontUnscaledTrackingAttribute, Number(25).get()},
  });
  // The fallback option starts at bit 6: option 1 adds 0x40 here, and the usual option 3 further
  // down gives 0xC0.
  EXPECT_EQ(font->object.GetFlags(), 0x1u | 0x2u | 0x10u | 0x20u | 1u << 6);
  EXPECT_EQ(Attribute(font, kQLFontOrientationAttribute), "2");
  EXPECT_EQ(Attribute(font, kQLFontCacheGlyphImagesAttribute), "0");
  EXPECT_EQ(Attribute(font, kQLFontFallbackOptionAttribute), "1");
  EXPECT_EQ(Attribute(font, kQLFontUnscaledTrackingAttribute), "25");
  EXPECT_EQ(Attribute(font, kQLFontPaletteAttribute), "none") << "it is no number";
  EXPECT_EQ(font->object.GetExtras()->value(kQLFontCascadeListAttribute), list.get());

  const auto traits =
      PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(int32_t(kQLTraitVertical)).get()}});
  // The vertical trait is enough to make the font vertical, with no orientation given.
  EXPECT_TRUE(QLFontIsVertical(Plain({{kQLFontTraitsAttribute, traits.get()}})));
  // One element that is no descriptor is enough to have the whole list ignored.
  const auto mixed = PLArray::Make({list->at(0), PLSTR("Upright-Regular")});
  EXPECT_EQ(Attribute(Plain({{kQLFontCascadeListAttribute, mixed.get()}}), kQLFontCascadeListAttribute),
            "none");

  const Font usual = Named("Plain-Regular");
  EXPECT_EQ(usual->object.GetFlags(), 0xC0u);
  EXPECT_EQ(Attribute(usual, kQLFontFallbackOptionAttribute), "3");
  EXPECT_EQ(Attribute(usual, kQLFontFamilyNameAttribute), "Plain")
      << "what the font does not know, its face does";
}

// --- The descriptor of a font

TEST_F(Fonts, AreMadeAgainByTheirDescriptor) {
  const DRAffineTransform slanted = {1, 0, 0.25, 1, 0, 0};
  // The fonts differ in what a descriptor could lose: matrix, orientation, flags, fixed advance,
  // optical size, and a size of 12 that overrides an attribute of 24.
  const Font fonts[] = {
      Named("Variable-Bold", 15, &slanted),
      Plain({{kQLFontOrientationAttribute, PLNumber::Make(2).get()},
             {kQLFontFixedAdvanceAttribute, Number(9)}}),
      Plain({{kQLFontCacheGlyphImagesAttribute, kPLBooleanFalse},
             {kQLFontDisableColorBitmapSizeModificationAttribute, PLSTR("1")}}),
      Plain({{kQLFontFallbackOptionAttribute, PLNumber::Make(1).get()}, {kQLFontSizeAttribute, Number(24)}},
            12),
      Named("Optical-Bold", 20),
  };
  for (const Font& font : fonts) {
    SCOPED_TRACE(NameOf(font));
    const auto descriptor = PLAdopt(QLFontCopyFontDescriptor(font));
    EXPECT_EQ(PLAdopt(QLFontCopyFontDescriptor(font)), descriptor);
    // No size or matrix is passed, so both have to come out of the descriptor.
    const Font again = Of(descriptor);
    EXPECT_EQ(NameOf(again), NameOf(font));
    EXPECT_EQ(QLFontGetSize(again), QLFontGetSize(font));
    EXPECT_EQ(QLFontGetMatrix(again), QLFontGetMatrix(font));
    EXPECT_EQ(again->object.GetFlags(), font->object.GetFlags());
    EXPECT_EQ(again->object.HasFixedAdvance(), font->object.HasFixedAdvance());
    EXPECT_EQ(again->object.GetOpticalSize(), font->object.GetOpticalSize());
    // The faces are compared by Equal and not by address, since the second font may hold another
    // object for the same face.
    EXPECT_TRUE(again->object.GetBaseFont()->Equal(*font->object.GetBaseFont()));
  }
}

TEST_F(Fonts, OfOneFileAreEqualUntilItChanges) {
  const std::string file = UserDataFolder() + "/own.ttf";
  // This throws if the target is already there, so the user data folder has to start without the
  // file.
  std::filesystem::copy_file(TEST_FONTS "/Plain.ttf", file);
  const auto open = [&] {
    const auto faces = PLAdopt(QLFontManagerCreateFontDescriptorsFromURL(PLURL::MakeWithPath(file)));
    // The array goes away when the call ends, so the descriptor needs a reference of its own.
    return Of(PLShare(faces->at<QLFontDescriptor>(0)));
  };
  const Font font = open();
  EXPECT_TRUE(PLEqual(open(), font));
  // The bytes stay as they are and just the time changes. It moves by a full second because some
  // file systems store times coarsely, and a smaller step could be lost.
  std::filesystem::last_write_time(file, std::filesystem::last_write_time(file) + std::chrono::seconds(1));
  EXPECT_FALSE(PLEqual(open(), font));
}

TEST_F(Fonts, ShareTheDescriptorsThatTellThemApart) {
  // The descriptor says 24, so a font of that size can hand out this very object, while a font of
  // 12 needs another descriptor that says 12.
  const auto face = TPLBase_NEW<QLFontDescriptor>(
      With({{kQLFontNameAttribute, PLSTR("Plain-Regular")}, {kQLFontSizeAttribute, Number(24)}})->object, 0u);
  const auto font = [&](double size) { return TPLBase_NEW<QLFont>(face.get(), size, nullptr, nullptr); };
  const auto descriptorOf = [](const Font& font) { return PLAdopt(QLFontCopyFontDescriptor(font)); };
  EXPECT_EQ(descriptorOf(font(24)), face) << "there is nothing to add";
  const auto twelve = descriptorOf(font(12));
  // A second font of size 12 must come to the descriptor made for the first, so it cannot be kept
  // in one font alone.
  EXPECT_EQ(descriptorOf(font(12)), twelve);
  EXPECT_NE(descriptorOf(font(13)), twelve);
  EXPECT_EQ(Text(twelve->object.GetAttributes(false)->value(kQLFontSizeAttribute)), "12");

  // The font of a text style is another one at each size, so its name must not hold it.
  const auto style = With(
      {{kQLFontNameAttribute, PLSTR("Plain-Regular")}, {kQLFontDescriptorTextStyleAttribute, PLSTR("Body")}});
  const auto styled = descriptorOf(TPLBase_NEW<QLFont>(style.get(), 12.0, nullptr, nullptr));
  EXPECT_FALSE(styled->object.GetAttributes(false)->contains(kQLFontNameAttribute));
}

// Documents embed such fonts.
TEST_F(Fonts, WithoutNamesAreNotTakenForOneAnother) {
  const auto font = [](const char* file) {
    // An empty name table leaves both fonts nameless, so a lookup by name could not tell them
    // apart.
    const auto data = PLMake<PLData>(FontWithTables(file, {{Tag("name"), ""}}));
    return Of(PLAdopt(QLFontManagerCreateFontDescriptorFromData(data)), 12);
  };
  const Font fonts[] = {font("Plain.ttf"), font("Colored.ttf")};
  for (const Font& font : fonts) {
    ASSERT_EQ(NameOf(font), "none");
    // The copy must take over the face itself, as there is no name to find it by.
    const Font larger = PLAdopt(QLFontCreateCopyWithAttributes(font, 20, nullptr, nullptr));
    EXPECT_EQ(larger->object.GetBaseFont(), font->object.GetBaseFont());
  }
  EXPECT_FALSE(PLEqual(fonts[0], fonts[1]));
}

// --- Equality

TEST_F(Fonts, AreEqualWhenTheyAreUsedAlike) {
  const auto setting = [](int selector) {
    return PLDictionary::Make({{kQLFontFeatureTypeIdentifierKey, PLNumber::Make(1).get()},
                               {kQLFontFeatureSelectorIdentifierKey, PLNumber::Make(selector).get()}});
  };
  // A list of features as the face may come to have it: two kinds of ligatures, neither on by itself.
  const auto selectors = PLArray::Make({setting(2).get(), setting(4).get()});
  const auto type = PLDictionary::Make({{kQLFontFeatureTypeIdentifierKey, PLNumber::Make(1).get()},
                                        {kQLFontFeatureTypeSelectorsKey, selectors.get()}});
  const Font plain = Named("Plain-Regular");
  // The features go onto the face before the fonts with settings are made, as those are expected
  // to keep both selector 2 and selector 4.
  plain->object.GetBaseFont()->Attributes().Set(PLSTR("KXQLFontFeaturesInternalAttribute"),
                                                PLArray::Make({type.get()}));
  const auto with = [&](std::initializer_list<PLTypeRef> settings) {
    return Plain({{kQLFontFeatureSettingsAttribute, PLArray::Make(settings).get()}});
  };
  const Font both = with({setting(2), setting(4)}), reversed = with({setting(4), setting(2)});
  const Font one = with({setting(2)});
  const DRAffineTransform matrix = {2, 0, 0, 2, 0, 0};
  const auto settingsOf = [](const QLFont* font) { return font->object.GetFeatureSettings().GetSettings(); };
  EXPECT_EQ(settingsOf(both)->count(), 2);
  const auto again =
      PLAdopt(QLFontCreateWithFontDescriptor(PLAdopt(QLFontCopyFontDescriptor(both)), 0, nullptr));
  EXPECT_TRUE(PLEqual(settingsOf(again), settingsOf(both))) << "in the same order";

  struct Case {
    Font a, b;
    // The value kSameButForFeatures lies between the other two: size, matrix, extras and face
    // agree, but the settings do not, such as 2 and 4 against 2 alone.
    TFont::Likeness likeness;
    const char* why;
  };
  const Case cases[] = {
      {Plain({}), Plain({}), TFont::kSame, ""},
      {Plain({}), Plain({}, 13), TFont::kDifferent, "the size"},
      {both, reversed, TFont::kSame, "the order of settings does not count"},
      {both, one, TFont::kSameButForFeatures, ""},
      {one, Plain({}), TFont::kSameButForFeatures, ""},
      {Named("Plain-Regular", 12, &DRAffineTransformIdentity), plain, TFont::kSame,
       "no matrix is the identity"},
      {Named("Plain-Regular", 12, &matrix), plain, TFont::kDifferent, "the matrix"},
      {Plain({{kQLFontBaselineAdjustAttribute, Number(2)}}), Plain({}), TFont::kDifferent, "the extras"},
      {Named("Plain-Bold"), plain, TFont::kDifferent, "the face"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    EXPECT_EQ(c.a->object.Compare(c.b->object, false), c.likeness);
    // The answer must not depend on which font is asked.
    EXPECT_EQ(c.b->object.Compare(c.a->object, false), c.likeness);
    // Fonts that differ in their features alone are still not equal.
    EXPECT_EQ(PLEqual(c.a, c.b), c.likeness == TFont::kSame);
    if (PLEqual(c.a, c.b)) {
      // Equal fonts with different hashes would be missed in hash tables. Reversed settings and a
      // stored identity matrix are the cases at risk. Unequal fonts may share a hash, so nothing
      // is checked for them.
      EXPECT_EQ(PLHash(c.a), PLHash(c.b));
    }
  }
}

TEST_F(Fonts, OfOneFamilyMayBeShapedAsOne) {
  const std::string rules = BytesOf(TableWriter().u16({1, 0, 10, 12, 14, 0, 0, 0}));
  // One more zero makes this table 18 bytes long instead of 16, which is enough to keep the fonts
  // apart.
  const std::string otherRules = BytesOf(TableWriter().u16({1, 0, 10, 12, 14, 0, 0, 0, 0}));
  const auto font = [](const std::string& gsub, std::initializer_list<PLDictionary::Pair> attributes = {}) {
    // Each call builds a face anew, so two fonts with the same rules still have different faces.
    // Compare overlooks that when its second argument is true, and does not when it is false.
    return FontOf(FixtureFace("Plain.ttf", {{Tag("GSUB"), gsub}}), 12, nullptr, attributes);
  };
  const Font a = font(rules), b = font(rules), other = font(otherRules), none = font("");
  EXPECT_EQ(a->object.Compare(b->object, true), TFont::kSame);
  EXPECT_EQ(a->object.Compare(b->object, false), TFont::kDifferent);
  EXPECT_EQ(a->object.Compare(other->object, true), TFont::kDifferent);
  EXPECT_EQ(none->object.Compare(font("")->object, true), TFont::kDifferent) << "neither is shaped";
  const Font vertical = font(rules, {{kQLFontOrientationAttribute, PLNumber::Make(2).get()}});
  EXPECT_EQ(a->object.Compare(vertical->object, true), TFont::kDifferent);
}

TEST_F(Fonts, HoldAnObjectOfTheirClient) {
  const Font font = Named("Plain-Regular");
  EXPECT_EQ(QLFontGetClientObject(font), nullptr);
  const auto first = Number(1), second = Number(2);
  QLFontSetClientObject(font, first);
  QLFontSetClientObject(font, second);
  // A count of 1 means that just the variable here still holds the number, so the font let go of
  // it when the second was set.
  EXPECT_EQ(PLGetRetainCount(first), 1);
  EXPECT_EQ(QLFontGetClientObject(font), second.get());
  EXPECT_EQ(_QLFontEnsureFontRef(font), font.get());
  EXPECT_EQ(_QLFontEnsureFontRef(first), nullptr);
}

// What a font finds out on first use is the same for all threads.
TEST_F(Fonts, AreUsedByManyThreads) {
  constexpr int kThreads = 8, kRounds = 50;
  // The eight threads have to meet at each wait. A thread that left its loop early would block the
  // others for good, so the checks inside must not return.
  std::barrier start(kThreads);
  Font font;
  std::vector<std::thread> threads;
  std::array<TPLRef<QLFontDescriptor>, kThreads> descriptors;
  for (size_t t = 0; t < kThreads; ++t) {
    threads.emplace_back([&, t] {
      for (int round = 0; round < kRounds; ++round) {
        // Thread 0 alone writes the shared font, and it does so before the first wait, while no
        // other thread reads it. The sizes run from 10 to 59, so each round has a font whose first
        // use falls to the threads together.
        if (t == 0) font = Named("Optical-Bold", 10 + round);
        start.arrive_and_wait();
        descriptors[t] = PLAdopt(QLFontCopyFontDescriptor(font));
        QLFontInitializeShapingGlyphs(font);
        QLFontSetClientObject(font, descriptors[t]);
        EXPECT_TRUE(PLAdopt(QLFontCopyFeatures(font)) == nullptr);
        EXPECT_TRUE(PLEqual(Of(descriptors[t]), Of(descriptors[t])));
        // Each thread fills its own slot, and the slots must be filled before they are compared
        // with slot 0.
        start.arrive_and_wait();
        EXPECT_EQ(descriptors[t], descriptors[0]);
        start.arrive_and_wait();
      }
    });
  }
  for (auto& thread : threads) thread.join();
}

// Text is measured, and fonts are found for what it lacks, while other threads bring fonts and take them
// away.
TEST_F(Fonts, AreMadeAndMeasuredWhileFontsComeAndGo) {
  constexpr int kThreads = 8, kRounds = 40;
  const auto file = URL("file:///usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf");
  std::error_code error;
  const auto data = PLMake<PLData>(ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf", error));
  const Font shared = Named("Variable-Bold", 20);
  const auto measure = [](const Font& font) {
    uint16_t glyphs[2];
    EXPECT_TRUE(QLFontGetGlyphsForCharacters(font, u"Ax", glyphs, 2));
    EXPECT_GT(QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, glyphs, nullptr, 2), 0);
    EXPECT_GT(
        QLFontGetBoundingRectsForGlyphs(font, kQLFontOrientationDefault, glyphs, nullptr, 2).size.height, 0);
    EXPECT_GT(QLFontGetAscent(font), 0);
    // The descriptor has to lead back to an equal face even while another thread takes the font
    // away.
    const Font again = Of(PLAdopt(QLFontCopyFontDescriptor(font)));
    EXPECT_TRUE(again->object.GetBaseFont()->Equal(*font->object.GetBaseFont()));
  };
  std::vector<std::thread> threads;
  for (int t = 0; t < kThreads; ++t) {
    threads.emplace_back([&, t] {
      for (int round = 0; round < kRounds; ++round) {
        const bool isEven = round % 2 == 0;
        // Even rounds bring the font and odd rounds take it away. With 40 rounds the last one is
        // 39, so each register call is followed by its counterpart.
        if (t == 0)
          (isEven ? QLFontManagerRegisterFontsForURL : QLFontManagerUnregisterFontsForURL)(file, 1, nullptr);
        if (t == 1)
          (isEven ? QLFontManagerRegisterFontForData : QLFontManagerUnregisterFontForData)(data, nullptr);
        if (t == 2 && isEven) QLFontRemoveFromCaches(nullptr);
        if (t == 3 && isEven) _QLClearFontFallbacksCache();
        // A name may be unknown at this moment. Named then gives a substitute, which has to be
        // measurable as well. The size of 9 + t differs from thread to thread.
        for (const char* name : {"DejaVuSerif", "DejaVuSansMono", "Optical-Regular"})
          measure(Named(name, 9 + t));
        measure(shared);
        const Font standIn = PLAdopt(QLFontCreateForCharacters(shared, u"ж", 1, nullptr));
        // Finding no font for ж is allowed here, but one that is found must be fully usable.
        if (standIn) measure(standIn);
      }
    });
  }
  for (auto& thread : threads) thread.join();
}

TEST(FontsOfAProcess, AreFoundOnceItHasFileDescriptors) {
  if (!NoFileDescriptors::kIsPossible) GTEST_SKIP();
  // Fonts are asked for in two ways, by laying out a line without a font and by name, since each
  // has to recover.
  const auto names = [] {
    const auto line = LineOf(u"a", nullptr);
    const auto named = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSerif"), 12, nullptr));
    return std::pair(PLAdopt(QLFontCopyPostScriptName(line->object.RunAt(0).attributes.FontObject()))->utf8(),
                     PLAdopt(QLFontCopyPostScriptName(named))->utf8());
  };
  {
    // The shortage lasts as long as this object, so the call after the block shows that the
    // failure was not remembered.
    const NoFileDescriptors none;
    EXPECT_EQ(names(), std::pair(std::string("Tailguard"), std::string("Tailguard")));
  }
  const auto [ofLine, named] = names();
  EXPECT_NE(ofLine, "Tailguard");
  EXPECT_EQ(named, "DejaVuSerif");
}

// 1 is a box.
uint16_t GlyphOfNewFont(const PLString* name) {
  // It starts at 0, so a call that writes nothing cannot be mistaken for the box.
  uint16_t glyph = 0;
  QLFontGetGlyphsForCharacters(PLAdopt(QLFontCreateWithName(name, 12, nullptr)), u"a", &glyph, 1);
  return glyph;
}

TEST(FontsOfAProcess, OpenTheirFileAgainOnceItHasFileDescriptors) {
  if (!NoFileDescriptors::kIsPossible) GTEST_SKIP();
  // This font is asked for its glyphs while files can still be opened, and it is held until the
  // test ends.
  const auto lastResort = PLAdopt(QLFontCreateWithName(PLSTR("Tailguard"), 12, nullptr));
  EXPECT_GT(QLFontGetGlyphCount(lastResort), 0);
  {
    const NoFileDescriptors none;
    EXPECT_EQ(GlyphOfNewFont(PLSTR("DejaVuSerif")), 1);
  }
  // The name that gave the box a moment ago must now give a real glyph, so the missing file cannot
  // be settled once and for all.
  EXPECT_GT(GlyphOfNewFont(PLSTR("DejaVuSerif")), 1);
}

TEST(FontsOfAProcess, OpenTheirFileWhenAllFileDescriptorsAreInUse) {
  if (!NoMoreFileDescriptors::IsPossible()) GTEST_SKIP();
  // One font gives its glyph before the shortage begins. DejaVuSerif is new to this test, so it is
  // first asked for when descriptors have run out, and unlike in the test above it must give a
  // real glyph at once.
  EXPECT_GT(GlyphOfNewFont(PLSTR("DejaVuSans")), 1);
  const NoMoreFileDescriptors none;
  EXPECT_GT(GlyphOfNewFont(PLSTR("DejaVuSerif")), 1);
}

// Numbers come back as 0, the matrix as the identity and objects as null, except for the
// languages, which are an empty array that can be counted without a check. The last two calls just
// have to return.
TEST_F(Fonts, ThatAreNullAnswerAsNoFont) {
  EXPECT_EQ(QLFontGetSize(nullptr), 0);
  EXPECT_EQ(QLFontGetMatrix(nullptr), DRAffineTransformIdentity);
  EXPECT_EQ(QLFontCopyFontDescriptor(nullptr), nullptr);
  EXPECT_EQ(QLFontCopyAttribute(nullptr, kQLFontSizeAttribute), nullptr);
  EXPECT_EQ(QLFontGetDescriptorOptions(nullptr), 0u);
  EXPECT_EQ(QLFontGetFontToken(nullptr), 0u);
  EXPECT_EQ(QLFontCreateCopyWithAttributes(nullptr, 12, nullptr, nullptr), nullptr);
  EXPECT_EQ(PLAdopt(QLFontCopyShapingLanguages(nullptr))->count(), 0);
  QLFontSetClientObject(nullptr, PLSTR("x"));
  QLFontRemoveFromCaches(nullptr);
}

}  // namespace
