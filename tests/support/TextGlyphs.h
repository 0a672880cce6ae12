// The glyphs of some text in a client's arrays, ready to be shaped.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "core/TCharStreamUTF16.h"
#include "support/Fonts.h"
#include "text/glue/TRunGlue.h"

inline TPLRef<QLFont> NotoFont(const std::string& name, double size = 10) {
  return FontOf(FaceInFile("/usr/share/fonts/truetype/noto/" + name + ".ttf"), size);
}

class TextGlyphs {
 public:
  TextGlyphs(TPLRef<QLFont> font, std::u16string_view text, int direction = 1)
      : fFont(std::move(font)),
        fText(text),
        fStream(fText.data(), PLIndex(fText.size())),
        fGlyphs(fText.size()),
        fAdvances(fText.size()),
        fPositions(fText.size()) {
    for (size_t i = 0; i < fText.size(); ++i) fStringIndices.push_back(PLIndex(i));
    const TFont& sized = fFont->object;
    sized.GetBaseFont()->GetGlyphsForCharacters(fText.data(), fGlyphs.data(), long(fText.size()));
    sized.GetUnsummedAdvancesForGlyphs(fGlyphs.data(), &fAdvances.data()->width, AdvanceStride::Sizes,
                                       long(fText.size()), kQLFontOrientationDefault);
    fView.emplace(fFont.get(), fGlyphs.data(), fAdvances.data(), PLIndex(fGlyphs.size()), 0,
                  fPositions.data(), fStringIndices.data());
    fView->resizeCallback = [this](PLRange change, uint16_t*& glyphs, DRSize*& advances, DRPoint*& positions,
                                   PLIndex*& stringIndices) {
      glyphs = Resize(fGlyphs, change);
      advances = Resize(fAdvances, change);
      positions = Resize(fPositions, change);
      stringIndices = Resize(fStringIndices, change);
      return true;
    };
    fView->auxData = &auxData;
    if (direction < 0) fView->ReorderGlyphs();
    fView->DetermineCoverage({});
  }
  TextGlyphs(const TextGlyphs&) = delete;

  TRunGlue& view() { return *fView; }
  const TCharStream& text() const { return fStream; }

  // In the order of the text, as the font calls them, without deleted ones.
  std::string Names() {
    std::string names;
    for (PLIndex i = 0; i < fView->length(); ++i) {
      const PLIndex index = fView->Direction() > 0 ? i : fView->length() - 1 - i;
      if (TRunGlue::TGlyph(*fView, index).IsDeleted()) continue;
      const auto name = fFont->object.CopyNameForGlyph(fView->GetGlyphID(index));
      names += (names.empty() ? "" : " ") + Text(name.get());
    }
    return names;
  }

  TGlyphAuxDataList auxData;

 private:
  template <class T>
  static T* Resize(std::vector<T>& values, PLRange change) {
    if (change.length > 0) {
      values.insert(values.begin() + change.location, size_t(change.length), {});
    } else {
      values.resize(values.size() - size_t(-change.length));
    }
    return values.data();
  }

  TPLRef<QLFont> fFont;
  std::u16string fText;
  TCharStreamUTF16 fStream;
  std::vector<uint16_t> fGlyphs;
  std::vector<DRSize> fAdvances;
  std::vector<DRPoint> fPositions;
  std::vector<PLIndex> fStringIndices;
  std::optional<TRunGlue> fView;
};
