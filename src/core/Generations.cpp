#include "core/Generations.h"

#include <quillet/QLSettings.h>

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLNotificationCenter.h"

constinit std::atomic<uint32_t> TGenerationSeed::sGeneration{0};

namespace {

constinit std::atomic<uint32_t> sLocaleChangedCount{0};

void HandleLocaleChanged(void*, const PLString*, PLTypeRef, const PLDictionary*) {
  AdvanceLocaleChangedCount();
  TGenerationSeed::Advance();
}

bool ObserveLocale() {
  PLNotificationCenterAddObserver(&sLocaleChangedCount, HandleLocaleChanged,
                                  kPLLocaleCurrentLocaleDidChangeNotification, nullptr);
  return true;
}

}  // namespace

uint32_t GetLocaleChangedCount() {
  [[maybe_unused]] static const bool observing = ObserveLocale();
  return sLocaleChangedCount.load(std::memory_order_acquire);
}

void AdvanceLocaleChangedCount() { sLocaleChangedCount.fetch_add(1, std::memory_order_acq_rel); }

void _QLForceLocaleChange() {
  PLLocaleReadEnvironment();
  HandleLocaleChanged(nullptr, nullptr, nullptr, nullptr);
}
