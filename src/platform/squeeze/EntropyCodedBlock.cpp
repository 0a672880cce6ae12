// A block has two payloads, each read from its last bit backwards: all literals, and then triples of the
// number of literals to copy (L), the length of the match after them (M) and its distance (D).
#include <array>
#include <bit>
#include <new>

#include "platform/squeeze/LZFSEBlocks.h"

namespace {

constexpr size_t kMostLiterals = 40000, kMostMatches = 10000;
constexpr size_t kLengthSymbols = 20, kDistanceSymbols = 64, kLiteralSymbols = 256;

// A symbol stands for a range of values, and so many further bits choose among them.
int ExtraBitsOfLiteral(size_t) { return 0; }
int ExtraBitsOfL(size_t symbol) { return symbol < 16 ? 0 : std::array{2, 3, 5, 8}[symbol - 16]; }
int ExtraBitsOfM(size_t symbol) { return symbol < 16 ? 0 : std::array{3, 5, 8, 11}[symbol - 16]; }
int ExtraBitsOfD(size_t symbol) { return int(symbol / 4); }

struct Payload {
  std::span<const std::byte> bytes;
  int64_t unusedBits = 0;  // at the top of the last byte
};

struct BlockHeader {
  size_t literalCount = 0, matchCount = 0;
  Payload literals, matches;
  uint16_t literalStates[4] = {}, lState = 0, mState = 0, dState = 0;
  std::array<uint16_t, 2 * kLengthSymbols + kDistanceSymbols + kLiteralSymbols>
      frequencies{};  // L, M, D, literals
};

// --- Headers. Both readers take the payloads from the input too.

BlockHeader ReadPlainHeader(LittleEndianReader& input) {
  BlockHeader header;
  input.read<uint32_t>();  // the length of both payloads
  header.literalCount = input.read<uint32_t>();
  header.matchCount = input.read<uint32_t>();
  const size_t literalBytes = input.read<uint32_t>(), matchBytes = input.read<uint32_t>();
  header.literals.unusedBits = -int64_t(input.read<int32_t>());
  for (uint16_t& state : header.literalStates) state = input.read<uint16_t>();
  header.matches.unusedBits = -int64_t(input.read<int32_t>());
  for (uint16_t* state : {&header.lState, &header.mState, &header.dState}) *state = input.read<uint16_t>();
  for (uint16_t& frequency : header.frequencies) frequency = input.read<uint16_t>();
  input.read<uint16_t>();  // padding
  header.literals.bytes = input.take(literalBytes);
  header.matches.bytes = input.take(matchBytes);
  return header;
}

// Bits outside the bytes are 0.
uint32_t BitsAt(std::span<const std::byte> bytes, size_t position, int count) {
  uint64_t window = 0;
  const size_t first = position / 8, end = std::min((position + size_t(count) + 7) / 8, bytes.size());
  for (size_t i = first; i < end; ++i) window |= uint64_t(bytes[i]) << 8 * (i - first);
  return uint32_t(window >> position % 8 & ((uint64_t(1) << count) - 1));
}

class ForwardBits {
 public:
  explicit ForwardBits(std::span<const std::byte> bytes) : fBytes(bytes) {}
  uint32_t read(int count) {
    fPosition += size_t(count);
    return BitsAt(fBytes, fPosition - size_t(count), count);
  }

 private:
  std::span<const std::byte> fBytes;
  size_t fPosition = 0;
};

// Up to four 1 bits tell how many bits the rest of a frequency has.
uint16_t ReadFrequency(ForwardBits& bits) {
  constexpr struct {
    uint16_t base;
    int bits;
  } kRanges[] = {{0, 1}, {2, 1}, {4, 2}, {8, 4}, {24, 10}};
  size_t range = 0;
  while (range + 1 < std::size(kRanges) && bits.read(1)) ++range;
  return uint16_t(kRanges[range].base + bits.read(kRanges[range].bits));
}

BlockHeader ReadPackedHeader(LittleEndianReader& input) {
  constexpr size_t kMarkAndLength = 8, kFields = 24;
  constexpr int kCountBits = 20, kStateBits = 10;
  BlockHeader header;
  ForwardBits fields(input.take(kFields));
  const auto readUnusedBits = [&] { return 7 - int64_t(fields.read(4) & 7); };
  header.literalCount = fields.read(kCountBits);
  const size_t literalBytes = fields.read(kCountBits);
  header.matchCount = fields.read(kCountBits);
  header.literals.unusedBits = readUnusedBits();
  for (uint16_t& state : header.literalStates) state = uint16_t(fields.read(kStateBits));
  const size_t matchBytes = fields.read(kCountBits);
  header.matches.unusedBits = readUnusedBits();
  const size_t headerSize = fields.read(32);
  for (uint16_t* state : {&header.lState, &header.mState, &header.dState})
    *state = uint16_t(fields.read(kStateBits));

  ForwardBits frequencies(input.take(headerSize - kMarkAndLength - kFields));
  for (uint16_t& frequency : header.frequencies) frequency = ReadFrequency(frequencies);
  header.literals.bytes = input.take(literalBytes);
  header.matches.bytes = input.take(matchBytes);
  return header;
}

// --- Finite state entropy

class BackwardBits {
 public:
  explicit BackwardBits(const Payload& payload)
      : fBytes(payload.bytes), fPosition(int64_t(8 * fBytes.size()) - payload.unusedBits) {}

