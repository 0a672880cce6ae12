/*
 * Keeps a client's callbacks together with its refCon in one object, and passes the refCon to the
 * client's dealloc when that object goes.
 */
#include "layout/model/TRunDelegate.h"

TRunDelegate::TRunDelegate(PLTypeRef value) {
  if (const auto* delegate = PLCast<QLRunDelegate>(value)) *this = delegate->object;
}

void QLRunDelegate::willDestroy() {
  if (object.callbacks.dealloc) object.callbacks.dealloc(object.refCon);
}

// --- Public functions

PLTypeID QLRunDelegateGetTypeID() { return QLRunDelegate::kType.identifier(); }

QLRunDelegateRef QLRunDelegateCreate(const QLRunDelegateCallbacks* callbacks, void* refCon) {
  // Versions 0 to 2 pass; 3 or -1 gives null.
  if (!callbacks || callbacks->version < 0 || callbacks->version > 2) return nullptr;
  return TPLBase_NEW<QLRunDelegate>(*callbacks, refCon).detach();
}

void* QLRunDelegateGetRefCon(QLRunDelegateRef delegate) { return TRunDelegate(delegate).refCon; }
