/*
 * Presents arrays that belong to a client as a glyph storage. Reads go through pointers copied
 * from the client by sync(), while changes are passed to the client's own methods. Origins are the
 * exception: for a client that does not take them they live in a vector here, which insertions,
 * moves, swaps and copies must keep in step with the glyphs. After the client replaces its arrays
 * or changes its count, sync() has to run before the storage is read again.
 */
#include "text/MutableGlyphStorage.h"

#include <algorithm>
#include <cstdio>
#include <limits>

#include "faces/CharacterProps.h"
#include "platform/plinth/PLDictionary.h"

_QLMutableGlyphStorage::_QLMutableGlyphStorage(QLGlyphStorageInterface& client, uint32_t options)
    : fClient(client),
      fImplementsOrigins(client.implementsOrigins()),
      fHasCustomAdvances(options & kQLGlyphStorageCustomAdvances),
      fImplementsCustomAdvancesForIndexes(client.implementsCustomAdvancesForIndexes()) {
  // Until this has run, the inherited pointers do not show the client's arrays.
  sync();
}

// Only addresses and the count are copied, never glyphs. Origins and absorbed counts are left out
// because they are read from the client directly.
void _QLMutableGlyphStorage::sync() {
  _count = fClient._glyphCount;
  _glyphs = fClient._glyphs;
  _advances = fClient._advances;
  _props = fClient._props;
  _stringIndices = fClient._stringIndexes;
}

TPLRef<_QLGlyphStorage> _QLMutableGlyphStorage::copyWithRange(PLRange range) const {
  TPLRef<_QLGlyphStorage> copy = PLAdopt(fClient.createCopy(range));
  // A copy with fewer glyphs than asked for is given up, so callers must expect null.
  if (!copy || copy->_count < range.length) return nullptr;
  // The client knows nothing of the side origins, so its copy lacks them. Without any, the loop
  // ends at once.
  for (PLIndex i = 0; i < range.length && !fSideOrigins.empty(); ++i)
    copy->setOrigin(originAt(range.location + i), i);
  return copy;
}

// A client's storage has no other advances than full ones.
DRSize* _QLMutableGlyphStorage::allocatedAdvances() {
  std::fprintf(stderr, "-[_QLGlyphStorage allocatedAdvances] called on non-concrete instance %p\n",
               static_cast<void*>(this));
  return nullptr;
}

DRSize _QLMutableGlyphStorage::customAdvanceForIndex(PLIndex index) const {
  if (_glyphs[index] == kNoGlyph) return {};
  // An advance that the client leaves alone must not pass for a real one.
  constexpr double kUnset = std::numeric_limits<double>::quiet_NaN();
  // If the client writes nothing, both parts stay NaN, which callers can tell from a real advance
  // of 0.
  DRSize advance{kUnset, kUnset};
  fClient.getCustomAdvance(&advance, index);
  return advance;
}

void _QLMutableGlyphStorage::getCustomAdvances(DRSize* advances, const PLIndex* indices,
                                               PLIndex count) const {
  // Without the client's support the caller's array stays as it was.
  if (fImplementsCustomAdvancesForIndexes) fClient.getCustomAdvances(advances, indices, count);
}

void _QLMutableGlyphStorage::puntStringIndices(PLRange range, PLIndex delta) {
  for (PLIndex i = range.location; i < range.end(); ++i)
    fClient.setStringIndex(fClient._stringIndexes[i] + delta, i);
}

void _QLMutableGlyphStorage::insertGlyphs(PLRange range) {
  // With 5 origins, inserting {2, 3} gives 8: entries 2 to 4 are zero and the old entry 2 becomes
  // 5. Past the end nothing is needed, since missing entries read as zero.
  if (size_t(range.location) < fSideOrigins.size())
    fSideOrigins.insert(fSideOrigins.begin() + range.location, size_t(range.length), DRPoint());
  fClient.insertGlyphs({range.location - 1, range.length});
}

void _QLMutableGlyphStorage::swapGlyphs(PLIndex a, PLIndex b) {
  fClient.swapGlyph(a, b);
  if (!fSideOrigins.empty()) std::swap(sideOrigin(std::max(a, b)), sideOrigin(std::min(a, b)));
}

void _QLMutableGlyphStorage::moveGlyphs(PLRange from, PLIndex to) {
  fClient.moveGlyphsTo(to, from);
  if (fSideOrigins.empty() || from.length <= 0) return;
  // Must come before the iterators are taken, since growing the vector invalidates them. The
  // larger start covers the end of both source and target.
  sideOrigin(std::max(from.location, to) + from.length - 1);  // makes room
  const auto first = fSideOrigins.begin() + from.location, last = first + from.length;
  // The ranges may overlap, so the copy runs away from the target. Moving {2, 3} to 4 writes entry
  // 6 first, then 5 and 4.
  if (to < from.location) {
    std::copy(first, last, fSideOrigins.begin() + to);
  } else {
    std::copy_backward(first, last, fSideOrigins.begin() + to + from.length);
  }
}

// --- Origins

DRPoint _QLMutableGlyphStorage::originAt(PLIndex index) const {
  if (fImplementsOrigins) return fClient._origins ? fClient._origins[index] : DRPoint();
  return size_t(index) < fSideOrigins.size() ? fSideOrigins[size_t(index)] : DRPoint();
}

DRPoint& _QLMutableGlyphStorage::sideOrigin(PLIndex index) {
  if (size_t(index) >= fSideOrigins.size())
    fSideOrigins.resize(size_t(std::max(index + 1, fClient._glyphCount)));
  return fSideOrigins[size_t(index)];
}

void _QLMutableGlyphStorage::setOrigin(DRPoint origin, PLIndex index) {
  if (fImplementsOrigins) {
    fClient.setOrigin(origin, index);
  } else if (!fSideOrigins.empty() || origin != DRPoint()) {
    sideOrigin(index) = origin;
  }
}

void _QLMutableGlyphStorage::resetOrigins(PLRange range) {
  // Entries past the vector's end already read as zero.
  const PLIndex end = std::min(range.end(), PLIndex(fSideOrigins.size()));
  for (PLIndex i = range.location; i < end; ++i) fSideOrigins[size_t(i)] = {};
}

// --- Public functions

QLGlyphStorageRef QLGlyphStorageCreateMutableWithInterface(uint32_t options,
                                                           QLGlyphStorageInterface* client) {
  // The caller receives the reference and has to release it.
  return client ? PLMake<_QLMutableGlyphStorage>(*client, options).detach() : nullptr;
}

QLGlyphStorageInterface* QLGlyphStorageGetInterface(QLGlyphStorageRef storage) {
  return storage ? storage->refCon() : nullptr;
}

QLGlyphStorageInterface* QLGlyphStorageGetRefCon(QLGlyphStorageRef storage) {
  return QLGlyphStorageGetInterface(storage);
}

void QLGlyphStorageSyncWithInterface(QLGlyphStorageRef storage) {
  if (storage) storage->sync();
}
