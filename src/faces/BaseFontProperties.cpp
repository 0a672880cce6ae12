// What the font registry knows of a face.
#include <quillet/QLFont.h>

#include "faces/FontAttributes.h"
#include "faces/FontVariation.h"
#include "faces/KnownFonts.h"
#include "faces/TBaseFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontProperties.h"

TPLRef<PLDictionary> TBaseFont::CopyXTProperties(const PLSet* keys) const {
  return IsRegistered() ? XTCopyPropertiesForFont(CopyFontURL(), keys, kXTScopeAll) : nullptr;
}

TPLRef<const PLObject> TBaseFont::CopyXTPropertyValue(const PLString* key) const {
  const auto properties = CopyXTProperties(PLSet::Make({key}));
  return properties ? PLShare(PLObjectOf(properties->value(key))) : nullptr;
}

int32_t TBaseFont::GetPriority() const {
  constexpr int32_t kUnknown = -1, kLowest = 60000;
  int32_t priority = fPriority.load(std::memory_order_relaxed);
  if (priority == kUnknown) {
    priority = int32_t(PLIntegerOf(CopyXTPropertyValue(kXTFontPropertyPriority)).value_or(kLowest));
    if (priority < 10000 || priority > 50000 || priority % 10000) priority = kLowest;
    fPriority.store(priority, std::memory_order_relaxed);
  }
  return priority;
}

int32_t TBaseFont::GetSearchDomain() const {
  return int32_t(PLIntegerOf(CopyXTPropertyValue(kXTFontPropertyDomain)).value_or(0));
}

bool TBaseFont::IsUserInstalled() const {
  if (const auto installed = CopyXTPropertyValue(kXTFontPropertyUserInstalled)) return PLIsTrue(installed);
  const auto url = CopyFontURL();
  return !url || !IsSystemFontPath(PLString::MakeUTF8(url->path()));
}

// A free instance has no entry of its own: what is known of the face would be wrong for it.
bool TBaseFont::SkipMetadata() const { return IsInstance() && !IsNamedInstance(GetGraphicsFont()); }

// The registry's token serves as the reference, for fonts in files and in memory alike.
uint32_t TBaseFont::GetPlatformFont() const {
  if (const uint32_t known = fPlatformFont.load(std::memory_order_relaxed)) return known;
  const uint32_t reference = XTFontGetFontToken(CopyFontURL());
  fPlatformFont.store(reference, std::memory_order_relaxed);
  return reference;
}
