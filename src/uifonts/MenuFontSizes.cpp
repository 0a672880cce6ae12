#include "uifonts/MenuFontSizes.h"

#include <algorithm>
#include <mutex>
#include <optional>

#include "platform/plinth/PLNotificationCenter.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPreferences.h"

namespace {

constinit std::mutex gMenuFontSizesLock;
constinit std::optional<MenuFontSizes> gMenuFontSizes;  // none: to be read anew

std::optional<double> UsableMenuSize(PLTypeRef setting) {
  constexpr double kLargest = 200;
  const double size = PLDoubleOfText(setting).value_or(0);
  return size > 0 && size <= kLargest ? std::optional(size) : std::nullopt;
}

MenuFontSizes ReadMenuFontSizes() {
  constexpr double kStandard = 13, kLarge = 14, kLargestDerivedTitle = 21;
  const auto barSetting = PLPreferencesCopyValue(PLSTR("KestrelMenuBarFontSize"));
  if (PLEqual(barSetting, PLSTR("large"))) return {kLarge, kLarge};
  const auto bar = UsableMenuSize(barSetting);
  const auto menu = UsableMenuSize(PLPreferencesCopyValue(PLSTR("KestrelMenuFontSize")));
  if (bar && menu) return {*bar, *menu};
  const double item = menu.value_or(bar.value_or(kStandard));
  return {std::min(item, kLargestDerivedTitle), item};
}

void HandleMenuFontSizeDidChange(void*, const PLString*, PLTypeRef, const PLDictionary*) {
  {
    const std::lock_guard lock(gMenuFontSizesLock);
    gMenuFontSizes.reset();
  }
  PLNotificationCenterPost(PLSTR("QLMenuFontSizeDidChangeNotification"), nullptr, nullptr);
}

}  // namespace

MenuFontSizes GetMenuFontSizes() {
  [[maybe_unused]] static const bool observing = [] {
    PLNotificationCenterAddObserver(&gMenuFontSizes, HandleMenuFontSizeDidChange,
                                    PLSTR("UAPMenuFontSizeDidChangeNotification"), nullptr);
    return true;
  }();
  const std::lock_guard lock(gMenuFontSizesLock);
  if (!gMenuFontSizes) gMenuFontSizes = ReadMenuFontSizes();
  return *gMenuFontSizes;
}
