// Where matching hands over: requests for system fonts by name, by attributes and by design.
#include <quillet/QLFontManager.h>

#include "core/Containers.h"
#include "discovery/DescriptorFilter.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontTraits.h"
#include "platform/substitutes/SubstitutionTable.h"
#include "uifonts/ExternalNames.h"
#include "uifonts/SplicedFontStash.h"

// What the caller already gave wins for language, line height ratio and line spacing: the request
// fills these only when they are null. The legibility weight goes the other way, as the request
// replaces it whenever it states one.
void SystemFontWishes::completeFrom(const PLDictionary& request) {
  if (!language) language = request.value<PLString>(kQLFontDescriptorLanguageAttribute);
  if (!lineHeightRatio)
    lineHeightRatio = request.value<PLNumber>(kQLFontLanguageAwareLineHeightRatioAttribute);
  if (!lineSpacingOverride)
    lineSpacingOverride = request.value<PLNumber>(kQLFontLineSpacingOverrideAttribute);
  if (const auto* legibility = request.value<PLNumber>(kQLFontLegibilityWeightAttribute)) {
    legibilityWeight = int32_t(legibility->integer());
  }
  const auto* ignore = request.value<PLBoolean>(kQLFontIgnoreLegibilityWeightAttribute);
  // Once set the flag stays set: a request that says false can't clear it.
  ignoreLegibilityWeight |= ignore && ignore->value;
}

// Unlike completeFrom this overwrites. A request without a size category or platform clears these
// to null, and a traits dictionary without a width clears the width. Only when there are no traits
// at all do design, weight, width and grade stay as they were.
void SystemFontWishes::takeStyleFrom(const PLDictionary& request) {
  sizeCategory = request.value<PLNumber>(kQLFontSizeCategoryAttribute);
  platform = request.value<PLNumber>(kQLFontTextStylePlatformAttribute);
  const auto* traits = request.value<PLDictionary>(kQLFontTraitsAttribute);
  if (!traits) return;
  design = traits->value<PLString>(kQLFontUIFontDesignTrait);
  weight = traits->value<PLNumber>(kQLFontWeightTrait);
  width = traits->value<PLNumber>(kQLFontWidthTrait);
  grade = traits->value<PLNumber>(kQLFontGradeTrait);
}

// --- By name

TPLRef<QLFontDescriptor> CopySplicedDescriptorForName(const PLString* name, const SystemFontWishes& wishes) {
  constexpr uint32_t kLookup = kNameLookupPostScriptNameOnly | kNameLookupPreferSystemFonts;
  // A name with the system prefix is first exchanged for a fallback font's name. While system
  // fonts are visible, that name goes on to the table of system fonts below; otherwise it is
  // looked up as a PostScript name with spliced fonts left out. A name with the external prefix is
  // looked up in the latter way whether they are visible or not. A name that reaches the table and
  // isn't in it gives null.
  if (HasSystemFontPrefix(name)) {
    const bool visible = QLFontManagerSystemVisibleFontsEnabled();
    name = FallbackFontNameForName(name, visible);
    if (!visible)
      return TDescriptorSource().CopyFontDescriptorPerPostScriptName(name, kQLMatchNoSplicedFonts, kLookup);
  } else if (HasExternalFontPrefix(name)) {
    const bool visible = QLFontManagerSystemVisibleFontsEnabled();
    const uint32_t options = kQLMatchNoSplicedFonts | kQLMatchNames | (visible ? kQLMatchSystemUI : 0u);
    return TDescriptorSource().CopyFontDescriptorPerPostScriptName(
        CopyExternalFontNameForName(name, true, visible), options, kLookup);
  }
  const SystemFont* font = SystemFontNamed(name);
  return font ? CopySpliceFontForName(*font, wishes) : nullptr;
}

// --- By attributes

