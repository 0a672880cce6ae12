/*
 * Feeds small streams made by hand to the decoder and compares the text that comes out. Helpers
 * build one block of each kind, and the tests add the end mark or leave it out. A refusal shows as
 * an empty result, so the damaged streams are expected to give no text at all, not even the part
 * before the damage.
 */
#include <gtest/gtest.h>

#include <vector>

#include "platform/squeeze/Squeeze.h"
#include "support/Bytes.h"

namespace {

// The decoder returns how many bytes it wrote, and the output is cut to that; 0 gives the empty
// string.
std::string Unpacked(const std::string& stream, size_t room = 100) {
  std::vector<std::byte> output(room), scratch(squeeze_decode_scratch_size(SqueezeAlgorithm::LZFSE));
  output.resize(squeeze_decode_buffer(output, SpanOf(stream), scratch.data(), SqueezeAlgorithm::LZFSE));
  return StringOf(output);
}

// The literals "abcdabda" and the triples (L, M, D): (3, 5, 3), (1, 18, 5), (1, 5, as before), (3, 0, as
// before).
const char kEntropyText[] = "abcabcabdbcabdbcabdbcabdbcaadbcaabda";
// Shared by both entropy blocks. It starts with abc and five characters from 3 back, which gives
// abcabcab, then d and 18 from 5 back, which repeats bcabd.
std::string EntropyPayloads() { return FromHex("000200000830d1"); }

std::string PlainBlock() {
  std::string frequencies(2 * 360 + 2, '\0');
  // The rows add up to 64, 64, 256 and 1024, so a change to one frequency needs another to balance
  // it.
  const std::pair<int, int> used[] = {{0, 3},     {1, 21},    {3, 40},   {20, 1},  {25, 10},
                                      {36, 53},   {40, 7},    {43, 200}, {44, 49}, {201, 600},
                                      {202, 300}, {203, 100}, {204, 24}};
  for (const auto& [symbol, frequency] : used) {
    // The low byte comes first: 600 is stored as 0x58, 0x02.
    frequencies[2 * symbol] = char(frequency);
    frequencies[2 * symbol + 1] = char(frequency >> 8);
  }
  return "bvx1" +
         FromHex(
             "240000000700000008000000040000000300000004000000faffffff7c00f7029f03fd0300000000190002002e00") +
         frequencies + EntropyPayloads();
}

std::string PackedBlock() {
  return "bvx2" +
         FromHex(
             "2400000008003000000400107cdcfb79ff040070880000001908e002bde6210000000010e0040000be0360c3c3f21"
             "9") +
         std::string(39, '\0') + FromHex("3c904fd133f1") + std::string(40, '\0') + EntropyPayloads();
}

// Length and payload size are written as one byte each, so both must stay below 256. The size
// includes the eight bytes added at the end: two bytes of opcodes give 10.
std::string ByteCodedBlock(size_t length, const std::string& opcodes) {
  const std::string payload = opcodes + FromHex("0600000000000000");
  return "bvxn" + std::string{char(length), 0, 0, 0, char(payload.size()), 0, 0, 0} + payload;
}

// Literals; a short, the previous, a middle and a long distance; a match alone; nothing.
std::string AllOpcodes() {
  // The pieces have 3, 3, 4, 4, 3, 2 and 3 characters, which makes 22.
  return ByteCodedBlock(22, FromHex("e2616240036346"
                                    "64"
                                    "a01100"
                                    "070100"
                                    "f2"
                                    "0e"
                                    "e3") +
                                "xyz");
}

TEST(Squeeze, UnpacksEveryKindOfBlock) {
  const std::string plain = "bvx-" + FromHex("02000000") + "hi";
  EXPECT_EQ(Unpacked(plain + "bvx$"), "hi");
  EXPECT_EQ(Unpacked(PlainBlock() + "bvx$"), kEntropyText);
  EXPECT_EQ(Unpacked(PackedBlock() + "bvx$"), kEntropyText);
  EXPECT_EQ(Unpacked(AllOpcodes() + "bvx$"),
            "abc"
            "abc"
            "dbcd"
            "dbcd"
            "ddd"
            "dd"
            "xyz");
  // Two back from the start of the second block is the h of the first. The third character copies
  // one that the match itself has just written.
  EXPECT_EQ(Unpacked(plain + ByteCodedBlock(3, FromHex("0002")) + "bvx$"), "hihih")
      << "a match in the block before";
}

TEST(Squeeze, RefusesDamagedStreams) {
  EXPECT_EQ(Unpacked(PackedBlock()), "") << "no end";
  // The array includes its terminator, so this is 35, one less than the text needs.
  EXPECT_EQ(Unpacked(PackedBlock() + "bvx$", sizeof kEntropyText - 2), "") << "no room";
  EXPECT_EQ(Unpacked(ByteCodedBlock(4, FromHex("400261")) + "bvx$"), "") << "a match before the beginning";
  EXPECT_EQ(Unpacked(ByteCodedBlock(2, FromHex("e161")) + "bvx$"), "") << "less than the header says";
  // The results are ignored, since some damage may still decode. What counts is that the decoder
  // returns and stays within its buffers.
  for (const std::string& block : {PlainBlock(), PackedBlock(), AllOpcodes()})
    ForEachDamagedCopy(block + "bvx$", 1000, [](const std::string& stream) { Unpacked(stream, 40); });
}

}  // namespace
