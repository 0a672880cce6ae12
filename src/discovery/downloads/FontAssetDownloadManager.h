// One request to match descriptors, fetching the assets for those that no installed font meets.
#pragma once

#include "discovery/downloads/AssetDownload.h"
#include "discovery/downloads/FontAssets.h"

class FontAssetDownloadManager {
 public:
  // Requests run one after the other, on a queue. The options are QLFontDownloadOptions.
  static void Start(const PLArray& descriptors, const PLSet* mandatoryAttributes, uint32_t options,
                    const QLFontDescriptorProgressHandler& handler);

 private:
  // An asset, the descriptors that it meets, and the first of its fonts to meet one.
  struct WantedAsset {
    ALAsset asset;
    TPLRef<PLArray> descriptors;
    AssetFont font;
  };

  FontAssetDownloadManager(const PLArray& descriptors, const PLSet* mandatoryAttributes,
                           const QLFontDescriptorProgressHandler& handler);

  void run(uint32_t options);
  TPLRef<PLArray> unmatchedDescriptors() const;
  std::vector<WantedAsset> findAssets(const PLArray& descriptors);
  void fetch(const std::vector<WantedAsset>& assets);
  void describe(const WantedAsset& wanted);
  void reportMatches();

  TPLRef<PLArray> fDescriptors;
  TPLRef<PLSet> fMandatoryAttributes;
  ProgressReporter fReporter;
};

// What a descriptor matches among the installed fonts; null for nothing.
TPLRef<PLArray> CopyInstalledMatches(PLTypeRef descriptor, const PLSet* mandatoryAttributes);
