/*
 * Tests registering, unregistering, enabling and creating fonts through the font manager. The
 * tests start with no installed fonts, so what IsFound sees comes from the test's own steps.
 * Registered fonts are not tied to the fixture: SetUp only changes the folders, and so the tests
 * unregister what they added. Failures are checked through the error objects, their codes, and the
 * way in which failures of the same kind are grouped into one error.
 */
#include <gtest/gtest.h>
#include <plinth/PLNotificationCenter.h>
#include <quillet/QLFont.h>
#include <quillet/QLFontManager.h>

#include <filesystem>
#include <fstream>

#include "core/Generations.h"
#include "discovery/FontManagerErrors.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLNumber.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "platform/tracery/DRFont.h"
#include "support/Fonts.h"
#include "support/Objects.h"

namespace {

class FontManager : public testing::Test {
 protected:
  // A folder that doesn't exist leaves no installed fonts. An empty list is something else: it
  // makes the user's own font folder count, as one of the tests uses.
  void SetUp() override { XTSetFontFolders({"/nowhere"}); }

  static TPLRef<PLURL> Fixture(const std::string& name) { return URL("file://" TEST_FONTS "/" + name); }
  static TPLRef<PLData> DataOf(const char* name) {
    std::error_code error;
    return PLMake<PLData>(ReadFile(std::string(TEST_FONTS "/") + name, error));
  }
  // True only if both the font registry and the descriptor search know the name. They are separate
  // ways to a font, and both have to follow each change.
  static bool IsFound(const PLString* name) {
    return XTCopyFontWithName(name, kXTScopeAll, 0) != nullptr &&
           PLAdopt(QLFontDescriptorCreateMatchingFontDescriptor(
               PLAdopt(QLFontDescriptorCreateWithNameAndSize(name, 0)), nullptr)) != nullptr;
  }
  static std::string TextFor(const PLError* error, const PLString* key) {
    return Text(error->userInfo()->value(key));
  }
};

TEST_F(FontManager, NotifiesOfTheFontsThatCameAndWent) {
  std::string heard;
  // The lambda captures nothing, so that it can serve as a plain callback. The string reaches it
  // through the observer pointer.
  const auto note = [](void* heard, PLStringRef, PLTypeRef, PLDictionaryRef info) {
    // Both lists are read from each notification, so both keys must be present even when one list
    // is empty. One sign is added per URL, which makes \"+-\" one font added and then the same one
    // removed.
    for (const auto& [sign, key] : {std::pair("+", kQLFontManagerAvailableFontURLsAddedKey),
                                    std::pair("-", kQLFontManagerAvailableFontURLsRemovedKey)}) {
      for (PLTypeRef url : *info->value<PLArray>(key)) {
        EXPECT_NE(Text(url).find("Plain.ttf"), std::string::npos);
        *static_cast<std::string*>(heard) += sign;
      }
    }
  };
  PLNotificationCenterAddObserver(&heard, note, kQLFontManagerRegisteredFontsChangedNotification, nullptr);
  QLFontManagerRegisterFontsForURL(Fixture("Plain.ttf"), kQLFontManagerScopeProcess, nullptr);
  QLFontManagerUnregisterFontsForURL(Fixture("Plain.ttf"), kQLFontManagerScopeProcess, nullptr);
  // The observer is a pointer to a local string, so it has to be removed before the test ends.
  PLNotificationCenterRemoveObserver(&heard, nullptr);
  EXPECT_EQ(heard, "+-");
}

TEST_F(FontManager, LearnsOfFontsThatArePutIntoAFontFolder) {
  // Replaces the folder that SetUp chose, so that the fonts folder in the user's data is searched.
  XTSetFontFolders({});
  const std::string folder = UserDataFolder() + "/fonts";
  EXPECT_FALSE(IsFound(PLSTR("Plain-Regular")));
  std::filesystem::create_directories(folder);
  std::filesystem::copy_file(TEST_FONTS "/Plain.ttf", folder + "/a.ttf");
  // The manager is told explicitly here and after each later change in the folder.
  QLFontManagerInstalledFontsChanged();
  EXPECT_TRUE(IsFound(PLSTR("Plain-Regular")));

  // The font keeps its name but has a new path. Anything still holding the old path would fail to
  // read the file.
  std::filesystem::rename(folder + "/a.ttf", folder + "/b.ttf");  // as an update may do
  QLFontManagerInstalledFontsChanged();
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("Plain-Regular"), 12, nullptr));
  const char16_t letter = u'A';
  uint16_t glyph = 0;
  // Looking up a glyph needs the contents of the font, so it fails if only the name was found.
  EXPECT_TRUE(QLFontGetGlyphsForCharacters(font, &letter, &glyph, 1));
  EXPECT_EQ(Text(PLAdopt(QLFontCopyPostScriptName(font))), "Plain-Regular");

  std::filesystem::remove_all(folder);
  QLFontManagerInstalledFontsChanged();
  EXPECT_FALSE(IsFound(PLSTR("Plain-Regular")));
}

