// Word lists of languages: the known Urdu sequences.
#pragma once

#include <functional>
#include <vector>

#include "platform/plinth/PLString.h"

// Words in the range that are Urdu and not Arabic, one after another. None are known until some are set.
void WWEnumerateKnownUrduSequencesInString(const PLString* string, PLRange range,
                                           const std::function<void(PLRange sequence, bool* stop)>& visit);
void WWSetKnownUrduSequences(std::vector<std::u16string> sequences);
