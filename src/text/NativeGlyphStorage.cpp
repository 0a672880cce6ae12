// The glyph storage whose arrays the library owns.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <new>

#include "text/GlyphProps.h"
#include "text/GlyphStorage.h"

namespace {

// Holds the memory of at most one destroyed storage for the next one, shared by all threads.
constinit std::atomic<void*> parkedMemory{nullptr};

// An array with room for more, the new entries being 0.
template <class T>
void Enlarge(std::unique_ptr<T[]>& array, PLIndex count, PLIndex capacity) {
  // A missing optional array means that all its entries are zero, so it stays missing.
  if (!array) return;
  auto larger = std::make_unique<T[]>(size_t(capacity));
  std::copy_n(array.get(), count, larger.get());
  array = std::move(larger);
}

// The capacity must be at least the length of the range. Entries after the copied ones are 0.
template <class T>
std::unique_ptr<T[]> CopyOf(const std::unique_ptr<T[]>& array, PLRange range, PLIndex capacity) {
  if (!array) return nullptr;
  auto copy = std::make_unique<T[]>(size_t(capacity));
  std::copy_n(array.get() + range.location, range.length, copy.get());
  return copy;
}

}  // namespace

void* _QLNativeGlyphStorage::operator new(size_t size, const std::nothrow_t& nothrow) noexcept {
  // The exchange empties the slot in the same step, so two threads cannot get the same memory. The
  // size is not compared: whatever is parked must be large enough for this class.
  void* const parked = parkedMemory.exchange(nullptr, std::memory_order_acquire);
  return parked ? parked : ::operator new(size, nothrow);
}

void _QLNativeGlyphStorage::operator delete(void* memory) {
  void* none = nullptr;
  // Memory is parked only when the slot is empty, and otherwise freed. The release order pairs
  // with the acquire in operator new, so this thread is done with the memory before another reuses
  // it.
  if (!parkedMemory.compare_exchange_strong(none, memory, std::memory_order_release))
    ::operator delete(memory);
}

TPLRef<_QLNativeGlyphStorage> _QLNativeGlyphStorage::newWithCount(PLIndex count, PLIndex capacity) {
  // A capacity of kInline or less needs no heap block, so a small request gets all the inline
  // room.
  capacity = std::max({count, capacity, kInline});
  Block block;
  if (capacity > kInline) {
    block.reset(static_cast<std::byte*>(std::calloc(size_t(capacity), kSlotSize)));
    if (!block) return nullptr;
  }
  return PLAdopt(new (std::nothrow) _QLNativeGlyphStorage(count, capacity, std::move(block)));
}

_QLNativeGlyphStorage::_QLNativeGlyphStorage(PLIndex count, PLIndex capacity, Block block)
    : fCapacity(capacity), fHeapBlock(std::move(block)) {
  _count = count;
  // The heap block comes zeroed from calloc, but the inline one may lie in reused memory.
  if (!fHeapBlock) std::memset(fInlineBlock, 0, sizeof fInlineBlock);
  pointInto(fHeapBlock ? fHeapBlock.get() : fInlineBlock);
}

// Divides one block into four arrays, widest entries first, which keeps each aligned for any
// capacity. With a capacity of 10 they start at bytes 0, 80, 160 and 200, and end at 220.
// fCapacity must be set before the call.
void _QLNativeGlyphStorage::pointInto(std::byte* block) {
  _advanceWidths = reinterpret_cast<double*>(block);
  _stringIndices = reinterpret_cast<PLIndex*>(block + fCapacity * 8);
  _props = reinterpret_cast<uint32_t*>(block + fCapacity * 16);
  _glyphs = reinterpret_cast<uint16_t*>(block + fCapacity * 20);
}

// Calls visit with each array that holds something.
template <class Visit>
void _QLNativeGlyphStorage::forEachArray(const Visit& visit) {
  visit(_glyphs);
  visit(_props);
  visit(_stringIndices);
  // Once full advances exist the widths are out of date, so only one of the two is visited.
  if (_advances) {
    visit(_advances);
  } else {
    visit(_advanceWidths);
  }
  if (fAttachCounts) visit(fAttachCounts.get());
  if (fOrigins) visit(fOrigins.get());
}

TPLRef<_QLGlyphStorage> _QLNativeGlyphStorage::copyWithRange(PLRange range) const {
  const auto copy = newWithCount(range.length, range.length);
  if (!copy) return nullptr;
  const auto copyArray = [&](const auto* from, auto* to) {
    std::copy_n(from + range.location, range.length, to);
  };
  copyArray(_glyphs, copy->_glyphs);
  copyArray(_props, copy->_props);
  copyArray(_stringIndices, copy->_stringIndices);
  if (_advances) {
    copyArray(_advances, copy->allocatedAdvances());
  } else {
    copyArray(_advanceWidths, copy->_advanceWidths);
  }
  // Uses the copy's capacity, which can exceed the range's length, because later insertions count
  // on room up to it.
  copy->fAttachCounts = CopyOf(fAttachCounts, range, copy->fCapacity);
  copy->fOrigins = CopyOf(fOrigins, range, copy->fCapacity);
  return copy;
}

// A lasting switch from widths to full advances: the widths are carried over with heights of 0,
// and the old array is no longer kept up.
DRSize* _QLNativeGlyphStorage::allocatedAdvances() {
  if (!_advances) {
    fFullAdvances = std::make_unique<DRSize[]>(size_t(fCapacity));
    for (PLIndex i = 0; i < _count; ++i) fFullAdvances[i].width = _advanceWidths[i];
    _advances = fFullAdvances.get();
  }
  return _advances;
}

