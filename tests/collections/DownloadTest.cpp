/*
 * Downloads font assets from a local folder that stands in for the share, and checks each step
 * that a request reports. The fixture copies fonts into the folder, describes them in entries and
 * writes these as a catalogue, which must be published again after a change. A request then blocks
 * until its final report, gives the states as a string of digits and keeps the reports by state
 * for later queries. What earlier requests of a test have stored stays, so the order of the calls
 * decides which assets are still to be fetched.
 */
#include <filesystem>
#include <future>
#include <thread>

#include "collections/Collections.h"
#include "platform/assetlane/ALCatalog.h"
#include "platform/assetlane/ALDownload.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/Folders.h"
#include "support/Canvas.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;

namespace {

namespace fs = std::filesystem;

class Downloads : public WithoutFonts {
 protected:
  // Two assets: "a" with the families Plain and Upright in a file each, and "b" with Variants.
  void SetUp() override {
    // The preference names the folder in which the catalogue is looked for, so it is set before
    // the first request.
    PLPreferencesSetValue(PLSTR("FontAssetCatalog"), String(share));
    a = offer("a", {"Plain.ttf", "Upright.otf"});
    b = offer("b", {"Variants.ttf"});
    publish();
  }
  // Work may still be queued when a test ends, and it is finished here before the members that it
  // can refer to are destroyed.
  void TearDown() override { ALDownload::Queue().drain(); }

  // Copies the files to the share and adds an entry with their summed size. The returned entry is
  // the one held in the list, so a later set on it reaches the catalogue with the next publish.
  TPLRef<PLMutableDictionary> offer(const std::string& path, std::initializer_list<const char*> files) {
    fs::create_directories(share + "/" + path);
    const auto fonts = PLMake<PLMutableArray>();
    int64_t size = 0;
    for (const char* file : files) {
      fs::copy_file(fs::path(TEST_FONTS) / file, fs::path(share) / path / file);
      size += int64_t(fs::file_size(fs::path(TEST_FONTS) / file));
      // The names derive from the file's stem: "Plain.ttf" gives the family "Plain", the name
      // "Plain-Regular" and the alias "PlainMT". The "%d" in the localized name would be lost or
      // replaced if a message used that name as a format.
      const std::string family = fs::path(file).stem();
      const auto font = PLDictionary::Make(
          {{PLSTR("PostScriptFontName"), String(family + "-Regular").get()},
           {PLSTR("PostScriptFontNameAliases"), PLArray::Make({String(family + "MT").get()}).get()},
           {PLSTR("FontFamilyName"), String(family).get()},
           {PLSTR("FontStyleName"), PLSTR("Regular")},
           {PLSTR("LocalizedFamilyNames"),
            PLDictionary::Make({{PLSTR("en"), String(family + " 100%d").get()}}).get()}});
      fonts->append(PLTypeRef(font));
    }
    auto asset = PLMake<PLMutableDictionary>();
    asset->set(PLSTR("__RelativePath"), String(path));
    asset->set(PLSTR("Files"), Strings(files));
    asset->set(PLSTR("_DownloadSize"), PLNumber::Make(size));
    asset->set(PLSTR("_CompatibilityVersion"), PLNumber::Make(1));
    asset->set(PLSTR("FontDesignLanguages"), Strings({path == "a" ? "ja" : "zh-Hans"}));
    asset->set(PLSTR("FontInfo4"), fonts);
    assets->append(PLTypeRef(asset));
    return asset;
  }
  void publish() {
    ASSERT_TRUE(PLPropertyListWriteFile(PLDictionary::Make({{PLSTR("Assets"), assets.get()}}),
                                        share + "/Catalog.plist"));
  }

