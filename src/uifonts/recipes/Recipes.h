// The recipes, by the kind of family.
#pragma once

#include <optional>

#include "uifonts/recipes/SpliceRequest.h"
#include "uifonts/recipes/SpliceWriter.h"

SpliceWriter WriteTextStyleSplice(const SpliceRequest& request);
SpliceWriter WriteDesignSplice(const SpliceRequest& request);
// None for fonts that are switched off or can't be made.
std::optional<SpliceWriter> WriteFallbackSplice(const SpliceRequest& request);

// --- What recipes for text styles and designs share

// One step bolder for users who want that.
TLocalTrait LegibleIndex(TLocalTrait index, const SpliceRequest& request);
// No lighter than the script of the user's language can be read in.
TLocalTrait WithLeastWeight(TLocalTrait index);
// The default design at the width, which may be null.
TFontInfo ZRFontForWidth(TLocalTrait index, const PLNumber* width);
void AddLegibility(SpliceWriter& splice, const SpliceRequest& request);
