/*
 * Stores named font collections and checks who sees them, under which file name, and what remains
 * after a failure. Collections for the user or the computer are files in folders, so other
 * processes can change them, while those of the process have no file. Changes made in another
 * process are followed by lookups here, and the notifications they cause are gathered as short
 * texts. Taking the news empties the list, so each check covers what happened since the one
 * before.
 */
#include <signal.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>

#include "collections/Collections.h"
#include "platform/bedrock/KXArchive.h"
#include "platform/bedrock/KXFileManager.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/system/Folders.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr uint32_t kProcess = KXFontCollectionVisibilityProcess, kUser = KXFontCollectionVisibilityUser,
                   kComputer = KXFontCollectionVisibilityComputer;

class NamedCollections : public WithoutFonts {
 protected:
  void SetUp() override {
    // The computer's folder is moved below the test's own data, so that collections for the
    // computer can be written there.
    KXFileManager::setLibraryFolder(KXDomain::Computer, UserDataFolder() + "/computer");
    for (const char* fixture : {"Upright.otf", "Plain.ttf"}) Register(fixture);
    PLNotificationCenterAddObserver(&heard, Hear, KXFontCollectionDidChangeNotification, nullptr);
  }
  // The observer is the address of a member, so it must be removed before the fixture is
  // destroyed.
  void TearDown() override { PLNotificationCenterRemoveObserver(&heard, nullptr); }

  static void Hear(void* heard, PLStringRef, PLTypeRef, PLDictionaryRef info) {
    // Cuts the common prefix, so that only the action is left, such as "Shown". The visibility,
    // name and old name follow where present: "Renamed 1 B A" means that A became B in visibility
    // 1.
    std::string text = Text(info->value(KXFontCollectionActionKey)).substr(strlen("KXFontCollectionWas"));
    for (const auto key :
         {KXFontCollectionVisibilityKey, KXFontCollectionNameKey, KXFontCollectionOldNameKey}) {
      if (info->contains(key)) text += " " + Text(info->value(key));
    }
    static_cast<std::vector<std::string>*>(heard)->push_back(text);
  }
  std::vector<std::string> news() { return std::exchange(heard, {}); }

  static bool Show(const char* family, const std::string& name, uint32_t visibility = kUser) {
    return KXFontCollectionShow(Collection({Family(family)}), String(name), visibility, nullptr);
  }
  static auto Find(const std::string& name) { return PLAdopt(KXFontCollectionCopyWithName(String(name))); }
  static std::string Names(uint32_t visibility, bool hiddenToo = false) {
    return Joined(PLAdopt(KXFontCollectionCopyNamesWithVisibility(visibility, hiddenToo)));
  }
  // Gives 0 on success. On failure the caller owns the error, so it is adopted to be released
  // after its code is read.
  static PLIndex CodeOf(const std::function<bool(PLErrorRef*)>& change) {
    PLErrorRef error = nullptr;
    return change(&error) ? 0 : PLErrorGetCode(PLAdopt(error));
  }

  const std::string folder = UserDataFolder() + "/FontCollections/";
  std::vector<std::string> heard;
};

TEST_F(NamedCollections, AreSharedBetweenProcesses) {
  // Fetched before the collection has been stored, this reference must still show what the other
  // process stores later.
  const auto favorites = PLAdopt(KXFontCollectionCopyWithName(KXFontCollectionFavorites));
  ASSERT_TRUE(
      InAnotherProcess([] { return Show("Plain", "Work") && Show("Upright", "kestrelhq.Favorites"); }));
  const auto work = Find("Work");
  EXPECT_EQ(FontsOf(work), "Plain-Regular");
  EXPECT_EQ(FontsOf(favorites), "Upright-Regular");
  EXPECT_THAT(news(), ElementsAre("Shown 2 Work", "Shown 2 kestrelhq.Favorites"));

  ASSERT_TRUE(InAnotherProcess([] { return Show("Upright", "Work"); }));
  // The same object is returned, so those who hold a collection see its new content without
  // another lookup.
  EXPECT_EQ(Find("Work").get(), work.get());
  EXPECT_EQ(FontsOf(work), "Upright-Regular");
  EXPECT_THAT(news(), ElementsAre("Updated 2 Work"));

  ASSERT_TRUE(
      InAnotherProcess([] { return KXFontCollectionRename(PLSTR("Work"), kUser, PLSTR("Play"), nullptr); }));
  EXPECT_FALSE(Find("Work"));
  EXPECT_EQ(FontsOf(Find("Play")), "Upright-Regular");
  // A rename in another process arrives as a new file and a vanished one, so it is told as two
  // changes and not as "Renamed".
  EXPECT_THAT(news(), ElementsAre("Shown 2 Play", "Hidden 2 Work"));

  ASSERT_TRUE(InAnotherProcess([] { return KXFontCollectionHide(PLSTR("Play"), kUser, nullptr); }));
  EXPECT_EQ(Names(kUser), "kestrelhq.Favorites");
  EXPECT_FALSE(Find("Play"));
  EXPECT_THAT(news(), ElementsAre("Hidden 2 Play"));
}