namespace {

// Of the members of a family, those that have what else the request asks for.
TPLRef<PLArray> CopyFamilyMembers(const PLArray& names, const PLDictionary& request, uint32_t options,
                                  const SystemFontWishes& wishes) {
  auto members = PLMake<PLMutableArray>();
  for (PLTypeRef name : names) {
    if (const auto member = CopySplicedDescriptorForName(PLCast<PLString>(name), wishes))
      members->append(member);
  }
  // With one member there is nothing to choose from, so it is returned even if the rest of the
  // request doesn't fit it.
  if (members->count() < 2) return members;

  // The names come from the family already, so it isn't asked for again. The traits go too, but
  // only when the design is their sole entry: {family, {design}} leaves nothing and all members
  // are returned, while {family, {design, weight}} keeps both traits and is filtered.
  const TPLMutableDictionary rest(&request);
  rest->remove(kQLFontFamilyNameAttribute);
  const auto* traits = request.value<PLDictionary>(kQLFontTraitsAttribute);
  if (traits && traits->count() == 1 && traits->contains(kQLFontUIFontDesignTrait))
    rest->remove(kQLFontTraitsAttribute);
  if (!rest->count()) return members;
  return CopyDescriptorsForRequestFromArray(
      members, rest, nullptr, options | kQLMatchNoActivation | kQLMatchNames | kQLMatchPlainNames);
}

}  // namespace

TPLRef<PLArray> CopySplicedDescriptorsForRequest(const PLDictionary* request, uint32_t options,
                                                 const SystemFontWishes& given) {
  SystemFontWishes wishes = given;
  wishes.completeFrom(*request);
  const auto* traits = request->value<PLDictionary>(kQLFontTraitsAttribute);
  const auto* design = traits ? traits->value<PLString>(kQLFontUIFontDesignTrait) : nullptr;
  const auto* style = request->value<PLString>(kQLFontDescriptorTextStyleAttribute);

  // A text style outranks a PostScript name in the same request, and either gives at most one
  // descriptor. Only without both is a family searched, and there a design outranks the family
  // name.
  const PLString* name = style ? FindFontNameForTextStyle(style, traits, nullptr)
                               : TDescriptorSource::GetPostScriptNameAndAttribute(request).first;
  if (style || name) {
    // The traits of the request become wishes only for a single font. For a family they stay out,
    // since its members are filtered by them afterwards.
    wishes.takeStyleFrom(*request);
    const auto found = CopySplicedDescriptorForName(name, wishes);
    return found ? PLArray::Make({found.get()}) : nullptr;
  }
  const auto names = FontNamesForFamily(design ? GetUIFontFamilyNameForDesign(design)
                                               : request->value<PLString>(kQLFontFamilyNameAttribute));
  return names ? CopyFamilyMembers(*names, *request, options, wishes) : nullptr;
}

// --- By design

