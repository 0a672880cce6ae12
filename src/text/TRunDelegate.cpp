#include "text/TRunDelegate.h"

#include <cmath>

TRunDelegate::TRunDelegate(PLTypeRef value) {
  if (const auto* delegate = PLCast<QLRunDelegate>(value)) *this = delegate->object;
}

static double FiniteMeasure(double measure) { return std::isfinite(measure) ? measure : 0; }

double TRunDelegate::GetAscent() const {
  return callbacks.getAscent ? FiniteMeasure(callbacks.getAscent(refCon)) : 0;
}

double TRunDelegate::GetDescent() const {
  return callbacks.getDescent ? FiniteMeasure(callbacks.getDescent(refCon)) : 0;
}

double TRunDelegate::GetWidth(double position) const {
  if (callbacks.version == 2)
    return callbacks.getWidthAt ? FiniteMeasure(callbacks.getWidthAt(refCon, position)) : 0;
  return callbacks.getWidth ? FiniteMeasure(callbacks.getWidth(refCon)) : 0;
}

bool TRunDelegate::operator==(const TRunDelegate& other) const {
  const QLRunDelegateCallbacks &a = callbacks, &b = other.callbacks;
  return refCon == other.refCon && a.version == b.version && a.dealloc == b.dealloc &&
         a.getAscent == b.getAscent && a.getDescent == b.getDescent &&
         (a.version == 2 ? a.getWidthAt == b.getWidthAt : a.getWidth == b.getWidth);
}

void QLRunDelegate::willDestroy() {
  if (object.callbacks.dealloc) object.callbacks.dealloc(object.refCon);
}

std::shared_ptr<const QLRunMetricsHandlers> QLRunMetricsDelegate::Handlers() const {
  const std::lock_guard lock(fLock);
  return fHandlers;
}

// The old ones go outside the lock: they may own objects of the client's.
void QLRunMetricsDelegate::SetHandlers(const QLRunMetricsHandlers& handlers) const {
  auto other = std::make_shared<const QLRunMetricsHandlers>(handlers);
  const std::lock_guard lock(fLock);
  fHandlers.swap(other);
}

// --- Public functions

PLTypeID QLRunDelegateGetTypeID() { return QLRunDelegate::kType.identifier(); }

QLRunDelegateRef QLRunDelegateCreate(const QLRunDelegateCallbacks* callbacks, void* refCon) {
  if (!callbacks || callbacks->version < 0 || callbacks->version > 2) return nullptr;
  return TPLBase_NEW<QLRunDelegate>(*callbacks, refCon).detach();
}

void* QLRunDelegateGetRefCon(QLRunDelegateRef delegate) { return TRunDelegate(delegate).refCon; }

PLTypeID QLRunMetricsDelegateGetTypeID() { return QLRunMetricsDelegate::kType.identifier(); }

QLRunMetricsDelegateRef QLRunMetricsDelegateCreate(const QLRunMetricsHandlers& handlers) {
  return PLMake<QLRunMetricsDelegate>(handlers).detach();
}

void QLRunMetricsDelegateCopyHandlers(QLRunMetricsDelegateRef delegate, QLRunMetricsHandlers* handlers) {
  if (handlers) *handlers = delegate ? *delegate->Handlers() : QLRunMetricsHandlers();
}

void QLRunMetricsDelegateSetHandlers(QLRunMetricsDelegateRef delegate, const QLRunMetricsHandlers& handlers) {
  if (delegate) delegate->SetHandlers(handlers);
}
