/*
 * Compares the files of named collections with those of the last pass, brings the objects in
 * memory into line and posts a notification for each difference. Current() creates the one
 * watcher, whose first scan is only a baseline, and later starts a pass when the trigger has fired
 * or the version of a folder differs. Code that changes a file has to call Current() before the
 * change and filesChanged() after it, or the change may slip into the baseline unannounced.
 */
#include "discovery/collections/CollectionWatcher.h"

#include "discovery/collections/CollectionChanges.h"
#include "platform/faceledger/FontList.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLNotificationCenter.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPreferences.h"

PL_STRING_CONSTANT(KXFontCollectionDidChangeNotification, "KXFontCollectionDidChange");
PL_STRING_CONSTANT(KXFontCollectionNameKey, "KXFontCollectionName");
PL_STRING_CONSTANT(KXFontCollectionActionKey, "KXFontCollectionAction");
PL_STRING_CONSTANT(KXFontCollectionVisibilityKey, "KXFontCollectionVisibility");
PL_STRING_CONSTANT(KXFontCollectionOldNameKey, "KXFontCollectionOldName");
PL_STRING_CONSTANT(KXFontCollectionWasShown, "KXFontCollectionWasShown");
PL_STRING_CONSTANT(KXFontCollectionWasHidden, "KXFontCollectionWasHidden");
PL_STRING_CONSTANT(KXFontCollectionWasRenamed, "KXFontCollectionWasRenamed");
PL_STRING_CONSTANT(KXFontCollectionWasUpdated, "KXFontCollectionWasUpdated");

namespace {

bool IsLoggingEnabled() {
  static const bool enabled = PLPreferencesGetBoolean(PLSTR("KXFontCollectionLogging"));
  return enabled;
}

void LogStep(const char* step, const CollectionKey& key) {
  if (IsLoggingEnabled()) PLLog(PLLogLevel::Notice, "%s %u:%s", step, key.visibility, key.name.c_str());
}

// A file that cannot be read leaves the collection as it is.
void RefreshFromFile(const CollectionKey& key, const std::string& path) {
  const auto collection = DesignatedCollections::Shared().at(key);
  // Without an object in memory the file is not read, as a later look-up will do that. Otherwise
  // the contents go into the existing object, so those who hold it see the change.
  const auto stored = collection ? ReadCollectionFile(path) : nullptr;
  if (stored) ReplaceFromCollection(*collection, *stored);
}

// The favourites have an empty object before they have a file. And who looked up the computer's collection of
// that name gets the user's from now on.
void TakeNewFile(const CollectionKey& key, const std::string& path) {
  auto& collections = DesignatedCollections::Shared();
  if (collections.at(key)) return RefreshFromFile(key, path);
  // If the table has only the computer's "Titles" and the user gets a file of that name, at()
  // finds nothing but this look-up does, and the user's object is added in front. If this finds
  // nothing either, the file can wait until somebody asks for it.
  if (!collections.lookUp({KXFontCollectionVisibilityComputer, key.name})) return;
  if (const auto stored = ReadCollectionFile(path)) collections.addUnlessFound(key, *stored);
}

size_t VersionOfFolders() {
  // The slash keeps the versions "1" and "23" apart from "12" and "3".
  return std::hash<std::string>()(FileVersion(CollectionsFolder(KXFontCollectionVisibilityUser)) + '/' +
                                  FileVersion(CollectionsFolder(KXFontCollectionVisibilityComputer)));
}

}  // namespace

void PostCollectionDidChange(const PLString* action, const CollectionKey& key, const PLString* oldName) {
  const auto info = PLMake<PLMutableDictionary>();
  info->set(KXFontCollectionNameKey, PLString::MakeUTF8(key.name));
  info->set(KXFontCollectionActionKey, action);
  info->set(KXFontCollectionVisibilityKey, PLNumber::Make(key.visibility));
  if (oldName) info->set(KXFontCollectionOldNameKey, oldName);
  PLNotificationCenterPost(KXFontCollectionDidChangeNotification, nullptr, info);
  if (IsLoggingEnabled()) PLLog(PLLogLevel::Notice, "posted notification with userInfo %@", info.get());
}

// The version of the folders is taken before the scan. A file that arrives in between then costs a
// needless pass at most; in the opposite order it could be missed. The order of the members in the
// class decides this.
CollectionWatcher::CollectionWatcher()
    : fTrigger("KXFontCollectionDidChange_private"), fSeenFolders(VersionOfFolders()), fSeen(Scan()) {
  if (IsLoggingEnabled()) PLLog(PLLogLevel::Notice, "KXFontCollection logging enabled");
}

CollectionWatcher& CollectionWatcher::Current() {
  static auto& watcher = *new CollectionWatcher;
  const size_t folders = VersionOfFolders();
  // Exchanged whether or not the trigger fired, or one change could cause two passes.
  const bool haveFoldersChanged = watcher.fSeenFolders.exchange(folders) != folders;
  if (watcher.fTrigger.fired() || haveFoldersChanged) watcher.pollModificationDates();
  return watcher;
}

void CollectionWatcher::filesChanged() {
  fTrigger.fire();
  pollModificationDates();
}

CollectionWatcher::SeenFiles CollectionWatcher::Scan() {
  SeenFiles files;
  for (const uint32_t visibility : kVisibilities) {
    for (const auto& [key, path] : ListCollectionFiles(visibility)) {
      // A file for which there is no version is left out, and so counts as absent in the
      // comparison.
      if (std::string version = FileVersion(path); !version.empty()) files[key] = {path, std::move(version)};
    }
  }
  return files;
}

void CollectionWatcher::pollModificationDates() {
  const std::lock_guard lock(fPollingLock);
  // fSeen is up to date before any observer runs, so a pass started by an observer does not report
  // the same differences again. If A and B were seen before, and now a newer A and C are, then C
  // is added, B removed and A updated.
  const SeenFiles now = Scan(), before = std::exchange(fSeen, now);
  std::vector<CollectionKey> added, removed, updated;
  for (const auto& [key, file] : now) {
    const auto old = before.find(key);
    if (old == before.end()) {
      added.push_back(key);
    } else if (old->second.version != file.version) {
      updated.push_back(key);
    }
  }
  for (const auto& [key, file] : before) {
    if (now.contains(key)) continue;
    removed.push_back(key);
    DesignatedCollections::Shared().remove(key);  // before any observer can look it up
  }

  for (const CollectionKey& key : added) {
    LogStep("showing", key);
    TakeNewFile(key, now.at(key).path);
    PostCollectionDidChange(KXFontCollectionWasShown, key);
  }
  for (const CollectionKey& key : removed) {
    LogStep("removing", key);
    PostCollectionDidChange(KXFontCollectionWasHidden, key);
  }
  // All updated objects are refreshed before the first of their notifications, so an observer of
  // one does not find another still waiting for its turn.
  for (const CollectionKey& key : updated) {
    LogStep("updating", key);
    RefreshFromFile(key, now.at(key).path);
  }
  for (const CollectionKey& key : updated) {
    PostCollectionDidChange(KXFontCollectionWasUpdated, key);
    LogStep("updated", key);
  }
}
