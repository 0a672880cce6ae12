// Adding fonts to a collection and taking them out, so that its two lists neither grow without end nor
// contradict each other.
#include "core/Containers.h"
#include "discovery/TDescriptor.h"
#include "discovery/collections/TCollection.h"

namespace {

// Which names a descriptor was made with.
struct GivenNames {
  // Attributes are derived if need be, so a descriptor made from a face has names here too. A
  // family alone is not specific; a style name beside it makes it so, but leaves hasName false.
  explicit GivenNames(const QLFontDescriptor& descriptor) {
    const PLDictionary* attributes = descriptor.object.GetAttributes(true);
    if (!attributes) return;
    family = attributes->value(kQLFontFamilyNameAttribute);
    hasName = attributes->contains(kQLFontNameAttribute);
    isSpecific = hasName || attributes->contains(kQLFontStyleNameAttribute);
  }

  PLTypeRef family = nullptr;
  bool hasName = false;
  bool isSpecific = false;  // names a font or a style
};

// The descriptors of an edit, which take the place of the older ones that say the same or less.
class Edit {
 public:
  // A descriptor with a family but neither name nor style goes into fFamilies. For the others the
  // list of matches is kept as one element, hence the cast to PLTypeRef: later, whole lists are
  // compared and not single fonts. One without a match list is remembered only if it has a name.
  Edit(const TCollection& collection, const PLArray& descriptors) : fCollection(collection) {
    for (PLTypeRef value : descriptors) {
      const auto* descriptor = PLCast<QLFontDescriptor>(value);
      if (!descriptor) continue;
      const GivenNames names(*descriptor);
      if (names.hasName) fNamed.append(value);
      if (names.family && !names.isSpecific) {
        fFamilies.add(names.family);
      } else if (const auto matches = matchesOf(*descriptor)) {
        (names.isSpecific ? fSpecific : fGeneral).append(PLTypeRef(matches));
        if (names.isSpecific) fSpecificFonts.AddValues(matches);
      }
    }
  }

  TPLMutableArray whatStaysOf(const PLArray* older) const {
    TPLMutableArray kept;
    for (PLIndex i = 0; older && i < older->count(); ++i) {
      const auto* descriptor = older->at<QLFontDescriptor>(i);
      if (descriptor && !replaces(*descriptor)) kept->append(descriptor);
    }
    return kept;
  }

  // An excluded family stays so without the fonts that the edit names: the others are then excluded by name.
  TPLMutableArray withoutNamedFonts(const PLArray& exclusions) const {
    // For an excluded family with Regular, Bold and Italic, an edit that names Bold leaves two
    // exclusions, Regular and Italic by name. If no font drops out, the exclusion stays as it was;
    // if all do, nothing takes its place. The unchecked cast relies on the list coming from
    // whatStaysOf, which keeps descriptors only.
    TPLMutableArray narrowed;
    for (PLTypeRef exclusion : exclusions) {
      const auto fonts = matchesOf(*PLCast<QLFontDescriptor>(exclusion));
      TPLMutableArray others;
      for (PLIndex i = 0; fonts && i < fonts->count(); ++i) {
        const auto* font = fonts->at<QLFontDescriptor>(i);
        if (fSpecificFonts->contains(font)) continue;
        const auto name = font->object.CopyAttributeExternal(kQLFontNameAttribute);
        const auto attributes = PLDictionary::Make({{kQLFontNameAttribute, name.get()}});
        others->append(PLAdopt(QLFontDescriptorCreateWithAttributes(attributes)).get());
      }
      const bool isHeld = !fonts || others->count() == fonts->count();
      isHeld ? narrowed->append(exclusion) : narrowed->append(others.get());
    }
    return narrowed;
  }

 private:
  TPLRef<PLArray> matchesOf(const QLFontDescriptor& descriptor) const {
    return fCollection.CopyMatchesForDescriptors(PLArray::Make({&descriptor}));
  }

  bool replaces(const QLFontDescriptor& older) const {
    // An equal named descriptor is enough. Next, the older one's family is looked up even if it
    // was made with a font name alone, so it goes when its whole family is edited. Otherwise equal
    // match lists decide: a general edit replaces any older descriptor, a specific edit only a
    // specific one.
    if (fNamed.contains(&older)) return true;
    const GivenNames names(older);
    if (fFamilies.count() && (names.hasName || names.family)) {
      const auto family = older.object.CopyAttributeExternal(kQLFontFamilyNameAttribute);
      if (family && fFamilies.contains(family)) return true;
    }
    const auto matches = matchesOf(older);
    return matches && ((names.isSpecific && fSpecific.contains(matches)) || fGeneral.contains(matches));
  }

  const TCollection& fCollection;
  PLMutableArray fNamed;
  PLMutableSet fFamilies;
  PLMutableArray fSpecific, fGeneral;  // what each of the other descriptors matches
  TPLMutableSet fSpecificFonts;
};

enum class EditedList { Query, Exclusions };

void EditQuery(QLMutableFontCollectionRef collection, const PLArray* descriptors, EditedList list) {
  if (!collection || !descriptors) return;
  // The edit and both new lists are worked out from the collection as it was, before either setter
  // runs.
  const Edit edit(collection->object, *descriptors);
  const auto query = edit.whatStaysOf(collection->object.CopyQueryDescriptors());
  auto exclusions = edit.whatStaysOf(collection->object.CopyExclusionDescriptors());
  if (list == EditedList::Exclusions) {
    exclusions->append(descriptors);
  } else {
    exclusions = edit.withoutNamedFonts(*exclusions);
    TPLMutableSet fonts;
    fonts.AddValues(collection->object.CopyMatchesForDescriptors(query));
    for (PLTypeRef descriptor : *descriptors) {
      const auto added = collection->object.CopyMatchesForDescriptors(PLArray::Make({descriptor}));
      const PLIndex count = fonts->count();
      // With 4 fonts there and a descriptor that matches 2 of them, the count stays 4 and the
      // descriptor is left out. The set grows along the loop, so of two new descriptors with the
      // same fonts only the first is added. One without a match list is added regardless.
      fonts.AddValues(added);
      // With it, fonts that are there already would be there twice.
      if (!added || fonts->count() > count) query->append(descriptor);
    }
  }
  QLFontCollectionSetQueryDescriptors(collection, query);
  QLFontCollectionSetExclusionDescriptors(collection, exclusions);
}

}  // namespace

void KXMutableFontCollectionAddQueryForDescriptors(QLMutableFontCollectionRef collection,
                                                   PLArrayRef descriptors) {
  EditQuery(collection, descriptors, EditedList::Query);
}

// Removal also appends the descriptors to the exclusions, so that fonts which a wider query still
// matches stay out.
void KXMutableFontCollectionRemoveQueryForDescriptors(QLMutableFontCollectionRef collection,
                                                      PLArrayRef descriptors) {
  EditQuery(collection, descriptors, EditedList::Exclusions);
}
