#include "core/ChunkedUText.h"

#include <algorithm>

#include "platform/plinth/PLUnicode.h"

// ICU reads through a window of units that are copied into the UText's own extra memory, so pairs whose
// halves the client keeps apart stand together. No window begins or ends inside a pair.
namespace {

constexpr int64_t kWindow = 32;

const TCharStream& StreamOf(const UText* text) { return *static_cast<const TCharStream*>(text->context); }

bool IsInsidePair(const TCharStream& stream, int64_t index) {
  PLIndex count;
  const char16_t* const low = stream.GetChars(index, count);
  const char16_t* const high = stream.GetChars(index - 1, count);
  return low && high && PLIsLowSurrogate(*low) && PLIsHighSurrogate(*high);
}

int64_t ToPairStart(const TCharStream& stream, int64_t index) { return index - IsInsidePair(stream, index); }

void ShowWindow(UText* text, int64_t first, int64_t last) {
  auto* const units = static_cast<char16_t*>(text->pExtra);
  StreamOf(text).CopyChars({first, last - first}, units);
  text->chunkContents = units;
  text->chunkLength = text->nativeIndexingLimit = int32_t(last - first);
  text->chunkNativeStart = first;
  text->chunkNativeLimit = last;
}

void ShowWindowFrom(UText* text, int64_t index) {
  const TCharStream& stream = StreamOf(text);
  const int64_t first = ToPairStart(stream, index);
  ShowWindow(text, first, ToPairStart(stream, std::min<int64_t>(first + kWindow, stream.length())));
}

void ShowWindowUpTo(UText* text, int64_t index) {
  const TCharStream& stream = StreamOf(text);
  const int64_t last = index + IsInsidePair(stream, index);
  const int64_t first = std::max<int64_t>(last - kWindow, 0);
  ShowWindow(text, first + IsInsidePair(stream, first), last);
}

int64_t NativeLength(UText* text) { return StreamOf(text).length(); }

// Goes to the index and says whether there is text after it, or before it when going backwards.
UBool Access(UText* text, int64_t index, UBool forward) {
  const int64_t length = NativeLength(text);
  index = std::clamp<int64_t>(index, 0, length);
  const bool hasText = forward ? index < length : index > 0;
  const bool readForward = forward == hasText;  // at the text's end there is only the other side to show
  const bool isShown = readForward ? index >= text->chunkNativeStart && index < text->chunkNativeLimit
                                   : index > text->chunkNativeStart && index <= text->chunkNativeLimit;
  if (!isShown) readForward ? ShowWindowFrom(text, index) : ShowWindowUpTo(text, index);
  text->chunkOffset = int32_t(index - text->chunkNativeStart);
  return hasText;
}

int32_t Extract(UText* text, int64_t start, int64_t limit, char16_t* buffer, int32_t capacity, UErrorCode* status) {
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
  const int64_t first = ToPairStart(stream, std::min<int64_t>(start, stream.length()));
  const int64_t last = ToPairStart(stream, std::min<int64_t>(limit, stream.length()));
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
  text = utext_setup(text, kWindow * sizeof(char16_t), &status);
  if (U_FAILURE(status)) return nullptr;
  text->pFuncs = &kFunctions;
  text->context = &stream;
  return text;
}
