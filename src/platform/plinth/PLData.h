// An immutable buffer of bytes, which keeps its address as long as the object lives.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "platform/plinth/PLObject.h"

struct PLData final : PLTyped<PLData> {
  static constexpr PLType kType{"PLData"};

  explicit PLData(std::vector<std::byte> bytes) : fStorage(std::move(bytes)), fBytes(fStorage) {}
  // Over bytes that the owner keeps alive: a part of a mapped font file, say.
  PLData(std::span<const std::byte> bytes, TPLRef<const PLObject> owner)
      : fOwner(std::move(owner)), fBytes(bytes) {}
  PLData(const PLData&) = delete;
  PLData& operator=(const PLData&) = delete;

  static TPLRef<PLData> Copy(std::span<const std::byte> bytes) {
    return PLMake<PLData>(std::vector<std::byte>(bytes.begin(), bytes.end()));
  }

  std::span<const std::byte> bytes() const { return fBytes; }
  PLIndex length() const { return PLIndex(fBytes.size()); }

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override;

 private:
  std::vector<std::byte> fStorage;
  TPLRef<const PLObject> fOwner;
  std::span<const std::byte> fBytes;
};
