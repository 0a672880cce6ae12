// The fonts registered in one scope, and the list file that keeps them when they outlive the process.
#pragma once

#include <functional>
#include <map>
#include <memory>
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

  // Whether a font of another file goes by the name of one of these: a look-up could find only one.
  bool hasNameOf(const FaceSource& fonts, const std::string& path) const;
};

std::string FileVersion(const std::string& path);  // "" when there is no such file

// A property list that several processes may change. It tells all of a font that the registry needs,
// so that the font file is not opened again until it has changed.
class FontListFile {
 public:
  explicit FontListFile(std::string folder, std::string name)
      : fFolder(std::move(folder)), fName(std::move(name)) {}

  FontList read(const FontList& before) const;  // takes over what is unchanged
  // Gives the present list to the change and writes what it made. False when the change answers so,
  // or when the file cannot be written.
  bool update(FontList& list, const std::function<bool(FontList&)>& change) const;

 private:
  const std::string fFolder, fName;
};
