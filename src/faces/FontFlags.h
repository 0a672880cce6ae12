// Answers that a face is asked for often, packed into one word.
#pragma once

#include <atomic>
#include <cstdint>

class TBaseFont;

constexpr int kFontScopeShift = 12;

enum FontFlag : uint32_t {
  kFontDisabled = 0x1,
  kFontIsTailguard = 0x2,
  kFontDownloaded = 0x4,
  kFontInvisible = 0x8,
  kFontIsKestrel = 0x10,
  kFontIsKestrelColorEmoji = 0x40,
  kFontIsMicrosoftKorean = 0x80,
  kFontIsTessera = 0x100,
  kFontIsKestrelColorEmojiUI = 0x200,
  kFontIgnoresScriptAnalysis = 0x400,
  kFontDownloadable = 0x800,
  kFontScopeMask = 3 << kFontScopeShift,  // a QLFontManagerScope
  kFontShapingTypeMask = 0x30000,         // a ShapingType
  kFontHasLocales = 0x100000,
  kFontHasDesignLanguages = 0x200000,
  kFontSupportsConnectedLanguage = 0x800000,
  kFontHasCursiveAttachment = 0x1000000,
  kFontHasScriptSpecificMetrics = 0x2000000,
  kFontHasOpticalBoundsInGPOS = 0x4000000,
  kFontRegistered = 0x10000000,
  kFontInMemory = 0x20000000,
  kFontInvalid = 0x80000000,
};

// A clear bit means no only once it is known. Bits are set at any time, on any thread, and never cleared.
class FontFlags {
 public:
  FontFlags(uint32_t flags, uint32_t known) : fFlags(flags), fKnown(known) {}

  uint32_t Unknown(uint32_t bits) const { return bits & ~fKnown.load(std::memory_order_acquire); }
  uint32_t Known(uint32_t bits) const { return fFlags.load(std::memory_order_relaxed) & bits; }
  void Set(uint32_t flags, uint32_t known) const {
    fFlags.fetch_or(flags, std::memory_order_relaxed);
    fKnown.fetch_or(known, std::memory_order_release);
  }
  // For a flag that DetermineFontFlags does not know.
  template <class Determine>
  bool Once(FontFlag flag, const Determine& determine) const {
    if (Unknown(flag)) Set(determine() ? flag : 0u, flag);
    return Known(flag);
  }

 private:
  mutable std::atomic<uint32_t> fFlags, fKnown;
};

// Makes the requested flags known: by the font registry, which tells several at once, or else by the face's
// names.
void DetermineFontFlags(const TBaseFont& face, const FontFlags& flags, uint32_t requested);
