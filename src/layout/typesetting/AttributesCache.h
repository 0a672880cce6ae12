// The attributes of the last dictionary that the calling thread laid out text with. Text after text mostly
// has the same ones.
#pragma once

#include <cstdint>
#include <memory>

struct PLDictionary;
class TAttributes;

// Null when it had another dictionary.
std::shared_ptr<const TAttributes> GetCachedAttributes(const PLDictionary* dictionary);
void CacheAttributes(const PLDictionary* dictionary, std::shared_ptr<const TAttributes> attributes);

void PurgeAttributesCache();  // of the calling thread, when fonts or the appearance have changed
