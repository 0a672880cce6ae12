/*
 * Wraps file contents together with a preferred name in one immutable object. Creation needs both
 * parts and hands the caller an owning reference, while the getters return borrowed pointers that
 * the wrapper keeps for itself, or null for a null wrapper.
 */
#include <plinth/KXFileWrapper.h>

#include "platform/plinth/PLData.h"
#include "platform/plinth/PLString.h"

struct KXFileWrapper final : PLTyped<KXFileWrapper> {
  static constexpr PLType kType{"KXFileWrapper"};

  KXFileWrapper(const PLString* name, const PLData* data)
      : preferredFilename(PLStringImmutableCopy(name)), contents(data) {}

  const TPLRef<PLString> preferredFilename;
  const TPLRef<PLData> contents;
};

KXFileWrapperRef KXFileWrapperCreate(PLStringRef preferredFilename, PLDataRef contents) {
  return preferredFilename && contents ? PLMake<KXFileWrapper>(preferredFilename, contents).detach()
                                       : nullptr;
}

PLStringRef KXFileWrapperGetPreferredFilename(KXFileWrapperRef file) {
  return file ? file->preferredFilename.get() : nullptr;
}

PLDataRef KXFileWrapperGetContents(KXFileWrapperRef file) { return file ? file->contents.get() : nullptr; }
