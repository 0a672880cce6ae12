// The asset catalogue: a folder, a mounted share say, that the preference "FontAssetCatalog" names. Queries
// read the user's copy of its list, so they also work while the share is away.
#pragma once

#include <chrono>

#include "platform/assetlane/ALAsset.h"

class SerialQueue;

struct ALCatalog {
  static std::string SourceFolder();  // empty when there is no catalogue

  static SerialQueue& Queue();  // copies the list
  static bool HasCopy();
  // Copies the list. False when that failed, or has not ended within the time; it then goes on by itself.
  static bool Download(std::chrono::milliseconds timeout);
  // The well-formed entries of the copy; nothing when there is no copy.
  static std::optional<std::vector<ALAsset>> Query();
};
