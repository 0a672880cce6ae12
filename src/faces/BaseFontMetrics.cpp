// The line metrics and glyph metrics of a face, in font units.
#include <algorithm>
#include <cmath>

#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "faces/tables/BASE.h"
#include "faces/tables/TVXTTrakTable.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/substitutes/SubstitutionTable.h"

void StrikeMetrics::ApplyTransform(const DRAffineTransform& transform) {
  bbox = DRRectApplyAffineTransform(bbox, transform);
  const bool isTurned = transform.a == 0;
  scale = {isTurned ? transform.c : transform.a, transform.b + transform.d};
  slant = isTurned ? 0 : transform.c;
  // A font that is only turned upside down keeps lines that rise above the baseline.
  const double factor = scale.y < 0 ? -transform.d : transform.d;
  for (double* value : {&ascent, &descent, &leading, &capHeight}) *value *= factor;
}

namespace {

// Line metrics are kept as fixed-point fractions of the em, and lines of text are as high as these say.
class FixedPointOfEm {
 public:
  FixedPointOfEm(uint32_t unitsPerEm, bool isTrueType) : fUnitsPerEm(unitsPerEm), fIsTrueType(isTrueType) {}

  double operator()(double value) const {
    if (fUnitsPerEm == 2048) return value;
    if (fIsTrueType) return std::round(value * 65536 / fUnitsPerEm) * fUnitsPerEm / 65536;
    constexpr double kOne = 1 << 27;
    return value * std::ceil(kOne / fUnitsPerEm) * fUnitsPerEm / kOne;
  }
  // Only the heights of boxes are kept like this, and only those of TrueType outlines.
  DRRect operator()(DRRect box) const {
    if (!fIsTrueType) return box;
    const double bottom = (*this)(box.origin.y), top = (*this)(box.origin.y + box.size.height);
    return {{box.origin.x, bottom}, {box.size.width, top - bottom}};
  }

 private:
  double fUnitsPerEm;
  bool fIsTrueType;
};

}  // namespace

StrikeMetrics TBaseFont::CalculateFontMetrics(bool vertical, double) const {
  const DRFont* font = GetInitializedGraphicsFont();
  const QLFontFormat format = GetFormat();
  StrikeMetrics metrics;
  metrics.unitsPerEm = uint32_t(DRFontGetUnitsPerEm(font));
  metrics.bbox = ModifyRawBoundingBox(DRFontGetFontBBox(font));
  const auto line = vertical ? DRFontGetVMetrics(font) : DRFontGetHMetrics(font);
  if (!line) return metrics;

  const FixedPointOfEm kept(metrics.unitsPerEm,
                            format == kQLFontFormatOpenTypeTrueType || format == kQLFontFormatTrueType);
  metrics.ascent = kept(line->ascent);
  metrics.descent = std::abs(kept(line->descent));
  metrics.leading = kept(line->lineGap);
  metrics.capHeight = DRFontGetCapHeight(font);
  metrics.bbox = kept(metrics.bbox);
  // Not rounded to the units of the file: a line that is a hair too high is a whole point higher in a frame.
  if (const ReportedMetrics* reported = vertical ? nullptr : font->reportedMetrics) {
    const double scale = double(metrics.unitsPerEm) / reported->unitsPerEm;
    metrics.ascent = reported->ascender * scale;
    metrics.descent = -reported->descender * scale;
  }
  return metrics;
}

namespace {

// Whether accented capitals reach out of a line that leaves no gap to the next one.
bool ReachesOutOfLine(const TBaseFont& font, const StrikeMetrics& metrics) {
  const auto reachesOut = [&](const DRRect& box) {
    constexpr double kRounding = 1;
    return box.origin.y + box.size.height > metrics.ascent + kRounding ||
           box.origin.y < -metrics.descent - kRounding;
  };
  if (metrics.leading != 0 || !reachesOut(metrics.bbox) || font.HasTable(Tag("STAT"))) return false;
  constexpr char16_t kCapitalAGrave = 0x00C0;
  uint16_t glyph = 0;
  DRRect box;
  return font.GetGlyphsForCharacters(&kCapitalAGrave, &glyph, 1) && glyph &&
         DRFontGetGlyphBBoxes(font.GetInitializedGraphicsFont(), &glyph, 1, &box) && reachesOut(box);
}

}  // namespace

const StrikeMetrics& TBaseFont::InitFontMetrics(double size) const {
  return *fFontMetrics.get([&] {
    auto metrics = std::make_unique<StrikeMetrics>(CalculateFontMetrics(false, size));
    metrics->forceAscenderDelta = ReachesOutOfLine(*this, *metrics);
    return metrics;
  });
}

