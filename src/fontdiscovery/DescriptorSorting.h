// The order in which fonts are listed.
#pragma once

#include "platform/plinth/PLObject.h"

int CompareDescriptorsByTraitsAndPrecedence(PLTypeRef a, PLTypeRef b, void* context);
// For members of one family: regular before bold, upright before italic.
int CompareDescriptorsByTraitsAndPrecedenceForSingleFamily(PLTypeRef a, PLTypeRef b, void* context);
