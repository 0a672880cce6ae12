#include "platform/plinth/PLString.h"

#include <sys/random.h>

#include <algorithm>
#include <cstring>

#include "platform/plinth/PLUnicode.h"

TPLRef<PLString> PLString::Make(std::u16string_view units) {
  char16_t* copy = new char16_t[std::max<size_t>(units.size(), 1)];
  std::copy(units.begin(), units.end(), copy);
  return PLAdopt(new PLString(Part{copy, PLIndex(units.size()), Storage::Owned}));
}

TPLRef<PLString> PLString::MakeASCII(std::string_view text) {
  char16_t* copy = new char16_t[std::max<size_t>(text.size(), 1)];
  std::transform(text.begin(), text.end(), copy,
                 [](char c) { return char16_t(static_cast<unsigned char>(c)); });
  return PLAdopt(new PLString(Part{copy, PLIndex(text.size()), Storage::Owned}));
}

TPLRef<PLString> PLString::MakeUTF8(std::string_view text) {
  std::u16string units;
  if (!PLDecodeUTF8(text, units)) return nullptr;
  return Make(units);
}

TPLRef<PLString> PLString::Borrow(std::u16string_view units) {
  return PLAdopt(new PLString(Part{units.data(), PLIndex(units.size()), Storage::Borrowed}));
}

std::string PLString::utf8() const { return PLEncodeUTF8(view()); }

bool PLString::equal(const PLObject& other) const {
  const auto& string = static_cast<const PLString&>(other);
  if (fLength != string.fLength) return false;
  return fLength == 0 || std::memcmp(fUnits, string.fUnits, size_t(fLength) * sizeof(char16_t)) == 0;
}

uint64_t PLString::hash() const {
  uint64_t hash = fHash.load(std::memory_order_relaxed);
  if (hash == 0) {
    hash = PLHashUnits(view());
    fHash.store(hash, std::memory_order_relaxed);
  }
  return hash;
}

TPLRef<PLString> PLString::describe() const { return PLStringImmutableCopy(this); }

void PLString::destroy() const {
  if (fStorage == Storage::Owned) delete[] fUnits;
  PLTyped::destroy();
}

namespace {

// Random for each process, so that nobody can prepare texts that hash alike.
struct HashKey {
  uint64_t start = 0x9e3779b97f4a7c15, factor = 0xff51afd7ed558ccd;

  HashKey() {
    (void)!getrandom(this, sizeof *this, GRND_NONBLOCK);
    factor |= 1;
  }
};

}  // namespace

uint64_t PLHashUnits(std::u16string_view units) {
  __extension__ using Product = unsigned __int128;
  static const HashKey key;
  uint64_t hash = key.start ^ units.size();
  // Both halves of the product: differences in the highest bits alone would survive in the lower one.
  const auto add = [&](const char16_t* next, size_t count) {
    uint64_t four = 0;
    std::memcpy(&four, next, count * sizeof *next);
    const Product product = Product(hash ^ four) * key.factor;
    hash = uint64_t(product) ^ uint64_t(product >> 64);
  };
  size_t i = 0;
  for (; i + 4 <= units.size(); i += 4) add(units.data() + i, 4);
  if (i < units.size()) add(units.data() + i, units.size() - i);
  return hash ? hash : 1;
}

PLMutableString::PLMutableString(std::u16string_view text) : PLString(Part{nullptr, 0, Storage::Mutable}) {
  append(text);
}

void PLMutableString::appendASCII(std::string_view text) { append(std::u16string(text.begin(), text.end())); }

void PLMutableString::appendCodePoint(char32_t character) {
  char16_t units[2];
  append({units, PLEncodeUTF16(character, units)});
}

void PLMutableString::replace(PLRange range, std::u16string_view text) {
  fText.replace(size_t(range.location), size_t(range.length), text);
  fUnits = fText.data();
  fLength = PLIndex(fText.size());
}

uint64_t PLMutableString::hash() const { return PLHashUnits(view()); }

TPLRef<PLString> PLStringImmutableCopy(const PLString* string) {
  return string && string->isMutable() ? PLString::Make(string->view()) : PLShare(string);
}
