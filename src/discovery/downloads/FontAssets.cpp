#include "discovery/downloads/FontAssets.h"

#include <algorithm>

#include "core/Collections.h"
#include "core/locale/LocaleData.h"
#include "core/locale/LocalizedStrings.h"
#include "discovery/FontRegistration.h"
#include "discovery/TDescriptor.h"
#include "platform/assetlane/ALCatalog.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLURL.h"

// --- The fonts of an asset

std::vector<AssetFont> AssetFont::AllOf(const ALAsset& asset) {
  const auto* infos = asset.attributes().value<PLArray>(PLSTR("FontInfo4"));
  const auto* languages = asset.attributes().value<PLArray>(PLSTR("FontDesignLanguages"));
  std::vector<AssetFont> fonts;
  for (PLIndex i = 0; infos && i < infos->count(); ++i) {
    const auto* info = infos->at<PLDictionary>(i);
    if (const AssetFont font(info, languages); info && font.postScriptName()) fonts.push_back(font);
  }
  return fonts;
}

bool AssetFont::isHidden() const {
  const PLString* family = text(PLSTR("FontFamilyName"));
  return !family || !family->length() || (*family)[0] == u'.';
}

TPLRef<PLString> AssetFont::copyLocalized(const PLString* key) const {
  const auto* names = fInfo->value<PLDictionary>(key);
  return names ? PLShare(PLCast<PLString>(CopyValueForCurrentUser(names))) : nullptr;
}

const PLArray* AssetFont::designLanguages() const {
  const PLArray* const lists[] = {fInfo->value<PLArray>(PLSTR("FontDesignLanguages")), fAssetLanguages};
  for (const PLArray* languages : lists) {
    if (languages && languages->count()) return languages;
  }
  return nullptr;
}

bool AssetFont::hasUnmatchedNames(const PLString* key, const PLString* preferredKey, PLTypeRef wanted) const {
  const PLString *name = text(key), *preferred = text(preferredKey);
  return wanted && (name || preferred) && !PLEqual(name, wanted) && !PLEqual(preferred, wanted);
}

bool AssetFont::matchesRequest(const PLDictionary& request) const {
  if (PLTypeRef name = request.value(kQLFontNameAttribute); name && !PLEqual(name, postScriptName())) {
    const auto* aliases = fInfo->value<PLArray>(PLSTR("PostScriptFontNameAliases"));
    if (!aliases || !aliases->contains(name)) return false;
  }
  if (PLTypeRef name = request.value(kQLFontPostScriptNameAttribute);
      name && !PLEqual(name, postScriptName())) {
    return false;
  }
  if (hasUnmatchedNames(PLSTR("FontFamilyName"), PLSTR("PreferredFamilyName"),
                        request.value(kQLFontFamilyNameAttribute)) ||
      hasUnmatchedNames(PLSTR("FontStyleName"), PLSTR("PreferredStyleName"),
                        request.value(kQLFontStyleNameAttribute))) {
    return false;
  }
  if (PLTypeRef name = request.value(kQLFontDisplayNameAttribute)) {
    if (!PLEqual(name, copyLocalized(PLSTR("DisplayNames")))) return false;
  }
  auto languages = PLShare(request.value<PLArray>(kQLFontDesignLanguagesAttribute));
  if (const auto* one = request.value<PLString>(kQLFontDesignLanguagesAttribute))
    languages = PLArray::Make({one});
  if (!languages || !languages->count()) return true;
  return designLanguages() && ArrayContainsAllValues(designLanguages(), languages);
}

TPLRef<PLMutableDictionary> AssetFont::createDescriptorAttributes() const {
  auto attributes = PLMake<PLMutableDictionary>();
  const auto add = [&](const PLString* key, PLTypeRef value) {
    if (value) attributes->add(key, value);
  };
  add(kQLFontNameAttribute, postScriptName());
  add(kQLFontFamilyNameAttribute, text(PLSTR("PreferredFamilyName")));
  add(kQLFontFamilyNameAttribute, text(PLSTR("FontFamilyName")));
  add(kQLFontStyleNameAttribute, text(PLSTR("PreferredStyleName")));
  add(kQLFontStyleNameAttribute, text(PLSTR("FontStyleName")));
  add(kQLFontDesignLanguagesAttribute, designLanguages());
  add(kQLFontDownloadableAttribute, kPLBooleanTrue);
  add(kQLFontDisplayNameAttribute, copyLocalized(PLSTR("DisplayNames")));

  const auto localized = PLMake<PLMutableDictionary>();
  for (const auto& [attribute, key] : {std::pair(kQLFontDisplayNameAttribute, PLSTR("DisplayNames")),
                                       std::pair(kQLFontFamilyNameAttribute, PLSTR("LocalizedFamilyNames")),
                                       std::pair(kQLFontStyleNameAttribute, PLSTR("LocalizedStyleNames"))}) {
    const auto* names = fInfo->value<PLDictionary>(key);
    if (names && names->count()) localized->set(attribute, names);
  }
  if (localized->count()) add(PLSTR("KXQLFontLocalizedNamesForNonNormalizedAttribute"), localized);
  return attributes;
}

// --- The catalogue

