// A face and what the registry says of it.
#pragma once

#include "platform/faceledger/Face.h"
#include "platform/faceledger/FaceLedger.h"

struct KnownFace {
  const Face* face;
  uint32_t scopes;  // XTScope
  bool isEnabled;
  bool isUserInstalled;
  const Face* variable;  // whose named instances it stands for too: itself or a namesake; null for none
};

// What a query leaves out, by its scopes and XTOptions.
struct FaceFilter {
  uint32_t scopes = kXTScopeAll;
  uint32_t options = 0;

  bool admits(const KnownFace& known) const {
    return (known.scopes & scopes) && (known.isEnabled || (options & kXTDisabledToo)) &&
           !((options & kXTNoHiddenFonts) && known.face->isHidden());
  }
};
