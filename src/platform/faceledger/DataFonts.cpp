// Fonts that a program holds in memory. They belong to the process.

#include "platform/faceledger/FontFileReader.h"
#include "platform/faceledger/Registry.h"

namespace {

// Files without a source in memory don't count.
bool Holds(const FontList::File& file, const PLData* data) {
  return file.source && PLEqual(file.source->data(), data);
}

}  // namespace

bool XTRegisterDataFont(const PLData* data) {
  const auto source = data ? ReadFontData(data) : nullptr;
  if (!source) return false;
  // The location of the first face serves as the key in the list, and unregistering derives it in
  // the same way.
  const std::string location(source->faces().front()->file());
  return Registry::Shared().changeList(kXTScopeProcess, [&](FontList& list) {
    for (const auto& [path, file] : list.files) {
      // Refuses data equal to what is already registered, even if it comes in another object.
      if (Holds(file, data)) return false;
    }
    if (list.hasNameOf(*source, location)) return false;
    return list.files.emplace(location, FontList::File{source, {""}, {}}).second;
  });
}

bool XTUnregisterDataFont(const PLData* data) {
  const auto table = Registry::Shared().table();
  // The source belongs to the table, so the table must be held for as long as the source is used.
  const FaceSource* const source = table->madeFrom(data);
  if (!source) return false;
  const std::string location(source->faces().front()->file());
  // The table was looked up before the list is changed. If another thread removed the font in
  // between, nothing is erased and the answer is false.
  return Registry::Shared().changeList(kXTScopeProcess,
                                       [&](FontList& list) { return list.files.erase(location) != 0; });
}

TPLRef<PLURL> XTCopyFontURLForDataFont(const PLData* data) {
  const auto table = Registry::Shared().table();
  const FaceSource* const source = table->madeFrom(data);
  return source ? source->faces().front()->url() : nullptr;
}
