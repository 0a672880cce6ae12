#include "platform/system/Program.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>
#include <vector>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLString.h"

namespace {

constinit std::mutex gFlagsLock;
constinit std::atomic<bool> gAnyFlagSet{false};  // spares the lock where nobody turned a switch

std::vector<std::string>& EnabledFlags() {
  static auto& flags = *[] {
    auto* set = new std::vector<std::string>;
    const auto setting = PLPreferencesCopyValue(PLSTR("EnabledFeatures"));
    const auto* names = PLCast<PLArray>(setting);
    for (PLIndex i = 0; names && i < names->count(); ++i) {
      if (const auto* name = names->at<PLString>(i)) set->push_back(name->utf8());
    }
    gAnyFlagSet.store(!set->empty(), std::memory_order_release);
    return set;
  }();
  return flags;
}

}  // namespace

bool FeatureEnabled(std::string_view flag) {
  const auto& flags = EnabledFlags();
  if (!gAnyFlagSet.load(std::memory_order_acquire)) return false;
  std::lock_guard lock(gFlagsLock);
  return std::find(flags.begin(), flags.end(), flag) != flags.end();
}

void SetFeatureEnabled(std::string_view flag, bool enabled) {
  std::lock_guard lock(gFlagsLock);
  auto& flags = EnabledFlags();
  std::erase(flags, flag);
  if (enabled) flags.emplace_back(flag);
  gAnyFlagSet.store(!flags.empty(), std::memory_order_release);
}
