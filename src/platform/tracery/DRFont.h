// The graphics font: what drawing and measuring ask of a face.
#pragma once

#include <tracery/DRGeometry.h>

#include "platform/facereader/FRFont.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLURL.h"

struct DRPath;
struct ReportedMetrics;
class EmbeddedFont;

// Immutable, and safe to use from several threads.
struct DRFont final : PLTyped<DRFont> {
  static constexpr PLType kType{"DRFont"};

  explicit DRFont(TPLRef<const FRFont> parserFont, const ReportedMetrics* metrics = nullptr);
  // Goes by that name instead of its own.
  DRFont(TPLRef<const FRFont> parserFont, const PLString* alias, TPLRef<PLURL> url,
         const ReportedMetrics* metrics = nullptr);
  ~DRFont();

  const TPLRef<const FRFont> parserFont;  // null only in tests of what is done without one
  const TPLRef<PLString> postScriptName;  // null when the font has no name at all
  const TPLRef<PLURL> url;                // null for fonts made from data
  // A number of its own in this process, never used again: it names fonts in memory.
  const uint64_t token;
  const ReportedMetrics* const reportedMetrics;  // in place of the file's; null for most fonts

  uint16_t glyphForCID(uint32_t cid) const;
  const EmbeddedFont& embedded() const;  // made for the first document

 private:
  TPublished<std::unique_ptr<const EmbeddedFont>> fEmbedded;
  TPublished<std::unique_ptr<const std::vector<uint16_t>>> fGlyphsByCID;
};

// What the library calls the colour emoji font, whatever its file says. A file with a coloured face can
// be opened by these names.
constexpr std::string_view kDREmojiFontName = "KestrelColorEmoji";
constexpr std::string_view kDRInterfaceEmojiFontName = ".KestrelColorEmojiUI";
inline bool DRFontIsEmojiAlias(std::string_view name) {
  return name == kDREmojiFontName || name == kDRInterfaceEmojiFontName;
}

// --- Opening
// Without a fragment one font a face, in file order; with one, exactly the face and instance it names.
std::vector<TPLRef<DRFont>> DRFontCreateFontsWithURL(const PLURL* url);
TPLRef<DRFont> DRFontCreateWithPathAndName(const std::string& path, const PLString* postScriptName);
std::vector<TPLRef<DRFont>> DRFontCreateFontsFromData(const PLData* data);
TPLRef<DRFont> DRFontCreateWithParserFont(const FRFont* font);
const FRFont* DRFontGetParserFont(const DRFont* font);
TPLRef<PLURL> DRFontCopyURL(const DRFont* font);
TPLRef<PLString> DRFontCopyPostScriptName(const DRFont* font);
TPLRef<PLString> DRFontCopyFullName(const DRFont* font);
TPLRef<PLString> DRFontCopyFamilyName(const DRFont* font);

// The one writer of font URLs, so that equal faces have equal texts:
// file URL + "#postscript-name=NAME", and ";var:AXIS=NUMBER" for each axis of a free instance that is
// off its standard, in axis order. The name is that of the named instance, or of the whole face. A path
// that names a font in memory goes into the net location.
TPLRef<PLURL> DRFontMakeURL(const std::string& path, const PLString* postScriptName,
                            std::span<const std::pair<TPLRef<PLString>, double>> axisValues);
// A name of the substitution table doesn't tell the face, so ";face=INDEX" follows for all but the first.
TPLRef<PLURL> DRFontMakeURLOfAlias(const std::string& path, const PLString* alias, unsigned faceIndex);
TPLRef<PLURL> DRFontMakeURLOfParserFont(const FRFont* font);  // null for fonts made from data
// A font in memory by the location text of its URL; null when it is gone.
TPLRef<DRFont> DRFontCopyInMemoryFont(std::string_view location);
// For fonts made from data; null without a PostScript name.
TPLRef<PLURL> DRFontCopyInMemoryURL(const DRFont* font);

