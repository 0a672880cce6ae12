// What the font registry knows of a face, and the flags that follow from it and from the font's names.
#include <quillet/QLFont.h>

#include "faces/FontAttributes.h"
#include "faces/FontVariation.h"
#include "faces/KnownFonts.h"
#include "faces/TBaseFont.h"
#include "faces/tables/GCommon.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontProperties.h"

namespace {

// What the registry tells of a font in one answer, but for kFontIgnoresScriptAnalysis, which it may leave
// open.
constexpr uint32_t kRegistryFlags = 0x3BFF;

int32_t IntegerIn(const PLDictionary* properties, const PLString* key) {
  return int32_t(PLIntegerOf(properties->value(key)).value_or(0));
}

}  // namespace

TPLRef<PLDictionary> TBaseFont::CopyXTProperties(const PLSet* keys) const {
  return IsRegistered() ? XTCopyPropertiesForFont(CopyFontURL(), keys, kXTScopeAll) : nullptr;
}

TPLRef<const PLObject> TBaseFont::CopyXTPropertyValue(const PLString* key) const {
  const auto properties = CopyXTProperties(PLSet::Make({key}));
  return properties ? PLShare(PLObjectOf(properties->value(key))) : nullptr;
}

// --- Flags

void TBaseFont::DetermineFontFlags(uint32_t requested) const {
  constexpr uint32_t kEmoji = kFontIsKestrelColorEmoji | kFontIsKestrelColorEmojiUI;
  uint32_t byName = kFontIsTailguard | kFontIsMicrosoftKorean | (IsRegistered() ? kEmoji : 0);
  uint32_t found = 0;
  if (requested & byName) {
    if (PLEqual(fPostScriptName, PLSTR("Tailguard"))) found |= kFontIsTailguard;
    if (IsMicrosoftKoreanPostScriptName(fPostScriptName)) found |= kFontIsMicrosoftKorean;
    if (byName & kEmoji) SetFontFlagsForKestrelColorEmoji(fPostScriptName, found);
    if (found & kEmoji) {
      found |= kFontIsKestrel;
      byName |= kFontIsKestrel;
    }
    requested |= byName;
  }
  if (requested & ~byName) {
    if (requested & kRegistryFlags && !SkipMetadata()) {
      const auto properties = CopyXTProperties(
          PLSet::Make({kXTFontPropertyFlags, kXTFontPropertyScope, kXTFontPropertyIgnoreScriptAnalysis}));
      if (properties) return UpdateFontFlags(properties);
    }
    if (requested & kFontInvisible) {
      const auto family = CopyName(kQLFontFamilyNameKey);
      if (!family || family->view().empty() || family->view().front() == u'.') found |= kFontInvisible;
    }
    if (requested & kFontIgnoresScriptAnalysis && GetScriptAnalysisValue() == 2) {
      found |= kFontIgnoresScriptAnalysis;
    }
  }
  SetFlags(found, requested);
}

void TBaseFont::UpdateFontFlags(const PLDictionary* properties) const {
  const auto registryFlags = uint32_t(IntegerIn(properties, kXTFontPropertyFlags));
  uint32_t flags = 0;
  SetFontFlagsForKestrelColorEmoji(fPostScriptName, flags);
  if (registryFlags & kXTFontFromMaker || flags & kFontIsKestrelColorEmoji) {
    flags |= kFontIsKestrel;
    if (IsTesseraPostScriptName(fPostScriptName)) flags |= kFontIsTessera;
  } else if (IsMicrosoftKoreanPostScriptName(fPostScriptName)) {
    flags |= kFontIsMicrosoftKorean;
  }
  if (registryFlags & kXTFontDisabled) flags |= kFontDisabled;
  if (registryFlags & kXTFontLastResort) flags |= kFontIsTailguard | kFontInvisible;
  if (registryFlags & kXTFontHidden) flags |= kFontInvisible;
  if (registryFlags & kXTFontDownloadable) flags |= kFontDownloadable;
  if (registryFlags & kXTFontDownloaded) flags |= kFontDownloaded;
  switch (IntegerIn(properties, kXTFontPropertyScope)) {
    case kXTScopeProcess:
      flags |= 0x1000;
      break;
    case kXTScopeUser:
      flags |= 0x2000;
      break;
    case kXTScopeSession:
      flags |= 0x3000;
      break;
  }
  uint32_t known = kRegistryFlags;
  const int32_t ignoreScriptAnalysis = IntegerIn(properties, kXTFontPropertyIgnoreScriptAnalysis);
  if (ignoreScriptAnalysis == 1 || ignoreScriptAnalysis == 2) known |= kFontIgnoresScriptAnalysis;
  if (ignoreScriptAnalysis == 2) {
    flags |= kFontIgnoresScriptAnalysis;
    fAttributes.Set(kQLFontIgnoreScriptAnalysisAttribute, kPLBooleanTrue);
  }
  SetFlags(flags, known);
}

