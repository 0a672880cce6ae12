/*
 * Keeps named collections on disk, one archive to a name, in the user's and the computer's
 * library. A name is escaped to make its file name, and unescaped again when a folder is listed.
 * Reading gives null on failure, while saving, removing and renaming return false and set an
 * error. Files with names from before the escapes are still found, and are moved to the escaped
 * name when a look-up or a change meets them. The objects in memory are not updated here; callers
 * see to that.
 */
#include "discovery/collections/CollectionFiles.h"

#include <cerrno>
#include <optional>
#include <set>

#include "discovery/collections/CollectionArchives.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLPercentEscapes.h"
#include "platform/system/FolderLock.h"

namespace {

constexpr std::string_view kCollectionExtension = ".collection";

// When the result is empty, the error is already set and logged, so callers just return false.
std::string ExpectedFolder(uint32_t visibility, TPLRef<PLError>& error) {
  const std::string folder = CollectionsFolder(visibility);
  if (folder.empty()) {
    error = PLMake<PLError>(kPLErrorDomainPOSIX, ENOENT, nullptr);
    PLLog(PLLogLevel::Error, "cannot find library directory: %@", error.get());
  }
  return folder;
}

// The file name must end with the extension, as the subtraction would wrap around for a shorter
// one. "a%2Fb.collection" gives "a/b".
std::string NameOfCollectionFile(std::string_view fileName) {
  return PLUnescapeBytes(fileName.substr(0, fileName.size() - kCollectionExtension.size()));
}

// Older programs wrote names without escapes. Such a file is not looked for where its name would lead out of
// the folder, or is that of another collection, as "a%2Fb" is for "a/b".
std::optional<std::string> OlderFileNameForName(const std::string& name) {
  const std::string fileName = name + std::string(kCollectionExtension);
  // For "a:b" the older "a:b.collection" reads back as "a:b", which is now written
  // "a%3Ab.collection". The two differ, so the older name is returned. For "Titles" both are
  // "Titles.collection", and there is nothing else to look for.
  if (name.find('/') != name.npos || FileNameForName(NameOfCollectionFile(fileName)) == fileName) return {};
  return fileName;
}

// Where the collection is to lie. A file that still has its older name gets this one, and so is replaced,
// removed or renamed too.
std::string PathForName(const std::string& folder, const std::string& name) {
  const std::string path = folder + FileNameForName(name);
  // The outcome of the move is ignored: having no older file is normal, and the path is the same
  // either way.
  if (const auto older = OlderFileNameForName(name)) KXFileManager::move(folder + *older, path);
  return path;
}

void LogDamagedFileOnce(const std::string& path) {
  static constinit std::mutex lock;
  // Never destroyed, so it can still be used while the process exits. The guard ends with the if
  // statement, and the logging happens without the lock.
  static auto& logged = *new std::set<std::string>;
  if (const std::lock_guard guard(lock); !logged.insert(path).second) return;
  PLLog(PLLogLevel::Error,
        "Failed to read a font collection file at %s. Recommend manually removing the file.", path.c_str());
}

TPLRef<QLCollection> FindFileNamed(const std::string& fileName, uint32_t& visibility) {
  for (const uint32_t tried : kVisibilities) {
    const std::string folder = CollectionsFolder(tried);
    if (!Reaches(visibility, tried) || folder.empty()) continue;
    if (auto collection = ReadCollectionFile(folder + fileName)) {
      // Written only on success, so that after a failure the caller can search again with the
      // visibility it asked for. A damaged file of the user does not end the search: the
      // computer's folder is tried next.
      visibility = tried;
      return collection;
    }
  }
  return nullptr;
}

}  // namespace

std::string CollectionsFolder(uint32_t visibility) {
  if (visibility == KXFontCollectionVisibilityProcess) return {};
  const std::string library = KXFileManager::libraryFolder(
      visibility == KXFontCollectionVisibilityUser ? KXDomain::User : KXDomain::Computer);
  return library.empty() ? library : library + "/FontCollections/";
}

std::string FileNameForName(std::string_view name) {
  std::string fileName;
  if (name.starts_with('.')) {  // or the file would be hidden
    fileName = "%2E";
    name.remove_prefix(1);
  }
  for (const char c : name) {
    // "%" is escaped too, so that different names get different files: "a/b" becomes
    // "a%2Fb.collection", and "a%2Fb" becomes "a%252Fb.collection".
    fileName += c == '%' ? "%25" : c == '/' ? "%2F" : c == ':' ? "%3A" : std::string_view(&c, 1);
  }
  return fileName += kCollectionExtension;
}

