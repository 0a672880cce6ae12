#include "fonts/face/FontResources.h"

static constinit std::atomic<const PLDictionary*> sFontResources{nullptr};

const PLDictionary* GetFontResources() { return sFontResources.load(std::memory_order_acquire); }

void SetFontResources(const PLDictionary* resources) {
  sFontResources.store(PLShare(resources).detach(), std::memory_order_release);
}