TEST_F(FontManager, RegistersFilesAndTellsWhatWentWrong) {
  const auto plain = Fixture("Plain.ttf"), upright = Fixture("Upright.otf"), missing = Fixture("Nowhere.ttf");
  EXPECT_FALSE(IsFound(PLSTR("Plain-Regular")));
  PLErrorRef error = nullptr;
  ASSERT_TRUE(QLFontManagerRegisterFontsForURL(plain, kQLFontManagerScopeProcess, &error));
  ASSERT_TRUE(QLFontManagerRegisterFontsForURL(upright, kQLFontManagerScopeProcess, &error));
  EXPECT_EQ(error, nullptr);
  EXPECT_TRUE(IsFound(PLSTR("Plain-Regular")));
  EXPECT_EQ(QLFontManagerGetScopeForURL(plain), kQLFontManagerScopeProcess);

  // Those that failed alike share an error.
  const auto urls = PLArray::Make({plain.get(), missing.get(), upright.get()});
  PLArrayRef errors = nullptr;
  EXPECT_FALSE(QLFontManagerRegisterFontsForURLs(urls, kQLFontManagerScopeProcess, &errors));
  const auto all = PLAdopt(errors);
  ASSERT_EQ(all->count(), 2);
  const auto *known = all->at<PLError>(0), *absent = all->at<PLError>(1);
  EXPECT_EQ(known->code(), 105);
  // The shared error lists its files in the order of the request.
  EXPECT_TRUE(PLEqual(known->userInfo()->value(kQLFontManagerErrorFontURLsKey),
                      PLArray::Make({plain.get(), upright.get()})));
  EXPECT_EQ(TextFor(known, kPLErrorLocalizedDescriptionKey),
            "The file has already been registered in the specified scope.");
  EXPECT_EQ(TextFor(known, kPLErrorLocalizedFailureReasonKey), "Font registration was unsuccessful.");
  EXPECT_EQ(absent->code(), 101);

  // A font in two scopes counts to the process.
  ASSERT_TRUE(QLFontManagerRegisterFontsForURL(plain, kQLFontManagerScopeSession, nullptr));
  EXPECT_EQ(QLFontManagerGetScopeForURL(plain), kQLFontManagerScopeProcess);
  ASSERT_TRUE(QLFontManagerUnregisterFontsForURL(plain, kQLFontManagerScopeProcess, nullptr));
  EXPECT_EQ(QLFontManagerGetScopeForURL(plain), kQLFontManagerScopeSession);
  ASSERT_TRUE(QLFontManagerUnregisterFontsForURL(plain, kQLFontManagerScopeSession, nullptr));
  EXPECT_FALSE(IsFound(PLSTR("Plain-Regular")));

  ASSERT_TRUE(QLFontManagerUnregisterFontsForURL(upright, kQLFontManagerScopeProcess, nullptr));

  // The list of fonts for all processes of the user can't be written.
  const std::string list = UserConfigFolder() + "/quillet/fonts.plist";
  // A folder with the name of the list file stands in the way, so the list can't be written.
  std::filesystem::create_directories(list);
  EXPECT_FALSE(QLFontManagerRegisterFontsForURL(plain, kQLFontManagerScopePersistent, nullptr));
  // A registration that could not be saved must not leave the font in use.
  EXPECT_FALSE(IsFound(PLSTR("Plain-Regular")));
  std::filesystem::remove(list);

  // Taken before the failing call, because a call that changes nothing must not advance the
  // generation either.
  const uint32_t generation = TGenerationSeed::Current();
  EXPECT_FALSE(QLFontManagerRegisterFontsForURL(nullptr, kQLFontManagerScopeProcess, &error));
  EXPECT_EQ(Text(PLErrorGetDomain(error)), "PLErrorDomainPOSIX");
  // 22 is EINVAL, the POSIX code for an invalid argument.
  EXPECT_EQ(PLErrorGetCode(error), 22);
  // The error was handed over with a reference and is not adopted here, so it is released by hand.
  PLRelease(error);
  EXPECT_EQ(TGenerationSeed::Current(), generation);
}