void _QLNativeGlyphStorage::setAttachmentCount(PLIndex count, PLIndex index) {
  if (!fAttachCounts) {
    // Zero is what a missing array already stands for.
    if (count == 0) return;
    fAttachCounts = std::make_unique<PLIndex[]>(size_t(fCapacity));
  }
  fAttachCounts[index] = count;
}

void _QLNativeGlyphStorage::setOrigin(DRPoint origin, PLIndex index) {
  if (!fOrigins) {
    if (origin == DRPoint()) return;
    fOrigins = std::make_unique<DRPoint[]>(size_t(fCapacity));
  }
  fOrigins[index] = origin;
}

void _QLNativeGlyphStorage::puntStringIndices(PLRange range, PLIndex delta) {
  for (PLIndex i = range.location; i < range.end(); ++i) _stringIndices[i] += delta;
}

void _QLNativeGlyphStorage::reserve(PLIndex capacity) {
  Block block(static_cast<std::byte*>(std::calloc(size_t(capacity), kSlotSize)));
  // Nothing has been changed at this point, so the old arrays are still whole.
  if (!block) throw std::bad_alloc();
  // pointInto overwrites the members, so the old addresses are saved for copying.
  const auto* const widths = _advanceWidths;
  const auto* const indices = _stringIndices;
  const auto* const props = _props;
  const auto* const glyphs = _glyphs;
  fCapacity = capacity;
  pointInto(block.get());
  if (!_advances) std::copy_n(widths, _count, _advanceWidths);
  std::copy_n(indices, _count, _stringIndices);
  std::copy_n(props, _count, _props);
  std::copy_n(glyphs, _count, _glyphs);
  // This lets go of the old heap block, so it must follow the copies.
  fHeapBlock = std::move(block);

  Enlarge(fFullAdvances, _count, capacity);
  // Enlarging moved the full advances, so the pointer is renewed. It stays null if there were
  // none.
  _advances = fFullAdvances.get();
  Enlarge(fAttachCounts, _count, capacity);
  Enlarge(fOrigins, _count, capacity);
}

void _QLNativeGlyphStorage::trim() {
  const PLIndex unused = fCapacity - _count;
  // Shrinking costs a copy, so it waits for enough waste: with 800 glyphs, more than 100 unused
  // places that also exceed kInline.
  if (fHeapBlock && unused > kInline && unused > _count / 8) reserve(_count);
}

void _QLNativeGlyphStorage::insertGlyphs(PLRange range) {
  const PLIndex oldCount = _count, count = oldCount + range.length;
  // Doubling keeps repeated insertions from copying everything each time. It must happen before
  // _count changes, because reserve copies _count entries from the old arrays.
  if (count > fCapacity) reserve(std::max(count, 2 * fCapacity));
  _count = count;
  // With 5 glyphs, inserting {2, 3} moves glyphs 2 to 4 to places 5 to 7. The old values left in 2
  // to 4 are then cleared.
  moveGlyphs({range.location, oldCount - range.location}, range.end());
  forEachArray([&](auto* array) {
    std::fill_n(array + range.location, range.length, std::decay_t<decltype(*array)>());
  });
  // Replaces the zeros just written, so the new places count as having no glyph.
  std::fill_n(_glyphs + range.location, range.length, kNoGlyph);
}

void _QLNativeGlyphStorage::swapGlyphs(PLIndex a, PLIndex b) {
  forEachArray([&](auto* array) { std::swap(array[a], array[b]); });
}

void _QLNativeGlyphStorage::moveGlyphs(PLRange from, PLIndex to) {
  forEachArray([&](auto* array) {
    // Source and target may overlap, which memmove allows. The caller keeps the target within the
    // capacity; places left behind keep their old values.
    std::memmove(static_cast<void*>(array + to), array + from.location, size_t(from.length) * sizeof *array);
  });
}

// --- The glyph stack

void _QLNativeGlyphStorage::initGlyphStack(PLIndex capacity) {
  fStack.clear();
  if (capacity < 1) {
    fStack.shrink_to_fit();
    fStackCapacity = 0;
  } else {
    // The limit only grows until a call with less than 1 resets it: 10 and then 4 leaves 10.
    fStackCapacity = std::max(fStackCapacity, size_t(capacity));
  }
}

void _QLNativeGlyphStorage::pushGlyph(PLIndex index) {
  // A push onto a full stack is dropped, so pushes must stay within the announced capacity, or a
  // later pop brings back an earlier glyph.
  if (fStack.size() == fStackCapacity) return;
  fStack.push_back({_glyphs[index], advanceAt(index), _props[index], _stringIndices[index],
                    attachmentCountAt(index), originAt(index)});
}

void _QLNativeGlyphStorage::popGlyph(PLIndex index) {
  if (fStack.empty()) return;
  // Refers into the stack, so the entry is removed only after the last use.
  const GlyphEntry& entry = fStack.back();
  _glyphs[index] = entry.glyph;
  _props[index] = entry.props;
  _stringIndices[index] = entry.stringIndex;
  setAdvance(entry.advance, index);
  // The setters create the optional arrays only for values other than zero, and overwrite what the
  // place held before.
  setAttachmentCount(entry.attachmentCount, index);
  setOrigin(entry.origin, index);
  fStack.pop_back();
}
