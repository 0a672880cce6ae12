/*
 * Makes text effects that the caller owns, or null when the drawing function is empty.
 */
#include "platform/bedrock/KXTextEffects.h"

KXTextEffectsRef KXTextEffectsCreate(const KXGlyphDrawing& draw) {
  return draw ? PLMake<KXTextEffects>(draw).detach() : nullptr;
}
