// The default fonts, for text that names none, and the last-resort font.
#include <quillet/QLFontDescriptor.h>
#include <quillet/QLUIFontType.h>

#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontTraits.h"
#include "faces/TDRFontCache.h"
#include "fonts/TFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"

TPLRef<PLString> TDescriptorSource::CopyDefaultFontName(XTGenericFamily family) {
  const auto name = XTCopyDefaultFamilyName(family);
  const TDescriptorSource source;
  const auto faces = source.CopyMatchingDescriptorsForFamily(name, 0, nullptr);
  if (!faces) return name;
  const auto regular = source.CreateVariantWithTraitsMatchingDescriptors(faces, nullptr);
  const TBaseFont* font = BaseFontOf(regular);
  return font ? PLShare(font->GetPostScriptName()) : name;
}

TPLRef<QLFontDescriptor> TDescriptorSource::CreateSubstitute(const PLDictionary* request) const {
  if (!request) return nullptr;
  const auto* name = request->value<PLString>(kQLFontFamilyNameAttribute);
  const auto* givenStyle = request->value<PLString>(kQLFontStyleNameAttribute);
  if (!name) name = request->value<PLString>(kQLFontNameAttribute);
  if (!name) return nullptr;
  auto family = XTCopyFamilyInPlaceOf(name);
  // Names of fonts end in their styles: "Arial Bold", "Arial-BoldItalicMT".
  const std::u16string_view text = name->view();
  auto style = PLShare(givenStyle);
  for (size_t end = text.size(); !family && end > 0;) {
    end = text.find_last_of(u" -", end - 1);
    const auto words = end < text.size() ? PLString::Make(text.substr(end + 1)) : nullptr;
    if (!words || !IsStyleName(words)) break;
    if (!givenStyle) style = words;
    family = XTCopyFamilyInPlaceOf(PLString::Make(text.substr(0, end)));
  }
  auto traits = PLShare(request->value<PLDictionary>(kQLFontTraitsAttribute));
  if (!traits && style) {
    StyleValues values = StyleValuesOfName(style);
    // "Book" and "W3" are for running text, for which light faces are too thin.
    constexpr double kBook = -0.23f;
    if (values.weight == kBook) values.weight = 0;
    traits = CreateTraitValues(values, 0, nullptr);
  }
  if (!family && traits) family = XTCopyDefaultFamilyName(XTGenericFamily::SansSerif);
  if (!family) return nullptr;
  auto attributes = PLMake<PLMutableDictionary>();
  attributes->set(kQLFontFamilyNameAttribute, family.get());
  if (style && !request->contains(kQLFontTraitsAttribute)) {
    // By its words, "Light" is as thin as faces that call themselves "Extra Light".
    attributes->set(kQLFontStyleNameAttribute, style.get());
    if (auto named = TDescriptor(attributes).CreateMatchingDescriptor(nullptr, 0, 0)) return named;
    attributes->remove(kQLFontStyleNameAttribute);
  }
  if (traits) attributes->set(kQLFontTraitsAttribute, traits.get());
  return TDescriptor(attributes).CreateMatchingDescriptor(nullptr, 0, 0);
}

TPLRef<QLFontDescriptor> TDescriptorSource::CreateDefaultDescriptor(UIFontFlag ui) const {
  const bool isForInterface = ui == UIFontFlag::UserInterface;
  auto descriptor =
      CreateDescriptorForUIType(isForInterface ? kQLUIFontSystem : kQLUIFontDocument, 0, nullptr);
  if (descriptor) descriptor->object.InitBaseFont(isForInterface ? 0 : uint32_t(kQLMatchNoSplicedFonts));
  if (descriptor && descriptor->object.BaseFontIfKnown()) return descriptor;
  PLLog(PLLogLevel::Error, "Quillet: Default descriptor%s not available, using Tailguard instead.",
        isForInterface ? " for UI" : " for document");
  return CopyTailguard();
}

TPLRef<QLFont> TDescriptorSource::CreateDefaultUserFont() const {
  const auto name = CopyDefaultFontName(XTGenericFamily::SansSerif);
  return TPLBase_NEW<QLFont>(TFont::by_name_t(), name.get(), 12.0, nullptr, 0u);
}

// --- The font of last resort

namespace {

constexpr unsigned char kTailguardBytes[] = {
#include "discovery/Tailguard.inc"
};

TPLRef<QLFontDescriptor> FindTailguard() {
  constexpr uint32_t kOptions = kQLMatchNames | kQLMatchSystemFirst | kQLMatchNoSplicedFonts;
  auto installed = TDescriptorSource().CopyFontDescriptorPerPostScriptName(
      PLSTR("Tailguard"), kOptions, kNameLookupPostScriptNameOnly | kNameLookupPreferSystemFonts);
  const TBaseFont* font = BaseFontOf(installed);
  if (font && TDRFontCache::CopyFont(font->CopyFontURL())) return installed;

  PLLog(PLLogLevel::Critical, "Quillet: System Tailguard not available, using built-in copy.");
  const auto data = PLMake<PLData>(std::as_bytes(std::span(kTailguardBytes)), nullptr);
  const auto graphicsFont = DRFontCreateWithParserFont(FRFontCreateWithData(data));
  if (!graphicsFont) return nullptr;
  return TPLBase_NEW<QLFontDescriptor>(graphicsFont.get(), TDescriptor::in_memory_t());
}

}  // namespace

TPLRef<QLFontDescriptor> TDescriptorSource::CopyTailguard() const {
  static const QLFontDescriptor* const tailguard = FindTailguard().detach();
  return PLShare(tailguard);
}

QLFontDescriptorRef QLFontDescriptorCreateTailguard() { return TDescriptorSource().CopyTailguard().detach(); }
