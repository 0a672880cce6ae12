// Sample text for a font.
#include <quillet/QLFontSamples.h>

#include "core/Collections.h"
#include "core/locale/TSampleManager.h"
#include "faces/ShapingLanguages.h"
#include "fonts/TFont.h"

namespace {

// Holds the face by reference and doesn't keep it alive. The functions below make one as a
// temporary for a single call, during which the caller's font holds the face.
class SampledFace final : public TSampleFont {
 public:
  explicit SampledFace(const TBaseFont& face) : fFace(face) {}

  TPLRef<PLCharacterSet> CopyCharacterSet() const override { return fFace.CopyCharacterSet(); }
  TPLRef<PLArray> CopyDesignLanguages() const override { return fFace.CopyDesignLanguages(); }
  TPLRef<PLArray> CopyLocales() const override { return fFace.CopyLocales(); }
  // The leading :: is needed: without it the name would find this member, which takes no
  // arguments, instead of the function for faces.
  TPLRef<PLArray> CopyShapingLanguages() const override { return ::CopyShapingLanguages(fFace, true); }
  bool HasBraille() const override {
    constexpr unsigned kBraillePatterns = 82;  // among the bits of ulUnicodeRange in 'OS/2'
    uint32_t ranges[4];
    // The 128 bits lie in four words with the lowest bits first: 82 / 32 = 2 and 82 % 32 = 18, so
    // this is bit 18 of the third word. The words are read only if the face could fill them.
    return fFace.GetOS2UnicodeRanges(ranges) && ranges[kBraillePatterns / 32] >> kBraillePatterns % 32 & 1;
  }

 private:
  const TBaseFont& fFace;
};

// A null list stays null, so that the sample manager can still tell it from an empty one.
TPLRef<PLArray> OnlyStrings(const PLArray* values) {
  if (!values) return nullptr;
  return CreateCopyOfArrayByApplyingFunction(
      values, [](PLTypeRef value) { return PLShare(PLCast<PLString>(value)); });
}

}  // namespace

PLArrayRef QLFontCopySampleLettersWithLanguages(QLFontRef font, QLFontSampleString kind, PLArrayRef languages,
                                                PLStringRef* language) {
  // Cleared first, so that the return for a font without a face leaves null here.
  if (language) *language = nullptr;
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return nullptr;
  TSample sample =
      TSampleManager()->Copy(SampleForm::Letters, SampledFace(*face), kind, OnlyStrings(languages));
  if (language) *language = sample.language.detach();
  return CreateArrayWithLetters(sample.letters).detach();
}

PLStringRef QLFontCopySampleStringWithLanguages(QLFontRef font, QLFontSampleString kind, PLArrayRef languages,
                                                PLStringRef* language) {
  if (language) *language = nullptr;
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return nullptr;
  // Receives the language of the sample. It is released by itself if the caller doesn't want it.
  TPLRef<PLString> chosen;
  auto sample = TSampleManager().CopySampleString(SampledFace(*face), kind, OnlyStrings(languages), &chosen);
  if (language) *language = chosen.detach();
  return sample.detach();
}

PLStringRef QLFontCopySampleString(QLFontRef font, QLFontSampleString kind) {
  return QLFontCopySampleStringWithLanguages(font, kind, nullptr, nullptr);
}
