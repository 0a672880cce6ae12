#include "uifonts/RecentUIFonts.h"

#include <mutex>
#include <utility>

#include "discovery/SystemFonts.h"
#include "fonts/TFont.h"

namespace {

struct RecentUIFont final : PLTyped<RecentUIFont> {
  static constexpr PLType kType{"RecentUIFont"};

  RecentUIFont(const UIFontRequest& request, TPLRef<QLFontDescriptor> descriptor)
      : request(request), descriptor(std::move(descriptor)) {}

  bool answers(const UIFontRequest& other) const {
    return request.type == other.type && request.size == other.size &&
           request.sizeCategory == other.sizeCategory && request.version == other.version &&
           PLEqual(request.style, other.style) && PLEqual(request.language, other.language);
  }
  // Copies share their attributes, by which they are recognized.
  TPLRef<QLFontDescriptor> copyDescriptor() const {
    return TPLBase_NEW<QLFontDescriptor>(descriptor->object, 0u);
  }

  const UIFontRequest request;
  const TPLRef<QLFontDescriptor> descriptor;  // never resolved
  TPublished<TPLRef<QLFont>> font;
};

class RecentUIFonts {
 public:
  static RecentUIFonts& Shared() {
    static auto& recent = *new RecentUIFonts;
    return recent;
  }

  template <class Test>
  TPLRef<RecentUIFont> find(const Test& test) {
    const std::lock_guard lock(fLock);
    for (const auto& entry : fEntries) {
      if (entry && test(*entry)) return entry;
    }
    return nullptr;
  }
  void keep(TPLRef<RecentUIFont> entry) {
    decltype(fEntries) outdated;  // dies after the lock is free, as the oldest entry does
    const std::lock_guard lock(fLock);
    const uint64_t version = entry->request.version;
    if (std::exchange(fVersion, version) != version) std::swap(fEntries, outdated);
    std::swap(fEntries[fCount++ % std::size(fEntries)], entry);
  }

 private:
  std::mutex fLock;
  uint64_t fVersion = 0;
  TPLRef<RecentUIFont> fEntries[32];
  size_t fCount = 0;
};

}  // namespace

TPLRef<QLFontDescriptor> CreateRecentUIFontDescriptor(const UIFontRequest& request,
                                                      UIFontDescriptorMaker make) {
  auto entry = RecentUIFonts::Shared().find([&](const RecentUIFont& each) { return each.answers(request); });
  if (!entry) {
    entry = PLMake<RecentUIFont>(request, make(request));
    RecentUIFonts::Shared().keep(entry);
  }
  return entry->copyDescriptor();
}

TPLRef<QLFont> CreateFontOfRecentDescriptor(const TDescriptor& descriptor) {
  // A resolved descriptor keeps its face, whatever has changed since.
  if (descriptor.Options() != kDescriptorSystemUIRequest) return nullptr;
  const PLDictionary* attributes = descriptor.GetAttributes(false);
  const auto entry = RecentUIFonts::Shared().find(
      [&](const RecentUIFont& each) { return each.descriptor->object.GetAttributes(false) == attributes; });
  if (!entry || entry->request.version != SplicedFontStashVersion()) return nullptr;
  const QLFont* font = entry->font.get([&] {
    return PLAdopt(QLFontCreateWithFontDescriptorAndOptions(entry->copyDescriptor(), 0, nullptr, 0));
  });
  return TPLBase_NEW<QLFont>(TFont::twin_t(), font->object);
}
