// Text with a dictionary of attributes for each stretch of it.
#pragma once

#include <optional>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"
#include "platform/plinth/TPublished.h"

// Whether neighbouring stretches with these dictionaries may be one: the dictionaries are equal, and no value
// is for a stretch as a whole.
bool PLAttributesMayBeShared(const PLDictionary& a, const PLDictionary& b);

// A stretch keeps the very dictionary it was given, and neighbouring stretches with the same
// dictionary are told apart from ones with equal dictionaries: layout compares identities.
struct PLAttributedString : PLTyped<PLAttributedString> {
  static constexpr PLType kType{"PLAttributedString"};

  PLAttributedString(const PLString* string, const PLDictionary* attributes);
  PLAttributedString(const PLAttributedString& other);

  PLIndex length() const { return fStretches.empty() ? 0 : fStretches[fStretches.size() - 1].end; }
  const PLString* string() const {  // immutable
    return fString.get([this] { return PLString::Make(*fEdited); });
  }
  // The attributes at the index, never null, and the stretch over which that very dictionary holds.
  const PLDictionary* attributesAt(PLIndex index, PLRange* effective = nullptr) const;
  TPLRef<PLAttributedString> substring(PLRange range) const;
  virtual bool isMutable() const { return false; }

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override { return string()->hash(); }
  TPLRef<PLString> describe() const override;

 protected:
  struct Stretch {
    PLIndex end;
    TPLRef<PLDictionary> attributes;
  };
  // A gap buffer: texts with many stretches are marked word by word.
  class Stretches {
   public:
    bool empty() const { return size() == 0; }
    size_t size() const { return fBefore.size() + fBehind.size(); }
    const Stretch& operator[](size_t i) const {
      return i < fBefore.size() ? fBefore[i] : fBehind[size() - 1 - i];
    }
    Stretch& operator[](size_t i) { return const_cast<Stretch&>(std::as_const(*this)[i]); }
    void insert(size_t index, Stretch stretch);
    void erase(size_t first, size_t end);

   private:
    void moveGapTo(size_t index);

    std::vector<Stretch> fBefore;
    std::vector<Stretch> fBehind;  // the gap, from the last one on
  };
  size_t stretchAt(PLIndex index) const;
  size_t splitAt(PLIndex index);  // the stretch that starts at the index

  // Edits work in place, and the string is made again when somebody asks for it.
  TPublished<TPLRef<PLString>> fString;
  std::optional<std::u16string> fEdited;
  Stretches fStretches;  // ascending ends, the last one the length; none for empty text
};

struct PLMutableAttributedString final : PLAttributedString {
  using PLAttributedString::PLAttributedString;
  explicit PLMutableAttributedString(const PLAttributedString& source) : PLAttributedString(source) {}

  bool isMutable() const override { return true; }
  void destroy() const override { delete this; }

  void setAttributes(PLRange range, const PLDictionary* attributes);
  void setAttribute(PLRange range, const PLString* name, PLTypeRef value);
  void removeAttribute(PLRange range, const PLString* name);
  // The new text takes the attributes of the first replaced unit, else of the one before.
  void replace(PLRange range, const PLString* text);
  void erase(PLRange range) { replace(range, PLSTR("")); }
  void append(const PLAttributedString& text);

 private:
  std::u16string& edit();
  using Change = std::function<TPLRef<PLDictionary>(const PLDictionary* before)>;
  void change(PLRange range, const Change& changed);
};

// The same object when it cannot change.
TPLRef<PLAttributedString> PLAttributedStringImmutableCopy(const PLAttributedString* string);
