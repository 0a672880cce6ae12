// The fonts registered in one scope, and the list file that keeps them when they outlive the process.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "platform/faceledger/FaceSource.h"
#include "platform/plinth/PLDictionary.h"

struct FontList {
  struct File {
    std::shared_ptr<const FaceSource> source;  // null while the file cannot be read
    std::set<std::string> names;               // of the faces that were registered; "" is the whole file
    std::string version;                       // as of which change of the file
  };
  std::map<std::string, File> files;  // by path, or by location for fonts in memory
  TPLRef<PLSet> disabled;             // URLs that the user has switched off, or null
  std::string version;                // of the list file that this was read from

  void readChangedFiles();
  // Whether a font of another file goes by the name of one of these: a look-up could find only one.
  bool hasNameOf(const FaceSource& fonts, const std::string& path) const;
};

std::string FileVersion(const std::string& path);  // "" when there is no such file

// A property list that several processes may change. It tells all of a font that the registry needs,
// so that the font file is not opened again until it has changed.
class FontListFile {
 public:
  explicit FontListFile(std::string path) : fPath(std::move(path)) {}  // empty when there is no place for it

  // Reads the file when it has changed, or one of its fonts. One that cannot be read leaves the list as it
  // is.
  void refresh(FontList& list) const;
  // Reads the file, gives the list to the change and stores what it made. False when the change answers so,
  // or when the file cannot be read or written. The list has what other processes did in every case.
  bool update(FontList& list, const std::function<bool(FontList&)>& change) const;

 private:
  std::optional<FontList> listFrom(const PLDictionary& stored, const FontList& before) const;

  const std::string fPath;
};
