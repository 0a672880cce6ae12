// Which fonts are switched on, and who registered them.

#include "platform/faceledger/Registry.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPreferences.h"

namespace {

// A URL that names no face stands for all faces of its file. One that does gives a single face, or
// none when the table does not know it.
std::vector<KnownFace> FacesAt(const FaceTable& table, const PLURL* url) {
  const FontLocation location = FontLocationOf(url);
  if (location.postScriptName.empty()) return table.ofFile(location.file);
  const auto known = table.at(location);
  return known ? std::vector{*known} : std::vector<KnownFace>();
}

void Switch(const PLArray* urls, bool isEnabled) {
  const auto table = Registry::Shared().table();
  std::vector<KnownFace> faces;
  for (PLIndex i = 0; urls && i < urls->count(); ++i) {
    if (FontLocationOf(urls->at<PLURL>(i)).isInMemory) continue;  // the user's list outlives such fonts
    for (const KnownFace& known : FacesAt(*table, urls->at<PLURL>(i))) faces.push_back(known);
  }
  // Null or unknown URLs end here, before the user's list is touched.
  if (faces.empty()) return;
  Registry::Shared().changeList(kXTScopeUser, [&](FontList& list) {
    // The edit goes into a copy, which then takes the place of the list's set as a whole.
    auto disabled = PLMake<PLMutableSet>(list.disabled);
    const PLIndex count = disabled->count();
    for (const KnownFace& known : faces) {
      if (isEnabled) {
        disabled->remove(known.face->url());
      } else {
        disabled->add(known.face->url());
      }
    }
    // Comparing sizes is enough because one call either only adds or only removes. With 3 URLs
    // disabled, disabling one of them again leaves 3, and the list is reported as unchanged.
    const bool hasChanged = disabled->count() != count;
    list.disabled = disabled;
    return hasChanged;
  });
}

TPLRef<PLString> AutoActivationKey(const PLString* bundleIdentifier) {
  return PLFormat("FontAutoActivation.%@", bundleIdentifier);
}

}  // namespace

void XTEnableFonts(const PLArray* urls) { Switch(urls, true); }
void XTDisableFonts(const PLArray* urls) { Switch(urls, false); }

uint32_t XTGetScopeForFont(const PLURL* url) {
  const auto table = Registry::Shared().table();
  uint32_t scopes = 0;
  // For a whole file the answer is the union of its faces' scopes, and 0 means that the registry
  // has none of them.
  for (const KnownFace& known : FacesAt(*table, url)) scopes |= known.scopes;
  return scopes;
}

void XTSetAutoActivationSetting(const PLString* bundleIdentifier, uint32_t setting) {
  PLPreferencesStoreValue(AutoActivationKey(bundleIdentifier), PLNumber::Make(setting));
}

uint32_t XTGetAutoActivationSetting(const PLString* bundleIdentifier) {
  // A setting that yields no integer reads as 0, the same as one stored as 0.
  return uint32_t(PLIntegerOf(PLPreferencesCopyValue(AutoActivationKey(bundleIdentifier))).value_or(0));
}