  // The states as digits, each error's code after its 8. Reports of a busy machine's silence are left out.
  std::string request(const Descriptors& descriptors, const QLFontDescriptorProgressHandler& answer = {},
                      uint32_t options = 0) {
    std::string states;
    // The handler holds a share of the promise, because the waiting thread can wake and leave this
    // function before set_value has returned. The other captures are references, valid since the
    // function waits for the end.
    const auto end = std::make_shared<std::promise<void>>();
    auto hasEnded = end->get_future();
    reports.clear();
    QLFontDescriptorDownloadMatchingFontDescriptors(
        List(descriptors), options, [&, end](QLFontDescriptorMatchingState state, PLDictionaryRef progress) {
          // One character for each state works only for values below 10. State 3 is left out
          // unless a test sets hearsSilence, as its number depends on timing.
          if (state != kQLFontDescriptorMatchingStalled || hearsSilence) states += char('0' + state);
          if (const auto* error = progress->value<PLError>(kQLFontDescriptorMatchingError)) {
            states += "(" + std::to_string(error->code()) + ")";
          }
          // The report is kept as an immutable copy, so it can be read after the handler has
          // returned.
          reports[state].push_back(PLDictionaryImmutableCopy(progress));
          // A missing answer counts as true. The final state does not ask the answer, and it sets
          // the promise last, since the waiting thread then reads the states and reports.
          if (state != kQLFontDescriptorMatchingDidFinish) return !answer || answer(state, progress);
          end->set_value();
          return true;
        });
    hasEnded.wait();
    return states;
  }
  // A state that was not reported gives an empty string, while a report without the key adds the
  // text of a null value.
  std::string reported(uint32_t state, PLStringRef key) {
    std::string values;
    for (const auto& report : reports[state])
      values += (values.empty() ? "" : " ") + Text(report->value(key));
    return values;
  }
  std::string result() { return NamesOf(reports[1].at(0)->value<PLArray>(kQLFontDescriptorMatchingResult)); }

  static std::string Offered(std::initializer_list<PLDictionary::Pair> request) {
    const auto requests = PLArray::Make({PLDictionary::Make(request).get()});
    return Joined(
        PLAdopt(QLFontDescriptorCopyDownloadableFontAttributesForRequests(requests)),
        [](PLTypeRef font) { return Text(PLCast<PLDictionary>(font)->value(kQLFontFamilyNameAttribute)); });
  }
  // Draining first lets unfinished work and its removal of files end. With the error code, a
  // folder that does not exist gives an empty list instead of an exception.
  static std::vector<std::string> Stored() {
    ALDownload::Queue().drain();
    std::vector<std::string> names;
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(ALAsset::AssetsFolder(), error))
      names.push_back(entry.path().filename());
    return names;
  }
  static void Cancel(PLDictionaryRef progress) {
    QLFontDescriptorCallCancelDownloadHandler(
        progress->value(kQLFontDescriptorMatchingCancelDownloadHandler));
  }

  const std::string share = UserDataFolder() + "/share";
  const TPLRef<PLMutableArray> assets = PLMake<PLMutableArray>();
  TPLRef<PLMutableDictionary> a, b;
  const Descriptors both = {Named("Plain-Regular"), Family("Variants")};
  bool hearsSilence = false;
  std::map<uint32_t, std::vector<TPLRef<PLDictionary>>> reports;
};

TEST_F(Downloads, AFontIsMatchedFetchedAndDrawn) {
  const auto wish =
      Asking({{kQLFontFamilyNameAttribute, PLSTR("Plain")}, {kQLFontDownloadableAttribute, kPLBooleanTrue}});
  const auto stubs = PLAdopt(QLFontDescriptorCreateMatchingFontDescriptors(wish, nullptr));
  ASSERT_EQ(NamesOf(stubs), "Plain-Regular");
  EXPECT_EQ(FontsOf(Collection({wish})), "Plain-Regular");
  const auto stub = PLShare(QLFontDescriptorRef(stubs->at(0)));
  EXPECT_TRUE(QLFontDescriptorRequiresFontAssetRequest(stub));

  // The asset with two files reports 5 twice and the one with a single file once. Two of the three
  // descriptors find a font, hence two 7s before the closing 1.
  EXPECT_EQ(request({stub, Family("Variants"), Family("Nowhere")}),
            "0"
            "4556"
            "456"
            "771");
  EXPECT_EQ(result(), "Plain-Regular Variants-Regular");
  EXPECT_EQ(reported(4, kQLFontDescriptorMatchingLocalizedDescription),
            "Downloading font “Plain 100%d”… Downloading font “Variants 100%d”…");
  EXPECT_EQ(reported(6, kQLFontDescriptorMatchingPercentage), "50 100");
  EXPECT_EQ(reported(6, kQLFontDescriptorMatchingProcessedAssetCount), "0 1");
  // After the first asset the sum is that asset's size, and after the second it equals the total
  // that the final report gives.
  EXPECT_EQ(
      reported(6, kQLFontDescriptorMatchingTotalDownloadedSize),
      Text(a->value(PLSTR("_DownloadSize"))) + " " + reported(1, kQLFontDescriptorMatchingTotalAssetSize));
  EXPECT_FALSE(QLFontDescriptorRequiresFontAssetRequest(stub));

  // With the share gone, the font can only come from the stored copy.
  fs::remove_all(share);
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("Plain-Regular"), 20, nullptr));
  EXPECT_EQ(Text(PLAdopt(QLFontCopyPostScriptName(font))), "Plain-Regular");
  EXPECT_TRUE(PLIsTrue(Owned(QLFontCopyAttribute(font, kQLFontDownloadedAttribute))));
  uint16_t glyph = 0;
  ASSERT_TRUE(QLFontGetGlyphsForCharacters(font, u"A", &glyph, 1));
  const Canvas canvas(20, 20);
  QLFontDrawGlyphsAtPoint(font, &glyph, 1, {0, 0}, canvas.context);
  EXPECT_THAT(canvas.row(2), HasSubstr("#"));

  // Both fonts are stored now, so nothing is fetched and each descriptor gets its 7. With the
  // option, each asset also reports a 6, still without 4 or 5.
  EXPECT_EQ(request(both), "0771");
  EXPECT_EQ(request(both, {}, kQLFontDownloadEvenIfMatched), "066771");
  EXPECT_THAT(log, IsEmpty());
}

