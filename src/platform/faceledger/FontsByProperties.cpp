// All fonts that have what a request asks for.

#include <atomic>
#include <unordered_set>

#include "platform/faceledger/FontProperties.h"
#include "platform/faceledger/PropertyValues.h"
#include "platform/faceledger/Registry.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLNumber.h"

namespace {

// Set through XTSetPropertyMatcher and read anew for each judgement. While it is null, a request
// for traits or languages matches no face, and one for characters depends on coversAll alone.
constinit std::atomic<XTPropertyMatcher> gMatcher{nullptr};

// Requests write the session scope as this number, which as a bit mask would mean something else.
// hasValue translates it before testing the scopes.
constexpr int64_t kSessionInRequests = 3;

// Properties whose comparison is more than equality, known to the layer above.
bool IsJudgedAbove(const PLString* key) {
  return PLEqual(key, kXTFontPropertyTraits) || PLEqual(key, kXTFontPropertyCharacterSet) ||
         PLEqual(key, kXTFontPropertySupportedLanguages) || PLEqual(key, kXTFontPropertyDesignLanguages);
}

// Sorts the wanted properties by how they are compared, then narrows the table's faces with the
// names or URL before testing the rest. Keys and values are kept as bare pointers, so the
// dictionary must outlive the request.
class Request {
 public:
  Request(const PLDictionary& properties, const FaceFilter& filter) : fFilter(filter) {
    // Asking about the enabled state, with either value, has to let disabled faces past the
    // filter. Otherwise a request for disabled fonts would lose them before their value is
    // compared.
    if (properties.contains(kXTFontPropertyEnabled)) fFilter.options |= kXTDisabledToo;
    for (const auto& entry : properties.entries()) {
      if (const auto* key = PLCast<PLString>(entry.key.get())) add(key, entry.value.get());
    }
  }

  std::vector<KnownFace> find(const FaceTable& table) {
    auto found = findByNames(table);
    // The second try is for a lone name that found nothing. A family given as well, or the option
    // for PostScript names only, rules it out.
    if (!found.empty() || !fName || fFamily || fFilter.options & kXTPostScriptNameOnly) return found;
    fFamily.swap(fName);  // the name may be that of a family
    return findByNames(table);
  }

 private:
  std::vector<KnownFace> findByNames(const FaceTable& table) const {
    // An alias decides the search by itself, but the face behind it must still pass the filter and
    // the other properties.
    if (const KnownFace* emoji = fName ? table.emojiAlias(*fName) : nullptr) return matching({*emoji});
    // A name is mostly that of a plain face: then the variable fonts stay closed.
    if (fName && !fLocation) {
      auto found = matching(table.plainFacesNamed(*fName));
      // Named instances are looked up only when no plain face passes all tests, not merely when
      // none has the name.
      return found.empty() ? matching(table.instancesNamed(*fName)) : found;
    }
    auto plain = fLocation ? table.plainFacesOf(fLocation->file) : table.plainFaces();
    // The family is tested before withInstances, so that instances are added just for the faces
    // that are left.
    std::erase_if(plain, [&](const KnownFace& known) {
      return !isOrLacks(*known.face, Face::NameKind::Family, fFamily);
    });
    return matching(table.withInstances(plain));
  }

  // A name or URL of the wrong type is dropped and so sets no condition. Under any other key the
  // value is kept whatever its type.
  void add(const PLString* key, PLTypeRef value) {
    const auto* text = PLCast<PLString>(value);
    if (PLEqual(key, kXTFontPropertyName)) {
      if (text) fName = text->utf8();
    } else if (PLEqual(key, kXTFontPropertyFamilyName)) {
      if (text) fFamily = text->utf8();
    } else if (PLEqual(key, kXTFontPropertySubfamilyName)) {
      if (text) fStyle = text->utf8();
    } else if (PLEqual(key, kXTFontPropertyFullName)) {
      if (text) fFullName = text->utf8();
    } else if (PLEqual(key, kXTFontPropertyURL)) {
      if (const auto* url = PLCast<PLURL>(value)) fLocation = FontLocationOf(url);
    } else if (IsJudgedAbove(key)) {
      fJudgedAbove.push_back({key, value});
    } else {
      fOthers.push_back({key, value});
    }
  }

  bool isOrLacks(const Face& face, Face::NameKind kind, const std::optional<std::string>& name) const {
    if (!name) return true;
    return fFilter.options & kXTPlainNames ? face.hasPlainName(kind, *name) : face.hasName(kind, *name);
  }

