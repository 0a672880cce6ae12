// A collection as a keyed archive: its attributes, and one list of descriptors in which exclusions are
// marked.
#pragma once

#include "discovery/collections/TCollection.h"

// Null when the collection has a filter and, logged, when an attribute cannot be archived.
TPLRef<PLData> ArchiveCollection(const TCollection& collection, const PLDictionary* furtherAttributes);
// Null when the bytes are damaged or hold something else.
TPLRef<QLCollection> UnarchiveCollection(std::span<const std::byte> archive, Mutability mutability);
