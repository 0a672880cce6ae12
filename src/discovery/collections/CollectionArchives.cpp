/*
 * Turns a collection into a keyed archive and back. For writing, a snapshot of the collection's
 * fields becomes a dictionary in which query and exclusion descriptors share one list, and each
 * descriptor is stored as its attributes through a codec that must be registered first. For
 * reading, the marks split that list in two again, and the result goes into a newly created
 * collection. An archiving exception ends in a null result in either direction.
 */
#include "discovery/collections/CollectionArchives.h"

#include "core/Collections.h"
#include "discovery/TDescriptor.h"
#include "platform/bedrock/KXArchive.h"
#include "platform/bedrock/KXArchivedClass.h"
#include "platform/bedrock/KXException.h"
#include "platform/plinth/PLLog.h"

PL_STRING_CONSTANT(kQLFontDescriptorHiddenAttribute, "KXFontDescriptorHiddenAttribute");
PL_STRING_CONSTANT(kQLFontDescriptorNegativeAttribute, "KXFontDescriptorNegativeAttribute");

namespace {

constinit const PLString kArchiveRootKey{u"KXFontCollectionDictionary"};
constinit const PLString kArchivedDescriptorsKey{u"KXFontCollectionFontDescriptors"};
constinit const PLString kArchivedAttributesKey{u"KXFontCollectionAttributes"};
constinit const PLString kDescriptorAttributesKey{u"KXFontDescriptorAttributes"};

// The name under which the codec is registered is also the only one handed to the unarchiver, so
// the two have to stay the same for descriptors to come back.
constexpr std::string_view kAllowedClasses[] = {"KXFontDescriptor"};

// CopyAttributes derives the attributes of a descriptor that was made from a face, so such a
// descriptor is archived by its attributes too.
void EncodeDescriptor(PLTypeRef descriptor, KXCoder& coder) {
  coder.encode(&kDescriptorAttributesKey, PLCast<QLFontDescriptor>(descriptor)->object.CopyAttributes());
}

TPLRef<const PLObject> DecodeDescriptor(const KXCoder& coder) {
  return PLAdopt(QLFontDescriptorCreateWithAttributes(coder.decode<PLDictionary>(&kDescriptorAttributesKey)));
}

void LetDescriptorsBeArchived() {
  static constinit std::once_flag once;
  std::call_once(once, [] {
    KXRegisterArchivedClass(
        {kAllowedClasses[0], &QLFontDescriptor::kType, EncodeDescriptor, DecodeDescriptor});
  });
}

// The hidden mark counts only when it is true, the negative one whenever it is a boolean: hidden =
// false leaves a descriptor in the query, while negative = false still makes it an exclusion.
bool MarksExclusion(const PLDictionary& attributes) {
  const auto* hidden = attributes.value<PLBoolean>(kQLFontDescriptorHiddenAttribute);
  return (hidden && hidden->value) || attributes.value<PLBoolean>(kQLFontDescriptorNegativeAttribute);
}

}  // namespace

void TCollection::InitFromDictionary(const PLDictionary& dictionary) {
  const TPLMutableArray query, exclusions;
  const auto* descriptors = dictionary.value<PLArray>(&kArchivedDescriptorsKey);
  for (PLIndex i = 0; descriptors && i < descriptors->count(); ++i) {
    const auto* descriptor = descriptors->at<QLFontDescriptor>(i);
    if (!descriptor) continue;
    const TPLMutableDictionary attributes(descriptor->object.CopyAttributes());
    if (!MarksExclusion(*attributes)) {
      query->append(descriptor);
      continue;
    }
    // Without this the marks would stay among the exclusion's attributes, although they only say
    // which list it belongs to.
    attributes->remove(kQLFontDescriptorHiddenAttribute);
    attributes->remove(kQLFontDescriptorNegativeAttribute);
    exclusions->append(PLAdopt(QLFontDescriptorCreateWithAttributes(attributes)).get());
  }
  SetAttributes(dictionary.value<PLDictionary>(&kArchivedAttributesKey));
  SetQueryDescriptors(query);
  SetExclusionDescriptors(exclusions);
  // The lock is taken only after the three setters have returned, and covers just the flag.
  const std::lock_guard lock(fCollectionLock);
  fFields.flags |= kCollectionDisallowsAutoActivation;
}

TPLRef<PLDictionary> TCollection::CreateDictionaryForArchiving(const PLDictionary* furtherAttributes) const {
  const Fields fields = CopyFields();
  // The exclusions follow the query as marked copies: query [A] and exclusions [B] give [A, B with
  // the negative mark], which InitFromDictionary splits into the same two lists.
  const TPLMutableArray descriptors(fields.query);
  for (PLIndex i = 0; fields.exclusions && i < fields.exclusions->count(); ++i) {
    const auto* exclusion = fields.exclusions->at<QLFontDescriptor>(i);
    if (!exclusion) continue;
    const TPLMutableDictionary marked(exclusion->object.CopyAttributes());
    marked->set(kQLFontDescriptorNegativeAttribute, kPLBooleanTrue);
    descriptors->append(PLAdopt(QLFontDescriptorCreateWithAttributes(marked)).get());
  }
  auto attributes = PLMake<PLMutableDictionary>(fields.attributes);
  SetValuesToDictionaryFromDictionary(*attributes, furtherAttributes);

  auto dictionary = PLMake<PLMutableDictionary>();
  dictionary->set(&kArchivedDescriptorsKey, descriptors);
  // An empty dictionary is left out; reading then finds null under this key and passes that to
  // SetAttributes.
  if (attributes->count()) dictionary->set(&kArchivedAttributesKey, attributes);
  return dictionary;
}

TPLRef<PLData> ArchiveCollection(const TCollection& collection, const PLDictionary* furtherAttributes) {
  if (collection.HasFilter()) return nullptr;  // a function of this process
  LetDescriptorsBeArchived();
  try {
    return KXArchive(&kArchiveRootKey, collection.CreateDictionaryForArchiving(furtherAttributes));
  } catch (const KXException& exception) {
    PLLog(PLLogLevel::Error, "%@", exception.reason.get());
    return nullptr;
  }
}

TPLRef<QLCollection> UnarchiveCollection(std::span<const std::byte> archive, Mutability mutability) {
  LetDescriptorsBeArchived();
  TPLRef<const PLObject> root;
  try {
    root = KXUnarchive(archive, &kArchiveRootKey, kAllowedClasses);
  } catch (const KXException&) {
    return nullptr;
  }
  const auto* dictionary = PLCast<PLDictionary>(root);
  if (!dictionary) return nullptr;
  auto collection = CreateCollection(static_cast<const PLArray*>(nullptr), nullptr, mutability);
  if (collection) collection->object.InitFromDictionary(*dictionary);
  return collection;
}

PLDataRef KXFontCollectionCreateArchive(QLFontCollectionRef collection) {
  return collection ? ArchiveCollection(collection->object, nullptr).detach() : nullptr;
}

QLMutableFontCollectionRef KXFontCollectionCreateWithArchive(PLDataRef archive) {
  return archive ? UnarchiveCollection(archive->bytes(), Mutability::Mutable).detach() : nullptr;
}
