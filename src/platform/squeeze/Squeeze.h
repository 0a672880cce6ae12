// Unpacks compressed streams.
#pragma once

#include <cstddef>
#include <span>

enum class SqueezeAlgorithm { LZFSE = 0x801 };

size_t squeeze_decode_scratch_size(SqueezeAlgorithm algorithm);

// The number of bytes written; 0 when the stream is damaged or the output too short for it. Nothing is
// allocated: the scratch memory has the size given above and the alignment that `new` gives.
size_t squeeze_decode_buffer(std::span<std::byte> output, std::span<const std::byte> stream, void* scratch,
                             SqueezeAlgorithm algorithm);
