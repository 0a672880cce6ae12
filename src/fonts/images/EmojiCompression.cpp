/*
 * Turns packed emoji records into rows of BGRA pixels. A record has a header with the pixel size,
 * then the length of a run-length stream, then LZFSE data that unpacks into four planes: alpha,
 * one predictor per row, low bytes and high bits. After the high plane is expanded, each row goes
 * through residuals, prediction from its neighbours and colour conversion, and serves as the row
 * above for the next. DecodeCompressedEmoji runs the decoder twice, first for the size and then
 * for the pixels, and lends it scratch memory that is reused between images.
 */
#include "fonts/images/EmojiCompression.h"

#include <atomic>
#include <cstdlib>
#include <new>

#include "platform/pixelmill/ImageCodecs.h"
#include "platform/squeeze/ByteStreams.h"
#include "platform/squeeze/Squeeze.h"

namespace {

constexpr uint32_t kEmojiMagic = 0x316A6D65;  // "emj1"
constexpr uint16_t kEmojiVersion = 0x0100, kEmojiFormats[] = {0xA101, 0xA102};
constexpr size_t kChannels = 3;  // Y, Co, Cg
// Streams up to this length are copied into the scratch memory; longer ones get an allocation of
// their own.
constexpr size_t kShortRunLengthStream = 4096;

enum class RastraError {
  None = 0,
  AllocationFailure = -21771,
  InvalidParameter = -21773,
  InternalError = -21776
};
// The values are the bytes of the predictor plane, so their order belongs to the format.
enum class RowPredictor : uint8_t { None, Gradient, Left, Up, Average };

// Null instead of an exception when memory is short. The elements are not initialised.
template <class T>
std::unique_ptr<T[]> TryToAllocate(size_t count) {
  return std::unique_ptr<T[]>(new (std::nothrow) T[count]);
}

// The memory of one decoding, in the order of the alignment that its parts need.
struct EmojiScratch {
  // Seven bytes a pixel, for alpha, three low and three high, and a predictor byte a row: 160 by
  // 160 pixels need (7 * 160 + 1) * 160 = 179360 bytes.
  static size_t PlanesSize(EmojiPixelSize size) {
    return ((1 + 2 * kChannels) * size.width + 1) * size.height;
  }
  static size_t Size(EmojiPixelSize size) {
    return squeeze_decode_scratch_size(SqueezeAlgorithm::LZFSE) +
           3 * kChannels * size.width * sizeof(int16_t) + kShortRunLengthStream + PlanesSize(size);
  }

  // The memory must have Size(size) bytes. The four planes follow each other without gaps, in the
  // order of the unpacked data, because one call fills them all from alpha onward.
  EmojiScratch(std::byte* memory, EmojiPixelSize size) : ofLZFSE(memory) {
    const size_t pixels = size.width * size.height, rowSamples = kChannels * size.width;
    previousRow = reinterpret_cast<int16_t*>(memory + squeeze_decode_scratch_size(SqueezeAlgorithm::LZFSE));
    row = previousRow + rowSamples;
    residuals = row + rowSamples;
    shortStream = reinterpret_cast<uint8_t*>(residuals + rowSamples);
    alpha = shortStream + kShortRunLengthStream;
    predictors = alpha + pixels;
    low = predictors + size.height;
    high = low + kChannels * pixels;
  }

