// One entry of the asset catalogue: a few font files that are fetched together. docs/font-catalogue.md has
// the format.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/plinth/PLDictionary.h"

class ALAsset {
 public:
  // Nothing when a value is missing or has the wrong type, or when a name is not that of a plain file.
  static std::optional<ALAsset> FromEntry(PLTypeRef entry);

  // The user's copies: of the catalogue, and below it a folder for each asset. Empty when there is no place.
  static std::string StoreFolder();
  static std::string AssetsFolder();
  static bool HoldsFile(std::string_view path);  // whether the file is one of a fetched asset

  const PLDictionary& attributes() const { return *fAttributes; }
  const std::string& relativePath() const { return fRelativePath; }
  const std::vector<std::string>& files() const { return fFiles; }
  int64_t downloadSize() const { return fDownloadSize; }
  int64_t compatibilityVersion() const { return fCompatibilityVersion; }

  std::string localFolder() const { return AssetsFolder() + '/' + fRelativePath; }
  bool isPresent() const;  // the user has all its files, and they add up to its size
  bool isIntact() const { return isPresent() && hasFontsIn(localFolder()); }
  bool hasFontsIn(const std::string& folder) const;  // reads its files there; false when one is damaged

 private:
  ALAsset() = default;

  TPLRef<PLDictionary> fAttributes;
  std::string fRelativePath;
  std::vector<std::string> fFiles;
  int64_t fDownloadSize = 0;
  int64_t fCompatibilityVersion = 0;
};
