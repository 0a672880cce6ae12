// The Khmer engine: finds syllables, and reorders pre-base vowels and coeng RO in front of the base.
// https://learn.microsoft.com/typography/script-development/khmer
#pragma once

#include "shaping/engines/OpenTypeShapingEngine.h"

class KhmerShapingEngine final : public OpenTypeShapingEngine {
 public:
  KhmerShapingEngine(const TCharStream& text, TRunGlue& glyphs) : OpenTypeShapingEngine(text, glyphs) {}
  const uint32_t* Features() const override;

 protected:
  void SetFeatures(OpenTypeReorderingOutput& output) override;

 private:
  PLIndex FindSyllableEnd(PLIndex start) const;
  PLIndex WriteWhatStandsBefore(PLRange syllable, OpenTypeReorderingOutput& output) const;
  void WriteSyllable(PLRange syllable, OpenTypeReorderingOutput& output) const;
};
