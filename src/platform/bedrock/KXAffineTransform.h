// A transform as an object: programs above this library keep matrices in descriptors in this form.
#pragma once

#include <tracery/DRGeometry.h>

#include <functional>

#include "platform/plinth/PLObject.h"

struct KXAffineTransform final : PLTyped<KXAffineTransform> {
  static constexpr PLType kType{"KXAffineTransform"};

  explicit KXAffineTransform(const DRAffineTransform& transform) : transform(transform) {}
  bool equal(const PLObject& other) const override {
    return transform == static_cast<const KXAffineTransform&>(other).transform;
  }
  uint64_t hash() const override {
    const std::hash<double> hash;
    return hash(transform.a) ^ hash(transform.b) * 3 ^ hash(transform.c) * 5 ^ hash(transform.d) * 7;
  }

  const DRAffineTransform transform;
};
