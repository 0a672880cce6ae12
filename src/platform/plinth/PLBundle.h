// What a program or library brings along in a folder: "Info.plist", which describes it, and its translated
// texts, property lists named "<language>.lproj/<table>.strings".
#pragma once

#include <plinth/PLBundle.h>

#include <memory>
#include <string>
#include <utility>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"

struct PLBundle final : PLTyped<PLBundle> {
  static constexpr PLType kType{"PLBundle"};

  explicit PLBundle(std::string folder);
  ~PLBundle();

  const std::string folder;

  struct Contents;  // read when they are asked for, and then kept
  const std::unique_ptr<Contents> contents;
};

// The program's; its folder is the executable's.
const PLBundle* PLBundleGetMain();
// The folder "quillet/<identifier>" among the shared data of the user, of the library's own prefix or of the
// computer; null when there is none. The library's own is "kestrelhq.Quillet".
const PLBundle* PLBundleGetWithIdentifier(const PLString* identifier);

TPLRef<PLDictionary> PLBundleCopyInformation(const PLBundle* bundle);  // may be null
TPLRef<PLString> PLBundleCopyIdentifier(const PLBundle* bundle);       // null when it has none
// Whether it has the identifier and a version before this one: {9, 4} is 9.4.
bool PLBundleIsOlderThan(const PLBundle* bundle, const PLString* identifier, std::pair<int, int> version);
TPLRef<PLArray> PLBundleCopyLocalizations(const PLBundle* bundle);  // the languages that it has texts in

// The text for the user's languages; without one the given default, which may be null. A null table is
// "Localizable".
TPLRef<PLString> PLBundleCopyLocalizedString(const PLBundle* bundle, const PLString* key,
                                             const PLString* otherwise, const PLString* table);
TPLRef<PLString> PLBundleCopyLocalizedStringForLocalization(const PLBundle* bundle, const PLString* key,
                                                            const PLString* table,
                                                            const PLString* localization);
