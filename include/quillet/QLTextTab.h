// Tab stops: where text goes on after a tab. They are part of paragraph styles.
#pragma once

#include <plinth/PLBase.h>

using QLTextTabRef = const struct QLTextTab*;

// How a line stands between its margins, and the text behind a tab at its stop.
enum class QLTextAlignment : uint8_t {
  Left = 0,
  Right = 1,
  Center = 2,
  Justified = 3,
  Natural = 4,  // where lines begin in the direction of the paragraph
};

extern "C" {
// An option: the characters (a PLCharacterSet) that stand at the stop, as the point in a column of prices.
// Text without any stands as if one followed.
extern PL_EXPORT const PLStringRef kQLTabColumnTerminatorsAttributeName;

PL_EXPORT PLTypeID QLTextTabGetTypeID();
// The location is in points from the margin. Options may be null.
PL_EXPORT QLTextTabRef QLTextTabCreate(QLTextAlignment alignment, double location, PLDictionaryRef options);
PL_EXPORT QLTextAlignment QLTextTabGetAlignment(QLTextTabRef tab);
PL_EXPORT double QLTextTabGetLocation(QLTextTabRef tab);
PL_EXPORT PLDictionaryRef QLTextTabGetOptions(QLTextTabRef tab);
}
