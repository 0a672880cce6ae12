// Values that every archive may hold, although a property list has no form of its own for them: URLs, sets,
// character sets, dictionaries whose keys are no texts, and the null placeholder.
#pragma once

#include "platform/bedrock/KXArchivedClass.h"

const KXArchivedClass* KXValueClassOfType(const PLType& type);  // null for other types
const KXArchivedClass* KXValueClassNamed(std::string_view name);