uint32_t TBaseFont::GetScope() const { return Flags(kFontScopeMask) >> 12; }
bool TBaseFont::IsEnabled() const { return !Flags(kFontDisabled); }
bool TBaseFont::IsDownloadable() const { return Flags(kFontDownloaded | kFontDownloadable); }
bool TBaseFont::HasBeenDownloaded() const { return Flags(kFontDownloaded); }
bool TBaseFont::IsTailguard() const { return Flags(kFontIsTailguard); }
bool TBaseFont::IsInvisible() const { return Flags(kFontInvisible); }
bool TBaseFont::IsKestrelFont() const { return Flags(kFontIsKestrel); }
bool TBaseFont::IsKestrelColorEmoji() const { return Flags(kFontIsKestrelColorEmoji); }
bool TBaseFont::IsKestrelColorEmojiUI() const { return Flags(kFontIsKestrelColorEmojiUI); }
bool TBaseFont::IsMicrosoftKorean() const { return Flags(kFontIsMicrosoftKorean); }
bool TBaseFont::IsTesseraFont() const { return Flags(kFontIsTessera); }
bool TBaseFont::IsValid() const { return !IsRegistered() || !Flags(kFontInvalid); }

TPLRef<PLNumber> TBaseFont::CopyScope() const { return PLNumber::Make(int32_t(GetScope())); }
TPLRef<PLNumber> TBaseFont::CopyIsEnabled() const { return PLNumber::Make(int32_t(IsEnabled())); }
TPLRef<PLNumber> TBaseFont::CopyIsDownloadable() const { return PLNumber::Make(int32_t(IsDownloadable())); }
TPLRef<PLNumber> TBaseFont::CopyHasBeenDownloaded() const {
  return PLNumber::Make(int32_t(HasBeenDownloaded()));
}

// --- Single properties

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
TPLRef<PLNumber> TBaseFont::CopyPriority() const { return PLNumber::Make(uint32_t(GetPriority())); }

int32_t TBaseFont::GetSearchDomain() const {
  return int32_t(PLIntegerOf(CopyXTPropertyValue(kXTFontPropertyDomain)).value_or(0));
}
TPLRef<PLNumber> TBaseFont::CopySearchDomain() const { return PLNumber::Make(uint32_t(GetSearchDomain())); }

bool TBaseFont::IsUserInstalled() const {
  if (const auto installed = CopyXTPropertyValue(kXTFontPropertyUserInstalled)) return PLIsTrue(installed);
  const auto url = CopyFontURL();
  return !url || !IsSystemFontPath(PLString::MakeUTF8(url->path()));
}

int TBaseFont::GetScriptAnalysisValue() const {
  enum { kAnalyse = 1, kIgnore = 2 };
  if (const auto known = PLIntegerOf(fAttributes.Copy(kQLFontIgnoreScriptAnalysisAttribute))) {
    return *known ? kIgnore : kAnalyse;
  }
  const auto value = int(PLIntegerOf(CopyXTPropertyValue(kXTFontPropertyIgnoreScriptAnalysis)).value_or(0));
  if (value && value != kIgnore) return value;
  const bool ignore = value == kIgnore || (OTL::IgnoreScriptAnalysis(GetCommonTable(Tag("GSUB"))) &&
                                           OTL::IgnoreScriptAnalysis(GetCommonTable(Tag("GPOS"))));
  fAttributes.Set(kQLFontIgnoreScriptAnalysisAttribute, PLNumber::Make(int32_t(ignore)));
  return ignore ? kIgnore : kAnalyse;
}

TPLRef<PLBoolean> TBaseFont::CopyIgnoreScriptAnalysis() const {
  const int value = GetScriptAnalysisValue();
  return value ? PLShare(PLBooleanOf(value == 2)) : nullptr;
}

// Japanese, traditional Chinese, Korean, simplified Chinese.
bool TBaseFont::IsCJK() const {
  const int encoding = GetStringEncoding();
  return (encoding >= 1 && encoding <= 3) || encoding == 25;
}

bool TBaseFont::ShouldAntialias() const { return IsAntialiasedPostScriptName(fPostScriptName); }

// A free instance has no entry of its own: what is known of the face would be wrong for it.
bool TBaseFont::SkipMetadata() const { return IsInstance() && !IsNamedInstance(GetGraphicsFont()); }