  bool failed() const { return fPosition < 0; }
  uint32_t read(int count) {
    fPosition -= count;
    return failed() ? 0 : BitsAt(fBytes, size_t(fPosition), count);
  }

 private:
  std::span<const std::byte> fBytes;
  int64_t fPosition;
};

template <size_t kStates>
class DecodingTable {
 public:
  // Each symbol gets as many states as its frequency says. False when there are not so many.
  bool Build(std::span<const uint16_t> frequencies, int (*extraBitsOf)(size_t symbol)) {
    size_t state = 0;
    uint32_t base = 0;
    for (size_t symbol = 0; symbol < frequencies.size(); ++symbol) {
      const size_t frequency = frequencies[symbol];
      const int extraBits = extraBitsOf(symbol);
      if (frequency > kStates - state) return false;
      for (size_t x = frequency; x < 2 * frequency; ++x) {
        // As many bits are read as bring x into [kStates, 2 * kStates).
        const int stateBits = int(std::bit_width(kStates) - std::bit_width(x));
        fEntries[state++] = {base, uint16_t((x << stateBits) - kStates), uint8_t(stateBits),
                             uint8_t(extraBits)};
      }
      base += 1u << extraBits;
    }
    std::fill(fEntries.begin() + state, fEntries.end(), Entry{});
    return true;
  }

  uint32_t Decode(uint16_t& state, BackwardBits& bits) const {
    const Entry& entry = fEntries[state % kStates];
    state = uint16_t(entry.nextState + bits.read(entry.stateBits));
    return entry.base + bits.read(entry.extraBits);
  }

 private:
  struct Entry {
    uint32_t base;
    uint16_t nextState;
    uint8_t stateBits, extraBits;
  };
  std::array<Entry, kStates> fEntries;
};

class EntropyDecoder {
 public:
  bool Decode(BlockHeader header, MatchWriter& output) {
    return header.literalCount <= kMostLiterals && header.matchCount <= kMostMatches &&
           BuildTables(header.frequencies) && DecodeLiterals(header) && DecodeMatches(header, output);
  }

 private:
  bool BuildTables(std::span<const uint16_t> frequencies) {
    return fL.Build(frequencies.first(kLengthSymbols), ExtraBitsOfL) &&
           fM.Build(frequencies.subspan(kLengthSymbols, kLengthSymbols), ExtraBitsOfM) &&
           fD.Build(frequencies.subspan(2 * kLengthSymbols, kDistanceSymbols), ExtraBitsOfD) &&
           fLiteral.Build(frequencies.last(kLiteralSymbols), ExtraBitsOfLiteral);
  }

  // Four states take turns on one stream of bits.
  bool DecodeLiterals(BlockHeader& header) {
    BackwardBits bits(header.literals);
    for (size_t i = 0; i < header.literalCount; ++i)
      fLiterals[i] = std::byte(fLiteral.Decode(header.literalStates[i % 4], bits));
    return !bits.failed();
  }

  bool DecodeMatches(BlockHeader& header, MatchWriter& output) const {
    BackwardBits bits(header.matches);
    LittleEndianReader literals({fLiterals, header.literalCount});
    size_t distance = 0;
    for (size_t i = 0; i < header.matchCount; ++i) {
      output.literals(literals.take(fL.Decode(header.lState, bits)));
      const size_t length = fM.Decode(header.mState, bits);
      if (const size_t newDistance = fD.Decode(header.dState, bits)) distance = newDistance;
      output.match(distance, length);
    }
    return !bits.failed() && !literals.failed();
  }

  DecodingTable<64> fL, fM;
  DecodingTable<256> fD;
  DecodingTable<1024> fLiteral;
  std::byte fLiterals[kMostLiterals];
};

}  // namespace

size_t EntropyCodedBlockScratchSize() { return sizeof(EntropyDecoder); }

bool DecodeEntropyCodedBlock(EntropyHeaderForm form, LittleEndianReader& input, MatchWriter& output,
                             void* scratch) {
  const BlockHeader header =
      form == EntropyHeaderForm::Plain ? ReadPlainHeader(input) : ReadPackedHeader(input);
  return !input.failed() && (new (scratch) EntropyDecoder)->Decode(header, output);
}