TEST_F(NamedCollections, AreFoundInTheNarrowestVisibility) {
  ASSERT_TRUE(Show("Plain", "A", kComputer));
  const auto ofComputer = Find("A");
  EXPECT_FALSE(PLAdopt(KXFontCollectionCopyWithNameAndVisibility(PLSTR("A"), kUser)));
  // The user's collection matches no font, so the "none" below proves that it goes before the
  // computer's, which would give Plain-Regular.
  ASSERT_TRUE(Show("Nowhere", "A", kUser));
  EXPECT_EQ(FontsOf(Find("A")), "none");
  ASSERT_TRUE(Show("Plain", "A", kProcess));
  EXPECT_EQ(FontsOf(Find("A")), "Plain-Regular");
  // Renaming to the same name succeeds and changes nothing, so the news below has no entry for it.
  EXPECT_TRUE(KXFontCollectionRename(PLSTR("A"), kProcess, PLSTR("A"), nullptr));
  EXPECT_TRUE(KXFontCollectionRename(PLSTR("A"), kProcess, PLSTR("B"), nullptr));
  EXPECT_EQ(FontsOf(Find("B")), "Plain-Regular");

  // The computer's collection follows its own file, not the user's of the same name.
  ASSERT_TRUE(InAnotherProcess([] { return Show("Upright", "A", kComputer); }));
  // The process's collection is called B by now, so the name leads to the user's again, while the
  // one held from before follows the computer's file.
  EXPECT_EQ(FontsOf(Find("A")), "none");
  EXPECT_EQ(FontsOf(ofComputer), "Upright-Regular");
  EXPECT_THAT(news(), ElementsAre("Shown 4 A", "Shown 2 A", "Shown 1 A", "Renamed 1 B A", "Updated 4 A"));

  const auto editable = PLAdopt(KXMutableFontCollectionCopyWithName(PLSTR("B")));
  // Only the copy is emptied; the collection itself changes when a copy is shown under its name.
  QLFontCollectionSetQueryDescriptors(editable, nullptr);
  EXPECT_EQ(FontsOf(editable), "none");
  EXPECT_EQ(FontsOf(Find("B")), "Plain-Regular");
}

TEST_F(NamedCollections, AreSharedButForCopiesToEdit) {
  const auto empty = [](QLMutableFontCollectionRef collection) {
    QLFontCollectionSetQueryDescriptors(collection, nullptr);
  };
  empty(PLAdopt(KXMutableFontCollectionCopyWithName(KXFontCollectionAllFonts)));
  EXPECT_EQ(FontsOf(Find("kestrelhq.AllFonts")), "Plain-Regular Upright-Regular");

  ASSERT_TRUE(Show("Plain", "A") && Show("Plain", "P", kProcess));
  for (const char* name : {"A", "P"}) {
    // Runs the same steps for a collection with a file and for one that lives only in this
    // process.
    const uint32_t visibility = *name == 'A' ? kUser : kProcess;
    const auto edited = PLAdopt(KXMutableFontCollectionCopyWithName(String(name)));
    const auto held = Find(name);
    KXMutableFontCollectionAddQueryForDescriptors(edited, List({Family("Upright")}));
    EXPECT_EQ(FontsOf(held), "Plain-Regular") << name;
    // Showing the copy brings its content into the object already held. Emptying the copy
    // afterwards must not reach that object, so the content is taken over and not the copy itself.
    ASSERT_TRUE(KXFontCollectionShow(edited, String(name), visibility, nullptr));
    EXPECT_EQ(FontsOf(held), "Plain-Regular Upright-Regular") << name;
    EXPECT_EQ(Find(name).get(), held.get()) << name;
    empty(edited);
    EXPECT_EQ(FontsOf(held), "Plain-Regular Upright-Regular") << name;
  }
}

// An administrator changes the folder, or a process whose session has another folder for triggers.
TEST_F(NamedCollections, FollowTheirFolders) {
  ASSERT_TRUE(Show("Plain", "A") && Show("Upright", "B"));
  const auto held = Find("A");
  // The rename goes past the library and puts B's file in the place of A's. The next lookups must
  // notice it by themselves.
  std::filesystem::rename(folder + "B.collection", folder + "A.collection");
  EXPECT_FALSE(Find("B"));
  EXPECT_EQ(FontsOf(held), "Upright-Regular");
}

