// The progress handler of one request, and the dictionary that it is shown. Threads take turns in using it.
#pragma once

#include <quillet/QLFontDownloads.h>

#include "platform/plinth/PLError.h"
#include "platform/plinth/PLNumber.h"

class ProgressReporter {
 public:
  explicit ProgressReporter(QLFontDescriptorProgressHandler handler) : fHandler(std::move(handler)) {}

  void set(const PLString* key, PLTypeRef value);  // null removes the key
  void setCount(const PLString* key, int64_t count) { set(key, PLNumber::Make(count)); }
  void remove(std::initializer_list<const PLString*> keys);

  // The handler's answer: whether to go on.
  bool callProgressCallback(QLFontDescriptorMatchingState state) const;
  bool reportError(const PLError* error);

 private:
  const QLFontDescriptorProgressHandler fHandler;
  const TPLRef<PLMutableDictionary> fProgressParams = PLMake<PLMutableDictionary>();
};

// The value of kQLFontDescriptorMatchingCancelDownloadHandler.
struct CancelDownloadHandler final : PLTyped<CancelDownloadHandler> {
  static constexpr PLType kType{"QLCancelDownloadHandler"};
  explicit CancelDownloadHandler(std::function<void()> cancel) : cancel(std::move(cancel)) {}

  const std::function<void()> cancel;
};
