#include "platform/facereader/FontFile.h"

#include <fcntl.h>
#include <sched.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <mutex>
#include <system_error>
#include <thread>
#include <unordered_map>

#include "platform/facereader/FRNameTable.h"
#include "platform/facereader/FreeTypeFace.h"
#include "platform/facereader/HeadTable.h"
#include "platform/system/SignalsBlocked.h"

struct FontFile::Origin {
  explicit Origin(const struct stat& status)
      : device(status.st_dev),
        inode(status.st_ino),
        size(status.st_size),
        seconds(status.st_mtim.tv_sec),
        nanoseconds(status.st_mtim.tv_nsec) {}
  friend bool operator==(const Origin&, const Origin&) = default;

  dev_t device;
  ino_t inode;
  off_t size;
  time_t seconds;
  long nanoseconds;
};

namespace {

// Files in use, by path. A file leaves the table when its last font goes.
struct OpenFiles {
  std::mutex mutex;
  std::unordered_map<std::string, const FontFile*> files;
};
OpenFiles& Files() {
  static OpenFiles& files = *new OpenFiles;
  return files;
}

struct CollectionHeader {
  BE32 tag;
  BE32 version;
  BE32 faceCount;
};

struct FaceHeader {  // the table records follow
  BE32 signature;
  BE16 tableCount;
  BE16 searchHints[3];
};
static_assert(sizeof(FaceHeader) == 12);

constinit std::atomic<uint32_t> sRefusals{0};

bool IsFaceSignature(uint32_t signature) {
  return signature == 0x00010000 || signature == Tag("OTTO") || signature == Tag("true") ||
         signature == Tag("typ1") || signature == 0x00020000;
}

// No letter can be shown without these, though some formats do without one or the other.
bool IsVital(uint32_t tag) {
  constexpr uint32_t kTags[] = {Tag("cmap"), Tag("hhea"), Tag("hmtx"), Tag("glyf"),
                                Tag("loca"), Tag("CFF "), Tag("CFF2")};
  return std::ranges::find(kTags, tag) != std::end(kTags);
}

// Tables that reach past the end of the file are left out, as FreeType does. Null when the others are no use
// then.
std::unique_ptr<FaceTables> ReadFace(TableView file, size_t offset) {
  const auto& header = file.from(offset).header<FaceHeader>();
  if (!IsFaceSignature(header.signature)) return nullptr;
  auto face = std::make_unique<FaceTables>();
  face->file = file;
  for (const TableRecord& record : file.array<TableRecord>(offset + sizeof(header), header.tableCount)) {
    if (file.holds(record.offset, record.length)) {
      face->directory.push_back(record);
    } else if (IsVital(record.tag)) {
      return nullptr;
    }
  }
  const auto* const maxp = face->table(Tag("maxp")).record<MaximaHeader>();
  const TableView headOfBitmaps = face->table(Tag("bhed"));  // of fonts that have nothing else
  const TableView headOfOutlines = face->table(Tag("head"));
  const auto* head = (headOfOutlines ? headOfOutlines : headOfBitmaps).record<HeadTable>();
  if (!maxp || !head) return nullptr;
  face->glyphCount = maxp->glyphCount;
  if (head->unitsPerEm != 0) face->unitsPerEm = head->unitsPerEm;
  return face;
}

// A format without tables: Type 1, say, or one of bitmaps.
std::unique_ptr<FaceTables> ReadOtherFormat(TableView file) {
  const FreeTypeFace face(file, 0, {});
  const auto freeType = face.lock();
  if (!freeType || FT_IS_SFNT(freeType)) return nullptr;  // compressed tables would need a copy of their own
  auto tables = std::make_unique<FaceTables>();
  tables->file = file;
  tables->glyphCount = unsigned(std::clamp<FT_Long>(freeType->num_glyphs, 0, 0xFFFF));
  if (freeType->units_per_EM) tables->unitsPerEm = freeType->units_per_EM;
  return tables;
}

// The same, where FreeType knows the format's own encoding.
class ListedCodes final : public CharacterCodes {
 public:
  explicit ListedCodes(FT_Face face) {
    FT_UInt glyph = 0;
    for (FT_ULong c = FT_Get_First_Char(face, &glyph); glyph; c = FT_Get_Next_Char(face, c, &glyph)) {
      fCodes.emplace_back(char32_t(c), glyph);
    }
  }
  unsigned glyph(char32_t code) const override {
    const auto found = std::lower_bound(fCodes.begin(), fCodes.end(), std::pair<char32_t, unsigned>(code, 0));
    return found != fCodes.end() && found->first == code ? found->second : 0;
  }
  void forEachRange(const VisitRange& visit) const override {
    for (const auto& [code, glyph] : fCodes) visit(code, code);
  }

 private:
  std::vector<std::pair<char32_t, unsigned>> fCodes;  // ascending
};

std::unique_ptr<const CharacterCodes> ReadUnicodeCodes(TableView file) {
  const FreeTypeFace face(file, 0, {});
  const auto freeType = face.lock();
  if (!freeType || FT_Select_Charmap(freeType, FT_ENCODING_UNICODE)) return nullptr;
  return std::make_unique<ListedCodes>(freeType);
}

// When it fails, errno tells whether the machine had no room.
void* MapFile(const std::string& path, struct stat& status) {
  errno = 0;
  const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0) return MAP_FAILED;
  void* mapped = MAP_FAILED;
  if (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && status.st_size > 0)
    mapped = mmap(nullptr, size_t(status.st_size), PROT_READ, MAP_PRIVATE, descriptor, 0);
  const int error = errno;
  close(descriptor);
  errno = error;
  return mapped;
}

