// How a collection's observers hear of its changes.
#pragma once

#include <functional>
#include <initializer_list>

#include "discovery/collections/TCollection.h"

// Makes the change between its announcements, which nest: "matchingDescriptors" opens first and closes last.
void ChangeCollection(const QLCollection& collection, std::initializer_list<const PLString*> properties,
                      const std::function<void(TCollection&)>& change);

// Named collections follow what is stored so, even immutable ones.
void ReplaceFromCollection(const QLCollection& collection, const QLCollection& source);