TEST_F(Downloads, TheCatalogueOffersWhatMeetsARequest) {
  offer("c", {"Colored.ttf", "Plain.ttf"});  // "a" has that name already
  // Entries of this version are not offered, so "Optical" is missing from the list below.
  offer("d", {"Optical.ttf"})->set(PLSTR("_CompatibilityVersion"), PLNumber::Make(2));
  publish();
  EXPECT_EQ(Offered({}), "Plain Upright Variants");
  // The name attribute also matches an alias, whereas the PostScript name attribute in the next
  // check does not.
  EXPECT_EQ(Offered({{kQLFontNameAttribute, PLSTR("UprightMT")}}), "Upright");
  EXPECT_EQ(Offered({{kQLFontPostScriptNameAttribute, PLSTR("UprightMT")}}), "none");
  EXPECT_EQ(Offered({{kQLFontStyleNameAttribute, PLSTR("Bold")}}), "none");
  EXPECT_EQ(Offered({{kQLFontDesignLanguagesAttribute, Strings({"ja"}).get()}}), "Plain Upright");
  EXPECT_EQ(Offered({{kQLFontDownloadedAttribute, kPLBooleanTrue}}), "none");
  request({Family("Variants")});
  EXPECT_EQ(Offered({{kQLFontDownloadedAttribute, kPLBooleanTrue}}), "Variants");
  PLPreferencesSetValue(PLSTR("FontAssetCatalog"), nullptr);
  EXPECT_EQ(Offered({}), "none");
  EXPECT_EQ(request({Family("Plain")}), "01");
}

TEST_F(Downloads, AMissingCatalogueIsNotAskedForAgainAtOnce) {
  fs::remove(share + "/Catalog.plist");
  // The second request comes too soon to ask again: it lacks the 2 and fails with another code,
  // 303 instead of 301.
  EXPECT_EQ(request(both), "028(301)1");
  EXPECT_EQ(request(both), "08(303)1");
  EXPECT_FALSE(QLFontDescriptorMatchFontDescriptorsWithProgressHandler(nullptr, nullptr, {}));
}

TEST_F(Downloads, AShareThatHangsOrHoldsTooMuchLeavesTheCopyOfTheList) {
  // This first query leaves a copy of the list, on which the last check depends.
  ASSERT_EQ(Offered({}), "Plain Upright Variants");
  std::promise<void> shareAnswers;
  // Blocks the catalogue's queue until the promise is set. The block refers to a local, so the
  // queue must be drained before the test returns.
  ALCatalog::Queue().async([&] { shareAnswers.get_future().wait(); });
  EXPECT_FALSE(ALCatalog::Download({}));
  EXPECT_FALSE(ALCatalog::Download(std::chrono::hours(1))) << "the second one does not wait";
  // 1 << 40 bytes is one tebibyte, far more than a list may hold; the pending download meets it
  // once the queue runs again.
  fs::resize_file(share + "/Catalog.plist", uintmax_t(1) << 40);
  shareAnswers.set_value();
  ALCatalog::Queue().drain();
  EXPECT_EQ(Offered({}), "Plain Upright Variants");
}