std::vector<CollectionFile> ListCollectionFiles(uint32_t visibility) {
  const std::string folder = CollectionsFolder(visibility);
  if (folder.empty()) return {};
  TPLRef<PLError> error;
  const auto fileNames = KXFileManager::contents(folder, &error);
  if (!fileNames) {
    const bool isMissing = PLEqual(error->domain(), kPLErrorDomainGeneral);
    if (!isMissing) {
      PLLog(PLLogLevel::Error, "could not get directory contents at %s: %@", folder.c_str(), error.get());
    }
    return {};
  }
  std::vector<CollectionFile> files;
  for (const std::string& fileName : *fileNames) {
    if (!fileName.ends_with(kCollectionExtension)) continue;
    const std::string name = NameOfCollectionFile(fileName);
    // Bytes that do not make a string are left out, so that callers can turn each listed name into
    // one.
    if (PLString::MakeUTF8(name)) files.push_back({{visibility, name}, folder + fileName});
  }
  return files;
}

TPLRef<QLCollection> ReadCollectionFile(const std::string& path) {
  const auto bytes = KXFileManager::read(path);
  if (!bytes) return nullptr;
  auto collection = UnarchiveCollection(*bytes, Mutability::Immutable);
  if (!collection) LogDamagedFileOnce(path);
  return collection;
}

TPLRef<QLCollection> FindCollectionFile(CollectionKey& key) {
  const std::string fileName = FileNameForName(key.name);
  // The escaped name is tried in all folders within reach before the older one, so an escaped file
  // of the computer wins over an older one of the user.
  if (auto collection = FindFileNamed(fileName, key.visibility)) return collection;
  const auto older = OlderFileNameForName(key.name);
  auto collection = older ? FindFileNamed(*older, key.visibility) : nullptr;
  if (collection) {
    // The visibility is now that of the folder where the file was found, and the file stays there.
    // The collection is returned even if the move fails.
    const std::string folder = CollectionsFolder(key.visibility);
    KXFileManager::move(folder + *older, folder + fileName);
  }
  return collection;
}

bool SaveCollectionFile(const TCollection& collection, const CollectionKey& key, TPLRef<PLError>& error) {
  const std::string folder = ExpectedFolder(key.visibility, error), fileName = FileNameForName(key.name);
  if (folder.empty()) return false;
  const auto archive = ArchiveCollection(
      collection, PLDictionary::Make({{KXFontCollectionNameKey, PLString::MakeUTF8(key.name).get()},
                                      {KXFontCollectionFileNameKey, PLString::MakeUTF8(fileName).get()}}));
  const std::string path = PathForName(folder, key.name);
  // The folder is created before the lock and the replacement use it, and the lock is held until
  // the file is replaced.
  if (!archive) {
    error = PLMake<PLError>(kPLErrorDomainPOSIX, EINVAL, nullptr);
  } else if (!KXFileManager::createFolder(folder, &error)) {
    PLLog(PLLogLevel::Error, "unable to create directory: %s", folder.c_str());
  } else if (const FolderLock lock(folder); KXFileManager::replace(path, archive->bytes(), &error)) {
    return true;
  }
  PLLog(PLLogLevel::Error, "Failed to save collection %s to %s: %@", key.name.c_str(), path.c_str(),
        error.get());
  return false;
}

bool RemoveCollectionFile(const CollectionKey& key, TPLRef<PLError>& error) {
  const std::string folder = ExpectedFolder(key.visibility, error);
  return !folder.empty() && KXFileManager::remove(PathForName(folder, key.name), &error);
}

bool RenameCollectionFile(const CollectionKey& key, const std::string& name, TPLRef<PLError>& error) {
  const std::string folder = ExpectedFolder(key.visibility, error);
  if (folder.empty()) return false;
  // Both paths are worked out before the move, so older files of either name are dealt with first.
  if (KXFileManager::move(PathForName(folder, key.name), PathForName(folder, name), &error)) return true;
  PLLog(PLLogLevel::Error, "Failed to rename collection %s to %s: %@", key.name.c_str(), name.c_str(),
        error.get());
  return false;
}
