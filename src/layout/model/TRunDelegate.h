// The functions that measure what stands in a line in place of text.
#pragma once

#include <quillet/QLRunDelegate.h>

#include "core/TPLBase.h"

struct TRunDelegate {
  QLRunDelegateCallbacks callbacks{};
  void* refCon = nullptr;

  TRunDelegate(const QLRunDelegateCallbacks& callbacks, void* refCon)
      : callbacks(callbacks), refCon(refCon) {}
  explicit TRunDelegate(PLTypeRef value);  // all null for what is no run delegate
};

template <>
struct TPLTraits<TRunDelegate> {
  static constexpr PLType kType{"QLRunDelegate"};
  static constexpr TPLForwards kForwards{};
};
struct QLRunDelegate final : TPLBase<TRunDelegate> {
  using TPLBase::TPLBase;
  void willDestroy() override;
};
