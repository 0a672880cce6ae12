/*
 * Turns objects into a property list and back. Encoded keeps texts, numbers, booleans and data as
 * they are, rebuilds arrays and plain dictionaries value by value, and makes of other objects a
 * dictionary of their coder's values with the class name under "$class". Decoder works from the
 * inside out and hands each dictionary with that key to the decode function of its class. What
 * either side refuses is raised as kKXInvalidArchiveException.
 */
#include "platform/bedrock/KXArchive.h"

#include <algorithm>
#include <vector>

#include "platform/bedrock/KXException.h"
#include "platform/bedrock/KXValueClasses.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPropertyList.h"

namespace {

using Object = TPLRef<const PLObject>;

// Stands beside the values of an object that a property list cannot hold as it is.
const PLString* ClassKey() { return PLSTR("$class"); }

template <class... Arguments>
[[noreturn]] void Raise(const char* format, Arguments... arguments) {
  throw KXException{PLShare(kKXInvalidArchiveException), PLFormat(format, arguments...)};
}

bool HoldsOnlyTextKeys(const PLDictionary& dictionary) {
  return std::all_of(dictionary.entries().begin(), dictionary.entries().end(),
                     [](const auto& entry) { return PLCast<PLString>(entry.key.get()) != nullptr; });
}

Object Encoded(PLTypeRef object, size_t depth);

Object EncodedArray(const PLArray& array, size_t depth) {
  std::vector<Object> values;
  for (PLTypeRef value : array) values.push_back(Encoded(value, depth + 1));
  return PLArray::Make(values);
}

// Serves plain dictionaries, with a null className, as well as the values that an object gave its
// coder.
Object EncodedValues(const PLDictionary& values, const PLString* className, size_t depth) {
  const auto result = PLMake<PLMutableDictionary>();
  if (className) result->set(ClassKey(), className);
  for (const auto& entry : values.entries())
    result->set(entry.key.get(), Encoded(entry.value.get(), depth + 1));
  return result;
}

// Value classes are asked first, then the registered ones. The object itself becomes the
// dictionary, so depth is passed on unchanged and only its values count one deeper.
Object EncodedByClass(PLTypeRef object, size_t depth) {
  if (!object) Raise("There is no object to archive.");
  const PLType& type = PLObjectOf(object)->type();
  const KXArchivedClass* valueClass = KXValueClassOfType(type);
  const auto archivedClass = valueClass ? *valueClass : KXArchivedClassOfType(type);
  if (!archivedClass) Raise("Objects of the type %s cannot be archived.", type.name);
  KXCoder coder;
  archivedClass->encode(object, coder);
  return EncodedValues(coder.values(), PLString::MakeASCII(archivedClass->name), depth);
}

// The object as a property list can hold it.
Object Encoded(PLTypeRef object, size_t depth) {
  // KXArchive starts at 1, as its own dictionary is the outermost level: an array under the key
  // stands at 1, its texts at 2. The limit also ends the recursion for a container that holds
  // itself.
  if (depth >= kPLPropertyListDepth) Raise("The objects are nested too deep to be archived.");
  if (PLCast<PLString>(object) || PLCast<PLNumber>(object) || PLCast<PLBoolean>(object) ||
      PLCast<PLData>(object)) {
    return PLShare(PLObjectOf(object));
  }
  if (const auto* array = PLCast<PLArray>(object)) return EncodedArray(*array, depth);
  const auto* dictionary = PLCast<PLDictionary>(object);
  // A dictionary with a "$class" entry of its own would be taken for an object when read back, and
  // a property list has only texts as keys. Both kinds are therefore left to the classes.
  if (dictionary && HoldsOnlyTextKeys(*dictionary) && !dictionary->contains(ClassKey())) {
    return EncodedValues(*dictionary, nullptr, depth);
  }
  return EncodedByClass(object, depth);
}

// Turns the stored form back into objects, and trusts nothing that it reads.
class Decoder {
 public:
  explicit Decoder(std::span<const std::string_view> allowedClasses) : fAllowedClasses(allowedClasses) {}

  Object decoded(PLTypeRef stored) const {
    if (const auto* array = PLCast<PLArray>(stored)) {
      std::vector<Object> values;
      for (PLTypeRef value : *array) values.push_back(decoded(value));
      return PLArray::Make(values);
    }
    const auto* dictionary = PLCast<PLDictionary>(stored);
    if (!dictionary) return PLShare(PLObjectOf(stored));

    // Holds a reference to each decoded object until the dictionary is made.
    std::vector<Object> values;
    std::vector<PLDictionary::Pair> pairs;
    for (const auto& entry : dictionary->entries()) {
      values.push_back(decoded(entry.value.get()));
      pairs.emplace_back(entry.key.get(), values.back().get());
    }
    const auto result = PLDictionary::Make(pairs);
    // The values inside are decoded by now, so a decode function finds finished objects under its
    // keys, not their stored form.
    const PLTypeRef className = result->value(ClassKey());
    return className ? objectOf(className, KXCoder(result)) : result;
  }

 private:
  Object objectOf(PLTypeRef className, const KXCoder& coder) const {
    const auto* text = PLCast<PLString>(className);
    if (!text) Raise("The archive names a class by something that is no text.");
    const std::string name = text->utf8();
    const KXArchivedClass* valueClass = KXValueClassNamed(name);
    // This comes before the decode function is looked up or run. Value classes need no listing;
    // others must be in the caller's list even when they are registered.
    if (!valueClass &&
        std::find(fAllowedClasses.begin(), fAllowedClasses.end(), name) == fAllowedClasses.end()) {
      Raise("The archive holds an object of the class \"%s\", which is not allowed here.", name.c_str());
    }
    const auto archivedClass = valueClass ? *valueClass : KXArchivedClassNamed(name);
    // An allowed name that nobody registered ends in the same exception as values that make no
    // object.
    const Object object = archivedClass ? archivedClass->decode(coder) : nullptr;
    if (!object) Raise("An object of the class \"%s\" cannot be read from the archive.", name.c_str());
    return object;
  }

  const std::span<const std::string_view> fAllowedClasses;
};

}  // namespace

TPLRef<PLData> KXArchive(const PLString* key, PLTypeRef object) {
  const Object encoded = Encoded(object, 1);
  TPLRef<PLData> archive = PLPropertyListWrite(PLDictionary::Make({{key, encoded}}));
  if (!archive) Raise("A text of the object holds characters that cannot be archived.");
  return archive;
}

Object KXUnarchive(std::span<const std::byte> archive, const PLString* key,
                   std::span<const std::string_view> allowedClasses) {
  const Object list = PLPropertyListRead(archive);
  const auto* root = PLCast<PLDictionary>(list);
  if (!root) Raise("The archive is damaged.");
  // Only the value under this key is decoded; other entries of the root are ignored.
  const PLTypeRef stored = root->value(key);
  return stored ? Decoder(allowedClasses).decoded(stored) : nullptr;
}
