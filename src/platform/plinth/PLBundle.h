// Translated texts of a program or library: "<language>.lproj/<table>.strings" property lists in a folder.
#pragma once

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"

struct PLBundle final : PLTyped<PLBundle> {
  static constexpr PLType kType{"PLBundle"};

  explicit PLBundle(std::string folder) : folder(std::move(folder)) {}
  const std::string folder;
};
using PLBundleRef = const PLBundle*;

const PLBundle* PLBundleGetMain();                              // the program's; its folder is the executable's
const PLBundle* PLBundleGetWithIdentifier(const PLString* identifier);  // "kestrelhq.Quillet"; null when not installed
TPLRef<PLString> PLBundleCopyIdentifier(const PLBundle* bundle);        // null when it has none
TPLRef<PLDictionary> PLBundleCopyInformation(const PLBundle* bundle);   // may be null
// The text for the user's languages; without one the given default, which may be null.
TPLRef<PLString> PLBundleCopyLocalizedString(const PLBundle* bundle, const PLString* key, const PLString* otherwise, const PLString* table);
TPLRef<PLString> PLBundleCopyLocalizedStringForLocalization(const PLBundle* bundle, const PLString* key, const PLString* table, const PLString* localization);