StrikeMetrics TBaseFont::GetStrikeMetrics(double size, const DRAffineTransform* matrix, bool vertical) const {
  StrikeMetrics metrics = vertical               ? CalculateFontMetrics(true, 0)
                          : HasFixedLineHeight() ? CalculateFontMetrics(false, size)
                                                 : InitFontMetrics(size);
  if (!vertical) metrics.leading = GetOpticalLeading(size, metrics.leading);
  const double scale = size / metrics.unitsPerEm;
  const DRAffineTransform toPoints{scale, 0, 0, scale, 0, 0};
  metrics.ApplyTransform(matrix ? DRAffineTransformConcat(*matrix, toPoints) : toPoints);
  return metrics;
}

TPLRef<PLDictionary> TBaseFont::CreateStrikeMetricsDictionaryRepresentation() const {
  const StrikeMetrics& metrics = InitFontMetrics(0);
  auto dictionary = PLMake<PLMutableDictionary>();
  dictionary->set(PLSTR("unitsPerEm"), PLNumber::Make(metrics.unitsPerEm).get());
  dictionary->set(PLSTR("ascent"), PLNumber::Make(metrics.ascent).get());
  dictionary->set(PLSTR("descent"), PLNumber::Make(metrics.descent).get());
  dictionary->set(PLSTR("leading"), PLNumber::Make(metrics.leading).get());
  dictionary->set(PLSTR("capHeight"), PLNumber::Make(metrics.capHeight).get());
  dictionary->set(PLSTR("bbox"), PLAdopt(DRRectCreateDictionary(metrics.bbox)).get());
  if (metrics.forceAscenderDelta) dictionary->set(PLSTR("forceAscenderDelta"), kPLBooleanTrue);
  return dictionary;
}

bool TBaseFont::GetUnscaledAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                                    long count) const {
  const DRFont* font = GetInitializedGraphicsFont();
  if (!font) return false;
  if (stride == AdvanceStride::Widths) {
    FRFontGetGlyphIdealAdvanceWidths(DRFontGetParserFont(font), glyphs, advances, count);
    return true;
  }
  constexpr uint32_t kIdealAndFractional = 5;
  return DRFontGetGlyphAdvancesForStyle(font, nullptr, kIdealAndFractional, glyphs, count,
                                        reinterpret_cast<DRSize*>(advances));
}

namespace {

// The default tracking of UI fonts, by the user's choice.
double DefaultTrackOfSystemUI() {
  static const double track =
      PLDoubleOf(PLPreferencesCopyValue(PLSTR("KestrelSystemUIFontDefaultTrack"))).value_or(0);
  return track;
}

double Along(const DRAffineTransform& matrix, double x) { return matrix.a * x + matrix.tx; }
double Across(const DRAffineTransform& matrix, double y) { return matrix.d * y + matrix.ty; }

}  // namespace

int TBaseFont::GetUnscaledTrackAmount(const PLDictionary* attributes, double size, bool vertical,
                                      uint32_t) const {
  const auto table = CopyTable(Tag("trak"));
  const TVXTTrakTable trak(table.get());
  if (!trak) return 0;
  const auto* asked = attributes ? attributes->value<PLNumber>(kQLFontTrackAttribute) : nullptr;
  const double track = asked ? asked->real() : IsSystemUI() ? DefaultTrackOfSystemUI() : 0;
  return int(trak.UnscaledTrackAmountForSize(size, vertical, track));
}

double TBaseFont::GetUnderlinePosition(const DRAffineTransform& matrix) const {
  return Across(matrix, DRFontGetUnderlinePosition(GetInitializedGraphicsFont()));
}

double TBaseFont::GetUnderlineThickness(const DRAffineTransform& matrix) const {
  return Across(matrix, DRFontGetUnderlineThickness(GetInitializedGraphicsFont()));
}

double TBaseFont::GetCapHeight(const DRAffineTransform& matrix) const {
  return Across(matrix, DRFontGetCapHeight(GetInitializedGraphicsFont()));
}

double TBaseFont::GetXHeight(const DRAffineTransform& matrix) const {
  return Across(matrix, DRFontGetXHeight(GetInitializedGraphicsFont()));
}

double TBaseFont::GetSlantAngle(const DRAffineTransform&) const {
  const DRFont* const font = GetInitializedGraphicsFont();
  // The angle of 'post' is that of the standard instance.
  if (const FRFont* const parserFont = DRFontGetParserFont(font)) {
    for (size_t i = 0; i < parserFont->axes.size(); ++i) {
      if (parserFont->axes[i].tag == Tag("slnt")) return parserFont->coordinates[i];
    }
  }
  return DRFontGetItalicAngle(font);
}

double TBaseFont::GetMaxAdvance(const DRAffineTransform& matrix, bool vertical) const {
  const DRFont* font = GetInitializedGraphicsFont();
  const auto line = vertical ? DRFontGetVMetrics(font) : DRFontGetHMetrics(font);
  return line ? Along(matrix, line->maximumAdvance) : 0;
}

bool TBaseFont::HasScriptSpecificMetrics() const {
  return fFlags.Once(kFontHasScriptSpecificMetrics, [this] {
    const auto table = CopyTable(Tag("BASE"));
    return OTL::BASE(table.get()).HasScriptSpecificMetrics();
  });
}