namespace {

// Traits that name a font by themselves, so that its family need not be searched.
struct DesignTraits {
  double weight = 0;
  bool isItalic = false;
  const PLNumber* width = nullptr;  // null for the standard width
  const PLNumber* grade = nullptr;
};

// Width and grade in the result are borrowed from the traits, which must outlive it.
std::optional<DesignTraits> ReadDesignTraits(const PLString* design, const PLDictionary& traits) {
  const auto* weight = traits.value<PLNumber>(kQLFontWeightTrait);
  const auto* slant = traits.value<PLNumber>(kQLFontSlantTrait);
  const auto* width = traits.value<PLNumber>(kQLFontWidthTrait);
  const auto* symbolic = traits.value<PLNumber>(kQLFontSymbolicTrait);
  const int64_t bits = symbolic ? symbolic->integer() : 0;
  const DesignTraits read{.weight = weight ? weight->real() : 0,
                          .isItalic = (slant && slant->real() != 0) || bits == kQLTraitItalic,
                          .width = width && width->real() != 0 ? width : nullptr,
                          .grade = traits.value<PLNumber>(kQLFontGradeTrait)};

  // Symbolic bits beyond italic may be passed over only when width, slant and a weight other than
  // 0 are given as numbers, for then the numbers decide.
  const bool bitsSayNoMore = !(bits & ~kQLTraitItalic) || (width && slant && read.weight != 0);
  // Counts the entries that the result can express. {design, weight, slant} has 3, of which 2 are
  // understood, so the font can be named directly. {design, weight, bold bits} leaves 2 and has no
  // width, so the result is nullopt and the caller searches the family. A width of 0 is
  // understood, another one isn't.
  const int understood =
      bool(weight) + bool(slant) + (width && !read.width) + (symbolic && bitsSayNoMore) + bool(read.grade);
  if (traits.count() - understood < 2) return read;  // the one that is left is the design
  // For these two designs a width other than the standard one is enough to go on, whatever else is
  // left over, because the caller passes it on as a wish.
  const bool hasWidths =
      PLEqual(design, kQLFontUIFontDesignDefault) || PLEqual(design, kQLFontUIFontDesignCore);
  return hasWidths && read.width ? std::optional(read) : std::nullopt;
}

std::optional<double> PlaceOnWeightAxis(const QLFontDescriptor* descriptor, const PLArray* axes) {
  // Defaults are filled in first, so that a font which doesn't state its weight still has a place
  // on the axis.
  const auto variation = AddDefaultsToVariation(axes, BaseFontOf(descriptor)->CopyVariation());
  return variation ? PLDoubleOf(variation->value(&kWeightAxis)) : std::nullopt;
}

// The lighter font itself when they don't vary in weight.
TPLRef<QLFontDescriptor> InterpolateWeight(TPLRef<QLFontDescriptor> lighter, const QLFontDescriptor* heavier,
                                           double weight) {
  const auto axes = BaseFontOf(lighter)->CopyVariationAxes();
  if (!axes) return lighter;
  const auto from = PlaceOnWeightAxis(lighter, axes), to = PlaceOnWeightAxis(heavier, axes);
  if (!from || !to) return lighter;
  const double low = QLFontDescriptorGetWeight(lighter), high = QLFontDescriptorGetWeight(heavier);
  // Finds the place between the two fonts by their weight traits and carries it over to the axis:
  // with weights 0 and 0.4 at 400 and 700, a weight of 0.1 gives t = 0.25 and the axis value 475.
  // Equal weights would divide by zero, so they take the lighter end.
  const double t = low == high ? 0 : (weight - low) / (high - low);
  const auto varied = PLMake<QLFontDescriptor>(lighter->object, &kWeightAxis, std::lerp(*from, *to, t), 0u);
  const TPLMutableDictionary attributes(varied->object.GetAttributes(true));
  // Replaces the traits as a whole, so that the descriptor states the weight that was asked for.
  attributes->set(kQLFontTraitsAttribute, PLDictionary::Make({{kQLFontWeightTrait, PLNumber::Make(weight)}}));
  return TPLBase_NEW<QLFontDescriptor>(varied->object, BaseFontOf(varied), attributes.get());
}

}  // namespace

TPLRef<QLFontDescriptor> CreateDescriptorForUIFontDesign(const PLString* design, const PLDictionary* traits,
                                                         uint32_t options, const SystemFontWishes& given) {
  const auto read = traits && traits->count() ? ReadDesignTraits(design, *traits) : std::nullopt;
  const PLString* other = nullptr;
  if (const PLString* name =
          read ? GetNameForSystemFontOfWeight(design, read->weight, false, read->isItalic, &other)
               : nullptr) {
    SystemFontWishes wishes = given;
    wishes.width = read->width;
    wishes.grade = read->grade;
    // Once there is a name, the family is no longer searched: if no descriptor comes of it, the
    // result is null. Without a heavier neighbour the first font is returned as it is.
    auto lighter = CopySplicedDescriptorForName(name, wishes);
    const auto heavier = lighter ? CopySplicedDescriptorForName(other, wishes) : nullptr;
    return heavier ? InterpolateWeight(std::move(lighter), heavier, read->weight) : lighter;
  }

  // Slant, width and symbolic bits are held back, so that the search doesn't drop members for
  // lacking them. The full traits count again in the last step, which makes the variant from the
  // members found.
  const TPLMutableDictionary selecting(traits);
  for (const PLString* key : {kQLFontSlantTrait, kQLFontWidthTrait, kQLFontSymbolicTrait})
    selecting->remove(key);
  const auto family = CopySplicedDescriptorsForRequest(
      PLDictionary::Make({{kQLFontTraitsAttribute, selecting}}), options, given);
  if (!family || !family->count()) return nullptr;
  return TDescriptorSource().CreateVariantWithTraitsMatchingDescriptors(family, traits);
}

// --- The road from what a request says to a font