TEST_F(FontManager, NeverMergesErrorsThatHaveCausesOfTheirOwn) {
  // An error with an underlying cause describes one particular failure, and grouping it with
  // others would lose that.
  const auto cause = PLDictionary::Make({{kPLErrorUnderlyingErrorKey, InvalidArgument().get()}});
  const auto error = [&](PLIndex code, const PLDictionary* info = nullptr) {
    return XTFailure{Fixture("Plain.ttf"), PLMake<PLError>(kQLFontManagerErrorDomain, code, info)};
  };
  // The first and fourth have code 104 and no cause, so they share a group. The two with a cause
  // stay apart from it and from each other, and 103 stands alone: groups of 2, 1, 1 and 1.
  const auto groups = GroupedErrors(
      {error(104), error(104, cause), error(103), error(104), error(104, cause)}, FontAction::Unregister);
  std::string counts;
  for (PLTypeRef group : *groups) {
    const auto* info = PLCast<PLError>(group)->userInfo();
    counts += std::to_string(info->value<PLArray>(kQLFontManagerErrorFontURLsKey)->count());
  }
  EXPECT_EQ(counts, "2111");
}

TEST_F(FontManager, RegistersTheFontsOfDescriptors) {
  const auto ofFile = PLAdopt(QLFontManagerCreateFontDescriptorsFromURL(Fixture("Plain.ttf")));
  const auto inMemory = PLAdopt(QLFontManagerCreateFontDescriptorFromData(DataOf("Upright.otf")));
  // The descriptor in memory comes first, to show that its failure doesn't stop the one after it.
  const auto descriptors = PLArray::Make({inMemory.get(), ofFile->at(0)});
  std::string calls;
  // Writes each call as text: code and origin of each error, then \"; \" if more calls follow or
  // \".\" for the last.
  const auto handler = [&](PLArrayRef errors, bool done) {
    for (PLTypeRef value : *errors) {
      const auto* error = PLCast<PLError>(value);
      const auto* about = error->userInfo()->value<PLArray>(kQLFontManagerErrorFontDescriptorsKey);
      calls += std::to_string(error->code()) + (about->at(0) == inMemory.get() ? " memory" : " file");
    }
    calls += done ? "." : "; ";
    return true;
  };
  QLFontManagerRegisterFontDescriptors(descriptors, kQLFontManagerScopeProcess, true, handler);
  // The font in memory has no file to register and is reported at once. The final call then has no
  // errors, as the file succeeded.
  EXPECT_EQ(calls, "303 memory; .");
  EXPECT_TRUE(IsFound(PLSTR("Plain-Regular")));
  calls.clear();
  QLFontManagerRegisterFontDescriptors(ofFile, kQLFontManagerScopeProcess, true, handler);
  // Here the error arrives with the final call, so a handler must look at the errors even when it
  // is told that this is the end.
  EXPECT_EQ(calls, "105 file.");
  // The handler may be null when nobody wants the outcome.
  QLFontManagerUnregisterFontDescriptors(descriptors, kQLFontManagerScopeProcess, nullptr);
  EXPECT_FALSE(IsFound(PLSTR("Plain-Regular")));

  calls.clear();
  // Both faces come from one file. It must be registered once, because a second attempt would
  // report code 105 as above.
  const auto faces = PLAdopt(QLFontManagerCreateFontDescriptorsFromURL(Fixture("Collection.ttc")));
  QLFontManagerRegisterFontDescriptors(faces, kQLFontManagerScopeProcess, true, handler);
  EXPECT_EQ(calls, ".");
  QLFontManagerUnregisterFontDescriptors(faces, kQLFontManagerScopeProcess, nullptr);
}

