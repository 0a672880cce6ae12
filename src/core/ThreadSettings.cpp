/*
 * Keeps each thread's settings as 64-bit words in its own table, so no lock is needed. Readers
 * decode the word of a slot; the swapping functions store a new word and return the decoded old
 * one, with which a caller can put the setting back. Without a table, reads give the defaults and
 * swaps keep nothing.
 */
#include "core/ThreadSettings.h"

#include <bit>
#include <utility>

#include "core/ThreadSpecificTable.h"

namespace {

constexpr double kDefaultLineBreakEpsilon = 0.0002;
constexpr double kDefaultSize = 12.0;
constexpr double kDefaultLineHeightAdjustment = 0.2;

uint64_t Read(ThreadSpecificKey key) {
  ThreadSpecificTable* const table = GetTable();
  return table ? (*table)[key].value : 0;
}

uint64_t Swap(ThreadSpecificKey key, uint64_t value) {
  ThreadSpecificTable* const table = GetTable();
  // Only the value changes: the slot keeps its NullDestructor, as these words own nothing that
  // must be freed when the thread ends.
  return table ? std::exchange((*table)[key].value, value) : 0;
}

// A word of 0 means the default, so the number 0.0 goes as all ones.
uint64_t Encoded(double value, double byDefault) {
  // Storing 12.0 as the size thus leaves the same word as a slot that was never set.
  if (value == byDefault) return 0;
  const auto word = std::bit_cast<uint64_t>(value);
  return word ? word : ~uint64_t(0);
}

double Decoded(uint64_t word, double byDefault) {
  if (!word) return byDefault;
  // All ones are the bits of a NaN, so no ordinary number is mistaken for the mark of 0.0.
  return ~word ? std::bit_cast<double>(word) : 0.0;
}

// This one is kept as it is: 0.0 reads back as the default, and callers know it so.
double AdjustmentOf(uint64_t word) {
  return word ? std::bit_cast<double>(word) : kDefaultLineHeightAdjustment;
}

}  // namespace

double LineBreakEpsilon() {
  return Decoded(Read(ThreadSpecificKey::LineBreakEpsilon), kDefaultLineBreakEpsilon);
}

double PerThreadSize() { return Decoded(Read(ThreadSpecificKey::PerThreadSize), kDefaultSize); }

double SwapPerThreadSize(double size) {
  return Decoded(Swap(ThreadSpecificKey::PerThreadSize, Encoded(size, kDefaultSize)), kDefaultSize);
}

double DefaultLineHeightAdjustment() {
  return AdjustmentOf(Read(ThreadSpecificKey::DefaultLineHeightAdjustment));
}

QLEmojiPolicy PerThreadEmojiPolicy() { return QLEmojiPolicy(Read(ThreadSpecificKey::EmojiPolicy)); }

double QLFontSwapDefaultSize(double size) { return SwapPerThreadSize(size); }

double QLSwapLineBreakEpsilon(double epsilon) {
  const uint64_t word = Encoded(epsilon, kDefaultLineBreakEpsilon);
  return Decoded(Swap(ThreadSpecificKey::LineBreakEpsilon, word), kDefaultLineBreakEpsilon);
}

double QLFontSwapDefaultLineHeightAdjustment(double adjustment) {
  return AdjustmentOf(
      Swap(ThreadSpecificKey::DefaultLineHeightAdjustment, std::bit_cast<uint64_t>(adjustment)));
}

QLEmojiPolicy QLFontSwapEmojiPolicy(QLEmojiPolicy policy) {
  return QLEmojiPolicy(Swap(ThreadSpecificKey::EmojiPolicy, policy));
}

bool _QLSwapAllDescriptorsFallbackDisabled(bool disabled) {
  return Swap(ThreadSpecificKey::AllDescriptorsFallbackDisabled, disabled);
}