// --- Tables and characters
std::vector<uint32_t> DRFontCopyTableTags(const DRFont* font);
TPLRef<PLData> DRFontCopyTableForTag(const DRFont* font, uint32_t tag);  // as stored; null when absent
PLIndex DRFontGetNumberOfGlyphs(const DRFont* font);
void DRFontGetGlyphsForUnichars(const DRFont* font, const char16_t* characters, uint16_t* glyphs,
                                PLIndex count);  // one a code point
TPLRef<PLCharacterSet> DRFontCopyCharacterSet(const DRFont* font);
PLIndex DRFontGetMaxUnichars(const DRFont* font);  // units that the next call can write
PLIndex DRFontGetUnicharsForGlyph(const DRFont* font, uint16_t glyph, char16_t* characters);
uint16_t DRFontGetGlyphWithGlyphName(const DRFont* font, const PLString* name);  // 0 when unknown
TPLRef<PLString> DRFontCopyGlyphNameForGlyph(const DRFont* font, uint16_t glyph);

struct DRCharacterCollection {
  TPLRef<PLString> registry, ordering;
  int supplement;
};
std::optional<DRCharacterCollection> DRFontGetCharacterCollection(const DRFont* font);
std::optional<uint16_t> DRFontGetGlyphForCID(const DRFont* font, uint32_t cid);

// --- Metrics, in font units
struct DRLineMetrics {
  int32_t ascent, descent, lineGap, maximumAdvance;  // the descent is negative
};
int DRFontGetUnitsPerEm(const DRFont* font);  // never 0
DRRect DRFontGetFontBBox(const DRFont* font);
std::optional<DRLineMetrics> DRFontGetHMetrics(const DRFont* font);
std::optional<DRLineMetrics> DRFontGetVMetrics(
    const DRFont* font);  // half an em to each side without a 'vhea' table
int DRFontGetCapHeight(const DRFont* font);
int DRFontGetXHeight(const DRFont* font);
double DRFontGetItalicAngle(const DRFont* font);  // degrees, negative leaning right
bool DRFontIsFixedPitch(const DRFont* font);
double DRFontGetUnderlinePosition(const DRFont* font);  // the stroke's centre
double DRFontGetUnderlineThickness(const DRFont* font);

// Without a matrix font units, with one ems through it; whole points unless style has bit 0x4.
bool DRFontGetGlyphAdvancesForStyle(const DRFont* font, const DRAffineTransform* matrix, uint32_t style,
                                    const uint16_t* glyphs, PLIndex count, DRSize* advances);
bool DRFontGetGlyphVerticalAdvances(const DRFont* font, const uint16_t* glyphs, PLIndex count,
                                    int32_t* advances);
bool DRFontHasVerticalAdvances(const DRFont* font);  // of its own, not the height of a line
// From the vertical to the horizontal origin: (-width / 2, -y of the vertical origin).
bool DRFontGetGlyphVerticalOffsets(const DRFont* font, const uint16_t* glyphs, PLIndex count,
                                   DRSize* offsets);
bool DRFontGetGlyphBBoxes(const DRFont* font, const uint16_t* glyphs, PLIndex count, DRRect* boxes);
// Adds a glyph's outline to a path; false without contours.
bool DRFontAddGlyphPath(const DRFont* font, uint16_t glyph, const DRAffineTransform& matrix, DRPath& path);
TPLRef<DRPath> DRFontCreateGlyphPath(const DRFont* font, uint16_t glyph,
                                     const DRAffineTransform* matrix);  // null without contours

// --- Variations
struct DRVariationAxis {
  TPLRef<PLString> name;  // the font's own, else the tag's four characters
  FRAxis axis;
};
std::vector<DRVariationAxis> DRFontGetVariationAxes(const DRFont* font);
TPLRef<PLDictionary> DRFontCopyVariations(
    const DRFont* font);  // axis name to value, every axis; null for static fonts
TPLRef<DRFont> DRFontCreateWithVariations(const DRFont* font, std::span<const FRAxisValue> values);
TPLRef<DRFont> DRFontCreateCopyWithVariations(const DRFont* font,
                                              const PLDictionary* variations);  // by axis name
