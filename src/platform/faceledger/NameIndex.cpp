/*
 * Maps PostScript names and full names to faces in one hash table that ignores ASCII case. The
 * constructor enters each face under all these names, and the lookups walk the entries equal to a
 * name and then rank, filter or collect them. Entries hold views and pointers into the given
 * faces, so those must outlive the index and not move.
 */
#include "platform/faceledger/NameIndex.h"

#include <algorithm>
#include <set>

namespace {

constexpr char Lowercase(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }

}  // namespace

// FNV-1a over the lowercased bytes. It must fold case just as EqualIgnoringCase does, or names
// that are equal would get different hashes and not be found.
size_t NameIndex::IgnoringCase::operator()(std::string_view name) const {
  uint64_t hash = 0xCBF29CE484222325;
  for (char c : name) hash = (hash ^ uint8_t(Lowercase(c))) * 0x100000001B3;
  return hash;
}

bool EqualIgnoringCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(),
                                            [](char x, char y) { return Lowercase(x) == Lowercase(y); });
}

NameIndex::NameIndex(std::span<const KnownFace> faces) {
  // Room for a PostScript name and one full name per face; further full names may make the table
  // grow.
  fEntries.reserve(faces.size() * 2);
  for (const KnownFace& known : faces) {
    const Face& face = *known.face;
    fEntries.emplace(face.postScriptName(), Entry{&known, false});
    for (int i = 0; const auto name = face.name(Face::NameKind::Full, i); ++i) {
      fEntries.emplace(name->text, Entry{&known, true});
    }
  }
}

const KnownFace* NameIndex::find(std::string_view name, const FaceFilter& filter) const {
  // The order of the enumerators is the ranking. Asked for "demo-bold", a face with the PostScript
  // name "Demo-Bold" (3) beats one whose full name is exactly "demo-bold" (2).
  enum { None, FullName, SameFullName, PostScriptName, SamePostScriptName } best = None;
  const KnownFace* found = nullptr;
  const auto [first, last] = fEntries.equal_range(name);
  for (auto entry = first; entry != last; ++entry) {
    const auto& [text, candidate] = *entry;
    if (candidate.isFullName && filter.options & kXTPostScriptNameOnly) continue;
    if (!filter.admits(*candidate.known)) continue;
    const bool isSame = text == name;
    const auto match = candidate.isFullName ? (isSame ? SameFullName : FullName)
                                            : (isSame ? SamePostScriptName : PostScriptName);
    // Equal entries come in no useful order, so a tie goes to the lower address, which is the
    // earlier face in the span.
    if (match > best || (match == best && candidate.known < found)) {
      best = match;
      found = candidate.known;
    }
  }
  return found;
}

const KnownFace* NameIndex::find(std::string_view postScriptName, std::string_view file) const {
  const auto [first, last] = fEntries.equal_range(postScriptName);
  for (auto entry = first; entry != last; ++entry) {
    const auto& [text, candidate] = *entry;
    // The table ignores case, so the exact spelling is checked here, along with the file.
    if (!candidate.isFullName && text == postScriptName && candidate.known->face->file() == file)
      return candidate.known;
  }
  return nullptr;
}

std::vector<KnownFace> NameIndex::all(std::string_view name) const {
  // Ordering by address also restores the order of the span.
  std::set<const KnownFace*> found;  // one may have the name twice
  const auto [first, last] = fEntries.equal_range(name);
  for (auto entry = first; entry != last; ++entry) found.insert(entry->second.known);
  std::vector<KnownFace> faces;
  for (const KnownFace* known : found) faces.push_back(*known);
  return faces;
}
