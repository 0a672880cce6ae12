// The assets of the catalogue that this library can use, and the fonts that each says it holds.
#pragma once

#include <quillet/QLFontDownloads.h>

#include "platform/assetlane/ALAsset.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLError.h"

// One entry of an asset's "FontInfo4". Values of the wrong type count as absent.
class AssetFont {
 public:
  static std::vector<AssetFont> AllOf(const ALAsset& asset);  // those with a PostScript name

  const PLString* postScriptName() const { return text(PLSTR("PostScriptFontName")); }
  bool isHidden() const;
  bool matchesRequest(const PLDictionary& request) const;
  TPLRef<PLString> copyLocalizedFamilyName() const { return copyLocalized(PLSTR("LocalizedFamilyNames")); }
  TPLRef<PLMutableDictionary> createDescriptorAttributes() const;

 private:
  AssetFont(const PLDictionary* info, const PLArray* assetLanguages)
      : fInfo(info), fAssetLanguages(assetLanguages) {}

  const PLString* text(const PLString* key) const { return fInfo->value<PLString>(key); }
  TPLRef<PLString> copyLocalized(const PLString* key) const;
  const PLArray* designLanguages() const;  // null for none
  bool hasUnmatchedNames(const PLString* key, const PLString* preferredKey, PLTypeRef wanted) const;

  TPLRef<PLDictionary> fInfo;
  TPLRef<PLArray> fAssetLanguages;
};

struct AvailableAssets {
  std::vector<ALAsset> assets;  // best first; no two have a font of the same name
  TPLRef<PLError> error;        // why there is no list
};

// What could meet the requests, which are attribute dictionaries. A catalogue that was never fetched is
// fetched now, after a call of the function.
AvailableAssets CopyAvailableAssets(const PLArray& requests,
                                    const std::function<void()>& willDownloadCatalog);

TPLRef<PLError> CreateDownloadError(QLFontDownloadError code);
TPLRef<PLString> LocalizedDownloadText(const PLString* english);

void ActivateFontsOfAsset(const ALAsset& asset);  // for the user, for good
