/*
 * Makes parser fonts from files, from data or from another font, and answers questions about their
 * format, instances and regions of variation. The constructor settles a font's position once: it
 * reads the axes, limits the coordinates to them, normalizes these and hands them to FreeType. A
 * variation is therefore a new font over the same file and face index, not a change to the old
 * one. Public functions that take a font accept null.
 */
#include "platform/facereader/FRFont.h"

#include <algorithm>

#include "platform/facereader/Fixed.h"
#include "platform/facereader/FreeTypeFace.h"
#include "platform/facereader/GlyphMetrics.h"
#include "platform/facereader/HeadTable.h"

namespace {

struct SharedTuples {  // in 'gvar'
  BE32 version;
  BE16 axisCount;
  BE16 count;
  BE32 offset;
};
static_assert(sizeof(SharedTuples) == 12);

// Returns exactly one coordinate for each axis: missing ones are filled with the standard value
// and surplus ones cut off. Other code indexes coordinates and axes together and relies on this.
std::vector<double> InsideAxes(const std::vector<FRAxis>& axes, std::vector<double> coordinates) {
  for (size_t i = coordinates.size(); i < axes.size(); ++i) coordinates.push_back(axes[i].standard);
  coordinates.resize(axes.size());
  for (size_t i = 0; i < axes.size(); ++i) coordinates[i] = LimitedToAxis(coordinates[i], axes[i]);
  return coordinates;
}

std::vector<TPLRef<FRFont>> FontsOfFile(const TPLRef<FontFile>& file) {
  std::vector<TPLRef<FRFont>> fonts;
  if (!file) return fonts;
  for (unsigned i = 0; i < file->faces.size(); ++i) fonts.push_back(PLMake<FRFont>(file, i));
  return fonts;
}

// Stricter than opening a file: what comes from strangers must also be able to show text.
bool IsSafe(const FRFont& font) {
  // Fonts without a table directory, such as Type 1, are refused here.
  if (font.face.directory.empty()) return false;
  const auto* head = font.table(Tag("head")).record<HeadTable>();
  if (!head || head->unitsPerEm < 16 || head->unitsPerEm > 16384 || font.face.glyphCount == 0) return false;
  // The font's own FreeType face would stay open, for each face of a collection.
  return !font.face.characters().empty() && FreeTypeFace(font.file->bytes, font.faceIndex, {}).lock();
}

}  // namespace

// The members are initialized in the order of their declaration, and each needs those before it;
// isAtStandard() is called midway and may read just the axes and coordinates. The file must not be
// null, and the index must be below its number of faces.
FRFont::FRFont(TPLRef<const FontFile> fontFile, unsigned index, std::vector<double> designCoordinates)
    : file(std::move(fontFile)),
      faceIndex(index),
      face(*file->faces[index]),
      axes(ReadAxes(face.table(Tag("fvar")))),
      coordinates(InsideAxes(axes, std::move(designCoordinates))),
      normalized(NormalizedCoordinates(axes, coordinates, face.table(Tag("avar")))),
      freeType(std::make_unique<FreeTypeFace>(file->bytes, index,
                                              isAtStandard() ? std::vector<double>() : coordinates)) {}

// Defined here because the header merely declares FreeTypeFace and GlyphMetrics, and their
// unique_ptrs need the whole types to delete them.
FRFont::~FRFont() = default;

bool FRFont::isAtStandard() const {
  // Exact comparison works because both sides are values that went through 16.16. Without axes the
  // empty ranges are equal, so a static face is at its standard.
  return std::equal(axes.begin(), axes.end(), coordinates.begin(),
                    [](const FRAxis& axis, double value) { return axis.standard == value; });
}

const GlyphMetrics& FRFont::metrics() const {
  return *fMetrics.get([this] { return std::make_unique<const GlyphMetrics>(*this); });
}

std::vector<TPLRef<FRFont>> FRFontCreateFontsWithPath(const std::string& path) {
  return FontsOfFile(FontFile::Open(path));
}

std::vector<TPLRef<FRFont>> FRFontCreateFontsWithData(const PLData* data) {
  return FontsOfFile(FontFile::MakeWithData(data));
}

TPLRef<FRFont> FRFontCreateWithData(const PLData* data) {
  const auto file = FontFile::MakeWithData(data);
  return file ? PLMake<FRFont>(file, 0u) : nullptr;
}

std::vector<TPLRef<FRFont>> FRFontCreateMemorySafeFontsFromData(const PLData* data) {
  auto fonts = FRFontCreateFontsWithData(data);
  // One face that fails rejects the whole collection. Without fonts the test holds, and the result
  // is empty all the same.
  const bool safe = std::all_of(fonts.begin(), fonts.end(), [](const auto& font) { return IsSafe(*font); });
  return safe ? fonts : std::vector<TPLRef<FRFont>>();
}

