// The platter of encapsulated text, as attributes have it.
#pragma once

#include <quillet/QLTextEncapsulation.h>

#include "platform/tracery/DRColor.h"

struct KXTextEncapsulation final : PLTyped<KXTextEncapsulation> {
  static constexpr PLType kType{"KXTextEncapsulation"};

  explicit KXTextEncapsulation(const KXTextEncapsulationProperties& properties)
      : properties(properties), fColor(properties.color) {}

  static void RegisterArchivedClass();  // before archives are read; making an object does it too

  const KXTextEncapsulationProperties properties;

 private:
  const TPLRef<const DRColor> fColor;  // keeps that of the properties
};
