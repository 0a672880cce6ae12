/*
 * Makes a shadow that the caller owns, or null without a colour.
 */
#include "platform/bedrock/KXShadow.h"

KXShadowRef KXShadowCreate(DRSize offset, DRFloat blurRadius, DRColorRef color) {
  return color ? PLMake<KXShadow>(offset, blurRadius, PLShare(color)).detach() : nullptr;
}
