#include "uifonts/UIFontTypes.h"

#include <quillet/QLSystemFont.h>
#include <quillet/QLTextStyle.h>

#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "discovery/names/SystemFontTable.h"
#include "fonts/TFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "uifonts/MenuFontSizes.h"
#include "uifonts/RecentUIFonts.h"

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
  const PLString* name = UIFontNameForUIType(type);
  if (!name) return std::nullopt;
  return {{PLShare(name), size, kDescriptorSystemUIRequest}};
}

}  // namespace

std::optional<TUIFontDescriptorInfo> DescriptorInfoForUIType(uint32_t type) {
  constexpr uint32_t kDocumentOptions = kQLMatchSystemFirst | kQLMatchNoSplicedFonts;
  switch (type) {
    case kQLUIFontDocument: {
      auto name = TDescriptorSource::CopyDefaultFontName(XTGenericFamily::SansSerif);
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

TPLRef<QLFontDescriptor> CreateDescriptorForUIType(uint32_t type, double size, const PLString* language) {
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

// --- Public functions

QLFontDescriptorRef QLFontDescriptorCreateForUIType(QLFontUIFontType type, double size,
                                                    PLStringRef language) {
  // Fonts for documents follow settings, and a size below 0 stands for the thread's own.
  const auto info = type > kQLUIFontFixedPitch && size >= 0 ? DescriptorInfoForUIType(type) : std::nullopt;
  if (!info) return CreateDescriptorForUIType(type, size, language).detach();
  const auto make = [](const UIFontRequest& request) {
    return CreateDescriptorForUIType(request.type, request.size, request.language);
  };
  const UIFontRequest request{
      .type = type, .size = size != 0 ? size : info->size, .language = PLStringImmutableCopy(language)};
  return CreateRecentUIFontDescriptor(request, make).detach();
}

QLFontRef QLFontCreateUIFontForLanguage(QLFontUIFontType type, double size, PLStringRef language) {
  return QLFontCreateWithFontDescriptor(PLAdopt(QLFontDescriptorCreateForUIType(type, size, language)), 0,
                                        nullptr);
}

QLFontUIFontType QLFontGetUIFontType(QLFontRef font) {
  const PLString* style = QLFontGetTextStyle(font);
  return style ? MapTextStyleValue(style) : kQLUIFontNone;
}
