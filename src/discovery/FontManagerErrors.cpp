/*
 * Builds the error objects for failed font registration and unregistration. Failures of single
 * files are gathered into groups that share a code and list their URLs, while errors about
 * descriptors, fonts, data or asset names are made directly. Both ways end in Describe, which adds
 * localized text once the number of fonts is known. Errors aren't changed in place: each added
 * entry means a new error with a copy of the user info. A separate step can replace the URL lists
 * by the matching descriptors.
 */
#include "discovery/FontManagerErrors.h"

#include <cerrno>

#include "core/Containers.h"
#include "core/locale/LocalizedStrings.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLLog.h"

PL_STRING_CONSTANT(kQLFontManagerErrorDomain, "kestrelhq.Quillet.QLFontManagerErrorDomain");
PL_STRING_CONSTANT(kQLFontManagerErrorFontURLsKey, "QLFontManagerErrorFontURLs");
PL_STRING_CONSTANT(kQLFontManagerErrorFontDescriptorsKey, "QLFontManagerErrorFontDescriptors");
PL_STRING_CONSTANT(kQLFontManagerErrorFontAssetNameKey, "QLFontManagerErrorFontAssetNameKey");

namespace {

// The English text doubles as the key for translation. Codes without a case, such as the one for
// in-memory fonts, give null, and Describe then uses the general reason.
const PLString* TextOf(PLIndex code) {
  switch (code) {
    case kQLFontManagerErrorFileMissing:
      return PLSTR("The file does not exist at the specified URL.");
    case kQLFontManagerErrorNoAccess:
      return PLSTR("The file cannot be accessed due to insufficient permissions.");
    case kQLFontManagerErrorNotAFont:
      return PLSTR("The file is not a recognized or supported font file format.");
    case kQLFontManagerErrorDamagedFont:
      return PLSTR("The file contains invalid font data that could cause system problems.");
    case kQLFontManagerErrorAlreadyRegistered:
      return PLSTR("The file has already been registered in the specified scope.");
    case kQLFontManagerErrorSystemLimit:
      return PLSTR("The operation failed due to a system limitation.");
    case kQLFontManagerErrorNotRegistered:
      return PLSTR("The file is not registered in the specified scope.");
    case kQLFontManagerErrorInUse:
      return PLSTR("The file is actively in use and cannot be unregistered.");
    case kQLFontManagerErrorRequiredBySystem:
      return PLSTR("The file is required by the system and cannot be unregistered.");
    case kQLFontManagerErrorProviderFailed:
      return PLSTR("The file could not be processed due to an unexpected FontProvider error.");
    case kQLFontManagerErrorProviderNotEntitled:
      return PLSTR(
          "The file could not be processed because the provider does not have a necessary entitlement.");
    case kQLFontManagerErrorNoFontFile:
      return PLSTR("The font descriptor does not have information to specify a font file.");
    case kQLFontManagerErrorCancelled:
      return PLSTR("The operation was cancelled by the user.");
    case kQLFontManagerErrorNameTaken:
      return PLSTR("The file could not be registered because of a duplicated font name.");
    case kQLFontManagerErrorLocationNotAllowed:
      return PLSTR(
          "The file is not in an allowed location. It must be either in the application's bundle or an "
          "on-demand resource.");
    case kQLFontManagerErrorNoAssets:
      return PLSTR("There are no font assets with the specified names.");
    default:
      return nullptr;
  }
}

TPLRef<PLString> Localized(const PLString* text) {
  const auto translated = QLCopyLocalizedString(text, PLSTR("QLFontManagerErrors"));
  return translated ? translated : PLShare(text);
}

bool IsOurs(const PLError& error) { return PLEqual(error.domain(), kQLFontManagerErrorDomain); }

TPLRef<PLError> WithEntries(const PLError& error, std::initializer_list<PLDictionary::Pair> entries) {
  // An entry replaces one with the same key; the others, the domain and the code carry over.
  const TPLMutableDictionary info(error.userInfo());
  for (const auto& [key, value] : entries) info->set(key, value);
  return PLMake<PLError>(error.domain(), error.code(), info);
}

const PLArray* URLsOf(const PLError& error) {
  return error.userInfo()->value<PLArray>(kQLFontManagerErrorFontURLsKey);
}

TPLRef<PLError> AddURL(const PLError& error, const PLURL* url) {
  // URLs already in the error are kept, and the new one goes last.
  const TPLMutableArray urls(URLsOf(error));
  urls->append(url);
  return WithEntries(error, {{kQLFontManagerErrorFontURLsKey, urls}});
}

// For people: why it failed, with the number of fonts for languages that need it.
TPLRef<PLError> Describe(const PLError& error, FontAction action, PLIndex count) {
  // Codes have meaning just within their domain. A foreign code could equal one of ours and would
  // then get the wrong text.
  if (!IsOurs(error)) return PLShare(&error);
  const auto reason =
      Localized(action == FontAction::Register ? PLSTR("Font registration was unsuccessful.")
                                               : PLSTR("Font unregistration was unsuccessful."));
  const PLString* text = TextOf(error.code());
  const auto description = text ? CreateLocalizedStringWithFormat(Localized(text), count) : reason;
  return WithEntries(
      error, {{kPLErrorLocalizedFailureReasonKey, reason}, {kPLErrorLocalizedDescriptionKey, description}});
}

TPLRef<PLError> MakeError(PLIndex code, std::initializer_list<PLDictionary::Pair> entries, FontAction action,
                          PLIndex count) {
  // The entries go in first, so Describe's reason and description would replace any under the same
  // keys.
  return Describe(*PLMake<PLError>(kQLFontManagerErrorDomain, code, PLDictionary::Make(entries)), action,
                  count);
}

const char* VerbOf(FontAction action) { return action == FontAction::Register ? "register" : "unregister"; }

TPLRef<PLError> CannotChange(PLStringRef key, PLTypeRef object, const char* format, FontAction action) {
  // The format must take a C string and then an object, in this order. For the register action,
  // "Could not %s the DRFont" begins "Could not register the DRFont".
  const auto description = PLFormat(format, VerbOf(action), object);
  return MakeError(kQLFontManagerErrorInMemoryFontFailed,
                   {{kPLErrorDescriptionKey, description}, {key, object}}, action, 1);
}

}  // namespace

