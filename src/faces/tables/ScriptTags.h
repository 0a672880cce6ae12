// Ten scripts have several OpenType tags, one for each shaping model: Devanagari has 'deva', 'dev2' and
// 'dev3'.
#pragma once

#include <cstdint>

namespace OTL {

// The first tag that the script had, whichever of its tags this is. Other tags stay as they are.
uint32_t OldestScriptTag(uint32_t tag);

constexpr bool IsVersionedScriptTag(uint32_t tag) { return (tag & 0xFF) >= '2' && (tag & 0xFF) <= '9'; }

}  // namespace OTL
