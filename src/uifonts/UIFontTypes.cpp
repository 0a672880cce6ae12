#include "uifonts/UIFontTypes.h"

#include <quillet/QLSystemFont.h>
#include <quillet/QLTextStyle.h>

#include "fontdiscovery/MatchingRequest.h"
#include "fonts/sized/TFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "uifonts/MenuFontSizes.h"
#include "uifonts/SplicedFontStash.h"
#include "uifonts/names/SystemFontTable.h"

namespace {

// Types that are another one at a size of their own.
struct SizedType {
  uint32_t type;
  QLFontUIFontType font;
  double size;
};
constexpr SizedType kSizedTypes[] = {
    {kQLUIFontSystem9, kQLUIFontSystem, 9},
    {19, kQLUIFontSystem, 9},
    {kQLUIFontSystem10, kQLUIFontSystem, 10},
    {22, kQLUIFontSystem, 10},
    {kQLUIFontSystem11, kQLUIFontSystem, 11},
    {17, kQLUIFontSystem, 11},
    {21, kQLUIFontSystem, 11},
    {24, kQLUIFontSystem, 11},
    {25, kQLUIFontSystem, 11},
    {kQLUIFontSystem12, kQLUIFontSystem, 12},
    {26, kQLUIFontSystem, 12},
    {kQLUIFontSystem13, kQLUIFontSystem, 13},
    {16, kQLUIFontSystem, 13},
    {23, kQLUIFontSystem, 13},
    {kQLUIFontSystemEmphasized9, kQLUIFontSystemEmphasized, 9},
    {kQLUIFontSystemEmphasized11, kQLUIFontSystemEmphasized, 11},
    {kQLUIFontSystemBold9, kQLUIFontSystemBold, 9},
    {kQLUIFontSystemBold12, kQLUIFontSystemBold, 12},
    {1003, kQLUIFontSystemBold, 12},
    {1005, kQLUIFontSystemBold, 12},
    {1006, kQLUIFontSystemBold, 12},
    {kQLUIFontSystemBold13, kQLUIFontSystemBold, 13},
    {kQLUIFontSystemBold14, kQLUIFontSystemBold, 14},
};
constexpr uint32_t kSecondMenuItemType = 13;

std::optional<TUIFontDescriptorInfo> SystemFontInfo(uint32_t type, double size) {
  const PLString* name = TDescriptorSource::UIFontNameForUIType(type);
  if (!name) return std::nullopt;
  return {{PLShare(name), size, kDescriptorSystemUIRequest}};
}

}  // namespace

std::optional<TUIFontDescriptorInfo> DescriptorInfoForUIType(uint32_t type) {
  constexpr uint32_t kDocumentOptions = kMatchSystemFirst | kMatchNoSplicedFonts;
  switch (type) {
    case kQLUIFontDocument: {
      auto name = TDescriptorSource::CopyDefaultFontName(XTDefaultFamily::SansSerif);
      if (!name) return std::nullopt;
      return {{std::move(name), 12, kDocumentOptions}};
    }
    case kQLUIFontFixedPitch:
      return {{PLShare(PLSTR("Quarry-Regular")), 10, kDocumentOptions}};
    case kQLUIFontMenuTitle:
      return SystemFontInfo(kQLUIFontSystem, GetMenuFontSizes().title);
    case kQLUIFontMenuItem:
    case kSecondMenuItemType:
      return SystemFontInfo(kQLUIFontSystem, GetMenuFontSizes().item);
    case kQLUIFontMenuItemBold:
      return SystemFontInfo(kQLUIFontSystemBold, GetMenuFontSizes().item);
    case kQLUIFontMenuKeySymbols:
      return {{PLShare(PLSTR(".Keyboard")), GetMenuFontSizes().item, kDescriptorSystemUIRequest}};
  }
  if (auto info = SystemFontInfo(type, 13)) return info;
  const auto* sized = std::ranges::find(kSizedTypes, type, &SizedType::type);
  return sized != std::end(kSizedTypes) ? SystemFontInfo(sized->font, sized->size) : std::nullopt;
}

