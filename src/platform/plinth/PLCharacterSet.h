// Sets of code points, over ICU's.
#pragma once

#include <functional>
#include <span>
#include <string_view>

#include "platform/plinth/PLObject.h"

struct USet;

struct PLCharacterSet : PLTyped<PLCharacterSet> {
  static constexpr PLType kType{"PLCharacterSet"};

  static TPLRef<PLCharacterSet> MakeRange(char32_t first, char32_t last);
  static TPLRef<PLCharacterSet> MakeCharacters(std::u16string_view text);  // those that occur in it
  // "[:script=Arab:]", say; null when the pattern is invalid.
  static TPLRef<PLCharacterSet> MakePattern(std::u16string_view pattern);
  // Takes over a set that ICU made. Only its code points count, not its strings.
  static TPLRef<PLCharacterSet> Adopt(USet* set);
  PLCharacterSet(const PLCharacterSet&) = delete;
  PLCharacterSet& operator=(const PLCharacterSet&) = delete;
  ~PLCharacterSet();

  const USet* icuSet() const { return fSet; }

  bool contains(char32_t character) const;
  size_t lengthContained(std::u16string_view text) const;  // up to the first character that it lacks
  bool containsAll(const PLCharacterSet& other) const;
  PLIndex count() const;
  void forEachRange(const std::function<void(char32_t first, char32_t last)>& visit) const;
  virtual bool isMutable() const { return false; }

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override;

 protected:
  explicit PLCharacterSet(USet* owned) : fSet(owned) {}
  USet* fSet;  // frozen in sets that cannot change, so that threads may share them
};

struct PLMutableCharacterSet final : PLCharacterSet {
  PLMutableCharacterSet();
  explicit PLMutableCharacterSet(const PLCharacterSet* source);  // a copy; null gives an empty one

  bool isMutable() const override { return true; }
  void destroy() const override { delete this; }

  void addRange(char32_t first, char32_t last);
  void removeRange(char32_t first, char32_t last);
  void add(const PLCharacterSet& other);
  void intersect(const PLCharacterSet& other);
  void remove(const PLCharacterSet& other);
  void invert();
};

// The same object when it cannot change.
TPLRef<PLCharacterSet> PLCharacterSetImmutableCopy(const PLCharacterSet* set);

// Sets that text rules name, made once.
enum class PLPredefinedSet { NonBase, ControlAndFormat, DecimalDigit, Punctuation, Newline, Whitespace };
const PLCharacterSet* PLCharacterSetGetPredefined(PLPredefinedSet set);
