// Bidi levels by the Unicode Bidirectional Algorithm (UAX #9), for text whose client gives none.
#include <quillet/QLStringAttributes.h>

#include <algorithm>

#include "layout/typesetting/TTypesetter.h"
#include "platform/plinth/PLBidi.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLText.h"

namespace {

// The paragraphs that were resolved last are kept, since lines follow one another.
class TPLBidiLevelsProvider final : public TBidiLevelsProvider {
 public:
  explicit TPLBidiLevelsProvider(TPLRef<PLAttributedString> text) : fText(std::move(text)) {}

  // The pointer leads into fLevels, so it holds only until a call that resolves other paragraphs
  // refills the vector. With paragraphs kept from 10 on, a range at 14 gets the address of entry
  // 4.
  const uint8_t* GetLevels(PLRange range, QLWritingDirection direction) override {
    return Resolve(range, direction) ? &fLevels[size_t(range.location - fParagraphs.location)] : nullptr;
  }
  QLWritingDirection GetDefaultParagraphDirection(PLIndex index) override {
    if (!Resolve({index, 1}, QLWritingDirection::Natural)) return QLWritingDirection::LeftToRight;
    return QLWritingDirection(fDirections[size_t(index - fParagraphs.location)]);
  }

 private:
  // An empty range or one outside the text fails before anything is changed, so the kept
  // paragraphs survive it.
  bool Resolve(PLRange range, QLWritingDirection direction) {
    if (range.length <= 0 || !range.isWithin(fText->length())) return false;
    // With {10, 20} kept, {25, 5} ends at 30 and is answered from there, while {25, 6} is resolved
    // anew.
    if (range.location >= fParagraphs.location && range.end() <= fParagraphs.end()) return true;
    const auto bounds = PLStringGetParagraphBounds(fText->string(), range);
    fParagraphs = {bounds.start, bounds.end - bounds.start};
    fLevels.resize(size_t(fParagraphs.length));
    fDirections.resize(fLevels.size());
    // Must come before the call below, which is handed fDirections with a fallback for each
    // character already in it.
    if (direction == QLWritingDirection::Natural) FillInFallbacks();
    PLAttributedStringGetBidiLevelsAndResolvedDirections(fText, fParagraphs, int8_t(direction),
                                                         fLevels.data(), fDirections.data());
    return true;
  }

  void FillInFallbacks() {
    PLRange stretch;
    for (PLIndex at = fParagraphs.location; at < fParagraphs.end(); at = stretch.end()) {
      const PLDictionary* const attributes = fText->attributesAt(at, &stretch);
      const auto given = PLIntegerOf(attributes->value(kQLFallbackWritingDirectionAttributeName));
      const auto fallback = int8_t(given ? *given : int8_t(GetDefaultWritingDirection()));
      // A stretch of equal attributes may run on past the paragraphs, and fDirections has no room
      // for that. With paragraphs from 10 to 30 and a stretch from 25 to 40, five entries are
      // filled from entry 15 on.
      const PLIndex end = std::min(stretch.end(), fParagraphs.end());
      std::fill_n(&fDirections[size_t(at - fParagraphs.location)], end - at, fallback);
    }
  }

  const TPLRef<PLAttributedString> fText;
  PLRange fParagraphs;
  std::vector<uint8_t> fLevels;
  std::vector<int8_t> fDirections;
};

// A forced level needs no look at the text, so the string is copied only for the other provider.
std::shared_ptr<TBidiLevelsProvider> MakeLevelsProvider(const TypesetterContext& context) {
  if (context.bidiOptions & kBidiForcedLevel)
    return std::make_shared<TForcedBidiLevelsProvider>(context.forcedLevel);
  return std::make_shared<TPLBidiLevelsProvider>(context.text.CopyAttributedString());
}

}  // namespace

// With a slot, the first call makes the provider and later ones share it, along with the
// paragraphs it has resolved. Without one, each call gets a new provider that starts with nothing
// resolved.
std::shared_ptr<TBidiLevelsProvider> TTypesetter::GetLevelsProvider(const TypesetterContext& context) {
  if (!context.levelsSlot) return MakeLevelsProvider(context);
  if (!*context.levelsSlot) *context.levelsSlot = MakeLevelsProvider(context);
  return *context.levelsSlot;
}

// Toolkits of desktops may have a direction of their own; there is none here to ask.
QLWritingDirection GetDefaultWritingDirection() { return QLWritingDirection::Natural; }
