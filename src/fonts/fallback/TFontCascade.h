// The font cascade: the fallback fonts of one font while a text is encoded. The same font serves all
// characters that a face has, and is kept for the next text.
#pragma once

#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "fonts/TFont.h"

// Serves one encoding at a time, without locks.
class TFontCascade {
 public:
  TFontCascade(const QLFont* font, const PLString* language) : fFont(font), fLanguage(language) {}

  // For the first character of the text that any font has. Null when no font has one. The font that lacks the
  // characters may itself be a fallback.
  TPLRef<QLFont> CreateFallback(const TFont& font, std::u16string_view text, QLEmojiPolicy policy);
  const QLFont* InitTailguard();  // of last resort; the cascade keeps it

 private:
  struct Lists {
    TPLRef<PLArray> own, user, defaults;
    QLEmojiPolicy languagePolicy = kQLEmojiPolicyDefault;
    uint32_t number = 0;  // by which the font knows them; 0: it does not
  };
  struct Character {
    std::u16string_view units;
    char32_t code;
    QLEmojiPolicy policy;
  };

  void InitLists();
  void InitUserFonts();
  TPLRef<QLFont> FindFont(const TFont& font, const Character& character, bool mayEndWithEmoji);
  TPLRef<QLFont> FindInLists(const TFont& font, const Character& character);
  TPLRef<QLFont> FindInList(const TFont& font, const PLArray* list, bool isUserList,
                            const Character& character);
  TPLRef<QLFont> UseIfCovered(const TFont& font, const QLFontDescriptor* descriptor, uint32_t options,
                              std::u16string_view character);
  const QLFont* InitEmojiFont();
  const QLFont* GetFallbackFont(const TBaseFont* face, const QLFontDescriptor* descriptor, uint32_t options,
                                double weight);
  template <class Make>
  TPLRef<QLFont> KeepFont(const TBaseFont* face, uint32_t options, std::optional<double> weight,
                          const Make& make) const;
  TPLRef<QLFont> KeepFallback(const QLFontDescriptor* descriptor) const;
  TPLRef<QLFont> CreateFallbackFont(const TBaseFont* face, const QLFontDescriptor* descriptor,
                                    uint32_t options, double weight) const;
  TPLRef<QLFont> CreateFallbackFromDescriptor(const QLFontDescriptor* descriptor, uint32_t options) const;

  const TPLRef<QLFont> fFont;
  const TPLRef<PLString> fLanguage;
  std::optional<Lists> fLists;  // made when the first character is missing
  TPLRef<QLFontDescriptor> fDescriptor;
  DRAffineTransform fMatrix;
  UIFontFlag fUI = UIFontFlag::Document;
  std::optional<TPLRef<QLFont>> fEmojiFont;  // looked for once
  TPLRef<QLFont> fSystemWideFont;            // the last one that no list named
  TPLRef<QLFont> fTailguard;
  std::vector<std::pair<TPLRef<TBaseFont>, TPLRef<QLFont>>> fFallbackFonts;
};
