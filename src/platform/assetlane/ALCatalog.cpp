/*
 * Copies the list of assets from the folder named in the preferences into the user's store, and
 * turns that copy into assets. Download hands the work to a serial queue and waits for it only a
 * limited time, while Query reads the store alone. A changed list is stored only when its root is
 * a dictionary with an array under "Assets".
 */
#include "platform/assetlane/ALCatalog.h"

#include <unistd.h>

#include <filesystem>
#include <future>

#include "platform/bedrock/KXFileManager.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/FolderLock.h"
#include "platform/system/SerialQueue.h"

namespace {

constexpr const char* kCatalogFile = "/Catalog.plist";
constexpr uintmax_t kLargestCatalog = 64 << 20;  // it is read whole, and a share may hold anything

const PLArray* AssetsIn(PLTypeRef list) {
  const auto* root = PLCast<PLDictionary>(list);
  return root ? root->value<PLArray>(PLSTR("Assets")) : nullptr;
}

// A damaged list never takes the place of the copy.
bool CopyCatalog(const std::string& source, const std::string& store) {
  // A failed file_size gives the largest uintmax_t, so a list that is missing ends here as well as
  // one of more than 67108864 bytes.
  if (std::error_code error; std::filesystem::file_size(source + kCatalogFile, error) > kLargestCatalog)
    return false;
  const auto bytes = KXFileManager::read(source + kCatalogFile);
  if (!bytes) return false;
  // An unchanged list needs neither parsing nor the lock.
  if (bytes == KXFileManager::read(store + kCatalogFile)) return true;
  if (!AssetsIn(PLPropertyListRead(*bytes)) || !KXFileManager::createFolder(store)) return false;
  const FolderLock lock(store);
  return KXFileManager::replace(store + kCatalogFile, *bytes);
}

}  // namespace

std::string ALCatalog::SourceFolder() {
  const auto setting = PLPreferencesCopyValue(PLSTR("FontAssetCatalog"));
  const auto* folder = PLCast<PLString>(setting);
  return folder && folder->view().starts_with(u'/') && !ALAsset::StoreFolder().empty() ? folder->utf8() : "";
}

bool ALCatalog::HasCopy() { return access((ALAsset::StoreFolder() + kCatalogFile).c_str(), F_OK) == 0; }

SerialQueue& ALCatalog::Queue() {
  static auto& queue = *new SerialQueue("kestrelhq.Assetlane.catalog");
  return queue;
}

// On a queue, because a share that hangs holds whoever reads it. Nobody lines up behind a copy that is
// overdue.
bool ALCatalog::Download(std::chrono::milliseconds timeout) {
  static constinit std::mutex lock;
  static auto& overdue = *new std::future<bool>;
  const auto hasEnded = [](const std::future<bool>& copy, std::chrono::milliseconds wait) {
    return copy.wait_for(wait) == std::future_status::ready;
  };
  // The zero wait only asks whether the earlier copy has ended. While it runs, the caller gets
  // false at once and nothing is queued.
  if (const std::lock_guard guard(lock); overdue.valid() && !hasEnded(overdue, {})) return false;

  // The queued block shares the promise, so it can still deliver its result after this call has
  // timed out.
  const auto result = std::make_shared<std::promise<bool>>();
  auto isCopied = result->get_future();
  Queue().async([result, source = SourceFolder(), store = ALAsset::StoreFolder()] {
    result->set_value(CopyCatalog(source, store));
  });
  if (hasEnded(isCopied, timeout)) return isCopied.get();
  const std::lock_guard guard(lock);
  overdue = std::move(isCopied);
  return false;
}

std::optional<std::vector<ALAsset>> ALCatalog::Query() {
  const auto list = PLPropertyListReadFile(ALAsset::StoreFolder() + kCatalogFile);
  const PLArray* entries = AssetsIn(list);
  // A list without entries gives an empty vector, which a caller can tell from the empty optional
  // here.
  if (!entries) return {};
  std::vector<ALAsset> assets;
  for (PLTypeRef entry : *entries) {
    if (auto asset = ALAsset::FromEntry(entry)) assets.push_back(std::move(*asset));
  }
  return assets;
}
