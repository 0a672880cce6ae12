// Bidi levels by the Unicode Bidirectional Algorithm (UAX #9), for text whose client gives none.
#include <quillet/QLStringAttributes.h>
#include <unicode/ubidi.h>

#include <algorithm>
#include <atomic>

#include "layout/typesetting/TTypesetter.h"
#include "platform/plinth/PLBidi.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLText.h"

namespace {

// Of an attributed string. The paragraphs that were resolved last are kept, since lines follow one another.
class TPLBidiLevelsProvider final : public TBidiLevelsProvider {
 public:
  explicit TPLBidiLevelsProvider(TPLRef<PLAttributedString> text) : fText(std::move(text)) {}

  const uint8_t* GetLevels(PLRange range, QLWritingDirection direction) override {
    return Resolve(range, direction) ? &fLevels[size_t(range.location - fParagraphs.location)] : nullptr;
  }
  QLWritingDirection GetDefaultParagraphDirection(PLIndex index) override {
    if (!Resolve({index, 1}, QLWritingDirection::Natural)) return QLWritingDirection::LeftToRight;
    return QLWritingDirection(fDirections[size_t(index - fParagraphs.location)]);
  }

 private:
  bool Resolve(PLRange range, QLWritingDirection direction) {
    if (range.length <= 0 || !range.isWithin(fText->length())) return false;
    if (range.location >= fParagraphs.location && range.end() <= fParagraphs.end()) return true;
    const auto bounds = PLStringGetParagraphBounds(fText->string(), range);
    fParagraphs = {bounds.start, bounds.end - bounds.start};
    fLevels.resize(size_t(fParagraphs.length));
    fDirections.resize(fLevels.size());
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
      const PLIndex end = std::min(stretch.end(), fParagraphs.end());
      std::fill_n(&fDirections[size_t(at - fParagraphs.location)], end - at, fallback);
    }
  }

  const TPLRef<PLAttributedString> fText;
  PLRange fParagraphs;
  std::vector<uint8_t> fLevels;
  std::vector<int8_t> fDirections;
};

// Of text without attributes. ICU's object is dear to make, so the last one serves again.
class TICUBidiLevelsProvider final : public TBidiLevelsProvider {
 public:
  explicit TICUBidiLevelsProvider(const TCharStream& text)
      : fText(text), fBidi(sRetired.exchange(nullptr, std::memory_order_acquire)) {
    if (!fBidi) fBidi = ubidi_open();
  }
  ~TICUBidiLevelsProvider() override {
    UBiDi* none = nullptr;
    if (!sRetired.compare_exchange_strong(none, fBidi, std::memory_order_release)) ubidi_close(fBidi);
  }

  const uint8_t* GetLevels(PLRange range, QLWritingDirection direction) override {
    if (!Resolve(range, direction)) return nullptr;
    UErrorCode status = U_ZERO_ERROR;
    const UBiDiLevel* const levels = ubidi_getLevels(fBidi, &status);
    return U_SUCCESS(status) ? levels : nullptr;
  }
  QLWritingDirection GetDefaultParagraphDirection(PLIndex index) override {
    const PLRange all{fText.start(), fText.length()};
    if (!all.contains(index) || !Resolve(all, QLWritingDirection::Natural))
      return QLWritingDirection::LeftToRight;
    UBiDiLevel level = 0;
    UErrorCode status = U_ZERO_ERROR;
    ubidi_getParagraph(fBidi, int32_t(index - all.location), nullptr, nullptr, &level, &status);
    return U_SUCCESS(status) && (level & 1) ? QLWritingDirection::RightToLeft
                                            : QLWritingDirection::LeftToRight;
  }

 private:
  bool Resolve(PLRange range, QLWritingDirection direction) {
    if (range.length <= 0 || range.length > INT32_MAX) return false;
    if (range == fRange) return true;
    const char16_t* const units = fText.LazyCopyChars(range, fUnits);
    if (!units) return false;
    const bool isNatural = direction == QLWritingDirection::Natural;
    UErrorCode status = U_ZERO_ERROR;
    ubidi_setPara(fBidi, units, int32_t(range.length), isNatural ? UBIDI_DEFAULT_LTR : UBiDiLevel(direction),
                  nullptr, &status);
    fRange = U_SUCCESS(status) ? range : PLRange();
    return U_SUCCESS(status);
  }

  static constinit inline std::atomic<UBiDi*> sRetired{nullptr};

  const TCharStream& fText;
  TCharStream::Buffer fUnits;  // ICU reads it later, too
  PLRange fRange;
  UBiDi* fBidi;
};

std::shared_ptr<TBidiLevelsProvider> MakeLevelsProvider(const TypesetterContext& context) {
  if (context.bidiOptions & kBidiForcedLevel)
    return std::make_shared<TForcedBidiLevelsProvider>(context.forcedLevel);
  if (auto text = context.text.CopyAttributedString())
    return std::make_shared<TPLBidiLevelsProvider>(std::move(text));
  return std::make_shared<TICUBidiLevelsProvider>(context.text);
}

}  // namespace

std::shared_ptr<TBidiLevelsProvider> TTypesetter::GetLevelsProvider(const TypesetterContext& context) {
  if (!context.levelsSlot) return MakeLevelsProvider(context);
  if (!*context.levelsSlot) *context.levelsSlot = MakeLevelsProvider(context);
  return *context.levelsSlot;
}

// Toolkits of desktops may have a direction of their own; there is none here to ask.
QLWritingDirection GetDefaultWritingDirection() { return QLWritingDirection::Natural; }
