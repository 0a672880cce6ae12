// Limits for Arabic text in fonts that have none of their own: words grow by kashidas before spaces do.
#pragma once

#include "positioning/justification/TJustEngineImplementation.h"

class TArabicJustEngine final : public TJustEngineImplementation {
 public:
  explicit TArabicJustEngine(const RunOfLine& place);

  // The font's tatweel; 0 when it has none, or attaches letters to each other by cursive anchors.
  static uint16_t KashidaGlyphOf(const TFont& font);

  bool GenerateMaximas(const Request& request, JustMaximaList& maxima, bool& pendingBoundary) override;
  bool HasPostcompensation() const override { return true; }
  // As a 'just' table would have it: the letters that were given limits fill their space with kashidas.
  TPLRef<PLData> PostcompTable() const override;

 private:
  enum class Kind : uint8_t { Fixed, TakesKashida, Space };
  using Kinds = TInlineVector<Kind, 128>;

  Kinds Classify(PLRange glyphs);  // none for digits and other signs alone

  const uint16_t fKashidaGlyph;  // 0: the engine does not serve the run
  TInlineVector<uint16_t, 64> fGlyphsWithKashida;
};
