/*
 * Finds one enabled colour font that draws a grinning face and offers it under two fixed names,
 * one for text and one for the interface. The choice is made once, in the constructor; find() just
 * compares names.
 */
#include "platform/faceledger/EmojiAliases.h"

#include "platform/faceledger/FaceTable.h"

namespace {

constexpr char32_t kGrinningFace = 0x1F600;

// Of several installed fonts the one that has the name already, then the one that the system prefers.
const KnownFace* FindFont(const FaceTable& table) {
  std::vector<const KnownFace*> fonts;
  for (const KnownFace& known : table.plainFaces()) {
    if (!known.isEnabled || !known.face->isColored() || !known.face->draws(kGrinningFace)) continue;
    if (known.face->postScriptName() == kDREmojiFontName) return &known;
    fonts.push_back(&known);
  }
  // The system's preference matters only when there is a choice. If none of the fonts bears the
  // preferred family, the first in the table's order is taken.
  if (fonts.size() > 1) {
    const std::string& preferred = table.genericFamily(XTGenericFamily::Emoji);
    for (const KnownFace* font : fonts) {
      if (font->face->hasName(Face::NameKind::Family, preferred)) return font;
    }
  }
  return fonts.empty() ? nullptr : fonts.front();
}

}  // namespace

EmojiAliases::EmojiAliases(const FaceTable& table) {
  const KnownFace* font = FindFont(table);
  if (!font) return;
  fTextFace = std::make_unique<Face>(*font->face, std::string(kDREmojiFontName));
  fInterfaceFace = std::make_unique<Face>(*font->face, std::string(kDRInterfaceEmojiFontName));
  fText = fInterface = *font;
  // The copies keep the installed font's other properties but point to the renamed faces. Those
  // belong to this object, so what find() returns is valid no longer than it.
  fText.face = fTextFace.get();
  fInterface.face = fInterfaceFace.get();
  fText.variable = fInterface.variable = nullptr;
}

const KnownFace* EmojiAliases::find(std::string_view name) const {
  if (!fTextFace) return nullptr;
  return name == kDREmojiFontName ? &fText : name == kDRInterfaceEmojiFontName ? &fInterface : nullptr;
}
