// The parser font: one face of a font file at fixed variation coordinates, as its tables tell it.
#pragma once

#include <tracery/DRGeometry.h>

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/facereader/DesignSpace.h"
#include "platform/facereader/FontFile.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"
#include "platform/plinth/TPublished.h"

class FreeTypeFace;
class GlyphMetrics;

// A position in the design space: a value for an axis.
struct FRAxisValue {
  uint32_t tag;
  double value;
  friend bool operator==(const FRAxisValue&, const FRAxisValue&) = default;
};

// Immutable, and safe to use from several threads. Making one reads little more than its axes.
struct FRFont final : PLTyped<FRFont> {
  static constexpr PLType kType{"FRFont"};

  // Without coordinates the standard ones; others are limited to their axes.
  FRFont(TPLRef<const FontFile> file, unsigned faceIndex, std::vector<double> coordinates = {});
  ~FRFont();

  const TPLRef<const FontFile> file;
  const unsigned faceIndex;
  const FaceTables& face;                 // the file's
  const std::vector<FRAxis> axes;         // none for a static face
  const std::vector<double> coordinates;  // one for each axis, inside its range
  const std::vector<int32_t> normalized;  // the same as the tables of variations use them
  const std::unique_ptr<const FreeTypeFace> freeType;

  TableView table(uint32_t tag) const { return face.table(tag); }
  bool isAtStandard() const;  // static faces too
  const GlyphMetrics& metrics() const;

 private:
  TPublished<std::unique_ptr<const GlyphMetrics>> fMetrics;
};

// The fonts of a file, one a face; empty when it is unreadable or damaged.
std::vector<TPLRef<FRFont>> FRFontCreateFontsWithPath(const std::string& path);
std::vector<TPLRef<FRFont>> FRFontCreateFontsWithData(const PLData* data);  // which is kept, not copied
TPLRef<FRFont> FRFontCreateWithData(const PLData* data);                    // the first face, or null
std::vector<TPLRef<FRFont>> FRFontCreateMemorySafeFontsFromData(const PLData* data);  // validated first
// The same face at other coordinates: limited to the axes' ranges, unnamed axes at their standard.
TPLRef<FRFont> FRFontCreateWithVariation(const FRFont* font, std::span<const FRAxisValue> values);
void FRFontPurgeCaches(const std::string* path);  // null: every file

// Every font with a family name has one. That of a free instance adds its coordinates to the face's:
// "Text_wght028A5555".
TPLRef<PLString> FRFontCopyPostScriptName(const FRFont* font);
TPLRef<PLString> FRFontCopyFamilyName(const FRFont* font);
std::string FRFontGetPath(const FRFont* font);                                // "" for data
TPLRef<PLString> FRFontCopyAxisName(const FRFont* font, const FRAxis& axis);  // its tag where it has no name
std::vector<FRNamedInstance> FRFontGetNamedInstances(const FRFont* font);
// What the font's own name would be at that instance.
TPLRef<PLString> FRFontCopyInstancePostScriptName(const FRFont* font, const FRNamedInstance& instance);
// The instance at whose coordinates the font stands; none at the standard ones, where the face is itself.
std::optional<FRNamedInstance> FRFontGetNamedInstance(const FRFont* font);

int FRFontGetFormat(const FRFont* font);         // 2 TrueType, 14 OpenType with CFF, 16 Type 1, 5 bitmaps
bool FRFontIsNamedInstance(const FRFont* font);  // static faces and standard coordinates too
bool FRFontHasNamedInstanceWithOpticalSize(const FRFont* font);
std::vector<int16_t> FRFontGetVariationValues(const FRFont* font);  // normalized, 2.14; none for static fonts
// How much the regions of variation that all glyphs share count at the font's coordinates; 0 where
// there is none.
void FRFontGetVariationScalars(const FRFont* font, size_t count, double* scalars);
double FRFontGetVariationScalar(const FRFont* font, int16_t index);

// One glyph a UTF-16 unit: a pair's glyph stands at its first unit, 0 at the second. The result is
// the count less one for each unmapped character; selectors do not count as unmapped.
PLIndex FRFontGetGlyphsForCharacters(const FRFont* font, const char16_t* characters, uint16_t* glyphs,
                                     PLIndex count);
void FRFontGetGlyphsForCharacterRange(const FRFont* font, char32_t first, PLIndex count, uint16_t* glyphs);

struct FRTypoMetrics {
  int ascender, descender, lineGap;
};
struct FRWinMetrics {
  int ascent, descent;
};
struct FRStrikeout {
  int size, position;
};
std::optional<FRTypoMetrics> FRFontGetTypoMetrics(const FRFont* font);  // none without an 'OS/2' table
std::optional<FRWinMetrics> FRFontGetWinMetrics(const FRFont* font);
std::optional<FRStrikeout> FRFontGetStrikeout(const FRFont* font);
void FRFontGetUnicodeRanges(const FRFont* font, uint32_t ranges[4]);

// Font units. Glyphs that the face does not have are 0 wide and empty.
void FRFontGetGlyphIdealAdvanceWidths(const FRFont* font, const uint16_t* glyphs, double* widths,
                                      PLIndex count);
DRRect FRFontGetGlyphIdealBounds(const FRFont* font, uint16_t glyph);
// From the vertical to the horizontal origin: (-width / 2, -y of the vertical origin).
DRSize FRFontGetVerticalOffset(const FRFont* font, uint16_t glyph);
DRRect FRFontGetGlyphIdealVerticalBounds(const FRFont* font, uint16_t glyph);
// The same after a transform that maps ems to points.
DRRect FRFontGetGlyphDeviceBounds(const FRFont* font, DRAffineTransform transform, uint16_t glyph);
DRRect FRFontGetGlyphDeviceVerticalBounds(const FRFont* font, DRAffineTransform transform, uint16_t glyph);
// Writes at most the capacity and returns the full count.
PLIndex FRFontGetControlPoints(const FRFont* font, uint16_t glyph, DRPoint* points, PLIndex capacity);