TEST_F(FontManager, FollowsTheFilesOfTheProcess) {
  const std::string file = UserDataFolder() + "/own.ttf";
  std::filesystem::copy_file(TEST_FONTS "/Plain.ttf", file);
  ASSERT_TRUE(
      QLFontManagerRegisterFontsForURL(PLURL::MakeWithPath(file), kQLFontManagerScopeProcess, nullptr));
  std::filesystem::remove(file);
  // Registering another font changes the set of known fonts, but that alone must not make the
  // manager look at the deleted file again.
  const auto other = DataOf("Upright.otf");
  ASSERT_TRUE(QLFontManagerRegisterFontForData(other, nullptr));
  EXPECT_TRUE(IsFound(PLSTR("Plain-Regular"))) << "until the program says that files have changed";
  ASSERT_TRUE(QLFontManagerUnregisterFontForData(other, nullptr));
  // Now the files are looked at again and the font disappears, though its registration stays.
  QLFontManagerInstalledFontsChanged();
  EXPECT_FALSE(IsFound(PLSTR("Plain-Regular")));
  std::filesystem::copy_file(TEST_FONTS "/Plain.ttf", file);
  // The file is back at the same path and its font is found without a new registration.
  QLFontManagerInstalledFontsChanged();
  EXPECT_TRUE(IsFound(PLSTR("Plain-Regular")));
}

TEST_F(FontManager, RegistersFontsInMemory) {
  const auto data = DataOf("Upright.otf");
  // The failed lookup is part of the test: an answer of \"no such font\" must not be kept once the
  // font has been registered.
  EXPECT_FALSE(IsFound(PLSTR("Upright-Regular")));
  ASSERT_TRUE(QLFontManagerRegisterFontForData(data, nullptr));
  EXPECT_TRUE(IsFound(PLSTR("Upright-Regular"))) << "though it was asked for before";
  PLErrorRef error = nullptr;
  EXPECT_FALSE(QLFontManagerRegisterFontForData(data, &error));
  // The error carries the very data object that was passed in, so the caller can tell which data
  // failed.
  EXPECT_EQ(PLAdopt(error)->userInfo()->value(PLSTR("QLFailedFontData")), data.get());
  ASSERT_TRUE(QLFontManagerUnregisterFontForData(data, nullptr));
  EXPECT_FALSE(IsFound(PLSTR("Upright-Regular")));

  // The same font again, this time through a graphics font made from the data. The results must be
  // the same as for the data itself.
  const auto font = DRFontCreateFontsFromData(data).at(0);
  ASSERT_TRUE(QLFontManagerRegisterGraphicsFont(font, nullptr));
  EXPECT_TRUE(IsFound(PLSTR("Upright-Regular")));
  ASSERT_TRUE(QLFontManagerUnregisterGraphicsFont(font, nullptr));
  // The font was unregistered just before, so this second attempt fails and gives an error.
  EXPECT_FALSE(QLFontManagerUnregisterGraphicsFont(font, &error));
  EXPECT_TRUE(
      TextFor(PLAdopt(error), kPLErrorDescriptionKey).starts_with("Could not unregister the DRFont '"));
}

TEST_F(FontManager, LetsGoOfTheDataOfUnregisteredFonts) {
  // The first case has two faces in one piece of data. The second has a character map that leads
  // the emoji to glyph 1, so that the font can also be reached as an emoji font.
  const std::pair<TPLRef<PLData>, std::vector<const char*>> cases[] = {
      {DataOf("Collection.ttc"), {"Plain-Regular", "Plain-Bold"}},
      {PLMake<PLData>(FontWithTables("Colored.ttf", {{Tag("cmap"), CharacterMapTable({{U'😀', 1}})}})),
       {"Colored-Regular", "KestrelColorEmoji"}},
  };
  for (const auto& [data, names] : cases) {
    ASSERT_TRUE(QLFontManagerRegisterFontForData(data, nullptr));
    for (const char* name : names) {
      const auto font = PLAdopt(QLFontCreateWithName(String(name), 12, nullptr));
      EXPECT_EQ(Text(PLAdopt(QLFontCopyPostScriptName(font))), name);
      // The result is dropped at once. The call is made for its side effect, the fallback fonts
      // that stay behind and could keep the data alive.
      PLAdopt(QLFontCreateForString(font, PLSTR("\u6F22"), {0, 1}));  // which keeps the fallback fonts
    }
    ASSERT_TRUE(QLFontManagerUnregisterFontForData(data, nullptr));
    // Only the reference in the table above is left, so no cache still holds a font made from this
    // data.
    EXPECT_EQ(data->refs, 1) << names[0];
  }
}

