/*
 * Answers questions about the attributes of many fonts by asking the registry about whole batches
 * of URLs instead of font by font. Descriptors are first reduced to those whose font has a URL;
 * Query sends these URLs off in ask, and answerOf then reads the stored replies and turns to the
 * descriptor for what they lack, so ask has to come first. Values are gathered in the order of the
 * fonts, and sorted by descriptor only for localized questions. The question about localized names
 * in given languages goes straight to the registry without Query.
 */
#include "discovery/BatchAttributes.h"

#include <quillet/QLFont.h>

#include "core/Collections.h"
#include "core/TInlineVector.h"
#include "core/locale/Languages.h"
#include "discovery/DescriptorSorting.h"
#include "faces/FontAttributes.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontProperties.h"
#include "platform/plinth/PLLocale.h"

namespace {

// The descriptor and the font are plain pointers that hold no reference, so the caller's array
// must outlive this list. The URL is held here.
struct InstalledFont {
  const QLFontDescriptor* descriptor;
  const TBaseFont* font;
  TPLRef<PLURL> url;
};
using InstalledFonts = TInlineVector<InstalledFont, 128>;

// Only these are known to the registry.
InstalledFonts FontsWithURL(const PLArray* descriptors) {
  // A null array gives an empty list. Descriptors without a font or a URL are left out, so a
  // position here need not be the position in the caller's array.
  InstalledFonts fonts;
  for (PLIndex i = 0; descriptors && i < descriptors->count(); ++i) {
    const auto* descriptor = descriptors->at<QLFontDescriptor>(i);
    const TBaseFont* font = BaseFontOf(descriptor);
    if (auto url = font ? font->CopyFontURL() : nullptr) fonts.push_back({descriptor, font, std::move(url)});
  }
  return fonts;
}

TPLRef<PLArray> URLsOf(const InstalledFonts& fonts) {
  TInlineVector<PLTypeRef, 128> urls;
  for (const InstalledFont& font : fonts) urls.push_back(font.url);
  return PLArray::Make(urls);
}

// The registry has one key for both kinds of name, and one for both kinds of URL.
const PLString* RegistryKey(const PLString* attribute) {
  // Both names, or both URLs, asked for together become one key in the set. The answer is filed
  // under the registry's key: who asks for the PostScript name among several attributes finds it
  // under kQLFontNameAttribute.
  if (PLEqual(attribute, kQLFontPostScriptNameAttribute)) return kQLFontNameAttribute;
  return PLEqual(attribute, kQLFontReferenceURLAttribute) ? kQLFontURLAttribute : attribute;
}

// --- Names in the user's language

class LocalizedNames {
 public:
  explicit LocalizedNames(const PLArray* urls)
      : fLanguages(CreateNormalizedLanguages(PLLocaleCopyPreferredLanguages())),
        fFamilies(XTCopyLocalizedNameForFonts(kXTFontPropertyFamilyName, urls, fLanguages, kXTScopeAll)),
        fStyles(XTCopyLocalizedNameForFonts(kXTFontPropertySubfamilyName, urls, fLanguages, kXTScopeAll)) {}

  // As faces keep their names: with the language that each was looked for in, and the one it is in.
  TPLRef<PLDictionary> namesOf(const PLURL* url) const {
    const Name family = NameIn(fFamilies, url), style = NameIn(fStyles, url);
    if (!family.text && !style.text) return nullptr;
    const PLString* first = fLanguages->count() ? fLanguages->at<PLString>(0) : PLSTR("en");
    auto names = PLMake<PLMutableDictionary>();
    auto askedFor = PLMake<PLMutableDictionary>(), actual = PLMake<PLMutableDictionary>();
    // A name without a known language is still stored, but gets no entry in the map of actual
    // languages.
    const auto add = [&](const PLString* key, const Name& name, const PLString* language) {
      if (!name.text) return;
      names->set(key, name.text);
      if (language) askedFor->set(key, language);
      if (name.language) actual->set(key, name.language);
    };
    // With French preferred and both names found only in English, the family is noted as asked for
    // in French and found in English, the style as English in both maps.
    add(kQLFontFamilyNameKey, family, first);
    // The library may have a better translation of a style than the font: it is looked for again.
    add(kQLFontStyleNameKey, style, style.language);
    names->set(kQLFontLocalizedLanguageMapAttribute, askedFor);
    names->set(kQLFontLocalizedActualLanguageMapAttribute, actual);
    return names;
  }

