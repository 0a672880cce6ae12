#include "platform/faceledger/FaceSource.h"

#include <algorithm>
#include <set>

namespace {

// Fontconfig writes the number of a named instance above that of the face. Such a record only tells
// that the face is variable: it lacks the name that the font itself gives the instance.
struct FaceNumber {
  std::string_view file;
  int face = 0, instance = 0;

  explicit FaceNumber(const FcPattern* record) {
    FcChar8* path;
    int index;
    if (FcPatternGetString(record, FC_FILE, 0, &path) == FcResultMatch) file = reinterpret_cast<char*>(path);
    if (FcPatternGetInteger(record, FC_INDEX, 0, &index) != FcResultMatch) return;
    face = index & 0xFFFF;
    instance = index >> 16;
  }
  std::pair<std::string_view, int> key() const { return {file, face}; }
};

// Not the bitmap fonts of X11, whose glyphs the library does not draw, nor web fonts, which its reader does
// not open.
bool IsUsable(const FcPattern* record, std::string_view file) {
  return FlagIn(record, FC_SCALABLE) && !file.ends_with(".woff") && !file.ends_with(".woff2");
}

}  // namespace

FaceSource::FaceSource(std::shared_ptr<FcFontSet> records, std::vector<TPLRef<DRFont>> inMemory,
                       const PLData* data)
    : fRecords(std::move(records)), fInMemory(std::move(inMemory)), fData(data) {
  const std::span all(fRecords->fonts, size_t(fRecords->nfont));
  std::set<std::pair<std::string_view, int>> variable;
  for (const FcPattern* record : all) {
    const FaceNumber number(record);
    if (number.instance || FlagIn(record, FC_VARIABLE)) variable.insert(number.key());
  }
  fFaces.reserve(all.size());
  for (FcPattern* record : all) {
    const FaceNumber number(record);
    if (number.instance || number.file.empty() || !IsUsable(record, number.file)) continue;
    auto face = std::make_unique<Face>(record, variable.contains(number.key()));
    if (!face->postScriptName().empty() && face->characters()) fFaces.push_back(std::move(face));
  }
}

bool FaceSource::hasItalics(const Face& face) const {
  const auto key = FaceNumber(face.record()).key();
  return std::any_of(fRecords->fonts, fRecords->fonts + fRecords->nfont, [&](const FcPattern* record) {
    return IsItalic(record) && FaceNumber(record).key() == key;
  });
}

std::shared_ptr<FcFontSet> MakeRecords() { return {FcFontSetCreate(), FcFontSetDestroy}; }
