/*
 * Keeps a scope's registered fonts in step with the font files and with a stored property list.
 * ListFrom turns the stored form into a FontList and StoredFormOf does the reverse; refresh and
 * update both read through them. File versions decide what is reused: a font file is parsed again
 * only when neither the list in memory nor the stored records can supply its faces. A list that
 * cannot be understood is never half taken, because the next write would drop the rest.
 */
#include "platform/faceledger/FontList.h"

#include <sys/stat.h>

#include <algorithm>
#include <optional>

#include "platform/faceledger/FontFileReader.h"
#include "platform/faceledger/FontLocation.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLStoredList.h"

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
      // FcNameUnparse hands over a string from malloc.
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
    // One record that cannot be parsed spoils the set; the caller then reads the font file
    // instead.
    if (!record) return nullptr;
    // The record's own path goes first, since adding only appends. Every record then carries the
    // path of the entry it belongs to.
    FcPatternDel(record, FC_FILE);
    FcPatternAddString(record, FC_FILE, FcText(path));
    FcFontSetAdd(records.get(), record);
  }
  auto source = std::make_shared<const FaceSource>(records);
  return source->faces().empty() ? nullptr : source;
}

// Takes over what is unchanged. None when something is missing or wrong: it would be lost with the next
// change.
std::optional<FontList> ListFrom(const PLDictionary& stored, const FontList& before) {
  FontList list;
  // An empty dictionary is an empty list, not a damaged one.
  if (!stored.count()) return list;
  const auto* disabled = stored.value<PLArray>(DisabledKey());
  const auto* entries = stored.value<PLArray>(FilesKey());
  if (!disabled || !entries) return std::nullopt;

  auto urls = PLMake<PLMutableSet>();
  for (PLTypeRef text : *disabled) {
    const auto url = PLURL::MakeWithString(PLCast<PLString>(text));
    if (!url) return std::nullopt;
    urls->add(url);
  }
  list.disabled = urls;
  for (PLTypeRef value : *entries) {
    const auto* entry = PLCast<PLDictionary>(value);
    const auto url = entry ? PLURL::MakeWithString(entry->value<PLString>(URLKey())) : nullptr;
    const std::string path = FontLocationOf(url).file;
    const auto* version = entry ? entry->value<PLString>(VersionKey()) : nullptr;
    const auto* names = entry ? entry->value<PLArray>(NamesKey()) : nullptr;
    if (path.empty() || !version || !names) return std::nullopt;

    FontList::File file;
    // Taken before the file is read: if the file changes during the reading, the version kept here
    // is the older one, and the next comparison notices.
    file.version = FileVersion(path);
    for (PLTypeRef name : *names) {
      if (const auto* text = PLCast<PLString>(name)) file.names.insert(text->utf8());
    }
    const auto known = before.files.find(path);
    // The cheapest source comes first: faces already in memory if the version is the same, then
    // the stored records if they were made from this version. Failing both, the font file itself
    // is read below.
    if (known != before.files.end() && known->second.version == file.version) {
      file.source = known->second.source;
    } else if (version->utf8() == file.version) {
      file.source = SourceWithRecords(entry->value<PLArray>(RecordsKey()), path);
    }
    // A missing file has no version and is not read, but its entry stays in the list without a
    // source, so the registration is not lost.
    if (!file.source && !file.version.empty()) file.source = ReadFontFile(path).faces;
    list.files.emplace(path, std::move(file));
  }
  return list;
}

TPLRef<PLDictionary> StoredFormOf(const FontList& list) {
  auto entries = PLMake<PLMutableArray>();
  for (const auto& [path, file] : list.files) {
    auto names = PLMake<PLMutableArray>();
    for (const std::string& name : file.names) names->append(PLString::MakeUTF8(name));
    // Without a source the version is stored as "". That matches no existing file, so a later
    // reader tries the font file again instead of trusting an empty set of records.
    const auto version = PLString::MakeASCII(file.source ? file.version : "");
    entries->append(
        PLDictionary::Make({{URLKey(), PLURL::MakeWithPath(path)->string()},
                            {NamesKey(), names},
                            {VersionKey(), version},
                            {RecordsKey(), file.source ? RecordsOf(*file.source) : PLArray::Make({})}}));
  }
  auto disabled = PLMake<PLMutableArray>();
  if (list.disabled) {
    for (const auto& url : list.disabled->entries()) disabled->append(PLCast<PLURL>(url.key.get())->string());
  }
  return PLDictionary::Make({{FilesKey(), entries}, {DisabledKey(), disabled}});
}

}  // namespace

void FontList::readChangedFiles() {
  for (auto& [path, file] : files) {
    std::string version = FileVersion(path);  // none for fonts in memory
    if (version == file.version) continue;
    file.source = version.empty() ? nullptr : ReadFontFile(path).faces;
    // The new version is kept even if the file could not be read, so this method does not try it
    // again until it changes.
    file.version = std::move(version);
  }
}

bool FontList::hasNameOf(const FaceSource& fonts, const std::string& path) const {
  for (const auto& [otherPath, file] : files) {
    // The file's own entry is skipped, or registering a file again would clash with itself.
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
  // Versions are only compared for equality. A file of 2048 bytes with inode 7, changed at 100 s
  // and 5 ns, gives "100.5 2048 7". The inode tells apart a file that was replaced by another of
  // the same size and time.
  return std::to_string(status.st_mtim.tv_sec) + '.' + std::to_string(status.st_mtim.tv_nsec) + ' ' +
         std::to_string(status.st_size) + ' ' + std::to_string(status.st_ino);
}

std::optional<FontList> FontListFile::listFrom(const PLDictionary& stored, const FontList& before) const {
  auto list = ListFrom(stored, before);
  if (!list) PLLog(PLLogLevel::Error, "%s is damaged, and is kept as it is", fPath.c_str());
  return list;
}

void FontListFile::refresh(FontList& list) const {
  if (fPath.empty()) return;
  const std::string version = FileVersion(fPath);
  // The fonts are checked too, as one of them may change while the list file stays the same.
  const bool isCurrent = std::ranges::all_of(
      list.files, [](const auto& entry) { return entry.second.version == FileVersion(entry.first); });
  if (isCurrent && list.version == version) return;
  const auto stored = PLStoredListRead(fPath);
  if (auto changed = stored ? listFrom(*stored, list) : std::nullopt) list = std::move(*changed);
  // Set even when the reading failed, so that a damaged list is not read and logged at each call
  // while the fonts stay the same. The version was taken before the reading, so a write in between
  // leads to another read.
  list.version = version;
}

bool FontListFile::update(FontList& list, const std::function<bool(FontList&)>& change) const {
  if (fPath.empty()) return false;
  FontList changed;
  const auto store = [&](const PLDictionary& stored) -> TPLRef<PLDictionary> {
    auto present = listFrom(stored, list);
    if (!present) return nullptr;
    // The list takes the present state before the change runs, so it has the work of other
    // processes even if the change refuses or the storing fails.
    list = changed = std::move(*present);
    return change(changed) ? StoredFormOf(changed) : nullptr;
  };
  if (!PLStoredListUpdate(fPath, store)) return false;
  // Only now does the caller see its own change. A list made by ListFrom has no version of its
  // own, so the next refresh reads the file again, taking over faces whose files are unchanged.
  list = std::move(changed);
  return true;
}
