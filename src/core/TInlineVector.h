// A vector whose first elements live inside it, so that short ones need no heap memory.
#pragma once

#include <plinth/TPLRef.h>

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <initializer_list>
#include <iterator>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

// Whether elements may change places without knowing it. References are not counted for that.
template <class T>
inline constexpr bool kMovesAsBytes = std::is_trivially_copyable_v<T>;
// A counted reference isn't trivially copyable, but moving its bytes hands over its one count, as
// Relocate drops the old bytes without running their destructor.
template <class T>
inline constexpr bool kMovesAsBytes<TPLRef<T>> = true;

// As std::vector, and pointers to elements go stale in the same cases, and when the vector itself moves.
// Elements must not throw when they are moved.
template <class T, size_t N>
class TInlineVector {
 public:
  using value_type = T;
  using size_type = size_t;
  using difference_type = ptrdiff_t;
  using reference = T&;
  using const_reference = const T&;
  using iterator = T*;
  using const_iterator = const T*;
  using reverse_iterator = std::reverse_iterator<iterator>;
  using const_reverse_iterator = std::reverse_iterator<const_iterator>;

  TInlineVector() {}  // not defaulted: {} would clear the whole buffer
  explicit TInlineVector(size_t count) { resize(count); }
  TInlineVector(size_t count, const T& value) { resize(count, value); }
  TInlineVector(std::initializer_list<T> values) { append(values.begin(), values.end()); }
  // The constraint leaves (3, 7) on a vector of int to the count constructor, since int is no
  // iterator.
  template <std::forward_iterator Iterator>
  TInlineVector(Iterator first, Iterator last) {
    append(first, last);
  }
  TInlineVector(const TInlineVector& other) { append(other.begin(), other.end()); }
  TInlineVector(TInlineVector&& other) noexcept { take(other); }
  ~TInlineVector() { discard(); }

  TInlineVector& operator=(const TInlineVector& other) {
    if (this != &other) assign(other.begin(), other.end());
    return *this;
  }
  TInlineVector& operator=(TInlineVector&& other) noexcept {
    // take() overwrites the pointer and the size, so the old elements and heap block must go
    // first; a vector moved into itself would destroy what it is about to take.
    if (this != &other) {
      discard();
      take(other);
    }
    return *this;
  }

  size_t size() const { return fSize; }
  bool empty() const { return fSize == 0; }
  size_t capacity() const { return fCapacity; }
  T* data() { return fData; }
  const T* data() const { return fData; }
  iterator begin() { return fData; }
  iterator end() { return fData + fSize; }
  const_iterator begin() const { return fData; }
  const_iterator end() const { return fData + fSize; }
  reverse_iterator rbegin() { return reverse_iterator(end()); }
  reverse_iterator rend() { return reverse_iterator(begin()); }
  const_reverse_iterator rbegin() const { return const_reverse_iterator(end()); }
  const_reverse_iterator rend() const { return const_reverse_iterator(begin()); }

  T& operator[](size_t index) { return fData[index]; }
  const T& operator[](size_t index) const { return fData[index]; }
  T& front() { return fData[0]; }
  const T& front() const { return fData[0]; }
  T& back() { return fData[fSize - 1]; }
  const T& back() const { return fData[fSize - 1]; }

  void push_back(const T& value) { emplace_back(value); }
  void push_back(T&& value) { emplace_back(std::move(value)); }
  template <class... Arguments>
  T& emplace_back(Arguments&&... arguments) {
    if (fSize == fCapacity) [[unlikely]] {
      return growAndAdd(std::forward<Arguments>(arguments)...);
    }
    return *std::construct_at(fData + fSize++, std::forward<Arguments>(arguments)...);
  }
  void pop_back() { std::destroy_at(fData + --fSize); }
  // Keeps the capacity, so that assign() refills memory it already has.
  void clear() {
    std::destroy_n(fData, fSize);
    fSize = 0;
  }

  void reserve(size_t count) {
    // Takes exactly the count asked for; doubling is left to makeRoom().
    if (count > fCapacity) moveTo(count);
  }
  void resize(size_t count) {
    if (count > fSize) {
      makeRoom(count - fSize);
      // New elements are value-initialized, so plain numbers start at 0.
      std::uninitialized_value_construct_n(fData + fSize, count - fSize);
    } else {
      std::destroy(fData + count, end());
    }
    fSize = count;
  }
  void resize(size_t count, const T& value) {
    if (count > fSize) {
      insert(end(), count - fSize, value);
    } else {
      erase(begin() + count, end());
    }
  }

  // The elements of a range must not be those of this vector.
  template <std::forward_iterator Iterator>
  void assign(Iterator first, Iterator last) {
    clear();
    append(first, last);
  }
  void assign(size_t count, const T& value) {
    // The value may be an element of this vector, which clear() is about to destroy.
    const T copy(value);
    clear();
    resize(count, copy);
  }
  template <std::forward_iterator Iterator>
  void append(Iterator first, Iterator last) {
    // Counting first means at most one growth, but walks the range twice, hence forward iterators.
    const size_t count = size_t(std::distance(first, last));
    makeRoom(count);
    std::uninitialized_copy(first, last, fData + fSize);
    fSize += count;
  }

