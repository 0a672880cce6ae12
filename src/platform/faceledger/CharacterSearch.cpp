// Which font shows a character: fontconfig's rules put the fonts into an order, their character sets
// decide.

#include <unicode/uchar.h>

#include <unordered_map>

#include "platform/faceledger/FaceTable.h"
#include "platform/faceledger/FontLanguages.h"
#include "platform/plinth/PLLocale.h"

namespace {

const FcChar8* Text(const std::string& text) { return reinterpret_cast<const FcChar8*>(text.c_str()); }

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

// A request for text in the family and the user's languages, completed by the system's rules.
Pattern RequestFor(FcConfig* configuration, const std::string& family) {
  Pattern request(FcPatternCreate(), FcPatternDestroy);
  FcPatternAddString(request.get(), FC_FAMILY, Text(family));
  const auto languages = PLLocaleCopyPreferredLanguages();
  for (PLTypeRef language : *languages) {
    FcPatternAddString(request.get(), FC_LANG, Text(FontconfigLanguage(PLCast<PLString>(language)->utf8())));
  }
  FcConfigSubstitute(configuration, request.get(), FcMatchPattern);
  FcDefaultSubstitute(request.get());
  return request;
}

}  // namespace

std::string FaceTable::genericFamily(const char* name) const {
  FcResult result;
  const Pattern request = RequestFor(configuration(), name);
  const Pattern font(FcFontMatch(configuration(), request.get(), &result), FcPatternDestroy);
  return font ? std::string(Face(font.get(), false).name(Face::NameKind::Family)) : std::string();
}

std::unique_ptr<std::vector<const KnownFace*>> FaceTable::makeSearchOrder() const {
  std::vector<FcPattern*> records;
  std::unordered_map<const FcPattern*, const KnownFace*> faces;
  for (const KnownFace& known : fPlain) {
    if (known.face->isLastResort()) continue;
    if (faces.emplace(known.face->record(), &known).second) records.push_back(known.face->record());
  }
  FcFontSet set{int(records.size()), int(records.size()), records.data()};
  FcFontSet* sets[] = {&set};
  FcResult result;
  const Pattern request = RequestFor(configuration(), "sans-serif");
  const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> sorted(
      FcFontSetSort(configuration(), sets, 1, request.get(), FcFalse, nullptr, &result), FcFontSetDestroy);

  auto order = std::make_unique<std::vector<const KnownFace*>>();
  for (int i = 0; sorted && i < sorted->nfont; ++i) order->push_back(faces.at(sorted->fonts[i]));
  return order;
}

const KnownFace* FaceTable::covering(char32_t character, const FaceFilter& filter) const {
  const bool forText = filter.options & kXTForText;
  if (!forText && u_hasBinaryProperty(UChar32(character), UCHAR_EMOJI_PRESENTATION)) {
    const KnownFace* emoji = emojiAlias(EmojiAliases::kForText);
    if (emoji && filter.admits(*emoji) && emoji->face->covers(character)) return emoji;
  }
  for (const KnownFace* known : fSearchOrder.get([&] { return makeSearchOrder(); })) {
    if (!known->face->covers(character) || !filter.admits(*known)) continue;
    if (!known->face->isColored()) return known;
    if (forText) continue;
    const KnownFace* emoji = emojiAlias(EmojiAliases::kForText);
    return emoji && emoji->face->record() == known->face->record() ? emoji : known;
  }
  return nullptr;
}
