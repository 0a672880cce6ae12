// The files of named collections: "<name>.collection" in a folder for each visibility but the process's.
#pragma once

#include <vector>

#include "discovery/collections/DesignatedCollections.h"
#include "platform/bedrock/KXFileManager.h"

std::string CollectionsFolder(uint32_t visibility);  // empty when the visibility has none

// With escapes for "%", "/" and ":", so that no name leads out of the folder.
std::string FileNameForName(std::string_view name);

struct CollectionFile {
  CollectionKey key;
  std::string path;
};
std::vector<CollectionFile> ListCollectionFiles(uint32_t visibility);

// Null when it is missing or damaged; the latter is logged once.
TPLRef<QLCollection> ReadCollectionFile(const std::string& path);
// Of the narrowest visibility that has the name, which the key then has too.
TPLRef<QLCollection> FindCollectionFile(CollectionKey& key);

bool SaveCollectionFile(const TCollection& collection, const CollectionKey& key, TPLRef<PLError>& error);
bool RemoveCollectionFile(const CollectionKey& key, TPLRef<PLError>& error);
bool RenameCollectionFile(const CollectionKey& key, const std::string& name, TPLRef<PLError>& error);