TPLRef<QLFontDescriptor> TDescriptorSource::CreateDescriptorForUIType(uint32_t type, double size,
                                                                      const PLString* language) {
  if (type == kQLUIFontDesktopHeadline) {
    const auto platform = PLNumber::Make(uint32_t(kQLFontTextStylePlatformDesktop));
    return CreateDescriptorForTextStyle(kQLUIFontTextStyleHeadline, kQLFontContentSizeCategoryL, language,
                                        PLDictionary::Make({{kQLFontTextStylePlatformAttribute, platform}}));
  }
  const auto info = DescriptorInfoForUIType(type);
  if (!info) return nullptr;
  if (size == 0) size = info->size;
  if (!language) return TPLBase_NEW<QLFontDescriptor>(info->name.get(), size, info->options);
  const auto attributes = PLDictionary::Make({{kQLFontNameAttribute, info->name},
                                              {kQLFontSizeAttribute, PLNumber::Make(size)},
                                              {kQLFontDescriptorLanguageAttribute, language}});
  return TPLBase_NEW<QLFontDescriptor>(attributes.get(), info->options);
}

namespace {

// Interfaces ask for the same few fonts again and again. Each caller gets a font of its own, since it may
// attach a client object.
class RecentUIFonts {
 public:
  struct Request {
    uint32_t type = kQLUIFontNone;
    double size = 0;
    TPLRef<PLString> language;
    uint64_t version = SplicedFontStashVersion();

    bool operator==(const Request& other) const {
      return type == other.type && size == other.size && version == other.version &&
             PLEqual(language, other.language);
    }
  };

  template <class Make>
  TPLRef<QLFont> CreateFont(const Request& request, const Make& make) {
    TPLRef<QLFont> font = find(request);
    if (!font) {
      font = make();
      keep({request, font});
    }
    return TPLBase_NEW<QLFont>(TFont::twin_t(), font->object);
  }

 private:
  struct Entry {
    Request request;
    TPLRef<QLFont> font;
  };

  TPLRef<QLFont> find(const Request& request) {
    const std::lock_guard lock(fLock);
    const auto* entry = std::ranges::find(fEntries, request, &Entry::request);
    return entry != std::end(fEntries) ? entry->font : nullptr;
  }
  void keep(Entry entry) {  // the oldest dies after the lock is free
    const std::lock_guard lock(fLock);
    std::swap(fEntries[fCount++ % std::size(fEntries)], entry);
  }

  std::mutex fLock;
  Entry fEntries[16];
  size_t fCount = 0;
};

}  // namespace

// --- Public functions

QLFontDescriptorRef QLFontDescriptorCreateForUIType(QLFontUIFontType type, double size,
                                                    PLStringRef language) {
  return TDescriptorSource::CreateDescriptorForUIType(type, size, language).detach();
}

QLFontRef QLFontCreateUIFontForLanguage(QLFontUIFontType type, double size, PLStringRef language) {
  const auto make = [&] {
    const auto descriptor = TDescriptorSource::CreateDescriptorForUIType(type, size, language);
    return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 0, nullptr));
  };
  // Fonts for documents follow settings, and a size below 0 stands for the thread's own.
  const auto info = type > kQLUIFontFixedPitch && size >= 0 ? DescriptorInfoForUIType(type) : std::nullopt;
  if (!info) return make().detach();
  static auto& recent = *new RecentUIFonts;
  return recent.CreateFont({type, size != 0 ? size : info->size, PLStringImmutableCopy(language)}, make)
      .detach();
}

QLFontUIFontType QLFontGetUIFontType(QLFontRef font) {
  const PLString* style = QLFontGetTextStyle(font);
  return style ? MapTextStyleValue(style) : kQLUIFontNone;
}