TEST_F(Downloads, ANewEditionTakesThePlaceOfTheOldOne) {
  request({Family("Variants")});
  fs::remove_all(share + "/b");
  // With version 2 the old entry is no longer offered, which leaves the new one under the same
  // path. Its files replace the whole stored folder, so Variants.ttf is gone afterwards.
  b->set(PLSTR("_CompatibilityVersion"), PLNumber::Make(2));
  offer("b", {"Colored.ttf"});
  publish();
  EXPECT_EQ(request({Family("Colored")}), "045671");
  EXPECT_THAT(Stored(), ElementsAre("b"));
  EXPECT_FALSE(fs::exists(ALAsset::AssetsFolder() + "/b/Variants.ttf"));
}

TEST_F(Downloads, ANewEditionInAFolderOfItsOwnReplacesTheFont) {
  request({Family("Variants")});
  b->set(PLSTR("_CompatibilityVersion"), PLNumber::Make(0));
  offer("c", {"Variants.ttf"});
  publish();
  // Without the option the stored font would satisfy the request and the new folder would not be
  // fetched.
  EXPECT_EQ(request({Family("Variants")}, {}, kQLFontDownloadEvenIfMatched), "045671");
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("Variants-Regular"), 20, nullptr));
  EXPECT_THAT(Text(Owned(QLFontCopyAttribute(font, kQLFontURLAttribute))), HasSubstr("/c/Variants.ttf"));
  EXPECT_THAT(log, IsEmpty());
}

TEST_F(Downloads, MalformedEntriesAreNoAssets) {
  const std::pair<PLStringRef, TPLRef<const PLObject>> cases[] = {
      {PLSTR("__RelativePath"), String("..")},      {PLSTR("__RelativePath"), String("a/../../x")},
      {PLSTR("__RelativePath"), String("/etc")},    {PLSTR("__RelativePath"), String("")},
      {PLSTR("Files"), Strings({"../Plain.ttf"})},  {PLSTR("Files"), String("Plain.ttf")},
      {PLSTR("_DownloadSize"), PLNumber::Make(-1)}, {PLSTR("_DownloadSize"), String("12")},
  };
  // The unchanged entry is accepted, so each refusal below is due to the one key that was replaced
  // in a copy.
  EXPECT_TRUE(ALAsset::FromEntry(a));
  for (const auto& [key, value] : cases) {
    PLMutableDictionary entry(a);
    entry.set(key, value);
    EXPECT_FALSE(ALAsset::FromEntry(&entry)) << Text(key) << " " << Text(value);
  }
}

TEST_F(Downloads, AnAssetThatIsNotAsAnnouncedFailsAndLeavesNothing) {
  const std::string file = share + "/a/Upright.otf";
  const auto size = fs::file_size(file);
  // The damages build on each other and must keep their order. The first cuts the file in half and
  // extends it again, so its size is right but its second half is zeros. The next two make it one
  // byte too long and one too short. The link needs the path that the removal has freed, and it
  // leads to an intact font, so it is refused for being a link.
  const std::function<void()> damages[] = {
      [&] { fs::resize_file(file, size / 2), fs::resize_file(file, size); },
      [&] { fs::resize_file(file, size + 1); },
      [&] { fs::resize_file(file, size - 1); },
      [&] { fs::remove(file); },
      [&] { fs::create_symlink(TEST_FONTS "/Upright.otf", file); },
  };
  for (const auto& damage : damages) {
    damage();
    // One or two 5s fit, as the damage may show at once or after a first file. No 7 follows, since
    // no font was found.
    EXPECT_THAT(request({Family("Plain")}), MatchesRegex("02?455?8\\(302\\)61"));
    EXPECT_THAT(Stored(), IsEmpty());
  }
}

TEST_F(Downloads, ACancelledAssetMakesWayForTheNext) {
  int notifications = 0;
  const auto cancelFirst = [&](QLFontDescriptorMatchingState state, PLDictionaryRef progress) {
    // From a thread that the handler waits for, and twice.
    if (state == 5 && !notifications++) std::jthread([&] { Cancel(progress), Cancel(progress); });
    return true;
  };
  // The first asset has two files but reports only one 5 before its 6. The second runs to its end,
  // and the single 7 is for its font.
  EXPECT_EQ(request(both, cancelFirst),
            "02"
            "456"
            "456"
            "71");
  EXPECT_EQ(result(), "Variants-Regular");
  EXPECT_THAT(Stored(), ElementsAre("b"));

  EXPECT_EQ(request(both, [](auto, PLDictionaryRef progress) { return Cancel(progress), true; }), "04671");
}

