#include "platform/plinth/PLAttributedString.h"

#include <algorithm>

#include "platform/plinth/PLFormat.h"

namespace {

const PLDictionary* OrEmpty(const PLDictionary* attributes) {
  static const PLDictionary& empty = *PLDictionary::Make({}).detach();
  return attributes ? attributes : &empty;
}

bool MayShare(const PLDictionary& a, const PLDictionary& b) {
  return a.equal(b) && std::ranges::none_of(a.entries(), [](const PLDictionary::Entry& entry) {
           return entry.value && entry.value->type().isForWholeStretch;
         });
}

}  // namespace

PLAttributedString::PLAttributedString(const PLString* string, const PLDictionary* attributes) {
  const PLIndex length = fString.publish(PLStringImmutableCopy(string ? string : PLSTR("")))->length();
  if (length > 0) fStretches.push_back({length, PLDictionaryImmutableCopy(OrEmpty(attributes))});
}

PLAttributedString::PLAttributedString(const PLAttributedString& other)
    : PLTyped(other), fStretches(other.fStretches) {
  fString.publish(PLShare(other.string()));
}

size_t PLAttributedString::stretchAt(PLIndex index) const {
  const auto after = std::upper_bound(fStretches.begin(), fStretches.end(), index,
                                      [](PLIndex i, const Stretch& stretch) { return i < stretch.end; });
  return size_t(after - fStretches.begin());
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
  fStretches.insert(fStretches.begin() + PLIndex(found), {index, fStretches[found].attributes});
  return found + 1;
}

TPLRef<PLAttributedString> PLAttributedString::substring(PLRange range) const {
  auto part = PLMake<PLAttributedString>(PLString::Make(string()->view(range)), nullptr);
  part->fStretches.clear();
  for (PLIndex at = range.location; at < range.end();) {
    const Stretch& stretch = fStretches[stretchAt(at)];
    at = std::min(stretch.end, range.end());
    part->fStretches.push_back({at - range.location, stretch.attributes});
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
  for (const Stretch& stretch : fStretches) {
    text.append(string()->view({start, stretch.end - start}));
    text.append(stretch.attributes->describe()->view());
    start = stretch.end;
  }
  return PLString::Make(text.view());
}

void PLMutableAttributedString::change(PLRange range, const Change& changed) {
  if (range.length <= 0) return;
  splitAt(range.end());
  TPLRef<PLDictionary> before, after;  // stretches that share a dictionary go on sharing one
  for (size_t i = splitAt(range.location); i < fStretches.size() && fStretches[i].end <= range.end(); ++i) {
    if (fStretches[i].attributes != before) {
      before = fStretches[i].attributes;
      after = changed(before);
    }
    fStretches[i].attributes = after;
  }
}

// Text is laid out as before when a change is taken back: stretches that are alike then share a dictionary.
void PLMutableAttributedString::changeAndJoin(PLRange range, const Change& changed) {
  const PLDictionary* const next = attributesAt(range.end());
  TPLRef<PLDictionary> last = PLShare(attributesAt(range.location - 1));
  change(range, [&](const PLDictionary* before) {
    const TPLRef<PLDictionary> after = changed(before);
    const bool isNew = after != before;
    if (isNew && MayShare(*after, *last)) return last;
    return last = isNew && MayShare(*after, *next) ? PLShare(next) : after;
  });
}

void PLMutableAttributedString::setAttributes(PLRange range, const PLDictionary* attributes) {
  const TPLRef<PLDictionary> copy = PLDictionaryImmutableCopy(OrEmpty(attributes));
  change(range, [&](const PLDictionary*) { return copy; });
}

void PLMutableAttributedString::setAttribute(PLRange range, const PLString* name, PLTypeRef value) {
  changeAndJoin(range, [&](const PLDictionary* before) {
    PLMutableDictionary attributes(before);
    attributes.set(name, value);
    return PLDictionaryImmutableCopy(&attributes);
  });
}

void PLMutableAttributedString::removeAttribute(PLRange range, const PLString* name) {
  changeAndJoin(range, [&](const PLDictionary* before) {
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
  const auto removedEnd = fStretches.begin() + PLIndex(last + fStretches.size() - count);
  auto at = fStretches.erase(fStretches.begin() + PLIndex(first), removedEnd);
  const PLIndex growth = text->length() - range.length;
  for (auto later = at; later != fStretches.end(); ++later) later->end += growth;
  if (at != fStretches.begin() && at[-1].attributes == attributes) {
    at[-1].end += text->length();
  } else if (text->length() > 0) {
    fStretches.insert(at, {range.location + text->length(), attributes});
  }
  units.replace(size_t(range.location), size_t(range.length), text->view());
}

void PLMutableAttributedString::append(const PLAttributedString& text) {
  const PLMutableAttributedString copy(text);  // the text may be this one
  const PLIndex start = length();
  edit() += copy.string()->view();
  for (const Stretch& stretch : copy.fStretches)
    fStretches.push_back({start + stretch.end, stretch.attributes});
}

TPLRef<PLAttributedString> PLAttributedStringImmutableCopy(const PLAttributedString* string) {
  return string && string->isMutable() ? PLMake<PLAttributedString>(*string) : PLShare(string);
}
