// How a collection's observers hear of its changes.
#pragma once

#include <functional>
#include <initializer_list>

#include "fontdiscovery/collections/TCollection.h"

// Makes the change between its announcements, which nest: "matchingDescriptors" opens first and closes last.
void ChangeCollection(const QLCollection& collection, std::initializer_list<const PLString*> properties,
                      const std::function<void(TCollection&)>& change);

// Takes over the query and the exclusions. Named collections follow their files so, even immutable ones.
void ReplaceDescriptorsFromCollection(const QLCollection& collection, const QLCollection& source);
