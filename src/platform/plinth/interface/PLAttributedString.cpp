/*
 * Offers attributed strings as plain functions over references whose real type is checked with
 * PLCast before use. A call that fails its checks returns null, 0 or false. The functions that
 * create detach their result, which leaves the caller to release it. Both functions that change a
 * text first ask Changeable, so a refused call leaves the text as it was.
 */
#include "platform/plinth/PLAttributedString.h"

#include <plinth/PLAttributedString.h>
#include <plinth/PLContainers.h>

namespace {

// The text when it can change and the range lies inside it, else null.
PLMutableAttributedString* Changeable(PLMutableAttributedStringRef text, PLRange range) {
  // The reference's static type proves nothing, so the object is cast to the common class and
  // asked whether it is mutable before the static_cast relies on it.
  const auto* found = PLCast<PLAttributedString>(text);
  return found && found->isMutable() && range.isWithin(found->length())
             ? static_cast<PLMutableAttributedString*>(text)
             : nullptr;
}

}  // namespace

PLTypeID PLAttributedStringGetTypeID() { return PLAttributedString::kType.identifier(); }

// Only the string decides whether anything is made; attributes that fail their cast do not stop
// it.
PLAttributedStringRef PLAttributedStringCreate(PLStringRef string, PLDictionaryRef attributes) {
  return PLCast<PLString>(string)
             ? PLMake<PLAttributedString>(string, PLCast<PLDictionary>(attributes)).detach()
             : nullptr;
}

PLMutableAttributedStringRef PLAttributedStringCreateMutable(PLStringRef string, PLDictionaryRef attributes) {
  if (!PLCast<PLString>(string)) return nullptr;
  return PLMake<PLMutableAttributedString>(string, PLCast<PLDictionary>(attributes)).detach();
}

// The source may be mutable or not, as both pass this cast.
PLMutableAttributedStringRef PLAttributedStringCreateMutableCopy(PLAttributedStringRef text) {
  return PLCast<PLAttributedString>(text) ? PLMake<PLMutableAttributedString>(*text).detach() : nullptr;
}

PLStringRef PLAttributedStringGetString(PLAttributedStringRef text) {
  return PLCast<PLAttributedString>(text) ? text->string() : nullptr;
}

PLIndex PLAttributedStringGetLength(PLAttributedStringRef text) {
  return PLCast<PLAttributedString>(text) ? text->length() : 0;
}

PLDictionaryRef PLAttributedStringGetAttributes(PLAttributedStringRef text, PLIndex index, PLRange* stretch) {
  // Cleared first, so that a failed call does not leave an old range with the caller.
  if (stretch) *stretch = {};
  // An index equal to the length is outside, since no character stands there.
  const bool isInside = PLCast<PLAttributedString>(text) && index >= 0 && index < text->length();
  return isInside ? text->attributesAt(index, stretch) : nullptr;
}

PLTypeRef PLAttributedStringGetAttribute(PLAttributedStringRef text, PLIndex index, PLStringRef name) {
  // There may be no dictionary here; PLDictionaryGetValue casts it before reading and then returns
  // null.
  return PLDictionaryGetValue(PLAttributedStringGetAttributes(text, index, nullptr), name);
}

bool PLAttributedStringSetAttribute(PLMutableAttributedStringRef text, PLRange range, PLStringRef name,
                                    PLTypeRef value) {
  PLMutableAttributedString* changeable = Changeable(text, range);
  if (!changeable || !PLCast<PLString>(name)) return false;
  // A null value removes the attribute. True means that the arguments were accepted, not that the
  // attribute was there before.
  if (value) {
    changeable->setAttribute(range, name, value);
  } else {
    changeable->removeAttribute(range, name);
  }
  return true;
}

bool PLAttributedStringReplace(PLMutableAttributedStringRef text, PLRange range, PLStringRef string) {
  PLMutableAttributedString* changeable = Changeable(text, range);
  if (!changeable || !PLCast<PLString>(string)) return false;
  changeable->replace(range, string);
  return true;
}
