// The registry of the process: the installed fonts, the registered ones and the user's settings.
#pragma once

#include <functional>
#include <mutex>

#include "platform/faceledger/FaceTable.h"
#include "platform/faceledger/FontList.h"

class Registry {
 public:
  static Registry& Shared();
  Registry();

  std::shared_ptr<const FaceTable> table();

  // Changes a scope's list, then reports which fonts of the files came and went. False when the
  // change answers so, and when a list that outlives the process cannot be kept.
  bool changeList(XTScope scope, const std::vector<std::string>& files,
                  const std::function<bool(FontList&)>& change);
  void setFolders(std::vector<std::string> folders);
  void enableUserFonts(bool enabled);

 private:
  const std::shared_ptr<const FaceTable>& currentTable();
  template <class Change>
  bool changeAndReport(const std::vector<std::string>& files, const Change& change);

  struct Scope {
    XTScope scope;
    std::optional<FontListFile> file;  // none for the process
    FontList list;
  };

  std::mutex fLock;
  Scope fScopes[3];  // the order in which they are searched
  std::vector<std::string> fFolders;
  bool fUserFontsEnabled = true;

  bool fHasReadLists = false;
  InstalledFonts fInstalled;
  std::shared_ptr<const FaceTable> fTable;
  uint32_t fLocaleChangeCount = 0;
};
