// The compressed blocks of an LZFSE stream. The input stands behind the block's mark and its unpacked length.
// Each decoder answers false for a damaged block.
#pragma once

#include "platform/squeeze/ByteStreams.h"

// LZVN: literals and matches in opcodes of whole bytes, for short data.
bool DecodeByteCodedBlock(LittleEndianReader& input, MatchWriter& output);

// Literals, lengths and distances in finite state entropy (tANS) codes.
enum class EntropyHeaderForm { Plain, Packed };
bool DecodeEntropyCodedBlock(EntropyHeaderForm form, LittleEndianReader& input, MatchWriter& output,
                             void* scratch);
size_t EntropyCodedBlockScratchSize();