TPLRef<FRFont> FRFontCreateWithVariation(const FRFont* font, std::span<const FRAxisValue> values) {
  if (!font) return nullptr;
  std::vector<double> coordinates;
  // Starts from the standard values, not from the font's own position: asking a font at weight 700
  // for a width alone puts its weight back to the standard. Tags that the face lacks are ignored,
  // and the last of several values for a tag wins.
  for (const FRAxis& axis : font->axes) coordinates.push_back(axis.standard);
  for (const FRAxisValue& value : values) {
    for (size_t i = 0; i < font->axes.size(); ++i) {
      if (font->axes[i].tag == value.tag) coordinates[i] = value.value;
    }
  }
  return PLMake<FRFont>(font->file, font->faceIndex, std::move(coordinates));
}

void FRFontPurgeCaches(const std::string* path) { FontFile::PurgeCache(path); }

std::string FRFontGetPath(const FRFont* font) { return font ? font->file->path : std::string(); }

int FRFontGetFormat(const FRFont* font) {
  enum Format { kUnknown = 0, kTrueType = 2, kBitmaps = 5, kOpenTypeCFF = 14, kPostScript = 16 };
  if (!font) return kUnknown;
  // Has to come before the test of the directory, which such fonts have too and which would make
  // them TrueType.
  if (font->table(Tag("CFF ")) || font->table(Tag("CFF2"))) return kOpenTypeCFF;
  if (!font->face.directory.empty()) return font->table(Tag("bhed")) ? kBitmaps : kTrueType;
  const auto face = font->freeType->lock();
  if (!face) return kUnknown;
  return FT_IS_SCALABLE(face) ? kPostScript : kBitmaps;
}

bool FRFontIsNamedInstance(const FRFont* font) {
  // The standard position is tested by itself because no named instance is reported there. A null
  // font counts as named.
  return !font || font->isAtStandard() || FRFontGetNamedInstance(font);
}

bool FRFontHasNamedInstanceWithOpticalSize(const FRFont* font) {
  if (!font) return false;
  const auto isOpticalSize = [](const FRAxis& axis) { return axis.tag == Tag("opsz"); };
  const auto axis = std::find_if(font->axes.begin(), font->axes.end(), isOpticalSize);
  if (axis == font->axes.end()) return false;
  const size_t index = size_t(axis - font->axes.begin());
  const auto instances = FRFontGetNamedInstances(font);
  // Having the axis is not enough: some instance must stand away from its standard value.
  return std::any_of(instances.begin(), instances.end(), [&](const FRNamedInstance& instance) {
    return instance.coordinates[index] != axis->standard;
  });
}

std::vector<int16_t> FRFontGetVariationValues(const FRFont* font) {
  std::vector<int16_t> values;
  if (!font) return values;
  // Rounds 16.16 to the nearest 2.14: 65536 becomes 16384, and 32767 becomes 8192.
  for (int32_t value : font->normalized) values.push_back(int16_t((value + 2) >> 2));
  return values;
}

double FRFontGetVariationScalar(const FRFont* font, int16_t index) {
  if (!font || index < 0) return 0;
  const TableView gvar = font->table(Tag("gvar"));
  const auto* header = gvar.record<SharedTuples>();
  const size_t axisCount = font->axes.size();
  // The tuples have no lengths of their own, so their axis count must be the font's for the stride
  // below to hold.
  if (!header || axisCount == 0 || header->axisCount != axisCount || index >= header->count) return 0;
  // The tuples lie back to back: with three axes, tuple 4 starts 4 * 3 * 2 = 24 bytes behind the
  // offset.
  const auto peaks = gvar.array<BEI16>(header->offset + size_t(index) * axisCount * sizeof(BEI16), axisCount);
  // An empty array would otherwise leave the product of nothing, 1, as if the region counted in
  // full.
  double scalar = peaks.empty() ? 0 : 1;
  for (size_t i = 0; i < peaks.size(); ++i) {
    const double peak = peaks[i] / 16384.0;
    // A shared tuple stores peaks alone, so the region runs between 0 and the peak: 0 to 0.5 for a
    // peak of 0.5, -1 to 0 for a peak of -1.
    scalar *= RegionScalar(DoubleOf(font->normalized[i]), std::min(peak, 0.0), peak, std::max(peak, 0.0));
  }
  return scalar;
}

void FRFontGetVariationScalars(const FRFont* font, size_t count, double* scalars) {
  // Higher indexes don't fit in int16_t; 65536 would wrap to 0 and repeat the first scalar.
  for (size_t i = 0; i < count; ++i) scalars[i] = i < 0x8000 ? FRFontGetVariationScalar(font, int16_t(i)) : 0;
}
