// Debug descriptions of lines, runs and frames.
#include <quillet/QLLine.h>

#include "frames/TFrame.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/Files.h"

PLDictionaryRef QLCopyDescriptionDictionary(PLTypeRef object, uint32_t options) {
  if (const auto* const line = PLCast<QLLine>(object))
    return line->object.CopyDescriptionDictionary(options).detach();
  if (const auto* const run = PLCast<QLRun>(object))
    return run->run().CopyDescriptionDictionary(options).detach();
  if (const auto* const frame = PLCast<QLFrame>(object))
    return frame->object.CopyDescriptionDictionary(options).detach();
  return nullptr;
}

void QLWriteDescriptionDictionaryToFile(PLTypeRef object, uint32_t options, const char* path) {
  const auto description = PLAdopt(QLCopyDescriptionDictionary(object, options));
  const auto text = description && path ? PLPropertyListWrite(description) : nullptr;
  std::error_code unreported;
  if (text) WriteFile(path, text->bytes(), unreported);
}
