// Property lists in which several processes keep something for the user.
#pragma once

#include <functional>
#include <string>

#include "platform/plinth/PLDictionary.h"

// Empty when there is no file. Null, and logged, when there is one that cannot be read.
TPLRef<PLDictionary> PLStoredListRead(const std::string& path);

// Gives the stored list to the change and stores what it makes; null leaves the file as it is. Processes take
// turns, and what cannot be read is never overwritten. True when a new list was stored.
using PLStoredListChange = std::function<TPLRef<PLDictionary>(const PLDictionary& stored)>;
bool PLStoredListUpdate(const std::string& path, const PLStoredListChange& change);
