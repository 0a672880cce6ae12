/*
 * Keeps one table of the faces in force and makes a new one when fonts, settings or the locale
 * change. Readers get the table as a shared pointer, so theirs stays whole while another takes its
 * place. Changes pass through changeAndReport, which makes the tables before and after under the
 * lock and reports their difference once it is released. currentTable and catchUp expect the
 * caller to hold the lock, which is not recursive.
 */
#include "platform/faceledger/Registry.h"

#include <quillet/QLFontManager.h>

#include <utility>

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLNotificationCenter.h"
#include "platform/system/FileDescriptor.h"
#include "platform/system/Folders.h"

PL_STRING_CONSTANT(kXTFontChangedNotification, "QLFontManagerFontChangedNotification");
PL_STRING_CONSTANT(kQLFontManagerAvailableFontURLsAddedKey, "QLFontManagerAvailableFontURLsAdded");
PL_STRING_CONSTANT(kQLFontManagerAvailableFontURLsRemovedKey, "QLFontManagerAvailableFontURLsRemoved");

namespace {

// Atomic because it is set and read without the registry's lock. Null while nobody listens.
constinit std::atomic<XTFontsChangedCallback> gCallback{nullptr};

// An empty folder is passed on as it is, since adding to it would name a path at the root of the
// file system. The folder "/a" and "fonts.plist" give "/a/quillet/fonts.plist".
FontListFile ListIn(const std::string& folder, const char* name) {
  return FontListFile(folder.empty() ? folder : folder + "/quillet/" + name);
}

// Without a set of files the whole table is taken. Disabled faces are left out, so switching a
// font off is reported like its removal, and faces that share a URL count once.
TPLRef<PLSet> EnabledURLs(const FaceTable& table, const std::optional<std::set<std::string>>& files) {
  auto urls = PLMake<PLMutableSet>();
  const auto add = [&](const std::vector<KnownFace>& faces) {
    for (const KnownFace& known : faces) {
      if (known.isEnabled) urls->add(known.face->url()->string());
    }
  };
  if (!files) {
    add(table.faces());
  } else {
    for (const std::string& file : *files) add(table.ofFile(file));
  }
  return urls;
}

// What the second set has and the first lacks, so swapping the arguments turns additions into
// removals.
TPLRef<PLArray> Missing(const PLSet& from, const PLSet& in) {
  auto missing = PLMake<PLMutableArray>();
  for (const auto& entry : in.entries()) {
    if (!from.contains(entry.key.get())) missing->append(entry.key.get());
  }
  return missing;
}

void Report(const FaceTable& before, const FaceTable& after) {
  const auto files = after.filesThatDifferFrom(before);
  if (files && files->empty()) return;
  const auto old = EnabledURLs(before, files), now = EnabledURLs(after, files);
  // With A and B before and B and C now, A is removed and C added. A file that changed but kept
  // its URLs gives two empty arrays, and both reports still go out.
  const auto removed = Missing(*now, *old), added = Missing(*old, *now);
  if (const auto callback = gCallback.load()) callback(removed, added);
  PLNotificationCenterPost(kXTFontChangedNotification, nullptr,
                           PLDictionary::Make({{kQLFontManagerAvailableFontURLsAddedKey, added.get()},
                                               {kQLFontManagerAvailableFontURLsRemovedKey, removed.get()}}));
}

}  // namespace

Registry& Registry::Shared() {
  // Left allocated on purpose of use at exit: destructors of other statics and threads still
  // running may ask for fonts then.
  static Registry& registry = *new Registry;
  return registry;
}

// The order matters beyond searching: refresh takes the first scope for the process, and
// currentTable reads the disabled fonts from the third, the user's.
Registry::Registry()
    : fScopes{{kXTScopeProcess, std::nullopt, {}},
              {kXTScopeSession, ListIn(UserRuntimeFolder(), "session-fonts.plist"), {}},
              {kXTScopeUser, ListIn(UserConfigFolder(), "fonts.plist"), {}}} {}

