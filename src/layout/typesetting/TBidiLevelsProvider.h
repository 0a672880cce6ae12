// The sources of a text's bidi embedding levels.
#pragma once

#include <quillet/QLParagraphStyle.h>

#include <memory>
#include <optional>
#include <vector>

#include "core/TCharStream.h"

struct TypesetterContext;

class TBidiLevelsProvider {
 public:
  virtual ~TBidiLevelsProvider() = default;

  // A level for each unit of the range, good until the next call; null when all are 0.
  virtual const uint8_t* GetLevels(PLRange range, QLWritingDirection direction) = 0;
  // Of the paragraph that holds the index.
  virtual QLWritingDirection GetDefaultParagraphDirection(PLIndex index) = 0;
};

// Levels that a client gave for a whole text, which begins at the base index.
class TCallbackBidiLevelsProvider final : public TBidiLevelsProvider {
 public:
  TCallbackBidiLevelsProvider(PLRange text, const uint8_t* levels,
                              std::optional<QLWritingDirection> direction)
      : fBase(text.location), fDirection(direction.value_or(QLWritingDirection::LeftToRight)) {
    if (levels) fLevels.assign(levels, levels + text.length);
  }

  const uint8_t* GetLevels(PLRange range, QLWritingDirection) override {
    const PLRange asked{range.location - fBase, range.length};
    return asked.isWithin(PLIndex(fLevels.size())) && asked.length ? fLevels.data() + asked.location
                                                                   : nullptr;
  }
  QLWritingDirection GetDefaultParagraphDirection(PLIndex) override { return fDirection; }

 private:
  const PLIndex fBase;
  const QLWritingDirection fDirection;
  std::vector<uint8_t> fLevels;
};

// The same level for every character.
class TForcedBidiLevelsProvider final : public TBidiLevelsProvider {
 public:
  explicit TForcedBidiLevelsProvider(int8_t level) : fLevel(uint8_t(level)) {}

  const uint8_t* GetLevels(PLRange range, QLWritingDirection) override {
    fLevels.assign(size_t(range.length), fLevel);
    return fLevels.data();
  }
  QLWritingDirection GetDefaultParagraphDirection(PLIndex) override {
    return fLevel & 1 ? QLWritingDirection::RightToLeft : QLWritingDirection::LeftToRight;
  }

 private:
  const uint8_t fLevel;
  std::vector<uint8_t> fLevels;
};

// The base direction of paragraphs that have none themselves. Natural when nobody set one.
QLWritingDirection GetDefaultWritingDirection();