  void* ofLZFSE;
  int16_t *previousRow, *row, *residuals;
  uint8_t* shortStream;
  uint8_t *alpha, *predictors, *low, *high;  // the planes, as LZFSE unpacks them
};

// The plane begins with its own run-length stream: each byte skips some zeros and writes two bits. The last
// one writes the plane's last.
RastraError ExpandHighPlane(std::span<uint8_t> plane, size_t streamLength, uint8_t* shortStream) {
  if (streamLength > plane.size()) return RastraError::InternalError;
  const bool isLong = streamLength > kShortRunLengthStream;
  const auto longStream = isLong ? TryToAllocate<uint8_t>(streamLength) : nullptr;
  uint8_t* const stream = isLong ? longStream.get() : shortStream;
  if (!stream) return RastraError::AllocationFailure;
  // The stream lies at the start of the very plane that it describes, so it is moved away before
  // the plane is cleared.
  std::copy_n(plane.begin(), streamLength, stream);
  std::ranges::fill(plane, 0);
  size_t position = 0;
  for (const uint8_t code : std::span(stream, streamLength)) {
    // Code 13 skips three zeros and writes 1. Code 252 skips 63 and writes 0, so a longer run of
    // zeros is a chain of such codes.
    position += code >> 2;
    if (position >= plane.size()) return RastraError::InternalError;
    plane[position++] = code & 3;
  }
  // A stream that stops early is an error, even if only zeros would remain.
  return position == plane.size() ? RastraError::None : RastraError::InternalError;
}

void GetResiduals(const uint8_t* low, const uint8_t* high, int16_t* residuals, size_t count) {
  for (size_t i = 0; i < count; ++i) {
    // The lowest bit is the sign and the rest the magnitude, to which the high bits add from 128
    // upward: high 1 and low 5 give -130. With two high bits the range is -511 to 511.
    const int magnitude = high[i] << 7 | low[i] >> 1;
    residuals[i] = int16_t(low[i] & 1 ? -magnitude : magnitude);
  }
}

void ReconstructRow(RowPredictor predictor, const int16_t* residuals, const int16_t* up, int16_t* row,
                    size_t count) {
  // A predictor byte beyond the known ones repeats the row above and ignores the residuals.
  if (predictor > RowPredictor::Average) return void(std::copy_n(up, count, row));
  const auto add = [&](size_t first, size_t end, const auto& prediction) {
    for (size_t i = first; i < end; ++i) row[i] = int16_t(prediction(i) + residuals[i]);
  };
  const auto zero = [](size_t) { return 0; };
  const auto above = [&](size_t i) { return up[i]; };
  // Reads what this call has just written, so samples must be filled from left to right. The first
  // pixel has no left neighbour, which is why each predictor that uses this treats the first three
  // samples apart.
  const auto left = [&](size_t i) { return row[i - kChannels]; };
  switch (predictor) {
    case RowPredictor::None:
      return add(0, count, zero);
    case RowPredictor::Up:
      return add(0, count, above);
    case RowPredictor::Left:
      add(0, kChannels, zero);
      return add(kChannels, count, left);
    case RowPredictor::Average:
      add(0, kChannels, above);
      // The division truncates toward zero, which a shift would not: -2 and -2 average to -1.
      return add(kChannels, count, [&](size_t i) { return (left(i) + above(i) + 1) / 2; });
    case RowPredictor::Gradient:
      add(0, kChannels, above);
      for (size_t y = kChannels; y < count; y += kChannels) {  // luma chooses for all three channels
        // Measures the distance from the pixel above and to the left. With 10 there, 50 above and
        // 12 to the left, the changes are 40 and 2, so the row above predicts better. Equal
        // changes choose the left.
        const auto change = [&](int16_t luma) { return std::abs(int16_t(luma - up[y - kChannels])); };
        change(above(y)) > change(left(y)) ? add(y, y + kChannels, above) : add(y, y + kChannels, left);
      }
  }
}

// The inverse of YCoCg-R, but that halves are truncated toward zero.
void ConvertRow(const int16_t* samples, const uint8_t* alphas, size_t width, EmojiAlpha kind, uint8_t* bgra) {
  for (size_t x = 0; x < width; ++x, samples += kChannels, bgra += 4) {
    const int y = samples[0], co = samples[1], cg = samples[2], alpha = alphas[x];
    const auto written = [&](int color) {
      // Divides by 255 with rounding, without a division: colour 200 at alpha 128 gives 25728,
      // then (25728 + 100) >> 8 = 100.
      const int product = color * alpha + 128;
      return uint8_t(kind == EmojiAlpha::Straight ? color : (product + (product >> 8 & 0xFF)) >> 8);
    };
    // For Y 100, Co 20 and Cg -10, between is 105, blue 95, green 95 and red 115. Red needs blue,
    // and green needs between, so this order is fixed.
    const int between = y - cg / 2, blue = between - co / 2;
    bgra[0] = written(blue);
    bgra[1] = written(cg + between);
    bgra[2] = written(blue + co);
    bgra[3] = uint8_t(alpha);
  }
}

RastraError RastraCompressionDecode_BGRA8888(std::span<const std::byte> payload, uint8_t* pixels,
                                             EmojiPixelSize size, EmojiAlpha alpha, std::byte* memory) {
  if (!pixels || !memory) return RastraError::InvalidParameter;
  LittleEndianReader input(payload);
  const size_t streamLength = input.read<uint32_t>(), rowSamples = kChannels * size.width;
  // An empty image has no planes to unpack, and is accepted only if its stream is empty too.
  if (size.width == 0 || size.height == 0)
    return streamLength ? RastraError::InternalError : RastraError::None;

  EmojiScratch scratch(memory, size);
  const auto planes = std::as_writable_bytes(std::span(scratch.alpha, EmojiScratch::PlanesSize(size)));
  if (squeeze_decode_buffer(planes, input.rest(), scratch.ofLZFSE, SqueezeAlgorithm::LZFSE) != planes.size())
    return RastraError::InternalError;
  const RastraError error =
      ExpandHighPlane({scratch.high, rowSamples * size.height}, streamLength, scratch.shortStream);
  if (error != RastraError::None) return error;

  // The first row has zeros above it, so there Up gives the same as None.
  std::fill_n(scratch.previousRow, rowSamples, 0);
  for (size_t y = 0; y < size.height; ++y) {
    GetResiduals(scratch.low + y * rowSamples, scratch.high + y * rowSamples, scratch.residuals, rowSamples);
    ReconstructRow(RowPredictor(scratch.predictors[y]), scratch.residuals, scratch.previousRow, scratch.row,
                   rowSamples);
    ConvertRow(scratch.row, scratch.alpha + y * size.width, size.width, alpha, pixels + 4 * y * size.width);
    // Only the pointers change places: the finished row becomes the one above, and the older one
    // is overwritten next.
    std::swap(scratch.row, scratch.previousRow);
  }
  return RastraError::None;
}

// Scratch memory for the largest strike of the emoji font, which one decoding hands on to the next.
class SharedEmojiScratch {
 public:
  // Every block has the same capacity, so whoever takes the spare can use it. The exchange leaves
  // null behind, so two threads can't get the same block; the second allocates.
  explicit SharedEmojiScratch(EmojiPixelSize size) {
    const size_t capacity = EmojiScratch::Size({160, 160});
    if (EmojiScratch::Size(size) > capacity) return;
    fMemory.reset(sSpare.exchange(nullptr));
    if (!fMemory) fMemory = TryToAllocate<std::byte>(capacity);
  }
  ~SharedEmojiScratch() {
    // One spare is kept at most. If another decoding has put its block back meanwhile, that one is
    // freed here.
    if (fMemory) delete[] sSpare.exchange(fMemory.release());
  }
  std::byte* get() const { return fMemory.get(); }  // null for larger images

