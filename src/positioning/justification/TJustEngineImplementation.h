// What the engines have in common that tell how far the glyphs of a run may grow or shrink.
#pragma once

#include <unicode/uchar.h>

#include <vector>

#include "core/locale/Scripts.h"
#include "text/TLine.h"

// Glyphs of a lower priority take up the gap first.
enum JustPriority : uint16_t {
  kKashidaPriority = 0,
  kWhitespacePriority = 1,
  kInterLetterPriority = 2,
  kNullPriority = 3,
  kNotJustifiable = 4,
};

// The limits of one glyph, in points: above 0 for growing, below 0 for shrinking.
struct JustLeftRightMaxima {
  double left = 0;
  double right = 0;
  uint16_t priority = kKashidaPriority;
  bool unlimited = false;  // takes what is left once all glyphs of its priority are at their limits
};
// These two have an entry for each glyph of the line. A delta is what the glyph was given on both sides.
using JustMaximaList = TInlineVector<JustLeftRightMaxima, 128>;
using JustDeltas = TInlineVector<double, 128>;

// Tracking puts all space on the right of glyphs, also of the last one.
enum class Distribution { Justification = 0, Tracking = 1 };

// Whether a grapheme cluster goes on beyond a run: at a mark of another colour, say.
struct CutClusters {
  bool left = false;
  bool right = false;
};

struct RunOfLine {
  const TLine& line;
  const TCharStream& text;
  PLIndex index;
  PLIndex glyphOffset;  // of its first glyph, among those of the line
  CutClusters cut = {};
};

class TJustEngineImplementation {
 public:
  struct Request {
    PLRange glyphs;  // of the run
    bool grows;
    Distribution distribution;
  };

  explicit TJustEngineImplementation(const RunOfLine& place)
      : fPlace(place), fRun(place.line.RunAt(place.index)) {}
  virtual ~TJustEngineImplementation() = default;

  // Whether the engine serves these glyphs. A boundary is pending from a letter until the next space.
  virtual bool GenerateMaximas(const Request& request, JustMaximaList& maxima, bool& pendingBoundary) = 0;
  virtual bool HasPostcompensation() const { return false; }
  virtual TPLRef<PLData> PostcompTable() const { return nullptr; }
  // Digits, punctuation and symbols stand by themselves also among letters that join.
  static bool IsSign(char32_t character) {
    return U_GET_GC_MASK(UChar32(character)) & (U_GC_N_MASK | U_GC_P_MASK | U_GC_S_MASK);
  }
  // Justification tears no letters apart that join, or that hang from one headline.
  static bool KeepsWordsWhole(int32_t script) {
    return IsJoiningScript(script) || script == USCRIPT_DEVANAGARI || script == USCRIPT_BENGALI ||
           script == USCRIPT_GURMUKHI;
  }
  std::vector<uint16_t> TakeCategories() { return std::move(fCategories); }

 protected:
  // The tsheg of Tibetan and the colon of Ethiopic stand in place of spaces. Other white space keeps the
  // width that its author chose: thin spaces, figure spaces, ems.
  static bool IsWordSpace(char32_t character) {
    constexpr char32_t kTsheg = 0x0F0B, kEthiopicWordspace = 0x1361;
    return character == u' ' || character == u'\u00A0' || character == kTsheg ||
           character == kEthiopicWordspace;
  }
  // Nothing is added behind the glyph before this one, as between a word and the white space behind it.
  static void CloseGapBefore(JustMaximaList& maxima, PLIndex index) {
    while (--index >= 0 && maxima[size_t(index)].priority == kNotJustifiable) continue;
    if (index >= 0) maxima[size_t(index)].right = 0;
  }
  JustLeftRightMaxima* MaximaOfRun(JustMaximaList& maxima) const {
    return maxima.data() + fPlace.glyphOffset;
  }

  const RunOfLine fPlace;
  const TRun& fRun;
  std::vector<uint16_t> fCategories;  // one for each glyph of the run, or none
};