TEST_F(Downloads, AnAnswerOfFalseStopsThem) {
  // Each case starts with what the one before has stored. A false at 6 comes after the first asset
  // is complete, so its font still gets a 7. In the last case only the second asset is left to
  // fetch, and the false stops the second 7.
  const std::pair<uint32_t, const char*> cases[] = {
      {0, "01"}, {4, "02461"}, {5, "04561"}, {6, "0455671"}, {7, "045671"}};
  for (const auto& [last, states] : cases) {
    EXPECT_EQ(request(both, [last = last](auto state, auto) { return state != last; }), states);
  }
}

TEST_F(Downloads, AStallIsReportedAndCanBeLeft) {
  std::promise<void> shareAnswers;
  ALDownload::Queue().async([&] { shareAnswers.get_future().wait(); });
  hearsSilence = true;
  int silences = 0;
  // The counter rises only in state 3: the first answer is 1 < 2, true, and the second is false,
  // which ends the request after two 3s.
  EXPECT_EQ(request(both, [&](auto state, auto) { return state != 3 || ++silences < 2; }), "0243361");
  ALDownload::SetStallTime(std::chrono::milliseconds(1));
  // With a stall time of one millisecond the number of 3s varies, until the stall becomes an error
  // with code 302 and the answer false ends the request.
  EXPECT_THAT(request(both, [](auto state, auto) { return state != 8; }), MatchesRegex("043*8\\(302\\)361"));
  // Stored drains the queue, so it would wait forever if the block were not released first.
  shareAnswers.set_value();
  EXPECT_THAT(Stored(), IsEmpty());
}

TEST_F(Downloads, AHandlerThatThrowsGoesOn) {
  // An exception counts as an answer of true: the states are those of an undisturbed download, and
  // the log holds what was thrown.
  EXPECT_EQ(request({Family("Variants")}, [](auto, auto) -> bool { throw std::runtime_error("Oops"); }),
            "0245671");
  EXPECT_THAT(log.at(0), MatchesRegex("Quillet: exception caught .*state = 0.*Exception: Oops"));
}

TEST_F(Downloads, AProgramThatEndsMeanwhileLeavesNoAsset) {
  ASSERT_TRUE(InAnotherProcess([&] {
    // Being static, the promise can be used in the handler without a capture. The handler then
    // pauses, so the process exits with the download half done.
    static std::promise<void> midway;
    QLFontDescriptorMatchFontDescriptorsWithProgressHandler(List(both), nullptr, [](auto state, auto) {
      if (state == kQLFontDescriptorMatchingDownloading) {
        midway.set_value();
        pause();
      }
      return true;
    });
    midway.get_future().wait();
    std::exit(0);
    // This is not reached, but it gives the lambda its bool result.
    return false;
  }));
  EXPECT_THAT(Stored(), ElementsAre(".partial"));
  EXPECT_TRUE(QLFontDescriptorRequiresFontAssetRequest(both[0]));
  // The remains of the broken download do not hinder a new one, which fetches both files again and
  // clears ".partial" away.
  EXPECT_EQ(request({both[0]}), "0455671");
  EXPECT_THAT(Stored(), ElementsAre("a"));
}

TEST_F(Downloads, TheRegistryTellsLess) {
  const auto cancelAtOnce = [](auto state, PLDictionaryRef progress) {
    // The comma expression cancels at state 4 and still answers true, so the end comes from the
    // cancelling and not from the answer.
    return state != 4 || (Cancel(progress), true);
  };
  // One 4 and one 6 for two wanted assets: here cancelling ends the whole request instead of
  // passing on to the next asset.
  EXPECT_EQ(request(both, cancelAtOnce, kQLFontDownloadThroughRegistry), "02461");
  EXPECT_EQ(request({Family("Variants")}, {}, kQLFontDownloadThroughRegistry), "045671");
  EXPECT_EQ(reported(4, kQLFontDescriptorMatchingTotalAssetCount), "1");
  EXPECT_EQ(reported(5, kQLFontDescriptorMatchingPercentage), "none");
  EXPECT_EQ(NamesOf(reports[6].at(0)->value<PLArray>(kQLFontDescriptorMatchingDescriptors)),
            "Variants-Regular");
  EXPECT_EQ(result(), "Variants-Regular");
}

}  // namespace