// For a process that has all file descriptors in use. One is needed only until the file is mapped, and a
// thread that has its own copy of their table can make room there. Some sandboxes forbid that. No signal
// handler may run there, as the files that it opens or closes would be those of the copy.
void* MapFileInOtherTable(const std::string& path, struct stat& status) {
  void* mapped = MAP_FAILED;
  int error = EMFILE;
  try {
    const SignalsBlocked blocked;
    std::thread([&] {
      if (unshare(CLONE_FILES) != 0) return;
      close(STDIN_FILENO);
      mapped = MapFile(path, status);
      error = errno;
    }).join();
  } catch (const std::system_error&) {  // no thread to be had either
  }
  errno = error;
  return mapped;
}

}  // namespace

TableView FaceTables::table(uint32_t tag) const {
  for (const TableRecord& record : directory) {
    if (record.tag == tag) return file.part(record.offset, record.length);
  }
  return {};
}

const CharacterMap& FaceTables::characters() const {
  return *fCharacters.get([this] {
    return directory.empty() ? std::make_unique<const CharacterMap>(ReadUnicodeCodes(file), glyphCount)
                             : std::make_unique<const CharacterMap>(table(Tag("cmap")), glyphCount);
  });
}

const GlyphCharacters& FaceTables::glyphCharacters() const {
  return *fGlyphCharacters.get(
      [this] { return std::make_unique<const GlyphCharacters>(characters(), glyphCount); });
}

FontFile::FontFile(std::string path, TableView bytes, std::unique_ptr<const Origin> origin,
                   TPLRef<const PLData> data)
    : path(std::move(path)), bytes(bytes), fOrigin(std::move(origin)), fData(std::move(data)) {}

FontFile::~FontFile() {
  if (!fOrigin) return;
  {
    OpenFiles& open = Files();
    const std::lock_guard lock(open.mutex);
    const auto found = open.files.find(path);
    if (found != open.files.end() && found->second == this) open.files.erase(found);
  }
  munmap(const_cast<std::byte*>(bytes.bytes().data()), bytes.size());
}

bool FontFile::isSameVersion(const FontFile& other) const {
  return !fOrigin || !other.fOrigin || *fOrigin == *other.fOrigin;
}

bool FontFile::readFaces() {
  const auto* collection = bytes.record<CollectionHeader>();
  if (!collection) return false;
  if (collection->tag == Tag("ttcf")) {
    constexpr size_t kMostFaces = 2048;  // the largest collections have some hundreds
    const size_t count = collection->faceCount;
    if (count > kMostFaces) return false;
    // Faces share tables but not their directories, which therefore fit into the file together.
    size_t directories = 0;
    for (const BE32& offset : bytes.array<BE32>(sizeof(CollectionHeader), count)) {
      const auto& header = bytes.from(offset).header<FaceHeader>();
      directories += sizeof(header) + header.tableCount * sizeof(TableRecord);
      if (directories > bytes.size()) return false;
      faces.push_back(ReadFace(bytes, offset));
      if (!faces.back()) return false;
    }
  } else {
    faces.push_back(IsFaceSignature(collection->tag) ? ReadFace(bytes, 0) : ReadOtherFormat(bytes));
    if (!faces.back()) return false;
  }
  // Fontconfig copies every name.
  constexpr size_t kFewNames = 1 << 20;
  size_t names = 0;
  for (const auto& face : faces) names += FRNameTable::lengthOfTexts(face->table(Tag("name")));
  return !faces.empty() && names <= std::max(kFewNames, bytes.size());
}

TPLRef<FontFile> FontFile::Open(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return nullptr;
  OpenFiles& open = Files();
  {
    const std::lock_guard lock(open.mutex);
    const auto found = open.files.find(path);
    if (found != open.files.end() && *found->second->fOrigin == Origin(status) &&
        found->second->retainUnlessDying()) {
      return TPLRef<FontFile>::Adopt(found->second);
    }
  }

  void* mapped = MapFile(path, status);
  if (mapped == MAP_FAILED && errno == EMFILE) mapped = MapFileInOtherTable(path, status);
  if (mapped == MAP_FAILED) {
    if (errno == EMFILE || errno == ENFILE || errno == ENOMEM) ++sRefusals;
    return nullptr;
  }

  const TableView bytes({static_cast<const std::byte*>(mapped), size_t(status.st_size)});
  auto file = PLAdopt(new FontFile(path, bytes, std::make_unique<Origin>(status), nullptr));
  if (!file->readFaces()) return nullptr;
  const std::lock_guard lock(open.mutex);
  open.files[path] = file;
  return file;
}

TPLRef<FontFile> FontFile::MakeWithData(const PLData* data) {
  if (!data) return nullptr;
  auto file = PLAdopt(new FontFile("", data, nullptr, PLShare(data)));
  return file->readFaces() ? file : nullptr;
}

uint32_t FontFile::CountOfRefusals() { return sRefusals; }

void FontFile::PurgeCache(const std::string* path) {
  OpenFiles& open = Files();
  const std::lock_guard lock(open.mutex);
  if (path) {
    open.files.erase(*path);
  } else {
    open.files.clear();
  }
}
