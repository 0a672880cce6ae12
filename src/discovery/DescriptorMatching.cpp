// Descriptor matching. What a descriptor holds decides the path: nothing, a text style or a UI design, the
// name of a font, or other attributes that select fonts.
#include "core/Containers.h"
#include "discovery/DescriptorSorting.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontTraits.h"

namespace {

// What an answer takes over from the descriptor that asked: its options, and the characters it wants.
class Finisher {
 public:
  // kQLDescriptorResolved is not handed on. A request with no other option and no character set
  // therefore has nothing to add, and its match is returned as it was found.
  explicit Finisher(const TDescriptor& request)
      : fOptions(request.Options() & ~kQLDescriptorResolved),
        fCharacters(Characters(request.GetAttributes(request.IsResolved()))) {}

  bool hasNothingToAdd() const { return !fOptions && !fCharacters; }

  TPLRef<QLFontDescriptor> finish(TPLRef<QLFontDescriptor> match) const {
    // Without characters to add, a match that already has one of the options is not made anew.
    if (!match || hasNothingToAdd() || (!fCharacters && match->object.Options() & fOptions)) return match;
    return remake(*match);
  }

  // Builds a new descriptor in either case and leaves the match untouched. Characters can't be
  // added as an option, so they go into a component font made on top of the font of the match.
  TPLRef<QLFontDescriptor> remake(const QLFontDescriptor& match) const {
    if (!fCharacters) return TPLBase_NEW<QLFontDescriptor>(match.object, fOptions);
    const auto component = PLDictionary::Make({{kQLFontCharacterSetAttribute, fCharacters}});
    return TPLBase_NEW<QLFontDescriptor>(CreateComponentFont(match.object.GetBaseFont(), component).get(),
                                         fOptions);
  }

 private:
  static const PLCharacterSet* Characters(const PLDictionary* attributes) {
    return attributes ? attributes->value<PLCharacterSet>(kQLFontCharacterSetAttribute) : nullptr;
  }

  const uint32_t fOptions;
  // Borrowed from the attributes of the request, so a Finisher must not outlive the descriptor it
  // was made for.
  const PLCharacterSet* fCharacters;
};

}  // namespace

// --- One font

TPLRef<QLFontDescriptor> TDescriptor::CreateMatchingDescriptor(const PLSet* mandatory, double size,
                                                               uint32_t options) const {
  const PLDictionary* attributes = GetAttributes(false);
  const auto value = [&](const PLString* key) { return attributes ? attributes->value(key) : nullptr; };
  // What goes on to the answer: of the caller's options those in kMatchKept, and all of this
  // descriptor's own. It is computed before kQLMatchNoActivation may be added to the options
  // below, so that addition guides the search without entering the result.
  uint32_t kept = (options & kMatchKept) | Options();
  if (!(kept & kQLMatchSystemUI) && value(kQLFontDescriptorTextStyleAttribute)) {
    kept |= kDescriptorSystemUIRequest;
  }
  if (PLIntegerOfText(value(kQLFontEnabledAttribute)).value_or(0)) options |= kQLMatchNoActivation;
  // With mandatory attributes the answer comes from a search alone. The size and the options in
  // kept have no influence on it.
  if (mandatory) return CreateMatchingDescriptorInternal(mandatory, options);

  const TBaseFont* known = BaseFontIfKnown();
  const auto* variation = PLCast<PLDictionary>(value(kQLFontVariationAttribute));
  // A negative size means the request's own, and a missing size attribute counts as 0. So 12
  // against an attribute of 12 changes nothing, while 12 without an attribute does, as does an
  // option added to kept or a variation that is not empty.
  const bool isAsAskedFor = (size < 0 || size == PLDoubleOfText(value(kQLFontSizeAttribute)).value_or(0)) &&
                            kept == Options() && !(variation && variation->count());
  TPLRef<TBaseFont> font;
  // This descriptor resolves its own font when nothing differs from what it says, or when the font
  // is known and not an optical one. In other cases a fresh descriptor does it, so that a font
  // found for another size or other options isn't stored in this one.
  if ((known && !known->IsOpticalFont()) || isAsAskedFor) {
    InitBaseFont(options);
    font.Retain(BaseFontIfKnown());
    const auto* traits = PLCast<PLDictionary>(value(kQLFontTraitsAttribute));
    // Looks for signs of an interface font only when nothing else is kept, since the assignment
    // replaces the whole value.
    if (!kept && (GetTenuousComponentFont(font) || (traits && traits->contains(kQLFontUIFontDesignTrait)))) {
      kept = kDescriptorSystemUIRequest;
    }
    // Options() went into kept before InitBaseFont ran. Reading it again picks up this bit if it
    // was set in the meantime.
    kept |= Options() & kDescriptorOpticalSizeChosen;
  } else {
    const TDescriptor fresh(GetAttributes(true), kept);
    fresh.InitBaseFont(options, size);
    font.Retain(fresh.BaseFontIfKnown());
    kept |= fresh.Options() & (kDescriptorSystemUIRequest | kDescriptorOpticalSizeChosen);
  }
  return font ? TPLBase_NEW<QLFontDescriptor>(font.get(), kept) : nullptr;
}

