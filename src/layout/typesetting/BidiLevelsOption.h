// A client's callback for bidi embedding levels, as an option of typesetters.
#pragma once

#include <quillet/QLTypesetter.h>

#include "layout/typesetting/TBidiLevelsProvider.h"
#include "platform/plinth/PLObject.h"

struct BidiLevelsOption final : PLTyped<BidiLevelsOption> {
  static constexpr PLType kType{"QLBidiLevelsProvider"};

  explicit BidiLevelsOption(const QLBidiLevelsHandler& handler) : fHandler(handler) {}

  // Calls the handler anew each time; no answer is kept here.
  std::shared_ptr<TBidiLevelsProvider> Ask(PLRange text) const {
    // The handler may leave the direction alone; INT8_MIN is then still there and the provider
    // gets no direction. If it writes 1, the provider gets QLWritingDirection(1).
    constexpr int8_t kNotSet = INT8_MIN;
    int8_t direction = kNotSet;
    const uint8_t* const levels = fHandler(text.location, text.length, &direction);
    std::optional<QLWritingDirection> written;
    if (direction != kNotSet) written = QLWritingDirection(direction);
    return std::make_shared<TCallbackBidiLevelsProvider>(text, levels, written);
  }

 private:
  const QLBidiLevelsHandler fHandler;
};
