// The order in which fonts are listed.
#pragma once

#include "discovery/TDescriptorSource.h"

struct DescriptorOrder {
  bool localized = false;    // compare names in the user's language
  bool precedence = true;    // families one after the other, the interface's first and hidden ones last
  bool regularFirst = true;  // before lighter weights
};
// By the fonts' width, weight, slant and kind of design. What doesn't decide here falls to their names.
int CompareLocalizedDescriptorsByTraitsAndPrecedence(PLTypeRef a, PLTypeRef b, DescriptorOrder order);

int CompareDescriptorsByTraitsAndPrecedence(PLTypeRef a, PLTypeRef b, void* context);
// For members of one family: regular before bold, upright before italic.
int CompareDescriptorsByTraitsAndPrecedenceForSingleFamily(PLTypeRef a, PLTypeRef b, void* context);
// The same order for fonts that all belong to one family.
PLComparison WithinFamily(PLComparison compare);

// Without a function the array itself. Null for null.
TPLRef<PLArray> CreateSortedArray(const PLArray* descriptors, PLComparison compare);

// Each face once, at each variation: the first of those that are alike in the default order. The function
// orders what stays.
TPLRef<PLArray> CreateDescriptorArrayFilteringDuplicates(const PLArray* descriptors, PLComparison compare);
