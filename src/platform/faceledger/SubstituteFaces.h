// Which installed face stands for each name of the substitution table. No file is opened to find it.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "platform/faceledger/KnownFace.h"

class FaceTable;

class SubstituteFaces {
 public:
  // Null for other names, and when no font for text is installed. The table is always the same one.
  const KnownFace* find(std::string_view name, const FaceTable& table) const;

 private:
  struct Alias {
    std::unique_ptr<const Face> face;
    KnownFace known;
  };

  mutable std::mutex fLock;
  mutable std::map<const SubstituteFamily*, std::vector<const KnownFace*>> fMembers;
  mutable std::map<std::string, Alias, std::less<>> fAliases;
};
