// The fonts that the catalogue offers, as attributes and as descriptors.
#include "core/Containers.h"
#include "discovery/MatchingRequest.h"
#include "discovery/downloads/FontAssets.h"

namespace {

// Shares one word with the MatchingOptions, so it must be a bit that they do not use.
constexpr uint32_t kMatchFirstDownloadableOnly = 0x1000;  // beside MatchingOptions

bool MeetsAnyRequest(const AssetFont& font, bool isPresent, const PLArray& requests) {
  for (PLTypeRef value : requests) {
    const auto* request = PLCast<PLDictionary>(value);
    if (!request) continue;
    // A request that does not mention the attribute takes fonts whether present or not. One that
    // says false passes over a present asset, and the next request is tried.
    const PLTypeRef downloaded = request->value(kQLFontDownloadedAttribute);
    if ((!downloaded || PLIsTrue(downloaded) == isPresent) && font.matchesRequest(*request)) return true;
  }
  return false;
}

TPLRef<PLArray> CopyDownloadableFontAttributesForRequests(const PLArray& requests, uint32_t options) {
  const auto* only = requests.count() == 1 ? requests.at<PLDictionary>(0) : nullptr;
  // A lone request with a font name is answered by the first font that fits.
  const bool wantsOne =
      options & kMatchFirstDownloadableOnly || (only && only->contains(kQLFontNameAttribute));
  const auto found = PLMake<PLMutableArray>();
  int32_t localID = 0;
  for (const ALAsset& asset : CopyAvailableAssets(requests, nullptr).assets) {
    // Counts assets, not fonts, and also those that yield nothing: fonts of one asset share a
    // number, and those of the third have 3 even if the second gave none.
    ++localID;
    const bool isPresent = asset.isPresent();
    for (const AssetFont& font : AssetFont::AllOf(asset)) {
      if ((font.isHidden() && !(options & kQLMatchNames)) || !MeetsAnyRequest(font, isPresent, requests))
        continue;
      const auto attributes = font.createDescriptorAttributes();
      attributes->set(PLSTR("_DownloadSize"), PLNumber::Make(asset.downloadSize()));
      // Left out rather than set to false when the asset is not present.
      if (isPresent) attributes->set(kQLFontDownloadedAttribute, kPLBooleanTrue);
      attributes->set(PLSTR("LocalID"), PLNumber::Make(localID));
      found->append(PLTypeRef(attributes));
      if (wantsOne) return found;
    }
  }
  return found->count() ? found : nullptr;
}

}  // namespace

TPLRef<PLArray> TDescriptorSource::CopyDownloadableDescriptorsForRequest(const PLDictionary* request,
                                                                         uint32_t options) {
  const auto fonts = CopyDownloadableFontAttributesForRequests(*PLArray::Make({request}), options);
  auto descriptors = PLMake<PLMutableArray>();
  for (PLIndex i = 0; fonts && i < fonts->count(); ++i) {
    descriptors->append(PLAdopt(QLFontDescriptorCreateWithAttributesAndOptions(fonts->at<PLDictionary>(i),
                                                                               kQLDescriptorAssetStub))
                            .get());
  }
  // Empty rather than null when nothing fits, which lets QLFontDescriptorRequiresFontAssetRequest
  // count it unchecked.
  return descriptors;
}

PLArrayRef QLFontDescriptorCopyDownloadableFontAttributesForRequests(PLArrayRef requests) {
  // The caller takes over the reference. With options 0, hidden fonts are left out.
  return requests ? CopyDownloadableFontAttributesForRequests(*requests, 0).detach() : nullptr;
}

bool QLFontDescriptorRequiresFontAssetRequest(QLFontDescriptorRef descriptor) {
  const TPLMutableDictionary request(PLAdopt(QLFontDescriptorCopyAttributes(descriptor)));
  // Both values override what the descriptor says, on a copy. Since downloaded must be false, a
  // font whose asset is already present does not count, and one hit is enough for the answer.
  request->set(kQLFontDownloadableAttribute, kPLBooleanTrue);
  request->set(kQLFontDownloadedAttribute, kPLBooleanFalse);
  return TDescriptorSource::CopyDownloadableDescriptorsForRequest(request, kMatchFirstDownloadableOnly)
             ->count() > 0;
}
