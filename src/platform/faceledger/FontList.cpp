#include "platform/faceledger/FontList.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "platform/faceledger/FontFileReader.h"
#include "platform/faceledger/FontLocation.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLPropertyList.h"

namespace {

const PLString* FilesKey() { return PLSTR("Fonts"); }
const PLString* DisabledKey() { return PLSTR("Disabled"); }
const PLString* URLKey() { return PLSTR("URL"); }
const PLString* NamesKey() { return PLSTR("Names"); }
const PLString* VersionKey() { return PLSTR("Version"); }
const PLString* RecordsKey() { return PLSTR("Records"); }

TPLRef<PLArray> RecordsOf(const FaceSource& source) {
  auto texts = PLMake<PLMutableArray>();
  for (int i = 0; i < source.records()->nfont; ++i) {
    if (FcChar8* text = FcNameUnparse(source.records()->fonts[i])) {
      texts->append(PLString::MakeUTF8(reinterpret_cast<char*>(text)));
      free(text);
    }
  }
  return texts;
}

std::shared_ptr<const FaceSource> SourceWithRecords(const PLArray* texts, const std::string& path) {
  const auto records = MakeRecords();
  for (PLIndex i = 0; texts && i < texts->count(); ++i) {
    const auto* text = texts->at<PLString>(i);
    FcPattern* const record = text ? FcNameParse(FcText(text->utf8())) : nullptr;
    if (!record) return nullptr;
    FcPatternDel(record, FC_FILE);
    FcPatternAddString(record, FC_FILE, FcText(path));
    FcFontSetAdd(records.get(), record);
  }
  auto source = std::make_shared<const FaceSource>(records);
  return source->faces().empty() ? nullptr : source;
}

// Keeps other processes from changing the folder's lists.
class FolderLock {
 public:
  explicit FolderLock(const std::string& folder)
      : fFolder(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    if (fFolder >= 0) flock(fFolder, LOCK_EX);
  }
  FolderLock(const FolderLock&) = delete;
  ~FolderLock() {
    if (fFolder >= 0) close(fFolder);
  }

 private:
  const int fFolder;
};

}  // namespace

bool FontList::hasNameOf(const FaceSource& fonts, const std::string& path) const {
  for (const auto& [otherPath, file] : files) {
    if (otherPath == path || !file.source) continue;
    for (const auto& other : file.source->faces()) {
      for (const auto& face : fonts.faces()) {
        if (face->postScriptName() == other->postScriptName()) return true;
      }
    }
  }
  return false;
}

std::string FileVersion(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return {};
  return std::to_string(status.st_mtim.tv_sec) + '.' + std::to_string(status.st_mtim.tv_nsec) + ' ' +
         std::to_string(status.st_size) + ' ' + std::to_string(status.st_ino);
}

FontList FontListFile::read(const FontList& before) const {
  FontList list;
  if (fFolder.empty()) return list;
  const auto stored = PLPropertyListReadFile(fFolder + '/' + fName);
  const auto* contents = PLCast<PLDictionary>(stored);
  if (!contents) return list;

  if (const auto* texts = contents->value<PLArray>(DisabledKey())) {
    auto urls = PLMake<PLMutableSet>();
    for (PLTypeRef text : *texts) {
      if (const auto url = PLURL::MakeWithString(PLCast<PLString>(text))) urls->add(url);
    }
    list.disabled = urls;
  }
  const auto* entries = contents->value<PLArray>(FilesKey());
  for (PLIndex i = 0; entries && i < entries->count(); ++i) {
    const auto* entry = entries->at<PLDictionary>(i);
    const auto url = entry ? PLURL::MakeWithString(entry->value<PLString>(URLKey())) : nullptr;
    const std::string path = FontLocationOf(url).file;
    const auto* version = entry ? entry->value<PLString>(VersionKey()) : nullptr;
    const auto* names = entry ? entry->value<PLArray>(NamesKey()) : nullptr;
    if (path.empty() || !version || !names) continue;

    FontList::File file;
    file.version = FileVersion(path);
    for (PLTypeRef name : *names) {
      if (const auto* text = PLCast<PLString>(name)) file.names.insert(text->utf8());
    }
    const auto known = before.files.find(path);
    if (known != before.files.end() && known->second.version == file.version) {
      file.source = known->second.source;
    } else if (version->utf8() == file.version) {
      file.source = SourceWithRecords(entry->value<PLArray>(RecordsKey()), path);
    }
    if (!file.source && !file.version.empty()) file.source = ReadFontFile(path).faces;
    list.files.emplace(path, std::move(file));
  }
  return list;
}

bool FontListFile::update(FontList& list, const std::function<bool(FontList&)>& change) const {
  std::error_code error;
  if (fFolder.empty() || (std::filesystem::create_directories(fFolder, error), error)) return false;
  const FolderLock lock(fFolder);
  FontList changed = read(list);
  if (!change(changed)) return false;

  auto entries = PLMake<PLMutableArray>();
  for (const auto& [path, file] : changed.files) {
    auto names = PLMake<PLMutableArray>();
    for (const std::string& name : file.names) names->append(PLString::MakeUTF8(name));
    const auto version = PLString::MakeASCII(file.source ? file.version : "");
    entries->append(
        PLDictionary::Make({{URLKey(), PLURL::MakeWithPath(path)->string()},
                            {NamesKey(), names},
                            {VersionKey(), version},
                            {RecordsKey(), file.source ? RecordsOf(*file.source) : PLArray::Make({})}}));
  }
  auto disabled = PLMake<PLMutableArray>();
  if (changed.disabled) {
    for (const auto& url : changed.disabled->entries())
      disabled->append(PLCast<PLURL>(url.key.get())->string());
  }
  const auto contents = PLDictionary::Make({{FilesKey(), entries}, {DisabledKey(), disabled}});
  if (!PLPropertyListWriteFile(contents, fFolder + '/' + fName)) return false;
  list = std::move(changed);
  return true;
}
