/*
 * Checks the decoder of compressed emoji images against records made in the test. Record lays out
 * the planes for a chosen width, predictors and residuals, Sample holds a fixed record with
 * translucent pixels, and Decoded runs the decoder and returns the pixel bytes to compare with
 * hex. The damage tests change Sample at known offsets.
 */
#include <gtest/gtest.h>

#include "fonts/images/EmojiCompression.h"
#include "support/Bytes.h"

namespace {

std::string LittleEndian(size_t value, int width) {
  std::string bytes;
  for (int i = 0; i < width; ++i) bytes += char(value >> 8 * i);
  return bytes;
}

// An opaque image with a predictor for each row and residuals Y, Co, Cg for each pixel.
std::string Record(size_t width, const std::string& predictors, const std::vector<int>& residuals) {
  std::string low, high;
  for (const int residual : residuals) {
    // The sign goes into the lowest bit and the magnitude above it. So -3 becomes 7, and 130
    // becomes 260, which is 4 in the low plane and 1 in the high plane.
    const int code = std::abs(residual) << 1 | (residual < 0);
    low += char(code);
    high += char(code >> 8);
  }
  const std::string planes = std::string(width * predictors.size(), '\xFF') + predictors + low + high;
  return "emj1" + FromHex("000101a1") + LittleEndian(width, 2) + LittleEndian(predictors.size(), 2) +
         LittleEndian(high.size(), 4) + "bvx-" + LittleEndian(planes.size(), 4) + planes + "bvx$";
}

std::string Decoded(const std::string& record, EmojiAlpha alpha = EmojiAlpha::Premultiplied) {
  EmojiPixelSize size;
  std::vector<uint8_t> pixels(1 << 14);
  pixels.resize(emoji_compression_decode(SpanOf(record), pixels, alpha, nullptr, size));
  return {pixels.begin(), pixels.end()};
}

// 2 x 2, predicted from the left and by the average, with runs in the high plane and translucent pixels.
std::string Sample() {
  return FromHex(
      "656d6a31000102a102000200020000006276782d1e000000ff80ff000204c8070ac80000650000000203290100000000000000"
      "00000062767824");
}

TEST(EmojiCompression, UndoesColourTransformAndPremultiplies) {
  // Halving towards zero gives these bytes: 100 - 2 = 98, 98 + 5 = 103 (67), 98 + 1 = 99 (63) and
  // 99 - 3 = 96 (60).
  EXPECT_EQ(Decoded(Record(1, {0}, {100, -3, 5})), FromHex("636760ff"));
  EXPECT_EQ(Decoded(Sample()), FromHex("636760ff6466628031352eff00000000"));
  EXPECT_EQ(Decoded(Sample(), EmojiAlpha::Straight).substr(4, 4), FromHex("c7cbc480"));
}

TEST(EmojiCompression, PredictsRows) {
  // The row above is 10, 200, 199 and the residuals are 1, 2, 3. Predictor 4 rounds its average
  // up: 11 and 200 give 106, plus 2 is 108. For 9 the row above comes back without the residuals.
  const struct {
    char predictor;
    std::vector<int> greys;
  } cases[] = {{0, {1, 2, 3}},      {1, {11, 202, 205}}, {2, {1, 3, 6}},
               {3, {11, 202, 202}}, {4, {11, 108, 157}}, {9, {10, 200, 199}}};
  for (const auto& [predictor, greys] : cases) {
    const std::string pixels =
        Decoded(Record(3, {0, predictor}, {10, 0, 0, 200, 0, 0, 199, 0, 0, 1, 0, 0, 2, 0, 0, 3, 0, 0}));
    ASSERT_EQ(pixels.size(), 24u);
    for (size_t x = 0; x < 3; ++x)
      EXPECT_EQ(uint8_t(pixels[12 + 4 * x]), greys[x]) << int(predictor) << " at " << x;
  }
}

TEST(EmojiCompression, ReadsLongRunLengthStreams) {
  std::vector<int> residuals(3 * 1400);
  residuals[0] = 130;
  EXPECT_EQ(Decoded(Record(1400, {2}, residuals)).substr(4 * 1399), FromHex("828282ff"));
}

TEST(EmojiCompression, GivesNoImageForDamagedRecords) {
  ASSERT_TRUE(DecodeCompressedEmoji(SpanOf(Sample())));
  // The offsets follow the header that Record writes: width at 8, height at 10, stream length at
  // 12. A length of 13 exceeds the plane of 2 x 2 x 3 = 12 bytes.
  const struct {
    size_t offset;
    const char *bytes, *what;
  } cases[] = {
      {3, "32", "magic"},          {5, "02", "version"},          {6, "03", "format"},
      {8, "ffffffff", "huge"},     {8, "03", "planes too short"}, {12, "00", "no run-length stream"},
      {12, "01", "it ends early"}, {12, "03", "it goes on"},      {12, "0d", "it is longer than its plane"}};
  for (const auto& [offset, bytes, what] : cases) {
    const std::string change = FromHex(bytes);
    EXPECT_FALSE(DecodeCompressedEmoji(SpanOf(Sample().replace(offset, change.size(), change)))) << what;
  }
  ForEachDamagedCopy(Sample(), 2000,
                     [](const std::string& record) { DecodeCompressedEmoji(SpanOf(record)); });
}

}  // namespace