  std::vector<KnownFace> matching(const std::vector<KnownFace>& faces) const {
    std::vector<KnownFace> found;
    for (const KnownFace& known : faces) {
      if (matches(known)) found.push_back(known);
    }
    return found;
  }

  bool matches(const KnownFace& known) const {
    // The filter and the names come first, as they settle most cases without computing a property
    // value or calling the matcher.
    if (!fFilter.admits(known) || !hasNames(*known.face)) return false;
    for (const auto& [key, value] : fOthers) {
      if (!hasValue(known, key, value)) return false;
    }
    for (const auto& [key, value] : fJudgedAbove) {
      if (!isJudgedToHave(known, key, value)) return false;
    }
    return true;
  }

  bool hasNames(const Face& face) const {
    // The name may be the PostScript name in any case or, unless the options forbid it, a full
    // name.
    if (fName && !EqualIgnoringCase(face.postScriptName(), *fName) &&
        ((fFilter.options & kXTPostScriptNameOnly) || !isOrLacks(face, Face::NameKind::Full, fName)))
      return false;
    // A URL that names a face wants exactly that PostScript name, case included. A bare file URL
    // accepts all faces that were gathered from the file.
    if (fLocation && !fLocation->postScriptName.empty() && face.postScriptName() != fLocation->postScriptName)
      return false;
    // Family and style are also put to the face as a pair, in addition to the single tests below.
    if (fFamily && fStyle && !face.hasNames(*fFamily, *fStyle)) return false;
    return isOrLacks(face, Face::NameKind::Family, fFamily) &&
           isOrLacks(face, Face::NameKind::Style, fStyle) && isOrLacks(face, Face::NameKind::Full, fFullName);
  }

  static bool hasValue(const KnownFace& known, const PLString* key, PLTypeRef wanted) {
    if (PLEqual(key, kXTFontPropertyScope)) {
      const auto scope = PLIntegerOf(wanted);
      // A scope that is no number sets no condition. A 3 is tested as kXTScopeSession, and other
      // numbers are taken as scope bits as they stand.
      return !scope ||
             (known.scopes & (*scope == kSessionInRequests ? uint32_t(kXTScopeSession) : uint32_t(*scope)));
    }
    const auto value = PropertyOf(known, key);
    if (PLEqual(value, wanted)) return true;
    const auto number = PLDoubleOf(value);  // booleans come as numbers too
    // Comparing as doubles lets an integer 1 match 1.0 or a true boolean. The check of number
    // keeps two values that are both not numeric from passing as equal.
    return number && number == PLDoubleOf(wanted);
  }

  static bool isJudgedToHave(const KnownFace& known, const PLString* key, PLTypeRef wanted) {
    const auto* characters =
        PLEqual(key, kXTFontPropertyCharacterSet) ? PLCast<PLCharacterSet>(wanted) : nullptr;
    // A face that covers the characters needs no matcher. One that does not may still be accepted
    // by it.
    if (characters && coversAll(*known.face, *characters)) return true;
    const XTPropertyMatcher matcher = gMatcher;
    return matcher && matcher(known.face->url(), key, wanted);
  }

  static bool coversAll(const Face& face, const PLCharacterSet& characters) {
    bool doesCover = true;
    characters.forEachRange([&](char32_t first, char32_t last) {
      // After the first character that is not covered, the remaining ranges are passed over
      // without further lookups. An empty set counts as covered.
      for (char32_t c = first; doesCover && c <= last; ++c) doesCover = face.covers(c);
    });
    return doesCover;
  }

  struct Wanted {
    const PLString* key;
    PLTypeRef value;
  };
  FaceFilter fFilter;
  std::optional<std::string> fName, fFamily, fStyle, fFullName;
  std::optional<FontLocation> fLocation;
  std::vector<Wanted> fOthers, fJudgedAbove;
};

}  // namespace

TPLRef<PLArray> XTCopyFontsWithProperties(const PLDictionary* properties, uint32_t scopes, uint32_t options) {
  if (!properties) return nullptr;
  const auto table = Registry::Shared().table();
  std::unordered_set<std::string_view> names;
  auto urls = PLMake<PLMutableArray>();
  for (const KnownFace& known : Request(*properties, {scopes, options}).find(*table)) {
    // The first face with a PostScript name wins, and names that differ in case count as
    // different. The views in the set point into faces that the table keeps alive through the
    // loop.
    if ((options & kXTNoDuplicates) && !names.insert(known.face->postScriptName()).second) continue;
    urls->append(known.face->url());
  }
  // No match gives null, not an empty array.
  return urls->count() ? TPLRef<PLArray>(urls) : nullptr;
}

void XTSetPropertyMatcher(XTPropertyMatcher matcher) { gMatcher = matcher; }
