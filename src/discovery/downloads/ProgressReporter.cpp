#include "discovery/downloads/ProgressReporter.h"

#include <exception>

#include "platform/plinth/PLLog.h"
#include "platform/system/SerialQueue.h"

PL_STRING_CONSTANT(kQLFontDescriptorMatchingSourceDescriptor, "QLFontDescriptorMatchingSourceDescriptor");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingDescriptors, "QLFontDescriptorMatchingDescriptors");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingResult, "QLFontDescriptorMatchingResult");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingPercentage, "QLFontDescriptorMatchingPercentage");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingCurrentAssetSize, "QLFontDescriptorMatchingCurrentAssetSize");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingTotalDownloadedSize,
                   "QLFontDescriptorMatchingTotalDownloadedSize");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingTotalAssetSize, "QLFontDescriptorMatchingTotalAssetSize");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingError, "QLFontDescriptorMatchingError");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingCancelDownloadHandler,
                   "QLFontDescriptorMatchingCancelDownloadHandler");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingTotalAssetCount, "QLFontDescriptorMatchingTotalAssetCount");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingProcessedAssetCount,
                   "QLFontDescriptorMatchingProcessedAssetCount");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingEstimatedSecondsRemaining,
                   "QLFontDescriptorMatchingEstimatedSecondsRemaining");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingLocalizedDescription,
                   "QLFontDescriptorMatchingLocalizedDescription");
PL_STRING_CONSTANT(kQLFontDescriptorMatchingLocalizedFamilyName,
                   "QLFontDescriptorMatchingLocalizedFamilyName");

void ProgressReporter::set(const PLString* key, PLTypeRef value) {
  if (value) {
    fProgressParams->set(key, value);
  } else {
    fProgressParams->remove(key);
  }
}

void ProgressReporter::remove(std::initializer_list<const PLString*> keys) {
  for (const PLString* key : keys) fProgressParams->remove(key);
}

bool ProgressReporter::callProgressCallback(QLFontDescriptorMatchingState state) const {
  static auto& queue = *new SerialQueue("kestrelhq.Quillet.progressCallback");
  bool goOn = true;
  try {
    if (fHandler) queue.sync([&] { goOn = fHandler(state, fProgressParams); });
  } catch (const std::exception& exception) {
    PLLog(PLLogLevel::Error,
          "Quillet: exception caught while executing progress block. (state = %d, %@) Exception: %s",
          int(state), fProgressParams.get(), exception.what());
  }
  return goOn;
}

bool ProgressReporter::reportError(const PLError* error) {
  set(kQLFontDescriptorMatchingError, error);
  const bool goOn = callProgressCallback(kQLFontDescriptorMatchingDidFailWithError);
  remove({kQLFontDescriptorMatchingError});
  return goOn;
}

void QLFontDescriptorCallCancelDownloadHandler(PLTypeRef handler) {
  if (const auto* own = PLCast<CancelDownloadHandler>(handler)) own->cancel();
}
