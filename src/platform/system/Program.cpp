#include "platform/system/Program.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>
#include <vector>

namespace {

constinit std::atomic<uint32_t> gRelease{0xFFFFFFFF};

constinit std::mutex gFlagsLock;
constinit std::atomic<bool> gAnyFlagSet{false};  // spares the lock where nobody turned a switch

std::vector<std::string>& EnabledFlags() {
  static auto& flags = *new std::vector<std::string>;
  return flags;
}

}  // namespace

bool ProgramLinkedOnOrAfter(uint32_t release) { return gRelease.load(std::memory_order_relaxed) >= release; }
void SetProgramRelease(uint32_t release) { gRelease.store(release, std::memory_order_relaxed); }

bool FeatureEnabled(std::string_view flag) {
  if (!gAnyFlagSet.load(std::memory_order_acquire)) return false;
  std::lock_guard lock(gFlagsLock);
  const auto& flags = EnabledFlags();
  return std::find(flags.begin(), flags.end(), flag) != flags.end();
}

void SetFeatureEnabled(std::string_view flag, bool enabled) {
  std::lock_guard lock(gFlagsLock);
  auto& flags = EnabledFlags();
  std::erase(flags, flag);
  if (enabled) flags.emplace_back(flag);
  gAnyFlagSet.store(!flags.empty(), std::memory_order_release);
}
