/*
 * Collects the records of installed fonts and remembers the versions of the folders they came
 * from. Given folders are walked and their files queried one by one; without any, fontconfig's own
 * configuration supplies the folders and the records. Either way the records end up in a
 * FaceSource, and isCurrent later compares the remembered versions with the present ones.
 */
#include "platform/faceledger/InstalledFonts.h"

#include <algorithm>
#include <filesystem>

#include "platform/faceledger/FontList.h"
#include "platform/system/FileDescriptor.h"

namespace {

// Opens every file, so that the records are never older than the fonts.
std::shared_ptr<FcFontSet> ReadFolders(const std::vector<std::string>& folders) {
  std::vector<std::string> paths;
  for (const std::string& folder : folders) {
    std::error_code error;
    // With an error code the walk ends instead of throwing, so a missing folder just adds no
    // paths.
    for (std::filesystem::recursive_directory_iterator file(folder, error), end; file != end;
         file.increment(error)) {
      paths.push_back(file->path().native());
    }
  }
  // Directory order is unspecified; sorting makes the order of the faces repeatable.
  std::sort(paths.begin(), paths.end());
  auto records = MakeRecords();
  for (const std::string& path : paths) {
    int faceCount;
    // The id of -1 asks for all faces and named instances of a file. Paths that are no fonts,
    // folders among them, add no record.
    FcFreeTypeQueryAll(reinterpret_cast<const FcChar8*>(path.c_str()), unsigned(-1), nullptr, &faceCount,
                       records.get());
  }
  return records;
}

// Uses up the list and frees it. Its strings go with it, hence the copies. A null list adds
// nothing.
void AddVersions(FcStrList* folders, std::map<std::string, std::string>& versions) {
  while (const FcChar8* const folder = folders ? FcStrListNext(folders) : nullptr) {
    const std::string path(reinterpret_cast<const char*>(folder));
    versions[path] = FileVersion(path);
  }
  if (folders) FcStrListDone(folders);
}

}  // namespace

// Fontconfig only sees changes of a later second, and none of a folder that was not there yet.
bool InstalledFonts::isCurrent() const {
  const auto isUnchanged = [](const auto& folder) { return folder.second == FileVersion(folder.first); };
  return faces && FcConfigUptoDate(configuration.get()) && std::ranges::all_of(folders, isUnchanged);
}

InstalledFonts LoadInstalledFonts(const std::vector<std::string>& folders) {
  InstalledFonts fonts{{FcInitLoadConfig(), FcConfigDestroy}, nullptr, {}};
  std::shared_ptr<FcFontSet> records;
  if (!folders.empty()) {
    // Versions are taken before the files are read, so that a change during the reading can still
    // show in isCurrent.
    for (const std::string& folder : folders) fonts.folders[folder] = FileVersion(folder);
    records = ReadFolders(folders);
  } else if (FcConfig* const configuration = fonts.configuration.get()) {
    FcConfigBuildFonts(configuration);
    AddVersions(FcConfigGetConfigDirs(configuration), fonts.folders);
    AddVersions(FcConfigGetFontDirs(configuration), fonts.folders);
    // The font set belongs to the configuration. This pointer shares the configuration's
    // ownership, which keeps the set valid as long as the records are held.
    records = {fonts.configuration, FcConfigGetFonts(configuration, FcSetSystem)};
  }
  fonts.faces = std::make_shared<const FaceSource>(records ? records : MakeRecords());
  // Fontconfig does not tell why it found none.
  if (fonts.faces->faces().empty()) fonts.isComplete = CanOpenFiles();
  return fonts;
}
