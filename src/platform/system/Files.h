// Reading, writing and atomically replacing whole files.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <system_error>
#include <vector>

// Only ordinary files: a pipe could keep the reader waiting. A file above the limit is an error: it may claim
// any size, and no list or collection comes near that.
std::vector<std::byte> ReadFile(const std::string& path, std::error_code& error, size_t limit = 64 << 20);
std::vector<std::byte> ReadStartOfFile(const std::string& path, size_t length, std::error_code& error);

// Writes to whatever the path names: through a link, or into a pipe.
void WriteFile(const std::string& path, std::span<const std::byte> bytes, std::error_code& error);

// The file holds either all the bytes or what it held before, whatever happens meanwhile.
void ReplaceFile(const std::string& path, std::span<const std::byte> bytes, std::error_code& error);
// What processes left that were killed while they replaced a file. For whoever keeps others from writing
// there.
void RemoveUnfinishedFiles(const std::string& folder);
