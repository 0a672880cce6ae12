#include "platform/system/Folders.h"

#include <dlfcn.h>

#include <cstdlib>
#include <filesystem>
#include <string_view>

namespace {

std::string FolderOf(const char* variable, const char* underHome) {
  const char* folder = getenv(variable);
  if (folder && folder[0] == '/') return folder;  // relative ones are to be ignored
  const char* home = underHome ? getenv("HOME") : nullptr;
  return home && home[0] == '/' ? std::string(home) + underHome : std::string();
}

// Found from the library's own file, so that an installed tree can be moved. A build tree has the data beside
// the library.
void AddOwnDataFolders(std::vector<std::string>& folders) {
  Dl_info library;
  if (!dladdr(reinterpret_cast<void*>(&AddOwnDataFolders), &library) || !library.dli_fname) return;
  std::error_code error;
  const std::filesystem::path folder = std::filesystem::canonical(library.dli_fname, error).parent_path();
  if (error) return;
  folders.push_back((folder / QUILLET_DATA_FROM_LIBRARY).lexically_normal());
  folders.push_back(folder);
}

}  // namespace

std::string UserConfigFolder() { return FolderOf("XDG_CONFIG_HOME", "/.config"); }
std::string UserDataFolder() { return FolderOf("XDG_DATA_HOME", "/.local/share"); }
std::string UserRuntimeFolder() { return FolderOf("XDG_RUNTIME_DIR", nullptr); }

std::vector<std::string> DataFolders() {
  std::vector<std::string> folders{UserDataFolder()};
  AddOwnDataFolders(folders);
  const char* listed = getenv("XDG_DATA_DIRS");
  std::string_view rest = listed && *listed ? listed : "/usr/local/share:/usr/share";
  while (!rest.empty()) {
    const std::string_view folder = rest.substr(0, rest.find(':'));
    folders.emplace_back(folder);
    rest.remove_prefix(std::min(folder.size() + 1, rest.size()));
  }
  std::erase_if(folders, [](const std::string& folder) { return !folder.starts_with('/'); });
  return folders;
}
