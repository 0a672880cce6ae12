// Searches the cascade lists, and then all installed fonts, for a fallback face that covers given characters.
#pragma once

#include <string_view>

#include "discovery/TDescriptor.h"

// The lists that are searched, one after the other.
enum class FontFallbackStage {
  OwnFonts,      // the components of a composite face
  UserFonts,     // that the program or the language asks for
  DefaultFonts,  // of the face's generic family
};
constexpr FontFallbackStage kFallbackStages[] = {FontFallbackStage::OwnFonts, FontFallbackStage::UserFonts,
                                                 FontFallbackStage::DefaultFonts};

// These characters mean something else in each font, so only fonts that were asked for may show them.
constexpr bool IsPrivateUse(char32_t character) { return character >= 0xE000 && character <= 0xF7FF; }

class FallbackSearch {
 public:
  FallbackSearch(const TBaseFont& font, std::u16string_view text, UIFontFlag ui)
      : fFont(font), fText(text), fUI(ui) {}

  // Null when the list can't have any of the characters.
  TPLRef<PLArray> GetCascadeListForFallbackStage(FontFallbackStage stage, const PLArray* userFonts,
                                                 uint32_t fallbackOption) const;

  // The first font that has all characters or, when that is enough, the first one.
  TPLRef<QLFontDescriptor> FindFallbackDescriptorForCharacters(const PLArray& list, FontFallbackStage stage,
                                                               QLFontFallbackMode mode,
                                                               QLEmojiPolicy policy) const;
  // The first font that has any of the characters, and the first stretch of them.
  TPLRef<QLFontDescriptor> FindFallbackDescriptorForCharacterRange(const PLArray& list, PLRange& range) const;
  // Where there are no characters to look for.
  TPLRef<QLFontDescriptor> DefaultFallbackDescriptor(const PLArray& list) const;

 private:
  const TBaseFont& fFont;
  const std::u16string_view fText;
  const UIFontFlag fUI;
};
