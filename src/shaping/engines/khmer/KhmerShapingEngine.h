// Brings Khmer vowels, and the RO that is written below, in front of the letter that they are read after.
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