TEST_F(NamedCollections, AreListedAfterTheLibrarysOwn) {
  const auto hidden = Collection({});
  QLFontCollectionSetAttributes(hidden, PLDictionary::Make({{KXFontCollectionHiddenKey, kPLBooleanTrue}}));
  ASSERT_TRUE(KXFontCollectionShow(hidden, PLSTR("Secret"), kUser, nullptr));
  ASSERT_TRUE(Show("Plain", "Zoo", kComputer) && Show("Plain", "Éclair") && Show("Plain", "art", kProcess));
  // The library's own come first, the others in alphabetical order whatever their visibility. By
  // bytes "Zoo" would stand before "art", and "Éclair" last.
  EXPECT_EQ(Joined(PLAdopt(KXFontCollectionCopyAllNames())),
            "kestrelhq.AllFonts kestrelhq.UserFonts kestrelhq.Favorites kestrelhq.Recents art Éclair Zoo");
  // The user's view includes the process's "art" but not the computer's "Zoo", and the hidden one
  // appears because it is asked for.
  EXPECT_EQ(Names(kUser, true), "art Éclair Secret");
  EXPECT_EQ(PLAdopt(QLFontCollectionCreateMatchingFontDescriptors(Find("kestrelhq.AllFonts")))->count(), 2);
  PLPreferencesSetValue(PLSTR("DefaultSansSerifFamily"), PLSTR("Upright"));
  EXPECT_THAT(FontsOf(Find("kestrelhq.UserFonts")), HasSubstr("Upright-Regular"));
  EXPECT_TRUE(PLAdopt(QLFontCollectionCopyAttributes(Find("kestrelhq.Recents")))
                  ->contains(KXFontCollectionReadOnlyKey));
}

TEST_F(NamedCollections, StayInsideTheirFolder) {
  // A slash becomes %2F, a colon %3A, a percent sign %25 and a leading dot %2E, so ".." turns into
  // "%2E." and cannot name a parent folder. Spaces, "&", "?" and characters beyond ASCII stay.
  const std::pair<const char*, const char*> cases[] = {{"a/b:c%d", "a%2Fb%3Ac%25d"},
                                                       {"../up", "%2E.%2Fup"},
                                                       {"..", "%2E."},
                                                       {"/tmp/x", "%2Ftmp%2Fx"},
                                                       {"明朝 & more?", "明朝 & more?"}};
  for (const auto& [name, file] : cases) {
    // Another process stores it, so this one can find it only by decoding the file name.
    ASSERT_TRUE(InAnotherProcess([name = name] { return Show("Plain", name); })) << name;
    EXPECT_TRUE(std::filesystem::is_regular_file(folder + file + ".collection")) << name;
    EXPECT_EQ(FontsOf(Find(name)), "Plain-Regular") << name;
  }
  EXPECT_THAT(Names(kUser), HasSubstr("a/b:c%d"));
  // The blank after the dots tells the name ".." from "../up".
  EXPECT_THAT(Names(kUser), HasSubstr(".. "));

  // Files of older programs are taken over, but none from outside and none of another name.
  std::filesystem::copy_file(folder + "%2E..collection", folder + "1:2.collection");
  std::filesystem::copy_file(folder + "%2E..collection", folder + "../outside.collection");
  // The lookup finds the unescaped file and renames it to the escaped form, as the next check
  // shows.
  EXPECT_TRUE(Find("1:2"));
  EXPECT_TRUE(std::filesystem::exists(folder + "1%3A2.collection"));
  EXPECT_FALSE(Find("../outside"));
  // The percent sign of this name would be written as %25, so the file "1%3A2.collection" belongs
  // to "1:2" and not to it.
  EXPECT_FALSE(Find("1%3A2"));
  // "...collection" is the name ".." with its ending, unescaped as in older files. Hiding has to
  // remove this form too.
  std::filesystem::rename(folder + "%2E..collection", folder + "...collection");
  EXPECT_TRUE(KXFontCollectionHide(PLSTR(".."), kUser, nullptr));
  EXPECT_FALSE(Find(".."));
}