namespace {

constexpr int64_t kMaxSupportedCompatibilityVersion = 1;
constexpr std::chrono::seconds kCatalogTimeout(30);
constexpr std::chrono::seconds kCatalogRetryInterval(30);
constexpr std::chrono::seconds kCatalogRefreshTimeout(1);

bool AsksOnlyForDownloadedFonts(const PLArray& requests) {
  for (PLTypeRef value : requests) {
    const auto* request = PLCast<PLDictionary>(value);
    if (request && !PLIsTrue(request->value(kQLFontDownloadedAttribute))) return false;
  }
  return true;
}

// A share that is away is not to hold up each of a program's requests.
bool MayRetryCatalog() {
  using Clock = std::chrono::steady_clock;
  static constinit std::atomic<Clock::time_point> earliest{Clock::time_point::min()};
  const Clock::time_point now = Clock::now();
  if (now < earliest.load()) return false;
  earliest = now + kCatalogRetryInterval;
  return true;
}

std::vector<ALAsset> UsableAssets(std::vector<ALAsset> assets, bool onlyPresent) {
  std::erase_if(assets, [&](const ALAsset& asset) {
    return asset.compatibilityVersion() > kMaxSupportedCompatibilityVersion ||
           (onlyPresent && !asset.isPresent());
  });
  std::ranges::stable_sort(assets, [](const ALAsset& a, const ALAsset& b) {
    if (a.compatibilityVersion() != b.compatibilityVersion()) {
      return a.compatibilityVersion() > b.compatibilityVersion();
    }
    return a.relativePath() < b.relativePath();
  });
  std::vector<ALAsset> usable;
  PLMutableSet seen;
  for (ALAsset& asset : assets) {
    const auto fonts = AssetFont::AllOf(asset);
    const auto isSeen = [&](const AssetFont& font) { return seen.contains(font.postScriptName()); };
    if (std::ranges::any_of(fonts, isSeen)) continue;
    for (const AssetFont& font : fonts) seen.add(font.postScriptName());
    usable.push_back(std::move(asset));
  }
  return usable;
}

}  // namespace

AvailableAssets CopyAvailableAssets(const PLArray& requests,
                                    const std::function<void()>& willDownloadCatalog) {
  if (ALCatalog::SourceFolder().empty()) return {};
  const bool onlyPresent = AsksOnlyForDownloadedFonts(requests);
  if (ALCatalog::HasCopy()) {
    // No service keeps the copy current, so queries do, as far as the share answers at once.
    if (!onlyPresent) ALCatalog::Download(kCatalogRefreshTimeout);
  } else if (MayRetryCatalog()) {
    if (willDownloadCatalog) willDownloadCatalog();
    if (!ALCatalog::Download(kCatalogTimeout)) {
      PLLog(PLLogLevel::Error, "Quillet: FontAsset catalog update failed: %ld",
            PLIndex(kQLFontDownloadErrorCatalogFailed));
      return {{}, CreateDownloadError(kQLFontDownloadErrorCatalogFailed)};
    }
  }
  auto assets = ALCatalog::Query();
  if (!assets) return {{}, CreateDownloadError(kQLFontDownloadErrorCatalogMissing)};
  return {UsableAssets(std::move(*assets), onlyPresent), nullptr};
}

TPLRef<PLString> LocalizedDownloadText(const PLString* english) {
  const auto translated = QLCopyLocalizedString(english, nullptr);
  return translated ? translated : PLShare(english);
}

TPLRef<PLError> CreateDownloadError(QLFontDownloadError code) {
  const PLString* description =
      code == kQLFontDownloadErrorCatalogFailed    ? PLSTR("Font asset catalog download failed.")
      : code == kQLFontDownloadErrorCatalogMissing ? PLSTR("Font asset catalog has not been downloaded.")
                                                   : PLSTR("Font Download failed.");
  const PLString* reason = IsChinaDevice() ? PLSTR("Check WLAN connection and try again later.")
                                           : PLSTR("Check Wi-Fi connection and try again later.");
  return PLMake<PLError>(
      kQLFontManagerErrorDomain, code,
      PLDictionary::Make({{kPLErrorLocalizedDescriptionKey, LocalizedDownloadText(description).get()},
                          {kPLErrorLocalizedFailureReasonKey, LocalizedDownloadText(reason).get()}}));
}

namespace {

// An older edition has the same names in another folder. Both cannot be registered.
void RetireOlderEdition(const ALAsset& asset) {
  const std::string folder = "/Assets/" + asset.relativePath() + '/';
  for (const AssetFont& font : AssetFont::AllOf(asset)) {
    const auto named = PLAdopt(QLFontDescriptorCreateWithAttributes(
        PLDictionary::Make({{kQLFontPostScriptNameAttribute, font.postScriptName()}})));
    const auto matches = named->object.CreateMatchingDescriptors(
        nullptr, kQLMatchNames | kQLMatchDisabledToo | kQLMatchNoDownloads);
    for (PLIndex i = 0; matches && i < matches->count(); ++i) {
      const auto url = matches->at<QLFontDescriptor>(i)->object.CopyAttributeExternal(kQLFontURLAttribute);
      const std::string path = url ? PLCast<PLURL>(url)->path() : "";
      if (!ALAsset::HoldsFile(path) || path.find(folder) != path.npos) continue;
      _QLFontManagerRegisterActionFontsForURL(PLCast<PLURL>(url), kQLFontManagerScopePersistent,
                                              FontAction::Unregister, nullptr);
    }
  }
}

}  // namespace

void ActivateFontsOfAsset(const ALAsset& asset) {
  if (!asset.isPresent()) return;
  RetireOlderEdition(asset);
  for (const std::string& file : asset.files()) {
    const auto url = PLURL::MakeWithPath(asset.localFolder() + '/' + file);
    TPLRef<PLError> error;
    if (_QLFontManagerRegisterActionFontsForURL(url, kQLFontManagerScopePersistent, FontAction::Register,
                                                &error)) {
      continue;
    }
    if (error->code() != PLIndex(kQLFontManagerErrorAlreadyRegistered)) {
      PLLog(PLLogLevel::Error, "Quillet failed to activate fonts from %@ - %@", url.get(), error.get());
    }
  }
}
