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

  // These report which fonts came and went, also by what other processes did.

  // False when the change answers so, and when a list that outlives the process cannot be kept.
  bool changeList(XTScope scope, const std::function<bool(FontList&)>& change);
  void refresh();  // looks for fonts that others installed, registered or switched off
  void setFolders(std::vector<std::string> folders);
  void enableUserFonts(bool enabled);

 private:
  const std::shared_ptr<const FaceTable>& currentTable();
  void catchUp();  // with what other processes did
  template <class Change>
  bool changeAndReport(const Change& change);

  struct Scope {
    XTScope scope;
    std::optional<FontListFile> file;  // none for the process
    FontList list;
  };

  std::mutex fLock;
  Scope fScopes[3];  // the order in which they are searched
  std::vector<std::string> fFolders;
  bool fUserFontsEnabled = true;

  InstalledFonts fInstalled;
  std::shared_ptr<const FaceTable> fTable;
  uint32_t fLocaleChangeCount = 0;
};