TEST_F(NamedCollections, PassOverDamagedFiles) {
  ASSERT_TRUE(Show("Plain", "Good"));
  std::ofstream(folder + "Cut.collection") << "<plist><dict><key>KXFontColl";
  // This archive is well formed but holds a string where a dictionary is expected.
  KXFileManager::replace(folder + "Text.collection",
                         KXArchive(PLSTR("KXFontCollectionDictionary"), PLSTR("a"))->bytes());
  EXPECT_FALSE(Find("Cut"));
  EXPECT_FALSE(Find("Text"));
  EXPECT_EQ(Names(kUser), "Good");
  // Each damaged file is reported once, although the list of names is read after the lookups.
  EXPECT_THAT(log,
              ElementsAre(HasSubstr("Cut.collection. Recommend"), HasSubstr("Text.collection. Recommend")));

  const auto good = Find("Good");
  std::ofstream(folder + "Good.collection") << "damaged";
  ASSERT_TRUE(Show("Plain", "Other"));
  // A file that has become unreadable does not take the content from a collection already held.
  EXPECT_EQ(FontsOf(good), "Plain-Regular");
}

TEST_F(NamedCollections, AreNotLostByWhatFails) {
  ASSERT_TRUE(Show("Plain", "A") && Show("Upright", "B") && Show("Plain", "P", kProcess) &&
              Show("Plain", "Q", kProcess));
  const auto bytes = KXFileManager::read(folder + "A.collection");
  // Drops the news of the preparations, so that the empty list at the end speaks for the failed
  // calls alone.
  news();
  const auto other = Collection({Family("Upright")}), odd = Collection({});
  QLFontCollectionSetAttributes(odd, PLDictionary::Make({{PLSTR("no archive holds this"), other.get()}}));
  const auto show = [](QLFontCollectionRef collection, PLStringRef name, uint32_t visibility) {
    return CodeOf(
        [&](PLErrorRef* error) { return KXFontCollectionShow(collection, name, visibility, error); });
  };
  const auto rename = [](PLStringRef from, uint32_t visibility, PLStringRef to) {
    return CodeOf([&](PLErrorRef* error) { return KXFontCollectionRename(from, visibility, to, error); });
  };
  EXPECT_EQ(show(other, KXFontCollectionAllFonts, kUser), 514);
  // The length of 13 takes in the null character after the 12 letters; as a C string the file name
  // would end there.
  EXPECT_EQ(show(other, PLString::Make({u"A.collection\0", 13}), kUser), 514);
  // A high surrogate on its own has no valid UTF-8 form and so cannot become a file name.
  EXPECT_EQ(show(other, PLString::Make(u"A\xD800"), kUser), 514);
  EXPECT_EQ(show(other, PLSTR("A"), kUser | kComputer), EINVAL);
  EXPECT_EQ(show(other, nullptr, kUser), EINVAL);
  // The attributes contain a collection, which the archive does not accept.
  EXPECT_EQ(show(odd, PLSTR("A"), kUser), EINVAL);
  // A filter is a function in this process, so it cannot be written to a file.
  const auto filtered = PLAdopt(QLFontCollectionCreateWithFilterCallback(
      [](QLFontDescriptorRef, const void*) { return 0; }, nullptr, nullptr));
  EXPECT_EQ(show(filtered, PLSTR("A"), kUser), EINVAL);
  EXPECT_EQ(rename(PLSTR("B"), kUser, PLSTR("A")), EEXIST);
  EXPECT_EQ(rename(PLSTR("P"), kProcess, PLSTR("Q")), EEXIST);
  EXPECT_EQ(rename(PLSTR("A"), kUser, PLSTR("")), 514);
  EXPECT_EQ(CodeOf([](PLErrorRef* error) { return KXFontCollectionHide(PLSTR("C"), kUser, error); }), ENOENT);
  // A regular file takes the place of the computer's folder, so nothing can be created below it
  // and the system answers ENOTDIR.
  KXFileManager::setLibraryFolder(KXDomain::Computer, folder + "B.collection");
  EXPECT_EQ(show(other, PLSTR("A"), kComputer), ENOTDIR);
  // The limit and the ignored signal would affect later writes, so they are set in a process of
  // their own. Unless SIGXFSZ is ignored, it ends the process before the write can fail with
  // EFBIG.
  EXPECT_TRUE(InAnotherProcess([&] {  // no room beyond 100 bytes
    const rlimit limit{100, 100};
    signal(SIGXFSZ, SIG_IGN);
    return setrlimit(RLIMIT_FSIZE, &limit) == 0 && show(other, PLSTR("A"), kUser) == EFBIG;
  }));

  EXPECT_EQ(KXFileManager::read(folder + "A.collection"), bytes);
  EXPECT_EQ(FontsOf(Find("A")), "Plain-Regular");
  // Only the files of A and B remain: P and Q belong to the process, and the failed writes have
  // left no temporary file.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2);
  EXPECT_THAT(news(), IsEmpty());
}

}  // namespace
