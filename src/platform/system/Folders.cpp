#include "platform/system/Folders.h"

#include <cstdlib>

namespace {

std::string FolderOf(const char* variable, const char* underHome) {
  const char* folder = getenv(variable);
  if (folder && folder[0] == '/') return folder;  // relative ones are to be ignored
  const char* home = underHome ? getenv("HOME") : nullptr;
  return home && home[0] == '/' ? std::string(home) + underHome : std::string();
}

}  // namespace

std::string UserConfigFolder() { return FolderOf("XDG_CONFIG_HOME", "/.config"); }
std::string UserDataFolder() { return FolderOf("XDG_DATA_HOME", "/.local/share"); }
std::string UserRuntimeFolder() { return FolderOf("XDG_RUNTIME_DIR", nullptr); }