std::shared_ptr<const FaceTable> Registry::table() {
  std::unique_lock lock(fLock);
  if (!fInstalled.isComplete && CanOpenFiles()) {
    // Copied while the lock is held, which must then be released because setFolders takes it
    // again.
    const std::vector<std::string> folders = fFolders;
    lock.unlock();
    setFolders(folders);  // looks for fonts once more, and reports them
    lock.lock();
  }
  // A copy, not the reference that currentTable returns: once the lock is gone another thread may
  // replace fTable.
  const std::shared_ptr<const FaceTable> table = currentTable();
  if (!fInstalled.isComplete) {
    // The callback may ask the registry for fonts, which would wait for ever under the lock.
    lock.unlock();
    // So that nobody keeps what was made without fonts.
    const auto none = PLArray::Make({});
    if (const auto callback = gCallback.load()) callback(none, none);
  }
  return table;
}

const std::shared_ptr<const FaceTable>& Registry::currentTable() {
  const uint32_t localeChangeCount = PLLocaleGetChangeCount();
  if (fTable && fLocaleChangeCount == localeChangeCount) return fTable;
  fLocaleChangeCount = localeChangeCount;
  // Only missing faces lead to the disk. A new locale alone rebuilds the table from what is
  // already loaded.
  if (!fInstalled.faces) catchUp();

  std::vector<RegisteredFonts> registered;
  for (const Scope& scope : fScopes) {
    for (const auto& [path, file] : scope.list.files) {
      // A listed file without a source adds no faces but keeps its place in the list.
      if (file.source) registered.push_back({file.source, scope.scope, file.names});
    }
  }
  fTable = std::make_shared<const FaceTable>(fInstalled, std::move(registered),
                                             FontSettings{fScopes[2].list.disabled, fUserFontsEnabled});
  return fTable;
}

void Registry::catchUp() {
  for (Scope& scope : fScopes) {
    if (scope.file) scope.file->refresh(scope.list);
  }
  if (!fInstalled.isCurrent()) fInstalled = LoadInstalledFonts(fFolders);
}

template <class Change>
bool Registry::changeAndReport(const Change& change) {
  std::shared_ptr<const FaceTable> before, after;
  bool isDone;
  {
    std::lock_guard lock(fLock);
    before = currentTable();
    isDone = change();
    // Dropped even when the change failed, because catchUp may have brought in what other
    // processes did, and that is to be reported too.
    fTable = nullptr;
    after = currentTable();
  }
  // Outside the lock, so that listeners may query or change the registry.
  Report(*before, *after);
  return isDone;
}

bool Registry::changeList(XTScope which, const std::function<bool(FontList&)>& change) {
  return changeAndReport([&] {
    // Comes first so that the change is judged against the present lists and fonts, not those of
    // the last look.
    catchUp();
    for (Scope& scope : fScopes) {
      // The process has no file, so its list changes in memory and the change's own answer counts.
      if (scope.scope == which)
        return scope.file ? scope.file->update(scope.list, change) : change(scope.list);
    }
    return false;
  });
}

void Registry::refresh() {
  changeAndReport([&] {
    // Only now: programs delete a file once its font is registered, and go on using the font.
    fScopes[0].list.readChangedFiles();
    catchUp();
    return true;
  });
}

void Registry::setFolders(std::vector<std::string> folders) {
  {
    std::lock_guard lock(fLock);
    if (!fTable) {  // nobody has seen the fonts that would go
      fFolders = std::move(folders);
      return;
    }
  }
  changeAndReport([&] {
    fFolders = std::move(folders);
    // Empty faces make currentTable call catchUp, which loads from the new folders.
    fInstalled = {};
    return true;
  });
}

void Registry::enableUserFonts(bool enabled) {
  // The flag is read when the table after the change is made. The answer goes unused, and Report
  // stays silent when no file differs.
  changeAndReport([&] { return std::exchange(fUserFontsEnabled, enabled) != enabled; });
}

void XTSetFontFolders(std::vector<std::string> folders) { Registry::Shared().setFolders(std::move(folders)); }

void XTRefreshFonts() { Registry::Shared().refresh(); }

void XTEnableUserFaceLedger(bool enabled) { Registry::Shared().enableUserFonts(enabled); }

void XTSetFrameworkFontChangedCallback(XTFontsChangedCallback callback) { gCallback = callback; }
