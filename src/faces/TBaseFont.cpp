#include "faces/TBaseFont.h"

#include "core/Generations.h"
#include "discovery/StandInFont.h"
#include "faces/FontURLs.h"
#include "faces/KnownFonts.h"
#include "faces/TDRFontCache.h"
#include "faces/TFontValidator.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLLog.h"

namespace {

constexpr uint32_t kOriginFlags = kFontRegistered | kFontInMemory;  // known from the start

}  // namespace

TBaseFont::TBaseFont(const PLURL* url, const PLString* path, const PLString* postScriptName)
    : fURL(url), fPath(path), fPostScriptName(postScriptName), fFlags(kFontRegistered, kOriginFlags) {
  Init(nullptr);
}

TBaseFont::TBaseFont(const PLURL* url, const PLString* postScriptName, is_unregistered_t)
    : fURL(url), fPostScriptName(postScriptName), fFlags(0, kOriginFlags) {
  Init(nullptr);
}

TBaseFont::TBaseFont(const DRFont* graphicsFont) : fFlags(kFontRegistered, kOriginFlags) {
  fGraphicsFont.publish(PLShare(graphicsFont));
  Init(graphicsFont);
}

TBaseFont::TBaseFont(const DRFont* graphicsFont, is_unregistered_t) : fFlags(0, kOriginFlags) {
  fGraphicsFont.publish(PLShare(graphicsFont));
  Init(graphicsFont);
}

// Only origin, validity and the platform font are taken over with the identity of the face; other
// flags are found out anew. A font that is already open is shared rather than opened again.
TBaseFont::TBaseFont(const TBaseFont& other)
    : PLTyped(other),
      fURL(other.CopyFontURL()),
      fPath(other.fPath),
      fPostScriptName(other.fPostScriptName),
      fFlags(other.fFlags.Known(kOriginFlags | kFontInvalid), kOriginFlags | kFontInvalid),
      fPlatformFont(other.fPlatformFont.load()) {
  if (const DRFont* font = other.fGraphicsFont.get()) fGraphicsFont.publish(PLShare(font));
  Init(nullptr);
}

// An open font decides the URL itself. With neither font nor URL, as in the copy of a face without
// one, there is nothing to derive, and what the constructor set stays.
void TBaseFont::Init(const DRFont* graphicsFont) {
  bool isInMemory = false;
  if (graphicsFont) {
    fURL = CreateFontURLFromFont(graphicsFont, &isInMemory);
  } else if (fURL) {
    isInMemory = IsInMemoryFontURL(fURL);
  } else {
    return;
  }
  if (isInMemory) {
    fFlags.Set(kFontInMemory, kFontInMemory);
  } else {
    // A path from the constructor has precedence over that of the URL. Fonts in memory skip this
    // step.
    if (!fPath && fURL) fPath = PLString::MakeUTF8(fURL->path());
    if (IsSystemFontPath(fPath)) fFlags.Set(kFontIsKestrel, kFontIsKestrel);
  }
  SetURL(fURL);
  if (!fPostScriptName) {
    fPostScriptName =
        graphicsFont ? DRFontCopyPostScriptName(graphicsFont) : CopyPostScriptNameFromFontURL(fURL);
  }
}

// Leaves the validator under the old key before entering under the new one. The key is kept apart
// from fURL, which subclasses can change, because Leave must get the same key as Enter did.
// Unregistered faces never enter.
void TBaseFont::SetURL(const PLURL* url) {
  fURL.Retain(url);
  if (!IsRegistered()) return;
  if (fValidatorKey) TFontValidator::Leave(fValidatorKey, this);
  fValidatorKey = fURL;
  if (fValidatorKey) TFontValidator::Enter(fValidatorKey, this);
}

TBaseFont::~TBaseFont() {
  if (fValidatorKey) TFontValidator::Leave(fValidatorKey, this);
  TDRFontCache::RemoveFont(fURL);
  // The registry tells when a registered file changes; of others nobody does.
  if (!IsRegistered() && fURL) {
    if (const std::string path = fURL->path(); !path.empty()) FRFontPurgeCaches(&path);
  }
}

// Compares type and URL, then the versions of the files. It opens no font for this: until both
// faces have theirs, equal URLs suffice. Without a URL only the same font object makes two faces
// equal.
bool TBaseFont::Equal(const TBaseFont& other) const {
  if (this == &other) return true;
  if (GetType() != other.GetType()) return false;
  const auto url = CopyFontURL();
  if (!PLEqual(url, other.CopyFontURL())) return false;
  const DRFont *font = GetGraphicsFont(), *otherFont = other.GetGraphicsFont();
  if (!url) return font == otherFont;  // from data, without a name
  return !font || !otherFont || font->parserFont->file->isSameVersion(*otherFont->parserFont->file);
}

// Built from the path alone, so whatever else the font's URL carries is dropped. Null also when
// the path is empty.
TPLRef<PLURL> TBaseFont::CopyFileURL() const {
  if (fFlags.Known(kFontInMemory)) return nullptr;
  const auto url = CopyFontURL();
  const std::string path = url ? url->path() : std::string();
  return path.empty() ? nullptr : PLURL::MakeWithPath(path);
}

const DRFont* TBaseFont::GetInitializedGraphicsFont() const {
  const DRFont* font = GetGraphicsFont();
  return font ? font : CopyGraphicsFont().get();  // a face keeps what it has opened
}

TPLRef<DRFont> TBaseFont::CopyNativeFont() const {
  if (const DRFont* font = fGraphicsFont.get()) return PLShare(font);
  // An instance keeps the path of its face, which has another name.
  const PLString* name = IsInstance() ? nullptr : fPostScriptName.get();
  const uint32_t refusals = FontFile::CountOfRefusals();
  TPLRef<DRFont> font = TDRFontCache::CopyFont(CopyFontURL(), fPath, name);
  if (!font) {
    bool isTailguard = false;
    font = CopyStandInFont(IsComponent(), &isTailguard);
    if (font && isTailguard) fFlags.Set(kFontIsTailguard, kFontIsTailguard);
    // From now on the face has the stand-in's metrics and glyphs. Whoever asks for the font again gets a new
    // face.
    if (FontFile::CountOfRefusals() != refusals) {
      MarkInvalid();
      TGenerationSeed::Advance();
    }
  }
  // Nothing has been published at this point, so the next call tries again.
  if (!font) {
    PLLog(PLLogLevel::Critical, "Critical failure: the Tailguard font is unavailable.");
    return nullptr;
  }
  return PLShare(fGraphicsFont.publish(std::move(font)));
}

// A negative count means that none is stored yet. When no font can be had the answer is 0, but it
// is not stored, so a later call asks again. Relaxed order is enough, because the number stands
// for itself and guards no other data.
long TBaseFont::GetGlyphCount() const {
  long count = fGlyphCount.load(std::memory_order_relaxed);
  const DRFont* font = count < 0 ? GetInitializedGraphicsFont() : nullptr;
  if (!font) return std::max(count, 0L);
  count = DRFontGetNumberOfGlyphs(font);
  fGlyphCount.store(count, std::memory_order_relaxed);
  return count;
}

TPLRef<PLString> TBaseFont::DebugDescription() const {
  return PLFormat("BaseFont <url: %@>\n", CopyFontURL().get());
}
