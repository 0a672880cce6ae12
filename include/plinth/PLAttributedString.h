// Text whose stretches have attributes: a font, a colour, a paragraph style.
#pragma once

#include <plinth/PLBase.h>

using PLMutableAttributedStringRef = struct PLAttributedString*;

extern "C" {
PL_EXPORT PLTypeID PLAttributedStringGetTypeID();

// The attributes hold for the whole text; null means none.
PL_EXPORT PLAttributedStringRef PLAttributedStringCreate(PLStringRef string, PLDictionaryRef attributes);
PL_EXPORT PLMutableAttributedStringRef PLAttributedStringCreateMutable(PLStringRef string,
                                                                       PLDictionaryRef attributes);
PL_EXPORT PLMutableAttributedStringRef PLAttributedStringCreateMutableCopy(PLAttributedStringRef text);

// The string and the attributes are lent until the text changes.
PL_EXPORT PLStringRef PLAttributedStringGetString(PLAttributedStringRef text);
PL_EXPORT PLIndex PLAttributedStringGetLength(PLAttributedStringRef text);
// The attributes at an index, and the stretch that shares them.
PL_EXPORT PLDictionaryRef PLAttributedStringGetAttributes(PLAttributedStringRef text, PLIndex index,
                                                          PLRange* stretch = nullptr);
PL_EXPORT PLTypeRef PLAttributedStringGetAttribute(PLAttributedStringRef text, PLIndex index,
                                                   PLStringRef name);

// These answer false, and change nothing, when the text cannot change or the range is not inside it.
PL_EXPORT bool PLAttributedStringSetAttribute(PLMutableAttributedStringRef text, PLRange range,
                                              PLStringRef name,
                                              PLTypeRef value);  // null removes the attribute
// The new text takes the attributes of the first replaced character, or else of the one before the range, or
// at the start of the one behind it. An empty text has none to give.
PL_EXPORT bool PLAttributedStringReplace(PLMutableAttributedStringRef text, PLRange range,
                                         PLStringRef string);
}
