// 'emjc', the lossless image format of the colour emoji font: YCoCg-R samples, predicted row by row, their
// residuals split into low bytes and sparse high bits, and all of it packed with LZFSE.
#pragma once

#include <span>

#include "platform/tracery/DRImage.h"

// Null when the record is damaged, or of a size that is not to be decoded.
TPLRef<DRImage> DecodeCompressedEmoji(std::span<const std::byte> record);

struct EmojiPixelSize {
  size_t width = 0, height = 0;
};
enum class EmojiAlpha { Straight, Premultiplied };

// Writes blue, green, red and alpha bytes and answers their number, 0 when it fails. Without an output only
// the header is read. The scratch memory, which may be null, is large enough for an image of this size.
size_t emoji_compression_decode(std::span<const std::byte> record, std::span<uint8_t> output,
                                EmojiAlpha alpha, std::byte* scratch, EmojiPixelSize& size);
