/*
 * Runs file, folder and trigger operations for real and checks their results, so it needs a
 * writable library folder for the user. The folder tests first build their own tree there, then
 * act on it step by step, and later expectations rest on the files that earlier steps left.
 * Failures are checked through an optional reason, which carries a domain and a code. The trigger
 * test changes the process's environment for a while and puts it back at its end.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "platform/bedrock/KXFileManager.h"
#include "platform/bedrock/KXTrigger.h"
#include "platform/system/Folders.h"

namespace {

using testing::ElementsAre;

// The span points into the text itself, without a copy or a closing zero, so the text has to
// outlive the call that uses it.
std::span<const std::byte> Bytes(std::string_view text) { return std::as_bytes(std::span(text)); }

// A failed read gives "(none)", which keeps it apart from an empty file, whose text is "".
std::string TextOf(const std::string& path) {
  const auto bytes = KXFileManager::read(path);
  return bytes ? std::string(reinterpret_cast<const char*>(bytes->data()), bytes->size()) : "(none)";
}

TEST(FileManager, KeepsFilesInFolders) {
  const std::string folder = KXFileManager::libraryFolder(KXDomain::User) + "/a/b";
  ASSERT_TRUE(KXFileManager::createFolder(folder));
  EXPECT_TRUE(KXFileManager::createFolder(folder)) << "it may be there already";
  // Written out of order and with a dot file among them: the listing below must come back sorted
  // and without the hidden one. The bytes of a file are its own name with the slash, which later
  // shows whose content lies at a path.
  for (const char* name : {"/two", "/one", "/.hidden"})
    ASSERT_TRUE(KXFileManager::replace(folder + name, Bytes(name)));
  EXPECT_THAT(*KXFileManager::contents(folder), ElementsAre("one", "two"));

  TPLRef<PLError> reason;
  EXPECT_FALSE(KXFileManager::move(folder + "/one", folder + "/two", &reason));
  EXPECT_EQ(reason->code(), EEXIST);
  EXPECT_EQ(TextOf(folder + "/two"), "/two") << "a move replaces nothing";
  EXPECT_TRUE(KXFileManager::move(folder + "/one", folder + "/three"));
  EXPECT_TRUE(KXFileManager::replace(folder + "/two", Bytes("new")));
  EXPECT_EQ(TextOf(folder + "/two"), "new");
  EXPECT_TRUE(KXFileManager::remove(folder + "/two"));
  EXPECT_THAT(*KXFileManager::contents(folder), ElementsAre("three"));
  EXPECT_TRUE(KXFileManager::remove(folder + "/three"));
}

TEST(FileManager, TellsWhyItFailed) {
  // This comes before the folder is asked for, so all that follows is written below the user's
  // folder and not in one for the whole machine.
  KXFileManager::setLibraryFolder(KXDomain::Computer, KXFileManager::libraryFolder(KXDomain::User) + "/all");
  const std::string folder = KXFileManager::libraryFolder(KXDomain::Computer);
  ASSERT_TRUE(KXFileManager::createFolder(folder));
  ASSERT_TRUE(KXFileManager::replace(folder + "/file", Bytes("")));
  const std::string missing = folder + "/missing", inFile = folder + "/file/a";
  // A missing item has two answers: reading or listing it gives code 260 in the general domain,
  // while removing or moving it gives ENOENT in the POSIX domain.
  const struct {
    std::function<bool(KXFileManager::Reason)> action;
    const PLString* domain;
    PLIndex code;
  } cases[] = {
      {[&](auto reason) { return KXFileManager::contents(missing, reason).has_value(); },
       kPLErrorDomainGeneral, 260},
      {[&](auto reason) { return KXFileManager::read(missing, reason).has_value(); }, kPLErrorDomainGeneral,
       260},
      {[&](auto reason) { return KXFileManager::contents(folder + "/file", reason).has_value(); },
       kPLErrorDomainPOSIX, ENOTDIR},
      {[&](auto reason) { return KXFileManager::read(folder, reason).has_value(); }, kPLErrorDomainPOSIX,
       EISDIR},
      {[&](auto reason) { return KXFileManager::createFolder(inFile, reason); }, kPLErrorDomainPOSIX,
       ENOTDIR},
      {[&](auto reason) { return KXFileManager::remove(missing, reason); }, kPLErrorDomainPOSIX, ENOENT},
      {[&](auto reason) { return KXFileManager::move(missing, folder + "/new", reason); },
       kPLErrorDomainPOSIX, ENOENT},
      {[&](auto reason) { return KXFileManager::replace(inFile, Bytes("a"), reason); }, kPLErrorDomainPOSIX,
       ENOTDIR},
  };
  for (const auto& [action, domain, code] : cases) {
    TPLRef<PLError> reason;
    EXPECT_FALSE(action(&reason));
    // The reason is optional, so the same failure must come without one. Repeating is possible
    // because a failed action leaves nothing behind.
    EXPECT_FALSE(action(nullptr));
    ASSERT_TRUE(reason);
    EXPECT_TRUE(PLEqual(reason->domain(), domain)) << reason->describe()->utf8();
    EXPECT_EQ(reason->code(), code) << reason->describe()->utf8();
  }
}

TEST(Trigger, EveryListenerSeesThatItFired) {
  // Triggers meet by name: the first two are separate objects with one name, the third must stay
  // untouched.
  KXTrigger here("changed"), there("changed"), other("something else");
  EXPECT_FALSE(there.fired());
  here.fire();
  // Firing twice before anyone looks counts once: the first question answers true and clears it,
  // the second answers false.
  here.fire();
  EXPECT_TRUE(there.fired());
  EXPECT_FALSE(there.fired());
  here.fire();
  EXPECT_TRUE(there.fired());
  EXPECT_FALSE(other.fired());

  // Kept before the variable goes, because the last step of the test restores it from here.
  const std::string folder = UserRuntimeFolder();
  unsetenv("XDG_RUNTIME_DIR");
  KXTrigger nowhere("changed");
  nowhere.fire();
  EXPECT_TRUE(nowhere.fired()) << "what cannot be known may have happened";
  setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
}

}  // namespace