 private:
  static inline constinit std::atomic<std::byte*> sSpare = nullptr;
  std::unique_ptr<std::byte[]> fMemory;
};

}  // namespace

size_t emoji_compression_decode(std::span<const std::byte> record, std::span<uint8_t> output,
                                EmojiAlpha alpha, std::byte* scratch, EmojiPixelSize& size) {
  LittleEndianReader header(record);
  if (header.read<uint32_t>() != kEmojiMagic || header.read<uint16_t>() != kEmojiVersion) return 0;
  // The initialisers run in the order written, which is the order of the fields in the header.
  const uint16_t format = header.read<uint16_t>(), width = header.read<uint16_t>(),
                 height = header.read<uint16_t>();
  if (header.failed()) return 0;
  size = {width, height};
  const size_t length = 4 * size.width * size.height;
  // The format is not checked yet, so a record may tell its size here and still be refused when it
  // is decoded.
  if (!output.data()) return length;
  if (length > output.size() || std::ranges::count(kEmojiFormats, format) == 0) return 0;
  // If this allocation fails, the decoder gets null and reports an invalid parameter, which ends
  // as 0 like other errors.
  const auto own = scratch ? nullptr : TryToAllocate<std::byte>(EmojiScratch::Size(size));
  const RastraError error = RastraCompressionDecode_BGRA8888(header.rest(), output.data(), size, alpha,
                                                             scratch ? scratch : own.get());
  return error == RastraError::None ? length : 0;
}

TPLRef<DRImage> DecodeCompressedEmoji(std::span<const std::byte> record) {
  EmojiPixelSize size;
  const size_t length = emoji_compression_decode(record, {}, EmojiAlpha::Premultiplied, nullptr, size);
  const auto width = PLIndex(size.width), height = PLIndex(size.height);
  // The size is judged against the record's length before memory is taken for the pixels. After a
  // bad header the size is still 0 by 0, and the second decoding then answers 0, so no image is
  // made.
  auto pixels =
      DRImageIsSizeToDecode(width, height, record.size()) ? TryToAllocate<uint8_t>(length) : nullptr;
  if (!pixels) return nullptr;
  const SharedEmojiScratch scratch(size);
  if (!emoji_compression_decode(record, {pixels.get(), length}, EmojiAlpha::Premultiplied, scratch.get(),
                                size))
    return nullptr;
  return DRImage::Make(width, height, 4 * width, std::move(pixels));
}
