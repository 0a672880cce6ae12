// Font tokens: numbers that identify fonts.

#include <mutex>
#include <unordered_map>

#include "platform/faceledger/Registry.h"

namespace {

struct Tokens {
  std::mutex lock;
  std::unordered_map<uint32_t, TPLRef<PLURL>> fonts;
};
Tokens& Given() {
  static Tokens& tokens = *new Tokens;
  return tokens;
}

}  // namespace

uint32_t XTFontGetFontToken(const PLURL* url) {
  if (!url || !XTGetScopeForFont(url)) return 0;
  Tokens& tokens = Given();
  std::lock_guard lock(tokens.lock);
  // Made from the URL, so that the font has the same number in another process, and after it was
  // away for a while.
  for (uint32_t token = uint32_t(url->hash());; ++token) {
    if (!token) continue;
    const auto [entry, isNew] = tokens.fonts.try_emplace(token, PLShare(url));
    if (isNew || PLEqual(entry->second, url)) return token;
  }
}

TPLRef<PLURL> XTCopyFontURLWithFontToken(uint32_t token) {
  Tokens& tokens = Given();
  std::lock_guard lock(tokens.lock);
  const auto found = tokens.fonts.find(token);
  return found == tokens.fonts.end() ? nullptr : found->second;
}
