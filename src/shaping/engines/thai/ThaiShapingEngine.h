// The Thai and Lao engine: decomposes SARA AM and reorders its nikhahit before the tone mark.
// https://learn.microsoft.com/typography/script-development/thai
#pragma once

#include "shaping/engines/OpenTypeShapingEngine.h"
#include "shaping/engines/thai/ThaiClassTable.h"

class ThaiShapingEngine : public OpenTypeShapingEngine {
 public:
  ThaiShapingEngine(const TCharStream& text, TRunGlue& glyphs)
      : ThaiShapingEngine(text, glyphs, GetThaiClassTable()) {}
  const uint32_t* Features() const override { return kNoFeatures; }

 protected:
  ThaiShapingEngine(const TCharStream& text, TRunGlue& glyphs, const ThaiClassTable& classes)
      : OpenTypeShapingEngine(text, glyphs), fClasses(classes) {}
  void SetFeatures(OpenTypeReorderingOutput& output) override;

 private:
  static constexpr uint32_t kNoFeatures[] = {0};

  bool MarksLeadToSaraAm(size_t mark) const;

  const ThaiClassTable& fClasses;
};

class LaoShapingEngine final : public ThaiShapingEngine {
 public:
  LaoShapingEngine(const TCharStream& text, TRunGlue& glyphs)
      : ThaiShapingEngine(text, glyphs, GetLaoClassTable()) {}
};