 private:
  // Both pointers are borrowed from the dictionaries below, and last only as long as those do.
  struct Name {
    const PLString* text;
    const PLString* language;
  };
  static Name NameIn(const PLDictionary* names, const PLURL* url) {
    // The reply holds names by URL and, under a key of its own, a second dictionary of languages
    // by URL. Either may be missing.
    const auto* languages = names ? names->value<PLDictionary>(kXTFontPropertyForFontsLanguageMap) : nullptr;
    return {names ? names->value<PLString>(url) : nullptr,
            languages ? languages->value<PLString>(url) : nullptr};
  }

  // Has to be declared before the dictionaries: members are initialized in order of declaration,
  // and both lookups read the languages.
  const TPLRef<PLArray> fLanguages;
  const TPLRef<PLDictionary> fFamilies, fStyles;
};

// --- A question to many fonts

class Query {
 public:
  Query(const PLSet& attributes, uint32_t options, AttributeCount count)
      : fIsLocalized(options & kQLFontDescriptorsLocalized), fWantsOne(count == AttributeCount::One) {
    for (const auto& entry : attributes.entries()) {
      fKeys->add(RegistryKey(PLCast<PLString>(entry.key)));
    }
  }

  // Needs a set that isn't empty, which the caller checks before it makes a Query. It stands for
  // the whole question only when one attribute was asked for.
  const PLString* onlyKey() const { return PLCast<PLString>(fKeys->entries().front().key); }

  void ask(const PLArray* urls) {
    if (fIsLocalized) fNames.emplace(urls);
    const TPLMutableSet asked(fKeys);
    if (fWantsOne) asked->add(kQLFontTraitsAttribute);  // which fonts are sorted by
    // A single plain key brings back one value for a URL, the other question a dictionary of
    // properties for a URL. answerOf tests the same two flags to know which of them it reads.
    fProperties = fWantsOne && !fIsLocalized
                      ? XTCopyPropertyForFonts(urls, onlyKey(), kXTScopeAll)
                      : XTCopyPropertiesForFonts(urls, fIsLocalized ? asked : fKeys, kXTScopeAll);
  }

  TPLRef<const PLObject> answerOf(const InstalledFont& font) const {
    const PLTypeRef known = fProperties ? fProperties->value(font.url) : nullptr;
    if (fWantsOne && !fIsLocalized) return valueOf(font, onlyKey(), known);

    TPLMutableDictionary properties(PLCast<PLDictionary>(known));
    if (const auto names = fIsLocalized ? fNames->namesOf(font.url) : nullptr) {
      properties->set(kQLFontLocalizedNamesAttribute, names);
    }
    // At this call the dictionary holds what the registry said and the localized names. The values
    // found by valueOf are added only afterwards.
    if (fIsLocalized && !font.font->IsSystemUI()) font.font->Attributes().SetAll(properties);
    if (fWantsOne) return valueOf(font, onlyKey(), properties->value(onlyKey()));
    for (const auto& entry : fKeys->entries()) {
      const auto* key = PLCast<PLString>(entry.key);
      if (const auto value = valueOf(font, key, properties->value(key))) properties->set(key, value);
    }
    // A font without any property counts as having no answer, rather than an empty one.
    return properties->count() ? TPLRef<const PLObject>(properties) : nullptr;
  }

 private:
  // What the registry doesn't know, the font does.
  TPLRef<const PLObject> valueOf(const InstalledFont& font, const PLString* key, PLTypeRef known) const {
    const TDescriptor& descriptor = font.descriptor->object;
    const bool isName = PLEqual(key, kQLFontFamilyNameAttribute) || PLEqual(key, kQLFontStyleNameAttribute) ||
                        PLEqual(key, kQLFontDisplayNameAttribute);
    TPLRef<PLString> language;
    // Three sources in order: the descriptor's localized name, the registry's value, the
    // descriptor's own attribute. A null object from the registry counts as no value, so the last
    // one still gets its turn.
    auto value = fIsLocalized && isName ? descriptor.CopyLocalizedAttribute(key, &language) : nullptr;
    if (!value && known != kPLNull) value.Retain(PLObjectOf(known));
    return value ? value : descriptor.CopyAttributeExternal(key);
  }

