// Base64 encoding and decoding.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

std::string EncodeBase64(std::span<const std::byte> bytes);
std::optional<std::vector<std::byte>> DecodeBase64(std::string_view text);  // white space is skipped
