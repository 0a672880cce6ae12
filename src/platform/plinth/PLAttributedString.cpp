/*
 * Keeps text and its attributes as an ordered set of stretches, each stored by its end only; it
 * starts where the one before ends. Edits follow one pattern: split at both ends of the range,
 * alter or replace the stretches between, then join neighbours that have become alike. Replaced
 * text goes into a buffer of UTF-16 units, from which the string is made on demand. Dictionaries
 * are compared by identity first, so the code takes care to keep the same object wherever it can.
 */
#include "platform/plinth/PLAttributedString.h"

#include <algorithm>

#include "platform/plinth/PLFormat.h"

namespace {

const PLDictionary* OrEmpty(const PLDictionary* attributes) {
  // One dictionary stands for all missing attributes, so stretches without any are identical and
  // can join. It is detached and never released.
  static const PLDictionary& empty = *PLDictionary::Make({}).detach();
  return attributes ? attributes : &empty;
}

}  // namespace

bool PLAttributesMayBeShared(const PLDictionary& a, const PLDictionary& b) {
  return a.equal(b) && std::ranges::none_of(a.entries(), [](const PLDictionary::Entry& entry) {
           return entry.value && entry.value->type().isForWholeStretch;
         });
}

PLAttributedString::PLAttributedString(const PLString* string, const PLDictionary* attributes) {
  const PLIndex length = fString.publish(PLStringImmutableCopy(string ? string : PLSTR("")))->length();
  if (length > 0) fStretches.insert({length, PLDictionaryImmutableCopy(OrEmpty(attributes))});
}

// Edits not yet made into a string are settled by asking the other for its string, so its buffer
// need not be copied.
PLAttributedString::PLAttributedString(const PLAttributedString& other)
    : PLTyped(other), fStretches(other.fStretches) {
  fString.publish(PLShare(other.string()));
}

// An index outside the text gets the shared empty dictionary and an empty range at that index.
const PLDictionary* PLAttributedString::attributesAt(PLIndex index, PLRange* effective) const {
  if (index < 0 || index >= length()) {
    if (effective) *effective = {index, 0};
    return OrEmpty(nullptr);
  }
  const auto found = stretchAt(index);
  if (effective) *effective = {startOf(found), found->end - startOf(found)};
  return found->attributes;
}

PLAttributedString::Stretches::iterator PLAttributedString::splitAt(PLIndex index) {
  const auto found = stretchAt(index);
  if (found != fStretches.end() && index != startOf(found))
    fStretches.insert(found, {index, found->attributes, found->isMade});
  return found;
}

// Text is laid out as before when a change is taken back: a dictionary that was made for one gives way to an
// equal one beside it.
void PLAttributedString::joinAt(PLIndex index) {
  const auto next = stretchAt(index);
  // Nothing meets at the start or end of the text, or inside a stretch.
  if (next == fStretches.end() || startOf(next) != index || index == 0) return;
  const auto last = std::prev(next);
  // The same object always joins. Equal but distinct dictionaries join only if a change made one
  // of them, so two that were given stay apart.
  if (last->attributes != next->attributes &&
      (!(last->isMade || next->isMade) || !PLAttributesMayBeShared(*last->attributes, *next->attributes)))
    return;
  // The later stretch survives because its end already covers both. It takes over the earlier
  // dictionary only if its own was made, so a given one wins over a made one.
  if (next->isMade) {
    next->attributes = last->attributes;
    next->isMade = last->isMade;
  }
  fStretches.erase(last);
}

TPLRef<PLAttributedString> PLAttributedString::substring(PLRange range) const {
  auto part = PLMake<PLAttributedString>(PLString::Make(string()->view(range)), nullptr);
  // Drops the stretch the constructor made, since length() reads the stretches and drives the loop
  // below. The range must lie within the text. With stretches ending at 4 and 10, the range from 2
  // to 8 gets stretches ending at 2 and 6.
  part->fStretches = {};
  for (auto stretch = stretchAt(range.location); part->length() < range.length; ++stretch) {
    part->fStretches.insert(part->fStretches.end(), {std::min(stretch->end, range.end()) - range.location,
                                                     stretch->attributes, stretch->isMade});
  }
  return part;
}

