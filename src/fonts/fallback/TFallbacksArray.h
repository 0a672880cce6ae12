// The default fallback fonts of one face, matched lazily.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "discovery/TDescriptor.h"
#include "platform/plinth/TPublished.h"

// Which CJK characters each fallback font was found to have. Where fonts overlap, the one that came first has
// them.
class CharRangeToDescriptorMap {
 public:
  static constexpr char32_t kFirst = 0x3000, kEnd = 0x9FCD;

  void AddRangesForDescriptor(const PLCharacterSet& characters, const QLFontDescriptor* descriptor);
  const QLFontDescriptor* GetDescriptorForChar(char32_t character) const;  // null when there is none

 private:
  struct Range {
    char32_t first, end;
    const QLFontDescriptor* descriptor;
  };
  std::vector<Range> fRanges;  // ascending and apart
  std::vector<TPLRef<QLFontDescriptor>> fDescriptors;
};

// The member of the font's family whose traits are nearest to the model's. The font must have a face.
TPLRef<QLFontDescriptor> FindRelative(const QLFontDescriptor* font, const TBaseFont& model);

// Texts rarely need more than one or two of the fonts, so each is matched when it is first looked at, and
// then replaced by the member of its family whose traits are nearest to the face's.
class TFallbacksArray final : public PLArray {
 public:
  // The array must not outlive the face. Who doesn't keep the face gets a plain copy.
  TFallbacksArray(const TBaseFont& face, const PLArray& fonts, UIFontFlag ui);
  void destroy() const override { delete this; }

  PLIndex count() const override { return PLIndex(fFonts.size()); }
  PLTypeRef at(PLIndex index) const override;

  // The font for the character among those that were looked at. Null when none has it.
  TPLRef<QLFontDescriptor> CopyKnownFontForCharacter(char32_t character) const;

 private:
  TPLRef<QLFontDescriptor> MatchFont(const QLFontDescriptor* font) const;
  void AddRangesOf(const QLFontDescriptor* font) const;  // under the lock

  const TBaseFont& fFace;
  const UIFontFlag fUI;
  std::vector<TPLRef<QLFontDescriptor>> fFonts;
  std::unique_ptr<TPublished<TPLRef<QLFontDescriptor>>[]> fMatches;
  mutable std::mutex fRangesLock;
  mutable CharRangeToDescriptorMap fRanges;
  mutable std::vector<bool> fHasRanges;  // of which fonts
};

// The components of a composite font, unless they are its optical sizes. Null for other fonts.
TPLRef<PLArray> CopyComponents(const TBaseFont& font);
