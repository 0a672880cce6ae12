// Finds faces by PostScript name, in any case, and by full name.
#pragma once

#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/faceledger/KnownFace.h"

bool EqualIgnoringCase(std::string_view a, std::string_view b);  // of ASCII letters

class NameIndex {
 public:
  explicit NameIndex(std::span<const KnownFace> faces);  // which stay where they are

  // The first of the faces with that name; one with the very same PostScript name comes before others.
  const KnownFace* find(std::string_view name, const FaceFilter& filter) const;
  const KnownFace* find(std::string_view postScriptName, std::string_view file) const;
  std::vector<KnownFace> all(std::string_view name) const;  // in their order

 private:
  struct IgnoringCase {
    size_t operator()(std::string_view name) const;
    bool operator()(std::string_view a, std::string_view b) const { return EqualIgnoringCase(a, b); }
  };
  struct Entry {
    const KnownFace* known;
    bool isFullName;
  };
  std::unordered_multimap<std::string_view, Entry, IgnoringCase, IgnoringCase> fEntries;
};
