/*
 * Turns bytes into Base64 text and back, three bytes to four digits, through a 24-bit group. The
 * encoder pads the last group with equals signs. The decoder looks digits up in a table built at
 * compile time and answers nullopt for malformed text, while empty text gives an empty vector.
 */
#include "platform/plinth/Base64.h"

#include <array>
#include <cstdint>

namespace {

constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Indexed by any byte value; -1 marks the characters that are no digits.
constexpr auto kValues = [] {
  std::array<int8_t, 256> values;
  values.fill(-1);
  for (size_t i = 0; i < kDigits.size(); ++i) values[uint8_t(kDigits[i])] = int8_t(i);
  return values;
}();

}  // namespace

std::string EncodeBase64(std::span<const std::byte> bytes) {
  std::string text;
  text.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    const size_t count = std::min<size_t>(3, bytes.size() - i);
    uint32_t group = 0;
    for (size_t j = 0; j < 3; ++j) group = group << 8 | (j < count ? uint32_t(bytes[i + j]) : 0);
    // A group of count bytes needs count + 1 digits, and padding fills the rest. The single byte
    // 0x4D gives T, Q and two equals signs.
    for (size_t j = 0; j < 4; ++j) text += j <= count ? kDigits[group >> (18 - 6 * j) & 63] : '=';
  }
  return text;
}

std::optional<std::vector<std::byte>> DecodeBase64(std::string_view text) {
  std::vector<std::byte> bytes;
  bytes.reserve(text.size() / 4 * 3);
  uint32_t group = 0;
  size_t digits = 0, padding = 0;
  for (const char character : text) {
    if (character == ' ' || character == '\t' || character == '\n' || character == '\r') continue;
    if (character == '=') {
      ++padding;
      continue;
    }
    const int8_t value = kValues[uint8_t(character)];
    // A digit after padding is refused, so padding can only end the text.
    if (value < 0 || padding) return std::nullopt;
    group = group << 6 | uint32_t(value);
    if (++digits % 4 == 0) {
      for (int shift : {16, 8, 0}) bytes.push_back(std::byte(group >> shift));
      group = 0;
    }
  }
  // After this check, one padding sign means three digits are left over, two mean two, and none
  // means the last group was complete.
  if ((digits + padding) % 4 != 0 || padding > 2) return std::nullopt;
  // Moves the leftover digits to where a full group has them. T and Q are 19 and 16, so the group
  // is 1232; shifted by 12 it is 0x4D0000, whose top byte is 0x4D.
  if (padding) group <<= 6 * padding;
  if (padding == 1) bytes.insert(bytes.end(), {std::byte(group >> 16), std::byte(group >> 8)});
  if (padding == 2) bytes.push_back(std::byte(group >> 16));
  return bytes;
}