namespace {

// The traits asked for. What they leave open is as in the font that the request names.
TPLRef<PLDictionary> CompleteTraits(const PLDictionary& asked, const SystemFont* font) {
  const TPLMutableDictionary traits(&asked);
  if (font) {
    // Bits that ask for bold keep out the named font's own weight, and italic bits its slant,
    // since the bits already speak for these.
    const uint32_t symbolic = GetSymbolicTraitsFromTraits(&asked);
    if (const PLString* design = UIDesignOfFamily(font->family))
      traits->add(kQLFontUIFontDesignTrait, design);
    if (!(symbolic & kQLTraitBold))
      traits->add(kQLFontWeightTrait, PLNumber::Make(GetWeightForLocalTrait(font->fontIndex)));
    if (font->fontIndex.isItalic() && !(symbolic & kQLTraitItalic))
      traits->add(kQLFontSlantTrait, PLNumber::Make(kItalicAngleOfInterface / 180));
    if (font->width() != 0) traits->add(kQLFontWidthTrait, PLNumber::Make(font->width()));
  }
  // Must come last, so that the design of the named font goes before the default.
  traits->add(kQLFontUIFontDesignTrait, kQLFontUIFontDesignDefault);
  return traits;
}

TPLRef<QLFontDescriptor> FindByTextStyle(const PLString* style, const PLDictionary& request,
                                         const PLDictionary* traits, SystemFontWishes wishes) {
  TPLRef<PLString> variableSize;
  const PLString* name = FindFontNameForTextStyle(style, nullptr, &variableSize);
  if (const uint32_t symbolic = name ? GetSymbolicTraitsFromTraits(traits) : 0) {
    // The same bits serve as value and mask, so only traits that were asked for are changed. When
    // the name found doesn't contain "Italic", the slant is passed on as a modifier instead, or 0
    // if none was asked for.
    name = FindFontNameForNameAndTrait(name, 0, symbolic, symbolic);
    if (name && name->view().find(u"Italic") == std::u16string_view::npos)
      wishes.modifier = symbolic & kQLTraitItalic;
  }
  if (!name) return nullptr;
  wishes.variableSize = variableSize;
  wishes.takeStyleFrom(request);
  if (PLEqual(wishes.design, kQLFontUIFontDesignDefault)) wishes.design = nullptr;
  return CopySplicedDescriptorForName(name, wishes);
}

}  // namespace

TPLRef<QLFontDescriptor> CopySystemFontDescriptorForRequest(const PLDictionary& request, uint32_t options) {
  const auto* style = request.value<PLString>(kQLFontDescriptorTextStyleAttribute);
  const auto* traits = request.value<PLDictionary>(kQLFontTraitsAttribute);
  const auto has = [&](const PLString* trait) { return traits && traits->contains(trait); };
  const SystemFont* font =
      style ? SystemFontOfTextStyle(style)
            : SystemFontNamed(TDescriptorSource::GetPostScriptNameAndAttribute(&request).first);
  if (font && font->isFallback()) return nullptr;
  // A name can itself stand for a text style. The style is then the one in the font's entry, and
  // the request is handled as if it had given it.
  if (font && font->family == SystemFamily::TextStyle) style = &font->textStyle;

  // A style whose font belongs to another family doesn't count here, so traits can lead it down
  // the road of designs first.
  const bool isTextStyle = style && (!font || font->family == SystemFamily::TextStyle);
  // Weight or slant alone suffice only beside a known system font. Each of these cases implies
  // that there are traits, which the dereference below relies on.
  const bool isOfDesign =
      has(kQLFontUIFontDesignTrait) || (font && (has(kQLFontWeightTrait) || has(kQLFontSlantTrait)));
  if (!style && !isOfDesign) return nullptr;

  SystemFontWishes wishes;
  wishes.completeFrom(request);
  if (isOfDesign && !isTextStyle) {
    const auto complete = CompleteTraits(*traits, font);
    // A design that yields nothing isn't the end: a style, if there is one, still gets its turn.
    if (auto found =
            CreateDescriptorForUIFontDesign(complete->value<PLString>(kQLFontUIFontDesignTrait), complete,
                                            options | kQLMatchSystemUI | kQLMatchNames, wishes))
      return found;
  }
  return style ? FindByTextStyle(style, request, traits, wishes) : nullptr;
}