  const TPLMutableSet fKeys;
  const bool fIsLocalized, fWantsOne;
  // Filled by ask for localized questions alone; answerOf looks into it under the same flag.
  std::optional<LocalizedNames> fNames;
  TPLRef<PLDictionary> fProperties;
};

// Both arrays must be of the same length, with the value at an index belonging to the descriptor
// at that index. They are sorted as pairs so that a value moves with its descriptor.
TPLRef<PLArray> SortedByDescriptors(const PLArray& values, const PLArray& descriptors) {
  auto pairs = PLMake<PLMutableArray>();
  for (PLIndex i = 0; i < values.count(); ++i) {
    const auto pair = PLArray::Make({descriptors.at(i), values.at(i)});
    pairs->append(PLTypeRef(pair));
  }
  const auto part = [](PLTypeRef pair, PLIndex index) { return PLCast<PLArray>(pair)->at(index); };
  pairs->sort([&](PLTypeRef a, PLTypeRef b) {
    return CompareLocalizedDescriptorsByTraitsAndPrecedence(part(a, 0), part(b, 0), {.localized = true});
  });
  return CreateCopyOfArrayByApplyingFunction(
      pairs, [&](PLTypeRef pair) { return TPLRef<const PLObject>(PLObjectOf(part(pair, 1))); });
}

}  // namespace

TPLRef<PLArray> QLFontDescriptorsCopyAttributesInternal(const PLArray* descriptors, const PLSet* attributes,
                                                        uint32_t options, AttributeCount count) {
  const InstalledFonts fonts = FontsWithURL(descriptors);
  if (fonts.empty() || !attributes || !attributes->count()) return PLArray::Make({});
  Query query(*attributes, options, count);
  query.ask(URLsOf(fonts));

  // The two arrays grow together, which keeps their indexes matched for the sort at the end.
  auto values = PLMake<PLMutableArray>(), owners = PLMake<PLMutableArray>();
  auto seen = PLMake<PLMutableSet>();
  for (const InstalledFont& font : fonts) {
    auto value = query.answerOf(font);
    // Without options, a missing value keeps its place as a null object, so the result has one
    // element for each font with a URL. With any option set, the font is skipped.
    if (!value && !options) value.Retain(PLObjectOf(kPLNull));
    if (!value) continue;
    // The first of equal values stays, and its descriptor decides where it is sorted.
    if (options & kQLFontDescriptorsUnique) {
      if (seen->contains(value)) continue;
      seen->add(value);
    }
    values->append(value.get());
    owners->append(font.descriptor);
  }
  return options & kQLFontDescriptorsLocalized ? SortedByDescriptors(*values, *owners) : values;
}

// --- For callers

PLArrayRef QLFontDescriptorsCopyAttribute(PLArrayRef descriptors, PLStringRef attribute, uint32_t options) {
  const auto attributes = attribute ? PLSet::Make({attribute}) : nullptr;
  return QLFontDescriptorsCopyAttributesInternal(descriptors, attributes, options, AttributeCount::One)
      .detach();
}

PLArrayRef QLFontDescriptorsCopyAttributes(PLArrayRef descriptors, PLSetRef attributes, uint32_t options) {
  return QLFontDescriptorsCopyAttributesInternal(descriptors, attributes, options, AttributeCount::Several)
      .detach();
}

PLArrayRef QLFontDescriptorsCopyLocalizedAttribute(PLArrayRef descriptors, PLStringRef attribute,
                                                   PLArrayRef languages) {
  // The result follows the fonts that have a URL, not the descriptors passed in. The attribute
  // goes to the registry as it is, without RegistryKey.
  const auto urls = URLsOf(FontsWithURL(descriptors));
  const auto preferred = languages ? PLShare(languages) : PLLocaleCopyPreferredLanguages();
  const auto names =
      XTCopyLocalizedNameForFonts(attribute, urls, CreateNormalizedLanguages(preferred), kXTScopeAll);
  return CreateCopyOfArrayByApplyingFunction(
             urls,
             [&](PLTypeRef url) {
               const PLTypeRef name = names ? names->value(url) : nullptr;
               return TPLRef<const PLObject>(PLObjectOf(name ? name : kPLNull));
             })
      .detach();
}
