// What the registry answers for each property key.
#pragma once

#include "platform/faceledger/KnownFace.h"

// Null when there is nothing to say: most fonts tell their traits and languages themselves.
TPLRef<const PLObject> PropertyOf(const KnownFace& known, const PLString* key);
