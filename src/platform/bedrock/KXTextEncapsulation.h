// The platter of encapsulated text, as attributes have it.
#pragma once

#include <quillet/QLTextEncapsulation.h>

#include <mutex>

#include "platform/tracery/DRColor.h"

struct KXTextEncapsulation final : PLTyped<KXTextEncapsulation> {
  static constexpr PLType kType{"KXTextEncapsulation"};

  explicit KXTextEncapsulation(const KXTextEncapsulationProperties& properties) { Set(properties); }

  static void RegisterArchivedClass();  // before archives are read; making an object does it too

  struct Content {
    KXTextEncapsulationProperties properties;
    TPLRef<const DRColor> color;  // keeps that of the properties
  };
  Content Get() const {
    const std::lock_guard lock(fLock);
    return fContent;
  }
  void Set(const KXTextEncapsulationProperties& properties) const {
    const std::lock_guard lock(fLock);
    fContent = {properties, PLShare(properties.color)};
  }

 private:
  mutable std::mutex fLock;
  mutable Content fContent;
};
