// A handler for each attribute key, which parses its value into TAttributes.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "text/TAttributes.h"

// Attributes that need a font wait until all were read.
struct AttributeHandlerContext {
  TAttributes& attributes;
  // The text, where it is known: one attribute depends on the characters that have it.
  const TCharStream* stream = nullptr;
  PLRange range{};

  const QLFont* font = nullptr;  // that of the text, if it names one
  std::vector<std::function<void(TAttributes&)>> fontEdits{};
  std::optional<uint8_t> ligatures{};
};

void ApplyAttributeHandlers(const PLDictionary& dictionary, AttributeHandlerContext& context);
// Only the attributes that take effect through the font, for a set that got another one.
void ApplyFontAttributeHandlers(const PLDictionary& dictionary, AttributeHandlerContext& context);
