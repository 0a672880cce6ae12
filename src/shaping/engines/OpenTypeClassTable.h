// The character classes of one Unicode block, for the engine that shapes its script.
#pragma once

#include <array>
#include <functional>

#include "faces/TBaseFont.h"

// Characters that have the same class.
struct CharacterClasses {
  char16_t first;
  char16_t last;
  uint32_t value;
};

// A class for each character from `kFirst` to `kLast`.
template <char16_t kFirst, char16_t kLast, size_t N>
consteval std::array<uint32_t, kLast - kFirst + 1> ClassesOfBlock(const CharacterClasses (&list)[N],
                                                                  uint32_t classOfOthers = 0) {
  std::array<uint32_t, kLast - kFirst + 1> classes;
  classes.fill(classOfOthers);
  for (const CharacterClasses& entry : list) {
    for (char32_t c = entry.first; c <= entry.last; ++c) classes[c - kFirst] = entry.value;
  }
  return classes;
}

class OpenTypeClassTable {
 public:
  template <size_t N>
  constexpr OpenTypeClassTable(char16_t first, const std::array<uint32_t, N>& classes)
      : fFirst(first), fLast(char16_t(first + N - 1)), fClasses(classes.data()) {}

  char16_t First() const { return fFirst; }
  char16_t Last() const { return fLast; }
  bool Has(char32_t character) const { return character >= fFirst && character <= fLast; }
  uint32_t ClassOf(char32_t character) const { return Has(character) ? fClasses[character - fFirst] : 0; }

  // Visits the glyphs of all characters of the block that the font has.
  void AddShapingGlyphs(const TBaseFont& face,
                        const std::function<void(uint16_t first, uint16_t last)>& visit) const;

 protected:
  // The same characters with other classes, which must outlive the table.
  OpenTypeClassTable(const OpenTypeClassTable& other, const uint32_t* classes)
      : fFirst(other.fFirst), fLast(other.fLast), fClasses(classes) {}

 private:
  char16_t fFirst;
  char16_t fLast;
  const uint32_t* fClasses;
};
