// Run delegates: a client's callbacks for the ascent, descent and width of an inline object.
#pragma once

#include <quillet/QLRunDelegate.h>
#include <quillet/QLRunMetricsDelegate.h>

#include <memory>
#include <mutex>

#include "core/TPLBase.h"

struct TRunDelegate {
  QLRunDelegateCallbacks callbacks{};
  void* refCon = nullptr;

  TRunDelegate(const QLRunDelegateCallbacks& callbacks, void* refCon)
      : callbacks(callbacks), refCon(refCon) {}
  explicit TRunDelegate(PLTypeRef value);  // all null for what is no run delegate

  // What the functions answer. A measure that is not finite counts as 0.
  double GetAscent() const;
  double GetDescent() const;
  double GetWidth(double position) const;

  bool operator==(const TRunDelegate& other) const;
  uint64_t Hash() const { return reinterpret_cast<uintptr_t>(refCon); }
};

template <>
struct TPLTraits<TRunDelegate> {
  static constexpr PLType kType{"QLRunDelegate", true};
  static constexpr TPLForwards kForwards{.equality = true, .hash = true};
};
struct QLRunDelegate final : TPLBase<TRunDelegate> {
  using TPLBase::TPLBase;
  void willDestroy() override;
};

struct QLRunMetricsDelegate final : PLTyped<QLRunMetricsDelegate> {
  static constexpr PLType kType{"QLRunMetricsDelegate"};

  explicit QLRunMetricsDelegate(const QLRunMetricsHandlers& handlers) { SetHandlers(handlers); }

  std::shared_ptr<const QLRunMetricsHandlers> Handlers() const;
  void SetHandlers(const QLRunMetricsHandlers& handlers) const;

 private:
  mutable std::mutex fLock;
  mutable std::shared_ptr<const QLRunMetricsHandlers> fHandlers;
};
