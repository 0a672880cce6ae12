// The opcodes of LZVN, where L counts the literals that follow, M is the length of the match after them and
// D its distance. A match without a distance has that of the one before.
//
//   LLMMMDDD DDDDDDDD             1110LLLL    11100000 LLLLLLLL
//   101LLMMM DDDDDDMM DDDDDDDD    1111MMMM    11110000 MMMMMMMM
//   LLMMM111 DDDDDDDD DDDDDDDD    LLMMM110
#include "platform/squeeze/LZFSEBlocks.h"

namespace {

enum Opcode : uint8_t { kEndOfBlock = 0x06, kNothing1 = 0x0E, kNothing2 = 0x16 };
enum DistanceBits : uint8_t { kPreviousDistance = 6, kLongDistance = 7 };
constexpr size_t kShortestMatch = 3;

struct Instruction {
  size_t literals = 0, match = 0, distance = 0;
};

// False for opcodes that mean nothing.
bool ReadInstruction(uint8_t opcode, LittleEndianReader& input, Instruction& instruction) {
  auto& [literals, match, distance] = instruction;
  const auto count = [&] { return opcode & 0xF ? size_t(opcode & 0xF) : size_t(16) + input.read<uint8_t>(); };
  literals = match = 0;
  switch (opcode >> 4) {
    case 0b0111:
    case 0b1101:
      return false;
    case 0b1110:
      literals = count();
      return true;
    case 0b1111:
      match = count();
      return true;
    case 0b1010:
    case 0b1011: {
      const size_t operand = input.read<uint16_t>();
      literals = opcode >> 3 & 3;
      match = (size_t(opcode & 7) << 2 | (operand & 3)) + kShortestMatch;
      distance = operand >> 2;
      return true;
    }
  }
  literals = opcode >> 6;
  match = (opcode >> 3 & 7) + kShortestMatch;
  const size_t distanceBits = opcode & 7;
  if (distanceBits == kPreviousDistance) return literals > 0;
  distance =
      distanceBits == kLongDistance ? input.read<uint16_t>() : distanceBits << 8 | input.read<uint8_t>();
  return true;
}

}  // namespace

bool DecodeByteCodedBlock(LittleEndianReader& input, MatchWriter& output) {
  LittleEndianReader payload(input.take(input.read<uint32_t>()));
  for (Instruction instruction; !payload.failed() && !output.failed();) {
    const auto opcode = payload.read<uint8_t>();
    if (opcode == kEndOfBlock) return true;
    if (opcode == kNothing1 || opcode == kNothing2) continue;
    if (!ReadInstruction(opcode, payload, instruction)) break;
    output.literals(payload.take(instruction.literals));
    output.match(instruction.distance, instruction.match);
  }
  return false;
}
