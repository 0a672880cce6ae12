// One font: by its name, or by a character that it must show.

#include <filesystem>

#include "platform/faceledger/Registry.h"
#include "platform/plinth/PLBundle.h"

namespace {

// The font of last resort stands beside the library's texts. It has every character, so in a font folder
// other programs would pick it.
TPLRef<PLURL> LastResortFont(const PLString* name) {
  if (!PLEqual(name, PLSTR("Tailguard"))) return nullptr;
  const PLBundle* bundle = PLBundleGetWithIdentifier(PLSTR("kestrelhq.Quillet"));
  const std::string path = bundle ? bundle->folder + "/Tailguard.otf" : std::string();
  std::error_code error;
  return std::filesystem::exists(path, error) ? DRFontMakeURL(path, name, {}) : nullptr;
}

}  // namespace

TPLRef<PLURL> XTCopyFontWithName(const PLString* name, uint32_t scopes, uint32_t options) {
  if (!name) return nullptr;
  const auto table = Registry::Shared().table();
  const KnownFace* known = table->named(name->utf8(), {scopes, options});
  return known ? known->face->url() : LastResortFont(name);
}

bool XTIsColorEmojiFont(const PLString* name) {
  if (!name) return false;
  const auto table = Registry::Shared().table();
  const KnownFace* const known = table->plainFaceNamed(name->utf8());
  const KnownFace* const emoji =
      known && known->face->isColored() ? table->emojiAlias(kDREmojiFontName) : nullptr;
  return emoji && emoji->face->record() == known->face->record();
}

TPLRef<PLURL> XTCopyFontForCharacter(char32_t character, uint32_t scopes, uint32_t options) {
  const auto table = Registry::Shared().table();
  const KnownFace* known = table->covering(character, {scopes, options});
  return known ? known->face->url() : nullptr;
}
