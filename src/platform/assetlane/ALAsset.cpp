/*
 * Builds font assets from dictionaries and checks their files on disk. FromEntry accepts an entry
 * only if its path, numbers and file names are all usable, so the later checks join those names to
 * a folder as they are. One store path serves both to build the folders and to recognise files
 * inside them.
 */
#include "platform/assetlane/ALAsset.h"

#include <sys/stat.h>

#include <algorithm>

#include "platform/bedrock/KXFileManager.h"
#include "platform/faceledger/FontFileReader.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLNumber.h"

namespace {

constexpr std::string_view kAssetStore = "/quillet/FontAssets";

// One component of a path. Names that begin with a dot lead upwards, or are the store's own.
std::optional<std::string> PlainName(const PLString* value) {
  if (!value) return {};
  std::string name = value->utf8();
  // A zero character would end the path early where c_str() hands it to lstat.
  if (name.empty() || name[0] == '.' || name.find('/') != name.npos || name.find('\0') != name.npos)
    return {};
  return name;
}

std::optional<int64_t> Count(const PLNumber* value) {
  constexpr int64_t kLimit = int64_t(1) << 40;  // so that sums of sizes cannot overflow
  if (!value || value->isReal() || value->integer() < 0 || value->integer() > kLimit) return {};
  return value->integer();
}

}  // namespace

std::optional<ALAsset> ALAsset::FromEntry(PLTypeRef entry) {
  const auto* attributes = PLCast<PLDictionary>(entry);
  if (!attributes) return {};
  const auto path = PlainName(attributes->value<PLString>(PLSTR("__RelativePath")));
  const auto size = Count(attributes->value<PLNumber>(PLSTR("_DownloadSize")));
  const auto version = Count(attributes->value<PLNumber>(PLSTR("_CompatibilityVersion")));
  const auto* files = attributes->value<PLArray>(PLSTR("Files"));
  if (!path || !size || !version || !files || !files->count()) return {};

  ALAsset asset;
  for (PLTypeRef file : *files) {
    const auto name = PlainName(PLCast<PLString>(file));
    // One unusable name refuses the whole entry, since isPresent needs all files for its sum.
    if (!name) return {};
    asset.fFiles.push_back(*name);
  }
  asset.fAttributes = PLShare(attributes);
  asset.fRelativePath = *path;
  asset.fDownloadSize = *size;
  asset.fCompatibilityVersion = *version;
  return asset;
}

std::string ALAsset::StoreFolder() {
  std::string library = KXFileManager::libraryFolder(KXDomain::User);
  return library.empty() ? library : library += kAssetStore;
}

std::string ALAsset::AssetsFolder() { return StoreFolder() + "/Assets"; }

// By the name of the store alone: the path of a registered font may have its links resolved.
bool ALAsset::HoldsFile(std::string_view path) {
  const size_t store = path.rfind(kAssetStore);
  // The path /a/quillet/FontAssets/Assets/f leaves /Assets/f and is accepted;
  // /a/quillet/FontAssetsOld/Assets/f leaves Old/Assets/f and is not.
  return store != path.npos && path.substr(store + kAssetStore.size()).starts_with("/Assets/");
}

bool ALAsset::isPresent() const {
  const std::string folder = localFolder() + '/';
  int64_t size = 0;
  for (const std::string& file : fFiles) {
    struct stat status;
    // lstat does not follow links, so a link in place of a file counts as missing.
    if (lstat((folder + file).c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return false;
    size += status.st_size;
  }
  // Only the sum counts: files of 300 and 200 bytes match a download size of 500.
  return size == fDownloadSize;
}

// The caller names the folder, which need not be localFolder(). The first file without readable
// faces ends the check.
bool ALAsset::hasFontsIn(const std::string& folder) const {
  return std::ranges::all_of(
      fFiles, [&](const std::string& file) { return ReadFontFile(folder + '/' + file).faces != nullptr; });
}
