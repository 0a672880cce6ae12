#include "faces/FontFlags.h"

#include <quillet/QLFontManager.h>

#include "faces/FontAttributes.h"
#include "faces/KnownFonts.h"
#include "faces/TBaseFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontProperties.h"

namespace {

// What the registry tells of a font in one answer, but for kFontIgnoresScriptAnalysis, which it may leave
// open.
constexpr uint32_t kRegistryFlags = 0x3BFF;

int32_t IntegerIn(const PLDictionary* properties, const PLString* key) {
  return int32_t(PLIntegerOf(properties->value(key)).value_or(0));
}

uint32_t ScopeOf(int32_t registryScope) {
  switch (registryScope) {
    case kXTScopeProcess:
      return kQLFontManagerScopeProcess;
    case kXTScopeUser:
      return kQLFontManagerScopePersistent;
    case kXTScopeSession:
      return kQLFontManagerScopeSession;
  }
  return kQLFontManagerScopeNone;
}

void SetFlagsOfRegistry(const TBaseFont& face, const FontFlags& fontFlags, const PLDictionary* properties) {
  const PLString* const name = face.GetPostScriptName();
  const auto registryFlags = uint32_t(IntegerIn(properties, kXTFontPropertyFlags));
  uint32_t flags = 0;
  SetFontFlagsForKestrelColorEmoji(name, flags);
  if (registryFlags & kXTFontFromMaker || flags & kFontIsKestrelColorEmoji) {
    flags |= kFontIsKestrel;
    if (IsTesseraPostScriptName(name)) flags |= kFontIsTessera;
  } else if (IsMicrosoftKoreanPostScriptName(name)) {
    flags |= kFontIsMicrosoftKorean;
  }
  if (registryFlags & kXTFontDisabled) flags |= kFontDisabled;
  if (registryFlags & kXTFontLastResort) flags |= kFontIsTailguard | kFontInvisible;
  if (registryFlags & kXTFontHidden) flags |= kFontInvisible;
  if (registryFlags & kXTFontDownloadable) flags |= kFontDownloadable;
  if (registryFlags & kXTFontDownloaded) flags |= kFontDownloaded;
  flags |= ScopeOf(IntegerIn(properties, kXTFontPropertyScope)) << kFontScopeShift;
  uint32_t known = kRegistryFlags;
  const int32_t ignoreScriptAnalysis = IntegerIn(properties, kXTFontPropertyIgnoreScriptAnalysis);
  if (ignoreScriptAnalysis == 1 || ignoreScriptAnalysis == 2) known |= kFontIgnoresScriptAnalysis;
  if (ignoreScriptAnalysis == 2) {
    flags |= kFontIgnoresScriptAnalysis;
    face.Attributes().Set(kQLFontIgnoreScriptAnalysisAttribute, kPLBooleanTrue);
  }
  fontFlags.Set(flags, known);
}

}  // namespace

void DetermineFontFlags(const TBaseFont& face, const FontFlags& flags, uint32_t requested) {
  const PLString* const name = face.GetPostScriptName();
  constexpr uint32_t kEmoji = kFontIsKestrelColorEmoji | kFontIsKestrelColorEmojiUI;
  uint32_t byName = kFontIsTailguard | kFontIsMicrosoftKorean | (face.IsRegistered() ? kEmoji : 0);
  uint32_t found = 0;
  if (requested & byName) {
    if (PLEqual(name, PLSTR("Tailguard"))) found |= kFontIsTailguard;
    if (IsMicrosoftKoreanPostScriptName(name)) found |= kFontIsMicrosoftKorean;
    if (byName & kEmoji) SetFontFlagsForKestrelColorEmoji(name, found);
    if (found & kEmoji) {
      found |= kFontIsKestrel;
      byName |= kFontIsKestrel;
    }
    requested |= byName;
  }
  if (requested & ~byName) {
    if (requested & kRegistryFlags && !face.SkipMetadata()) {
      const auto properties = face.CopyXTProperties(
          PLSet::Make({kXTFontPropertyFlags, kXTFontPropertyScope, kXTFontPropertyIgnoreScriptAnalysis}));
      if (properties) return SetFlagsOfRegistry(face, flags, properties);
    }
    if (requested & kFontInvisible) {
      const auto family = face.CopyName(kQLFontFamilyNameKey);
      if (!family || family->view().empty() || family->view().front() == u'.') found |= kFontInvisible;
    }
    if (requested & kFontIgnoresScriptAnalysis && face.GetScriptAnalysisValue() == 2) {
      found |= kFontIgnoresScriptAnalysis;
    }
  }
  flags.Set(found, requested);
}
