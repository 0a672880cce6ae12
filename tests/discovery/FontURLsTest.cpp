/*
 * Follows font URLs in both directions: from the text of a URL to its parts, and from a font or
 * file to a URL and back to a descriptor. The URL's fragment carries the PostScript name and axis
 * values, which decide the face and instance. Later tests check how long an answer holds, as a URL
 * for a font in memory works only while the font lives, and a descriptor is valid only while its
 * file is registered.
 */
#include <gtest/gtest.h>
#include <quillet/QLFontDescriptor.h>

#include "discovery/TDescriptorSource.h"
#include "faces/FontURLs.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLNumber.h"
#include "platform/system/Files.h"
#include "support/Objects.h"

namespace {

TEST(FontURLs, TellTheFileTheFaceAndTheInstance) {
  // A semicolon separates the parts of the fragment, so one inside a name is written as a slash:
  // A/B is read as "A;B". The part without an equals sign and the axis whose value is no number
  // are dropped, which leaves path, name and a variation with Weight alone.
  const auto url = URL("file:///fonts/My%20Text.ttf#postscript-name=A/B;junk;var:Weight=650;var:Slant=x");
  const auto info = CreateFontInfoDictionaryFromFontURL(url);
  ASSERT_TRUE(info);
  EXPECT_EQ(info->count(), 3);
  EXPECT_EQ(Text(info->value(PLSTR("path"))), "/fonts/My Text.ttf");
  EXPECT_EQ(Text(info->value(PLSTR("postscript-name"))), "A;B");
  const auto weight = PLNumber::Make(650);
  EXPECT_TRUE(
      PLEqual(info->value(PLSTR("variation")), PLDictionary::Make({{PLSTR("Weight"), weight.get()}})));
  EXPECT_EQ(Text(CopyPostScriptNameFromFontURL(url)), "A;B");

  EXPECT_EQ(CopyPostScriptNameFromFontURL(URL("file:///fonts/Text.ttf#var:Weight=650")), nullptr);
  EXPECT_EQ(CreateFontInfoDictionaryFromFontURL(nullptr), nullptr);
  // This URL names a face but has no path, and without a path there is no result at all.
  EXPECT_EQ(CreateFontInfoDictionaryFromFontURL(URL("file://host#postscript-name=A")), nullptr);
}

TEST(FontURLs, LeadBackToFontsInMemoryWhileTheyLive) {
  std::error_code error;
  const auto data = PLMake<PLData>(ReadFile(TEST_FONTS "/Plain.ttf", error));
  // This variable has to hold the last reference to the font, because the end of the test clears
  // it and expects the font to be gone.
  auto font = DRFontCreateFontsFromData(data).at(0);
  bool isInMemory = false;
  const auto url = CreateFontURLFromFont(font, &isInMemory);
  EXPECT_TRUE(isInMemory);
  EXPECT_TRUE(IsInMemoryFontURL(url));
  // A path in an ordinary file URL that merely resembles the marker must not count.
  EXPECT_FALSE(IsInMemoryFontURL(URL("file:///iNmEmOrYdRfOnT_0x1")));
  EXPECT_EQ(Text(CopyPostScriptNameFromFontURL(url)), "Plain-Regular");
  EXPECT_EQ(CreateFontWithFontURL(url, nullptr, nullptr), font);

  const TDescriptorSource source;
  // A font in memory has no file, so a path given along with its URL rules it out. An empty path
  // is taken as none.
  EXPECT_EQ(source.CopyDescriptorForFontURL(url, PLSTR("/fonts/Plain.ttf")), nullptr);
  EXPECT_TRUE(source.CopyDescriptorForFontURL(url, PLSTR("")));
  font = nullptr;
  EXPECT_EQ(CreateFontWithFontURL(url, nullptr, nullptr), nullptr);
}

TEST(FontURLs, HaveOneDescriptorUntilTheFontChanges) {
  XTSetFontFolders({"/nowhere"});
  const auto file = URL("file://" TEST_FONTS "/Plain.ttf");
  const auto fonts = PLArray::Make({file.get()});
  ASSERT_TRUE(XTRegisterFonts(fonts, kXTScopeProcess, nullptr));
  const TDescriptorSource source;
  // The URL is kept across the changes below, so the last lookup asks for exactly the same font as
  // the first.
  const auto url = XTCopyFontWithName(PLSTR("Plain-Regular"), kXTScopeAll, 0);
  const auto descriptor = source.CopyDescriptorForFontURL(url);
  ASSERT_TRUE(descriptor);
  EXPECT_EQ(source.CopyDescriptorForFontURL(url), descriptor);
  EXPECT_TRUE(QLFontDescriptorIsValid(descriptor));

  ASSERT_TRUE(XTUnregisterFonts(fonts, kXTScopeProcess, nullptr));
  // A descriptor that is still held turns invalid when its font goes. After the font returns, a
  // new lookup by the same URL must yield a valid one.
  EXPECT_FALSE(QLFontDescriptorIsValid(descriptor));
  ASSERT_TRUE(XTRegisterFonts(fonts, kXTScopeProcess, nullptr));
  EXPECT_TRUE(QLFontDescriptorIsValid(source.CopyDescriptorForFontURL(url)));
}

TEST(FontURLs, GiveFreeInstancesAndNamedOnes) {
  const TDescriptorSource source;
  const auto fontAt = [&](const std::string& fragment) {
    const auto url = URL("file://" TEST_FONTS "/Variable.ttf#postscript-name=Variable-Regular" + fragment);
    // Takes a reference of its own, since the descriptor is a temporary that ends with this
    // statement.
    return TPLRef<const TBaseFont>(source.CopyDescriptorForFontURL(url)->object.GetBaseFont());
  };
  EXPECT_EQ(Text(fontAt("")->GetPostScriptName()), "Variable-Regular");
  // Weight 600 coincides with a named instance and takes its name, whereas 650 below has none and
  // is kept as a free variation.
  EXPECT_EQ(Text(fontAt(";var:Weight=600")->GetPostScriptName()), "Variable-Bold");
  const auto weight = PLNumber::Make(650);
  EXPECT_TRUE(PLEqual(fontAt(";var:Weight=650")->CopyVariation(),
                      PLDictionary::Make({{&kWeightAxis, weight.get()}})));
}

}  // namespace
