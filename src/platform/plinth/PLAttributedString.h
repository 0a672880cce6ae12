// Text with a dictionary of attributes for each stretch of it.
#pragma once

#include <optional>
#include <set>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"
#include "platform/plinth/TPublished.h"

// Whether neighbouring stretches with these dictionaries may be one: the dictionaries are equal, and no value
// is for a stretch as a whole.
bool PLAttributesMayBeShared(const PLDictionary& a, const PLDictionary& b);

// A stretch keeps the very dictionary it was given, and neighbours with equal dictionaries are stretches of
// their own: layout compares identities.
struct PLAttributedString : PLTyped<PLAttributedString> {
  static constexpr PLType kType{"PLAttributedString"};

  PLAttributedString(const PLString* string, const PLDictionary* attributes);
  PLAttributedString(const PLAttributedString& other);

  PLIndex length() const { return fStretches.empty() ? 0 : fStretches.rbegin()->end; }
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
    mutable PLIndex end;  // those of all later ones move together, and so keep their order
    mutable TPLRef<PLDictionary> attributes;
    mutable bool isMade = false;  // by a change of some attributes, not given as it is
  };
  struct EndsBefore {
    using is_transparent = void;
    bool operator()(const Stretch& a, const Stretch& b) const { return a.end < b.end; }
    bool operator()(PLIndex index, const Stretch& stretch) const { return index < stretch.end; }
    bool operator()(const Stretch& stretch, PLIndex index) const { return stretch.end < index; }
  };
  using Stretches = std::set<Stretch, EndsBefore>;  // texts with thousands are marked in any order
  Stretches::iterator stretchAt(PLIndex index) const { return fStretches.upper_bound(index); }
  Stretches::iterator splitAt(PLIndex index);  // the stretch that starts at the index
  void joinAt(PLIndex index);                  // the stretches that meet there, if they are alike
  PLIndex startOf(Stretches::iterator stretch) const {
    return stretch == fStretches.begin() ? 0 : std::prev(stretch)->end;
  }

  // Edits work in place, and the string is made again when somebody asks for it.
  TPublished<TPLRef<PLString>> fString;
  std::optional<std::u16string> fEdited;
  // The last one ends the text, and empty text has none. Neighbours never share a dictionary.
  Stretches fStretches;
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

 private:
  std::u16string& edit();
  using Change = std::function<TPLRef<PLDictionary>(const PLDictionary* before)>;
  void change(PLRange range, const Change& changed);
};

// The same object when it cannot change.
TPLRef<PLAttributedString> PLAttributedStringImmutableCopy(const PLAttributedString* string);
