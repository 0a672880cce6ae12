// The font manager's errors for fonts that could not be registered.
#pragma once

#include <vector>

#include "discovery/FontRegistration.h"
#include "platform/faceledger/FaceLedger.h"

TPLRef<PLError> InvalidArgument();

// One error for all files that failed for the same reason, in the user's language.
TPLRef<PLArray> GroupedErrors(const std::vector<XTFailure>& failures, FontAction action);

// The same errors about descriptors in place of their files; null when an error does not tell its files.
TPLRef<PLArray> ErrorsAboutDescriptors(const PLArray& errors, const PLDictionary& descriptorsByURL);
TPLRef<PLError> DescriptorsWithoutFile(const PLArray* descriptors, FontAction action);

// A font in memory: the object itself stands in the error.
TPLRef<PLError> CannotChange(const DRFont* font, FontAction action);
TPLRef<PLError> CannotChange(const PLData* data, FontAction action);

TPLRef<PLError> NoSuchAssets(const PLArray* names);
