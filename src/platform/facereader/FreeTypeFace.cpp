/*
 * Opens FreeType faces on demand and closes idle ones to keep their number near 64. A Lock takes
 * the face's own mutex and calls opened(), which opens the face under the library's mutex and
 * enters it in a shared list. permanent() takes the two in the same order. Closing another face
 * happens with the library's mutex already held, so it only tries that face's mutex and never
 * waits for it.
 */
#include "platform/facereader/FreeTypeFace.h"

#include FT_MULTIPLE_MASTERS_H

#include <algorithm>
#include <new>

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
    if (FT_Init_FreeType(&made)) throw std::bad_alloc();
    return made;
  }();
  return library;
}

// But for permanent ones.
std::vector<const FreeTypeFace*>& OpenFaces() {
  static auto& faces = *new std::vector<const FreeTypeFace*>;
  return faces;
}

}  // namespace

FreeTypeFace::FreeTypeFace(TableView file, unsigned index, const std::vector<double>& coordinates)
    : fFile(file), fIndex(index) {
  for (double value : coordinates) fCoordinates.push_back(FixedOf(value));
}

FreeTypeFace::~FreeTypeFace() {
  const std::lock_guard lock(LibraryMutex());
  std::erase(OpenFaces(), this);
  if (fFace) FT_Done_Face(fFace);
}

FT_Face FreeTypeFace::opened() const {
  constexpr size_t kMostOpen = 64;
  static constinit std::atomic<uint64_t> time = 0;  // goes on when a face is opened
  // Stamped before the early return, so that using an open face counts too. Time moves only with
  // openings, and of faces with equal stamps the first in the list is closed.
  fLastUse.store(time.load(std::memory_order_relaxed), std::memory_order_relaxed);
  if (fFace || fIsDamaged) return fFace;
  const std::lock_guard lock(LibraryMutex());
  std::vector<const FreeTypeFace*>& faces = OpenFaces();
  if (faces.size() >= kMostOpen) {
    const auto idle = std::ranges::min_element(faces, {}, [](auto* face) { return face->fLastUse.load(); });
    if ((*idle)->closeUnlessLocked()) faces.erase(idle);
  }
  open();
  if (fFace) faces.push_back(this);
  ++time;
  return fFace;
}

FT_Face FreeTypeFace::permanent() const {
  const std::lock_guard ownLock(fMutex), lock(LibraryMutex());
  // Once out of the list, the face cannot be chosen for closing and stays open until the
  // destructor.
  std::erase(OpenFaces(), this);
  if (!fFace) open();
  return fFace;
}

// Its user may be waiting for the library's lock.
bool FreeTypeFace::closeUnlessLocked() const {
  const std::unique_lock lock(fMutex, std::try_to_lock);
  if (!lock) return false;
  if (fFace) FT_Done_Face(fFace);
  fFace = nullptr;
  fOutlines = {};
  return true;
}

void FreeTypeFace::open() const {
  const auto* bytes = reinterpret_cast<const FT_Byte*>(fFile.bytes().data());
  const FT_Error error = FT_New_Memory_Face(Library(), bytes, FT_Long(fFile.size()), FT_Long(fIndex), &fFace);
  if (error) {
    fFace = nullptr;
    // Thrown without marking damage, so that a later lock tries again. After other errors opened()
    // returns null at once.
    if (FT_ERROR_BASE(error) == FT_Err_Out_Of_Memory) throw std::bad_alloc();
    fIsDamaged = true;
    return;
  }
  if (!FT_IS_SCALABLE(fFace) && fFace->num_fixed_sizes > 0) FT_Select_Size(fFace, 0);
  // By coordinates, never by the number of a named instance: FreeType reads its negative ones as positive.
  if (!fCoordinates.empty())
    FT_Set_Var_Design_Coordinates(fFace, FT_UInt(fCoordinates.size()), fCoordinates.data());
}
