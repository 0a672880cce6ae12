// One font: by its name, or by a character that it must show.

#include "platform/faceledger/Registry.h"

TPLRef<PLURL> XTCopyFontWithName(const PLString* name, uint32_t scopes, uint32_t options) {
  if (!name) return nullptr;
  const auto table = Registry::Shared().table();
  const KnownFace* known = table->named(name->utf8(), {scopes, options});
  return known ? known->face->url() : nullptr;
}

TPLRef<PLURL> XTCopyFontForCharacter(char32_t character, uint32_t scopes, uint32_t options) {
  const auto table = Registry::Shared().table();
  const KnownFace* known = table->covering(character, {scopes, options});
  return known ? known->face->url() : nullptr;
}
