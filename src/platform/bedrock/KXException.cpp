/*
 * Raises a failed condition as an exception after logging it. The default argument caller is
 * evaluated where KXRequire is called, so the log names the function that made the check.
 */
#include "platform/bedrock/KXException.h"

#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLLog.h"

PL_STRING_CONSTANT(kKXInternalInconsistencyException, "KXInternalInconsistencyException");
PL_STRING_CONSTANT(kKXInvalidArchiveException, "KXInvalidArchiveException");

void KXRequire(bool satisfied, const char* condition, std::source_location caller) {
  if (satisfied) return;
  const TPLRef<PLString> reason = PLFormat("Invalid parameter not satisfying: %s", condition);
  PLLog(PLLogLevel::Error, "%s: %@", caller.function_name(), reason.get());
  throw KXException{PLShare(kKXInternalInconsistencyException), reason};
}
