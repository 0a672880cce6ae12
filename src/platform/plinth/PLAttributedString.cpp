#include "platform/plinth/PLAttributedString.h"

#include <algorithm>
#include <ranges>

#include "platform/plinth/PLFormat.h"

namespace {

const PLDictionary* OrEmpty(const PLDictionary* attributes) {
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
  if (length > 0) fStretches.insert(0, {length, PLDictionaryImmutableCopy(OrEmpty(attributes))});
}

PLAttributedString::PLAttributedString(const PLAttributedString& other)
    : PLTyped(other), fStretches(other.fStretches) {
  fString.publish(PLShare(other.string()));
}

void PLAttributedString::Stretches::moveGapTo(size_t index) {
  for (; fBefore.size() > index; fBefore.pop_back()) fBehind.push_back(std::move(fBefore.back()));
  for (; fBefore.size() < index; fBehind.pop_back()) fBefore.push_back(std::move(fBehind.back()));
}

void PLAttributedString::Stretches::insert(size_t index, Stretch stretch) {
  moveGapTo(index);
  fBefore.push_back(std::move(stretch));
}

void PLAttributedString::Stretches::erase(size_t first, size_t end) {
  moveGapTo(end);
  fBefore.erase(fBefore.begin() + PLIndex(first), fBefore.end());
}

size_t PLAttributedString::stretchAt(PLIndex index) const {
  const auto all = std::views::iota(size_t(0), fStretches.size());
  const auto endOf = [this](size_t i) { return fStretches[i].end; };
  return size_t(std::ranges::upper_bound(all, index, {}, endOf) - all.begin());
}

const PLDictionary* PLAttributedString::attributesAt(PLIndex index, PLRange* effective) const {
  if (index < 0 || index >= length()) {
    if (effective) *effective = {index, 0};
    return OrEmpty(nullptr);
  }
  const size_t found = stretchAt(index);
  const PLDictionary* attributes = fStretches[found].attributes;
  if (effective) {
    size_t first = found, last = found;
    while (first > 0 && fStretches[first - 1].attributes == attributes) --first;
    while (last + 1 < fStretches.size() && fStretches[last + 1].attributes == attributes) ++last;
    const PLIndex start = first == 0 ? 0 : fStretches[first - 1].end;
    *effective = {start, fStretches[last].end - start};
  }
  return attributes;
}

size_t PLAttributedString::splitAt(PLIndex index) {
  const size_t found = stretchAt(index);
  if (found == fStretches.size() || index == (found == 0 ? 0 : fStretches[found - 1].end)) return found;
  fStretches.insert(found, {index, fStretches[found].attributes});
  return found + 1;
}

TPLRef<PLAttributedString> PLAttributedString::substring(PLRange range) const {
  auto part = PLMake<PLAttributedString>(PLString::Make(string()->view(range)), nullptr);
  part->fStretches = {};
  for (PLIndex at = range.location; at < range.end();) {
    const Stretch& stretch = fStretches[stretchAt(at)];
    at = std::min(stretch.end, range.end());
    part->fStretches.insert(part->fStretches.size(), {at - range.location, stretch.attributes});
  }
  return part;
}

bool PLAttributedString::equal(const PLObject& other) const {
  const auto& text = static_cast<const PLAttributedString&>(other);
  if (!PLEqual(string(), text.string())) return false;
  for (PLIndex at = 0; at < length();) {
    const Stretch& a = fStretches[stretchAt(at)];
    const Stretch& b = text.fStretches[text.stretchAt(at)];
    if (!PLEqual(a.attributes, b.attributes)) return false;
    at = std::min(a.end, b.end);
  }
  return true;
}

TPLRef<PLString> PLAttributedString::describe() const {
  PLMutableString text;
  PLIndex start = 0;
  for (size_t i = 0; i < fStretches.size(); ++i) {
    const Stretch& stretch = fStretches[i];
    text.append(string()->view({start, stretch.end - start}));
    text.append(stretch.attributes->describe()->view());
    start = stretch.end;
  }
  return PLString::Make(text.view());
}

// Text is laid out as before when a change is taken back: a dictionary that is made here gives way to an
// equal one beside it.
void PLMutableAttributedString::change(PLRange range, const Change& changed) {
  if (range.length <= 0) return;
  splitAt(range.end());
  size_t i = splitAt(range.location);
  size_t made = i;  // from here to i stretches share one that was made here
  TPLRef<PLDictionary> before, after, last = i > 0 ? fStretches[i - 1].attributes : PLShare(OrEmpty(nullptr));
  const auto giveWay = [&](const TPLRef<PLDictionary>& kept) {
    if (made == i || !PLAttributesMayBeShared(*kept, *last)) return;
    for (; made < i; ++made) fStretches[made].attributes = kept;
  };
  for (; i < fStretches.size() && fStretches[i].end <= range.end(); ++i) {
    if (fStretches[i].attributes != before) {
      before = fStretches[i].attributes;
      after = changed(before);
    }
    if (after == before) {
      giveWay(after);
      made = i + 1;
    } else if (after == last || PLAttributesMayBeShared(*after, *last)) {
      after = last;
      if (made == i) ++made;
    } else {
      made = i;
    }
    fStretches[i].attributes = last = after;
  }
  if (i < fStretches.size()) giveWay(fStretches[i].attributes);
}

void PLMutableAttributedString::setAttributes(PLRange range, const PLDictionary* attributes) {
  if (range.length <= 0) return;
  const TPLRef<PLDictionary> copy = PLDictionaryImmutableCopy(OrEmpty(attributes));
  splitAt(range.end());
  for (size_t i = splitAt(range.location); i < fStretches.size() && fStretches[i].end <= range.end(); ++i)
    fStretches[i].attributes = copy;
}

void PLMutableAttributedString::setAttribute(PLRange range, const PLString* name, PLTypeRef value) {
  change(range, [&](const PLDictionary* before) {
    PLMutableDictionary attributes(before);
    attributes.set(name, value);
    return PLDictionaryImmutableCopy(&attributes);
  });
}

void PLMutableAttributedString::removeAttribute(PLRange range, const PLString* name) {
  change(range, [&](const PLDictionary* before) {
    if (!before->contains(name)) return PLShare(before);
    PLMutableDictionary attributes(before);
    attributes.remove(name);
    return PLDictionaryImmutableCopy(&attributes);
  });
}

std::u16string& PLMutableAttributedString::edit() {
  if (!fEdited) fEdited = string()->view();
  fString.reset();
  return *fEdited;
}

void PLMutableAttributedString::replace(PLRange range, const PLString* text) {
  const TPLRef<PLString> kept = PLShare(text);  // it may be this one's string
  std::u16string& units = edit();
  const PLIndex source = range.length > 0 || range.location == 0 ? range.location : range.location - 1;
  const TPLRef<PLDictionary> attributes = PLShare(attributesAt(source));
  const size_t last = splitAt(range.end());
  const size_t count = fStretches.size();
  const size_t first = splitAt(range.location);
  fStretches.erase(first, last + fStretches.size() - count);
  const PLIndex growth = text->length() - range.length;
  for (size_t later = first; later < fStretches.size(); ++later) fStretches[later].end += growth;
  if (first > 0 && fStretches[first - 1].attributes == attributes) {
    fStretches[first - 1].end += text->length();
  } else if (text->length() > 0) {
    fStretches.insert(first, {range.location + text->length(), attributes});
  }
  units.replace(size_t(range.location), size_t(range.length), text->view());
}

void PLMutableAttributedString::append(const PLAttributedString& text) {
  const PLMutableAttributedString copy(text);  // the text may be this one
  const PLIndex start = length();
  edit() += copy.string()->view();
  for (size_t i = 0; i < copy.fStretches.size(); ++i)
    fStretches.insert(fStretches.size(), {start + copy.fStretches[i].end, copy.fStretches[i].attributes});
}

TPLRef<PLAttributedString> PLAttributedStringImmutableCopy(const PLAttributedString* string) {
  return string && string->isMutable() ? PLMake<PLAttributedString>(*string) : PLShare(string);
}
