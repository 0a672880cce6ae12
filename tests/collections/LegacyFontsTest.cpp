/*
 * Checks that old family numbers and style bits lead to fonts, that fonts lead back to those
 * numbers, and that a platform reference gives its font again. The families set as preferences
 * decide which font a number stands for, so they are set before each test.
 */
#include "collections/Collections.h"
#include "platform/plinth/PLPreferences.h"

namespace {

class LegacyFonts : public testing::Test {
 protected:
  void SetUp() override {
    PLPreferencesSetValue(PLSTR("DefaultSansSerifFamily"), PLSTR("DejaVu Sans"));
    PLPreferencesSetValue(PLSTR("DefaultSerifFamily"), PLSTR("DejaVu Serif"));
    PLPreferencesSetValue(PLSTR("DefaultMonospacedFamily"), PLSTR("DejaVu Sans Mono"));
  }
  static std::string NameOf(QLFontRef font) { return Text(PLAdopt(QLFontCopyPostScriptName(font))); }
  static std::string InstancesOf(QLFontRef font) {
    return Joined(PLAdopt(QLFontCopyStippleInstances(font)), [](PLTypeRef value) {
      const auto* record = PLCast<PLDictionary>(value);
      return Text(record->value(kQLFontStippleFamilyIdentifierKey)) + "/" +
             Text(record->value(kQLFontStippleStyleKey));
    });
  }
};

TEST_F(LegacyFonts, FamiliesAndStylesGiveFontsAndBack) {
  const struct {
    const char* name;
    int16_t family;
    uint8_t style;
    const char *font, *instances;
  } cases[] = {
      {nullptr, 20, 0, "DejaVuSerif", "20/0"},
      {"", 22, kQLStippleStyleBold, "DejaVuSansMono-Bold", "4/1 22/1"},
      {nullptr, 999, 3, "DejaVuSans-BoldOblique", "3/3 21/3 23/3"},
      {"\011Noto Sans and no more", 20, kQLStippleStyleItalic, "NotoSans-Italic", "none"},
  };
  for (const auto& c : cases) {
    const auto font = PLAdopt(
        QLFontCreateWithStippleInstance(reinterpret_cast<const uint8_t*>(c.name), c.family, c.style, 9));
    EXPECT_EQ(NameOf(font), c.font);
    EXPECT_EQ(InstancesOf(font), c.instances) << c.font;
  }
}

TEST_F(LegacyFonts, AnInstanceOfAVariableFontCountsOnlyAtItsAxisValues) {
  Register("Variable.ttf");
  // Makes family 20, the serif one, lead to the variable font.
  PLPreferencesSetValue(PLSTR("DefaultSerifFamily"), PLSTR("Variable"));
  const auto atWeight = [](double weight) {
    constexpr uint32_t kWeightAxis = 0x77676874;
    const auto varied = PLAdopt(QLFontDescriptorCreateCopyWithVariation(Named("Variable-Regular"),
                                                                        PLNumber::Make(kWeightAxis), weight));
    return InstancesOf(PLAdopt(QLFontCreateWithFontDescriptor(varied, 9, nullptr)));
  };
  // 600 is the weight of a bold instance, hence style 1; 550 lies between instances and gives no
  // record.
  EXPECT_EQ(atWeight(600), "20/1");
  EXPECT_EQ(atWeight(550), "none");
}

TEST_F(LegacyFonts, AReferenceGivesTheFontAgain) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSerif-Bold"), 9, nullptr));
  const OrvaneFontRef reference = QLFontGetPlatformFont(font, nullptr);
  EXPECT_EQ(NameOf(PLAdopt(QLFontCreateWithPlatformFont(reference, 30, nullptr, nullptr))),
            "DejaVuSerif-Bold");
  // A reference that does not belong to the font gives the default font instead of failing.
  EXPECT_EQ(NameOf(PLAdopt(QLFontCreateWithPlatformFont(reference + 1, 30, nullptr, nullptr))), "DejaVuSans");
}

}  // namespace