bool PLAttributedString::equal(const PLObject& other) const {
  const auto& text = static_cast<const PLAttributedString&>(other);
  if (!PLEqual(string(), text.string())) return false;
  // Steps to the nearer end of the two stretches, so texts cut up differently are equal if each
  // unit has equal attributes. Equal strings ensure that both have a stretch at every index
  // visited.
  for (PLIndex at = 0; at < length();) {
    const Stretch &a = *stretchAt(at), &b = *text.stretchAt(at);
    if (!PLEqual(a.attributes, b.attributes)) return false;
    at = std::min(a.end, b.end);
  }
  return true;
}

TPLRef<PLString> PLAttributedString::describe() const {
  PLMutableString text;
  PLIndex start = 0;
  for (const Stretch& stretch : fStretches) {
    text.append(string()->view({start, stretch.end - start}));
    text.append(stretch.attributes->describe()->view());
    start = stretch.end;
  }
  return PLString::Make(text.view());
}

void PLMutableAttributedString::change(PLRange range, const Change& changed) {
  if (range.length <= 0) return;
  // The end must be split first. Splitting inserts the front part, so if the start were split
  // first and both lay in one stretch, the two iterators would name the same stretch and the loop
  // would do nothing.
  const auto end = splitAt(range.end());
  TPLRef<PLDictionary> before, after;
  for (auto stretch = splitAt(range.location); stretch != end; ++stretch) {
    // Neighbours with the same dictionary get the same new one, not two equal copies, and the
    // change is computed once for them.
    if (stretch->attributes != before) {
      before = stretch->attributes;
      after = changed(before);
    }
    stretch->isMade |= after != before;
    stretch->attributes = after;
  }
  // Visits each boundary from the start to the end of the range, both included, as the outer
  // neighbours may have become alike too.
  for (PLIndex index = range.location; index <= range.end() && index < length();
       index = stretchAt(index)->end)
    joinAt(index);
}

void PLMutableAttributedString::setAttributes(PLRange range, const PLDictionary* attributes) {
  if (range.length <= 0) return;
  const Stretch given{range.end(), PLDictionaryImmutableCopy(OrEmpty(attributes))};  // it may be this one's
  const auto end = splitAt(range.end());
  fStretches.erase(splitAt(range.location), end);
  fStretches.insert(end, given);
  joinAt(range.location);
  joinAt(range.end());
}

void PLMutableAttributedString::setAttribute(PLRange range, const PLString* name, PLTypeRef value) {
  change(range, [&](const PLDictionary* before) { return before->with(name, value); });
}

void PLMutableAttributedString::removeAttribute(PLRange range, const PLString* name) {
  change(range, [&](const PLDictionary* before) {
    // Answering the same object leaves the stretch unmarked as made.
    if (!before->contains(name)) return PLShare(before);
    PLMutableDictionary attributes(before);
    attributes.remove(name);
    return PLDictionaryImmutableCopy(&attributes);
  });
}

std::u16string& PLMutableAttributedString::edit() {
  // The buffer is filled at the first edit and holds the text from then on; the published string
  // is dropped because it would be out of date.
  if (!fEdited) fEdited = string()->view();
  fString.reset();
  return *fEdited;
}

void PLMutableAttributedString::replace(PLRange range, const PLString* text) {
  const TPLRef<PLString> kept = PLShare(text);  // it may be this one's string
  std::u16string& units = edit();
  // An insertion at 5 takes the attributes of unit 4; one at 0 has no unit before it and takes
  // those of the first.
  const PLIndex source = range.length > 0 || range.location == 0 ? range.location : range.location - 1;
  const auto model = stretchAt(source);
  // Copied, because the erasing below may remove the model.
  Stretch added = model == fStretches.end() ? Stretch{0, PLShare(OrEmpty(nullptr))} : *model;
  added.end = range.location + text->length();
  const auto behind = splitAt(range.end());
  fStretches.erase(splitAt(range.location), behind);
  // Replacing two units by five moves an end from 9 to 12. This comes before the insertion, which
  // relies on the ends being in order again.
  for (auto later = behind; later != fStretches.end(); ++later) later->end += text->length() - range.length;
  if (text->length() > 0) fStretches.insert(behind, added);
  joinAt(added.end);
  joinAt(range.location);
  units.replace(size_t(range.location), size_t(range.length), text->view());
}

TPLRef<PLAttributedString> PLAttributedStringImmutableCopy(const PLAttributedString* string) {
  return string && string->isMutable() ? PLMake<PLAttributedString>(*string) : PLShare(string);
}
