// Text: immutable UTF-16 units.
#pragma once

#include <string>
#include <string_view>

#include "platform/plinth/PLObject.h"

struct PLString : PLTyped<PLString> {
  static constexpr PLType kType{"PLString"};

  // A constant over a literal: never freed, and made by the compiler, so nothing runs at load time.
  constexpr explicit PLString(std::u16string_view literal)
      : PLTyped(kConstant),
        fUnits(literal.data()),
        fLength(PLIndex(literal.size())),
        fStorage(Storage::Borrowed) {}

  static TPLRef<PLString> Make(std::u16string_view units);
  static TPLRef<PLString> MakeASCII(std::string_view text);
  static TPLRef<PLString> MakeUTF8(std::string_view text);  // null when it is not valid UTF-8
  // Over units that the caller keeps alive and unchanged for as long as the string.
  static TPLRef<PLString> Borrow(std::u16string_view units);

  PLIndex length() const { return fLength; }
  const char16_t* units() const { return fUnits; }
  char16_t operator[](PLIndex index) const { return fUnits[index]; }
  std::u16string_view view() const { return {fUnits, size_t(fLength)}; }
  std::u16string_view view(PLRange range) const {
    return view().substr(size_t(range.location), size_t(range.length));
  }
  std::string utf8() const;  // lone surrogates become U+FFFD

  bool isMutable() const { return fStorage == Storage::Mutable; }

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override;
  TPLRef<PLString> describe() const override;  // the text itself
  void destroy() const override;

 protected:
  enum class Storage : uint8_t { Borrowed, Owned, Mutable };
  struct Part {
    const char16_t* units;
    PLIndex length;
    Storage storage;
  };
  explicit PLString(Part part) : fUnits(part.units), fLength(part.length), fStorage(part.storage) {}

  const char16_t* fUnits;
  PLIndex fLength;

 private:
  mutable std::atomic<uint64_t> fHash{0};  // 0: not computed
  Storage fStorage;
};

struct PLMutableString final : PLString {
  explicit PLMutableString(std::u16string_view text = {});

  void append(std::u16string_view text) { replace({fLength, 0}, text); }
  void appendASCII(std::string_view text);
  void appendCodePoint(char32_t character);
  void replace(PLRange range, std::u16string_view text);

  uint64_t hash() const override;
  void destroy() const override { delete this; }

 private:
  std::u16string fText;
};

// The same object when it cannot change, else a copy that cannot.
TPLRef<PLString> PLStringImmutableCopy(const PLString* string);

uint64_t PLHashUnits(std::u16string_view units);

// A constant string in an expression: PLSTR("wght").
#define PLSTR(text)                                     \
  ([]() -> const PLString* {                            \
    static constinit const PLString constant{u"" text}; \
    return &constant;                                   \
  }())

// Defines an exported string constant that its header declares.
#define PL_STRING_CONSTANT(name, text)                     \
  static constinit const PLString name##_Object{u"" text}; \
  constinit const PLStringRef name = &name##_Object
