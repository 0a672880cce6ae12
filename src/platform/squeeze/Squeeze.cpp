#include "platform/squeeze/Squeeze.h"

#include "platform/squeeze/LZFSEBlocks.h"

namespace {

// A block's mark is "bvx" and one of these.
enum BlockKind : char {
  kEndOfStream = '$',
  kUncompressed = '-',
  kEntropyCodedPlain = '1',
  kEntropyCodedPacked = '2',
  kByteCoded = 'n',
};

bool DecodeBlock(char kind, size_t length, LittleEndianReader& input, MatchWriter& output, void* scratch) {
  switch (kind) {
    case kUncompressed:
      output.literals(input.take(length));
      return true;
    case kEntropyCodedPlain:
      return DecodeEntropyCodedBlock(EntropyHeaderForm::Plain, input, output, scratch);
    case kEntropyCodedPacked:
      return DecodeEntropyCodedBlock(EntropyHeaderForm::Packed, input, output, scratch);
    case kByteCoded:
      return DecodeByteCodedBlock(input, output);
  }
  return false;
}

}  // namespace

size_t squeeze_decode_scratch_size(SqueezeAlgorithm) { return EntropyCodedBlockScratchSize(); }

size_t squeeze_decode_buffer(std::span<std::byte> buffer, std::span<const std::byte> stream, void* scratch,
                             SqueezeAlgorithm) {
  LittleEndianReader input(stream);
  MatchWriter output(buffer);
  while (input.read<char>() == 'b' && input.read<char>() == 'v' && input.read<char>() == 'x') {
    const char kind = input.read<char>();
    if (kind == kEndOfStream) return output.written();
    const size_t length = input.read<uint32_t>(), end = output.written() + length;
    if (!DecodeBlock(kind, length, input, output, scratch) || output.failed() || output.written() != end)
      break;
  }
  return 0;
}
