// The folders where programs keep their files for the user, by the rules of the XDG base directories.
#pragma once

#include <string>
#include <vector>

// Without a slash at the end. Empty when the environment names none.
std::string UserConfigFolder();   // $XDG_CONFIG_HOME, else ~/.config
std::string UserDataFolder();     // $XDG_DATA_HOME, else ~/.local/share
std::string UserRuntimeFolder();  // $XDG_RUNTIME_DIR: its files live as long as the user is logged in

// Where data that programs share may stand: the user's folder first, then those of $XDG_DATA_DIRS.
std::vector<std::string> DataFolders();