  iterator insert(const_iterator where, const T& value) { return emplace(where, value); }
  iterator insert(const_iterator where, T&& value) { return emplace(where, std::move(value)); }
  template <class... Arguments>
  iterator emplace(const_iterator where, Arguments&&... arguments) {
    T value(std::forward<Arguments>(arguments)...);  // may be made from an element that is about to move
    return std::construct_at(openGap(where, 1), std::move(value));
  }
  iterator insert(const_iterator where, size_t count, const T& value) {
    // The value may be an element here, and openGap() may shift it or free its memory.
    const T copy(value);
    T* gap = openGap(where, count);
    std::uninitialized_fill_n(gap, count, copy);
    return gap;
  }
  template <std::forward_iterator Iterator>
  iterator insert(const_iterator where, Iterator first, Iterator last) {
    T* gap = openGap(where, size_t(std::distance(first, last)));
    std::uninitialized_copy(first, last, gap);
    return gap;
  }

  iterator erase(const_iterator where) { return erase(where, where + 1); }
  iterator erase(const_iterator first, const_iterator last) {
    T* const gap = fData + (first - fData);
    T* const rest = fData + (last - fData);
    std::destroy(gap, rest);
    // The tail slides down over the destroyed elements: erasing places 1 and 2 of 5 moves 3 and 4
    // there and leaves size 3.
    Relocate(rest, size_t(end() - rest), gap);
    fSize -= size_t(rest - gap);
    return gap;
  }

  friend bool operator==(const TInlineVector& a, const TInlineVector& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end());
  }

 private:
  T* inlineData() { return reinterpret_cast<T*>(fInline); }
  bool isInline() const { return static_cast<const void*>(fData) == fInline; }

  // Moves elements to raw memory, which may overlap the old place, and leaves raw memory behind.
  static void Relocate(T* from, size_t count, T* to) {
    if constexpr (kMovesAsBytes<T>) {
      if (count) std::memmove(static_cast<void*>(to), static_cast<const void*>(from), count * sizeof(T));
    } else if (to < from) {
      // Moving down goes front to back and moving up goes back to front, so each target is raw
      // when it is built: shifting 3 elements up by one fills place 3 from 2, then 2 from 1, then
      // 1 from 0.
      for (size_t i = 0; i < count; ++i) RelocateOne(from + i, to + i);
    } else if (to > from) {
      for (size_t i = count; i-- > 0;) RelocateOne(from + i, to + i);
    }
  }
  static void RelocateOne(T* from, T* to) {
    std::construct_at(to, std::move(*from));
    std::destroy_at(from);
  }

  void makeRoom(size_t count) {
    // Written as a subtraction because fSize never exceeds fCapacity, while fSize + count could
    // wrap before the limit below is checked.
    if (count > fCapacity - fSize) [[unlikely]] {
      if (count > PTRDIFF_MAX / sizeof(T)) throw std::bad_array_new_length();
      // Doubling keeps repeated push_back cheap, and a large append gets just what it needs: a
      // full vector of 3 grows to 6 for one more element and to 13 for ten more.
      moveTo(std::max(fSize + count, fCapacity * 2));
    }
  }
  [[gnu::noinline]] void moveTo(size_t capacity) {
    // Allocates before touching anything, so a failure leaves the vector as it was.
    T* const data = std::allocator<T>().allocate(capacity);
    Relocate(fData, fSize, data);
    // Needs the old pointer and the old capacity, so both are replaced only afterwards. Relocate
    // has already emptied the block, which leaves no elements to destroy.
    free();
    fData = data;
    fCapacity = capacity;
  }
  template <class... Arguments>
  [[gnu::noinline]] T& growAndAdd(Arguments&&... arguments) {
    T value(std::forward<Arguments>(arguments)...);  // may be made from an element that is about to move
    makeRoom(1);
    return *std::construct_at(fData + fSize++, std::move(value));
  }
  // Raw memory for new elements before `where`, counted as elements already.
  T* openGap(const_iterator where, size_t count) {
    // makeRoom() may replace the buffer and leave `where` dangling, so the position is kept as an
    // index.
    const size_t index = size_t(where - fData);
    makeRoom(count);
    T* const gap = fData + index;
    Relocate(gap, fSize - index, gap + count);
    // From here the gap counts as elements, so the caller must construct each place in it right
    // away.
    fSize += count;
    return gap;
  }

  void free() {
    if (!isInline()) std::allocator<T>().deallocate(fData, fCapacity);
  }
  void discard() {
    std::destroy_n(fData, fSize);
    free();
  }
  // Into a vector without elements or heap memory of its own.
  void take(TInlineVector& other) noexcept {
    // Inline elements live inside the other object and can't be handed over by pointer, so they
    // are relocated into this one's buffer.
    if (other.isInline()) {
      fData = inlineData();
      fCapacity = N;
      Relocate(other.fData, other.fSize, fData);
    } else {
      // A heap block changes owner without its elements being touched, and the other vector
      // returns to its own inline buffer.
      fData = std::exchange(other.fData, other.inlineData());
      fCapacity = std::exchange(other.fCapacity, N);
    }
    // Either way the other vector ends up empty and usable, and its destructor finds no elements
    // to destroy.
    fSize = std::exchange(other.fSize, 0);
  }

  // Points into this very object while the elements are inline, so a bytewise copy of the vector
  // would still refer to the old one; take() sets it anew.
  T* fData = inlineData();
  size_t fSize = 0;
  size_t fCapacity = N;
  // Raw bytes aligned for T, since elements exist only in the first fSize places, and none here
  // once the data is on the heap.
  alignas(T) std::byte fInline[N * sizeof(T)];
};
