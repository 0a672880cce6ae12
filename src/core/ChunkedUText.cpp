#include "core/ChunkedUText.h"

#include <algorithm>

#include "platform/plinth/PLUnicode.h"

// ICU reads through a window of units that are copied into the UText's own extra memory, so pairs whose
// halves the client keeps apart stand together. The borders of windows are fixed places of the text:
// looking for the second half of a pair, ICU goes to the next window and back, and expects to find the
// same one.
namespace {

constexpr int64_t kWindow = 32;
constexpr int64_t kMostMoved = 8;  // a border goes back from among surrogates, but not for ever

const TCharStream& StreamOf(const UText* text) { return *static_cast<const TCharStream*>(text->context); }

char16_t UnitAt(const TCharStream& stream, int64_t index) {
  PLIndex count;
  const char16_t* const unit = stream.GetChars(index, count);
  return unit ? *unit : 0;
}

bool IsInsidePair(const TCharStream& stream, int64_t index) {
  return PLIsLowSurrogate(UnitAt(stream, index)) && PLIsHighSurrogate(UnitAt(stream, index - 1));
}

// ICU takes half a pair at a window's edge for the end of the text, so neither half may stand there.
int64_t WindowBorder(const TCharStream& stream, int64_t number) {
  int64_t index = number * kWindow;
  if (index >= stream.length()) return stream.length();
  const int64_t least = std::max<int64_t>(index - kMostMoved, 0);
  while (index > least &&
         (PLIsLowSurrogate(UnitAt(stream, index)) || PLIsHighSurrogate(UnitAt(stream, index - 1)))) {
    --index;
  }
  return index;
}

void ShowWindowWith(UText* text, int64_t unit) {
  const TCharStream& stream = StreamOf(text);
  int64_t number = unit / kWindow;
  if (unit >= WindowBorder(stream, number + 1)) ++number;
  const int64_t first = WindowBorder(stream, number), last = WindowBorder(stream, number + 1);

  auto* const units = static_cast<char16_t*>(text->pExtra);
  stream.CopyChars({first, last - first}, units);
  text->chunkContents = units;
  text->chunkLength = text->nativeIndexingLimit = int32_t(last - first);
  text->chunkNativeStart = first;
  text->chunkNativeLimit = last;
}

int64_t NativeLength(UText* text) { return StreamOf(text).length(); }

// Goes to the index and says whether there is text after it, or before it when going backwards.
UBool Access(UText* text, int64_t index, UBool forward) {
  const int64_t length = NativeLength(text);
  index = std::clamp<int64_t>(index, 0, length);
  const bool hasText = forward ? index < length : index > 0;
  const int64_t unit = bool(forward) == hasText ? index : index - 1;  // at an end, the last one there is
  if (unit < text->chunkNativeStart || unit >= text->chunkNativeLimit) ShowWindowWith(text, unit);
  text->chunkOffset = int32_t(index - text->chunkNativeStart);
  return hasText;
}

int32_t Extract(UText* text, int64_t start, int64_t limit, char16_t* buffer, int32_t capacity,
                UErrorCode* status) {
  if (U_FAILURE(*status)) return 0;
  if (capacity < 0 || (!buffer && capacity > 0)) {
    *status = U_ILLEGAL_ARGUMENT_ERROR;
    return 0;
  }
  if (start < 0 || start > limit || limit - start > INT32_MAX) {
    *status = U_INDEX_OUTOFBOUNDS_ERROR;
    return 0;
  }
  const TCharStream& stream = StreamOf(text);
  const auto toCharacter = [&](int64_t index) {
    index = std::min<int64_t>(index, stream.length());
    return index - IsInsidePair(stream, index);
  };
  const int64_t first = toCharacter(start), last = toCharacter(limit);
  const auto length = int32_t(last - first);
  stream.CopyChars({first, std::min(length, capacity)}, buffer);
  Access(text, last, true);
  if (length < capacity) {
    buffer[length] = 0;
  } else {
    *status = length == capacity ? U_STRING_NOT_TERMINATED_WARNING : U_BUFFER_OVERFLOW_ERROR;
  }
  return length;
}

UText* Clone(UText* copy, const UText* text, UBool deep, UErrorCode* status) {
  if (U_FAILURE(*status)) return nullptr;
  if (deep) {
    *status = U_UNSUPPORTED_ERROR;
    return nullptr;
  }
  copy = OpenChunkedUText(copy, StreamOf(text));
  if (!copy) {
    *status = U_MEMORY_ALLOCATION_ERROR;
    return nullptr;
  }
  copy->chunkNativeStart = copy->chunkNativeLimit = utext_getNativeIndex(text);
  return copy;
}

constexpr UTextFuncs kFunctions = {
    .tableSize = sizeof(UTextFuncs),
    .reserved1 = 0,
    .reserved2 = 0,
    .reserved3 = 0,
    .clone = Clone,
    .nativeLength = NativeLength,
    .access = Access,
    .extract = Extract,
    .replace = nullptr,
    .copy = nullptr,
    .mapOffsetToNative = nullptr,
    .mapNativeIndexToUTF16 = nullptr,
    .close = nullptr,
    .spare1 = nullptr,
    .spare2 = nullptr,
    .spare3 = nullptr,
};

}  // namespace

UText* OpenChunkedUText(UText* text, const TCharStream& stream) {
  UErrorCode status = U_ZERO_ERROR;
  text = utext_setup(text, (kWindow + kMostMoved) * sizeof(char16_t), &status);
  if (U_FAILURE(status)) return nullptr;
  text->pFuncs = &kFunctions;
  text->context = &stream;
  return text;
}