namespace {

// The name of the font when nothing else in the request selects one.
const PLString* OnlyNameIn(const PLDictionary& attributes) {
  // One further attribute that selects fonts is enough to rule out the lookup by name, which would
  // not check it. Attributes that select nothing are passed over.
  for (const auto& [key, value, hash] : attributes.entries()) {
    if (!PLEqual(key, kQLFontNameAttribute) && !PLEqual(key, kQLFontPostScriptNameAttribute) &&
        IsSearchableAttribute(PLCast<PLString>(key)))
      return nullptr;
  }
  // kQLFontNameAttribute wins when both names are given. The result is null when neither holds a
  // string.
  const auto* name = attributes.value<PLString>(kQLFontNameAttribute);
  return name ? name : attributes.value<PLString>(kQLFontPostScriptNameAttribute);
}

TPLRef<QLFontDescriptor> FindByAttributes(const PLDictionary& attributes, const PLSet* mandatory,
                                          uint32_t options) {
  const auto* traits = attributes.value<PLDictionary>(kQLFontTraitsAttribute);
  const PLSet* keys = mandatory;
  options |= kQLMatchNames;
  // Symbolic traits without any name would leave nothing to look up by names, so all matchable
  // attributes become keys, and hidden fonts lose the exception that kQLMatchNames gives them.
  // Otherwise null keys are passed on, for which CopyDescriptorForRequest takes the name
  // attributes.
  if (!mandatory && traits && traits->value<PLNumber>(kQLFontSymbolicTrait) &&
      !CopyMandatoryMatchableRequest(&attributes, GetMatchableNameAttributes())->count()) {
    keys = GetMatchableAttributes();
    options &= ~kQLMatchNames;
  }
  return TDescriptorSource().CopyDescriptorForRequest(&attributes, keys, options);
}

// Goes from the special to the general and stops at the first answer: system fonts, then a lone
// name, then a search by attributes. A name that leads to no font does not end the matching, it
// only falls through to the search.
TPLRef<QLFontDescriptor> FindMatch(const PLDictionary& attributes, const PLSet* mandatory, uint32_t options) {
  if (auto found = CopySystemFontDescriptorForRequest(attributes, options)) return found;
  if (const PLString* name = OnlyNameIn(attributes)) {
    SystemFontWishes wishes;
    wishes.completeFrom(attributes);
    if (auto found =
            TDescriptorSource().CopyFontDescriptorPerPostScriptName(name, options | kQLMatchNames, 0, wishes))
      return found;
  }
  return FindByAttributes(attributes, mandatory, options);
}

}  // namespace

TPLRef<QLFontDescriptor> TDescriptor::CreateMatchingDescriptorInternal(const PLSet* mandatory,
                                                                       uint32_t options) const {
  const PLDictionary* attributes = GetAttributes(IsResolved());
  const Finisher finisher(*this);
  // A request that holds nothing still gets a font, the default one for the interface or for
  // documents. It passes through the Finisher too, so options of the request are not lost.
  if (!attributes || !attributes->count()) {
    const auto ui = IsSystemUIFont() ? UIFontFlag::UserInterface : UIFontFlag::Document;
    return finisher.finish(TDescriptorSource().CreateDefaultDescriptor(ui));
  }
  return finisher.finish(FindMatch(*attributes, mandatory, AsMatchingOptions(Options()) | options));
}

// --- All fonts that match

TPLRef<PLArray> TDescriptor::CreateMatchingDescriptors(const PLSet* mandatory, uint32_t options) const {
  const TDescriptorSource source;
  const PLDictionary* attributes = GetAttributes(IsResolved());
  // Read before the descriptor's own options are added, so only the caller can ask for an unsorted
  // list.
  const bool unsorted = options & kQLMatchUnsorted;
  options |= AsMatchingOptions(Options());
  TPLRef<PLArray> found;
  if (!attributes || !attributes->count()) {
    found = unsorted ? source.CopyAllDescriptorsInternal(options, nullptr)
                     : source.CopyAllDescriptorsSorted(options);
  } else if (Options() & kQLDescriptorAssetStub) {
    // A stub is looked up by its PostScript name and by nothing else. The answer is an array of
    // one, or null when that name leads to no font.
    const PLString* name = TDescriptorSource::GetPostScriptNameAndAttribute(attributes).first;
    if (const auto match =
            source.CopyFontDescriptorPerPostScriptName(name, options, kNameLookupPostScriptNameOnly)) {
      found = PLArray::Make({match.get()});
    }
  } else {
    found = source.CopyDescriptorsForRequest(
        attributes, mandatory, unsorted ? nullptr : CompareDescriptorsByTraitsAndPrecedence, options);
  }

  const Finisher finisher(*this);
  // With nothing to add the found array is returned itself, not a copy, and may be shared with
  // others.
  if (!found || finisher.hasNothingToAdd()) return found;
  auto finished = PLMake<PLMutableArray>();
  // Uses remake and not finish, so each match is built anew even if it has the options already.
  // The elements must be descriptors, as the result of the cast is not checked.
  for (PLTypeRef match : *found) finished->append(finisher.remake(*PLCast<QLFontDescriptor>(match)).get());
  return finished;
}
