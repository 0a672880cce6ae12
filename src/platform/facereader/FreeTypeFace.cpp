#include "platform/facereader/FreeTypeFace.h"

#include FT_MULTIPLE_MASTERS_H

#include "platform/facereader/Fixed.h"

namespace {

// Making and closing faces changes the library's own lists.
std::mutex& LibraryMutex() {
  static std::mutex& mutex = *new std::mutex;
  return mutex;
}

FT_Library Library() {
  static const FT_Library library = [] {
    FT_Library made = nullptr;
    return FT_Init_FreeType(&made) ? nullptr : made;
  }();
  return library;
}

}  // namespace

FreeTypeFace::FreeTypeFace(TableView file, unsigned index, std::vector<double> coordinates)
    : fFile(file), fIndex(index), fCoordinates(std::move(coordinates)) {}

FreeTypeFace::~FreeTypeFace() {
  if (!fFace) return;
  const std::lock_guard lock(LibraryMutex());
  FT_Done_Face(fFace);
}

void FreeTypeFace::open() const {
  // By coordinates, never by the number of a named instance: FreeType reads its negative ones as positive.
  std::vector<FT_Fixed> coordinates;
  for (double value : fCoordinates) coordinates.push_back(FixedOf(value));
  const std::lock_guard lock(LibraryMutex());
  const auto* bytes = reinterpret_cast<const FT_Byte*>(fFile.bytes().data());
  if (FT_New_Memory_Face(Library(), bytes, FT_Long(fFile.size()), FT_Long(fIndex), &fFace)) {
    fFace = nullptr;
    return;
  }
  if (!FT_IS_SCALABLE(fFace) && fFace->num_fixed_sizes > 0) FT_Select_Size(fFace, 0);
  if (!coordinates.empty())
    FT_Set_Var_Design_Coordinates(fFace, FT_UInt(coordinates.size()), coordinates.data());
}

FreeTypeFace::Lock FreeTypeFace::lock() const {
  std::call_once(fOpened, [this] { open(); });
  return Lock(*this);
}