TEST_F(FontManager, MakesFontsThatNobodyElseSees) {
  // Tells null from an empty array: null gives -1, an empty array 0.
  const auto count = [](PLArrayRef fonts) { return fonts ? PLAdopt(fonts)->count() : -1; };
  EXPECT_EQ(count(QLFontManagerCreateFontDescriptorsFromURL(Fixture("Collection.ttc"))), 2);
  // A file without fonts gives null, but the same contents passed as data give an empty array.
  // Callers have to expect both.
  EXPECT_EQ(count(QLFontManagerCreateFontDescriptorsFromURL(Fixture("make-fonts.py"))), -1);
  EXPECT_EQ(count(QLFontManagerCreateFontDescriptorsFromData(DataOf("Collection.ttc"))), 2);
  EXPECT_EQ(count(QLFontManagerCreateFontDescriptorsFromData(DataOf("make-fonts.py"))), 0);
  EXPECT_EQ(QLFontManagerCreateFontDescriptorFromData(DataOf("make-fonts.py")), nullptr);
  EXPECT_EQ(QLFontManagerCreateMemorySafeFontDescriptorFromData(DataOf("make-fonts.py")), nullptr);
  EXPECT_TRUE(PLAdopt(QLFontManagerCreateMemorySafeFontDescriptorFromData(DataOf("Plain.ttf"))));
  EXPECT_FALSE(IsFound(PLSTR("Plain-Regular")));
}

TEST_F(FontManager, SwitchesFontsOff) {
  XTSetFontFolders({TEST_FONTS});
  // Switching by family covers all its fonts, and no descriptor of a single font is needed.
  const auto family = PLDictionary::Make({{kQLFontFamilyNameAttribute, PLSTR("Upright")}});
  const auto fonts = PLArray::Make({PLAdopt(QLFontDescriptorCreateWithAttributes(family)).get()});
  EXPECT_TRUE(IsFound(PLSTR("Upright-Regular")));
  // The file stays in the font folder: the font is hidden, not removed.
  QLFontManagerEnableFontDescriptors(fonts, false);
  EXPECT_FALSE(IsFound(PLSTR("Upright-Regular")));
  // Being switched off does not depend on the folders that SetUp resets, so it is undone here.
  QLFontManagerEnableFontDescriptors(fonts, true);
  EXPECT_TRUE(IsFound(PLSTR("Upright-Regular")));
}

TEST_F(FontManager, KnowsFontFilesByNameAndFirstBytes) {
  const std::string folder = UserDataFolder();
  const auto isSupported = [&](const char* name, std::string_view contents) {
    // The stream is a temporary and closes at the end of the statement, so the contents are in the
    // file before it is examined.
    std::ofstream(folder + "/" + name) << contents;
    return QLFontManagerIsSupportedFont(PLURL::MakeWithPath(folder + "/" + name));
  };
  // Upper or lower case makes no difference in the file extension.
  EXPECT_TRUE(isSupported("a.TTF", "true..."));
  EXPECT_TRUE(isSupported("a.pfa", "%!"));
  // The extension fits but the first bytes don't. The next line has too few bytes, and the one
  // after it has good bytes under the wrong extension.
  EXPECT_FALSE(isSupported("a.ttf", "wOF2..."));
  EXPECT_FALSE(isSupported("a.otf", "OTT"));
  EXPECT_FALSE(isSupported("a.txt", "OTTO..."));
  EXPECT_FALSE(QLFontManagerIsSupportedFont(Fixture("Nowhere.ttf")));
}

TEST_F(FontManager, TellsWhichCharactersFontsHave) {
  // Asked before any font is installed, so an empty set is worked out first and must be replaced
  // when the folders change.
  EXPECT_FALSE(_QLFontManagerGetCharacterCoverage()->contains('A'));
  XTSetFontFolders({TEST_FONTS});
  const auto* covered = _QLFontManagerGetCharacterCoverage();
  EXPECT_TRUE(covered->contains('A'));
  EXPECT_FALSE(covered->contains(U'漢'));
  // While the fonts stay the same, the same set is returned and not worked out anew.
  EXPECT_EQ(_QLFontManagerGetCharacterCoverage(), covered);
}

}  // namespace