// Lies outside our own domain, so Describe would leave it without localized text.
TPLRef<PLError> InvalidArgument() { return PLMake<PLError>(kPLErrorDomainPOSIX, EINVAL, nullptr); }

TPLRef<PLArray> GroupedErrors(const std::vector<XTFailure>& failures, FontAction action) {
  // A group keeps the user info of its first failure and gains just URLs from the rest. An
  // underlying error would be lost that way, so failures that have one stay apart.
  const auto canShare = [](const PLError& error) {
    return IsOurs(error) && !error.userInfo()->contains(kPLErrorUnderlyingErrorKey);
  };
  std::vector<TPLRef<PLError>> groups;
  // Groups keep the order of their first failures. If files A and C are missing and B is not a
  // font, the result is one error with A and C, then one with B.
  for (const auto& [url, error] : failures) {
    const auto group = std::find_if(groups.begin(), groups.end(), [&](const auto& other) {
      return canShare(*error) && canShare(*other) && other->code() == error->code();
    });
    if (group == groups.end()) {
      groups.push_back(AddURL(*error, url));
    } else {
      *group = AddURL(**group, url);
    }
  }
  // This comes last because the text depends on the full count, 2 for A and C above. AddURL has
  // given each group a list by now, so the pointer needs no test.
  for (auto& group : groups) group = Describe(*group, action, URLsOf(*group)->count());
  return PLArray::Make(groups);
}

// The order of the errors and their other entries, localized text included, stay the same.
TPLRef<PLArray> ErrorsAboutDescriptors(const PLArray& errors, const PLDictionary& descriptorsByURL) {
  auto rewritten = PLMake<PLMutableArray>();
  for (PLTypeRef value : errors) {
    const auto* error = PLCast<PLError>(value);
    const PLArray* urls = error ? URLsOf(*error) : nullptr;
    // One element without a URL list ends the whole call with null, and the errors rewritten so
    // far are dropped.
    if (!urls) {
      PLLog(PLLogLevel::Error, "%s: did not find kQLFontManagerErrorFontURLsKey in error object",
            "TransformErrorsWithURLKeyIntoKey");
      return nullptr;
    }
    auto descriptors = PLMake<PLMutableArray>();
    for (PLTypeRef url : *urls) {
      // A URL without a descriptor is skipped, so the new list can be shorter than the old one, or
      // empty.
      if (PLTypeRef descriptor = descriptorsByURL.value(url)) descriptors->append(descriptor);
    }
    const TPLMutableDictionary info(error->userInfo());
    info->remove(kQLFontManagerErrorFontURLsKey);
    info->set(kQLFontManagerErrorFontDescriptorsKey, descriptors);
    rewritten->append(PLMake<PLError>(error->domain(), error->code(), info).get());
  }
  return rewritten;
}

// The list must not be null, as its count is read here.
TPLRef<PLError> DescriptorsWithoutFile(const PLArray* descriptors, FontAction action) {
  return MakeError(kQLFontManagerErrorNoFontFile, {{kQLFontManagerErrorFontDescriptorsKey, descriptors}},
                   action, descriptors->count());
}

TPLRef<PLError> CannotChange(const DRFont* font, FontAction action) {
  return CannotChange(PLSTR("QLFailedDRFont"), font, "Could not %s the DRFont '%@'", action);
}

TPLRef<PLError> CannotChange(const PLData* data, FontAction action) {
  return CannotChange(PLSTR("QLFailedFontData"), data, "Could not %s the font dataRef '%@'", action);
}

TPLRef<PLError> NoSuchAssets(const PLArray* names) {
  // A null list counts as 0 names.
  return MakeError(kQLFontManagerErrorNoAssets, {{kQLFontManagerErrorFontAssetNameKey, names}},
                   FontAction::Register, names ? names->count() : 0);
}
