// Keyed archives: objects stored in a property list, each as named values under the name of its class.
#pragma once

#include <span>
#include <string_view>

#include "platform/plinth/PLData.h"
#include "platform/plinth/PLString.h"

// Both raise kKXInvalidArchiveException: the first for an object that nobody knows how to archive, the second
// for damaged archives and for classes that the caller does not expect.
TPLRef<PLData> KXArchive(const PLString* key, PLTypeRef object);
TPLRef<const PLObject> KXUnarchive(
    std::span<const std::byte> archive, const PLString* key,
    std::span<const std::string_view> allowedClasses);  // null without such a key
