// Finds out what happened to the files of named collections, and tells this process. A trigger or the date of
// a folder shows that something did: the files are then compared with those seen last.
#pragma once

#include "discovery/collections/CollectionFiles.h"
#include "platform/bedrock/KXTrigger.h"

class CollectionWatcher {
 public:
  // Begins to watch on the first call, and catches up with other processes on later ones.
  static CollectionWatcher& Current();

  void filesChanged();  // by this process

 private:
  struct SeenFile {
    std::string path;
    std::string version;
  };
  using SeenFiles = std::map<CollectionKey, SeenFile>;

  static SeenFiles Scan();
  CollectionWatcher();
  void pollModificationDates();

  KXTrigger fTrigger;
  std::atomic<size_t> fSeenFolders;
  std::recursive_mutex fPollingLock;  // observers of a pass may change collections themselves
  SeenFiles fSeen;
};

void PostCollectionDidChange(const PLString* action, const CollectionKey& key,
                             const PLString* oldName = nullptr);
