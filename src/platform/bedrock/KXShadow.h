// The shadow of a text, as attributes have it.
#pragma once

#include <quillet/QLStringAttributes.h>

#include "platform/tracery/DRShadow.h"

struct KXShadow final : PLTyped<KXShadow> {
  static constexpr PLType kType{"KXShadow"};

  KXShadow(DRSize offset, DRFloat blurRadius, TPLRef<DRColor> color)
      : shadowOffset(offset), shadowBlurRadius(blurRadius), shadowColor(std::move(color)) {}

  const DRSize shadowOffset;
  const DRFloat shadowBlurRadius;
  const TPLRef<DRColor> shadowColor;
};
