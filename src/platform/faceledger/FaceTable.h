// An immutable snapshot of all known faces, so that queries need no lock: a change of the registry makes a
// new one.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/bedrock/KXCache.h"
#include "platform/faceledger/CharacterSearch.h"
#include "platform/faceledger/EmojiAliases.h"
#include "platform/faceledger/FontLocation.h"
#include "platform/faceledger/InstalledFonts.h"
#include "platform/faceledger/NameIndex.h"
#include "platform/faceledger/SubstituteFaces.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLText.h"

struct RegisteredFonts {
  std::shared_ptr<const FaceSource> source;
  uint32_t scope;
  std::set<std::string> names;  // of the faces that were registered; "" is the whole source

  auto operator<=>(const RegisteredFonts&) const = default;
};

// What the user has switched off.
struct FontSettings {
  TPLRef<PLSet> disabled;  // URLs
  bool userFontsEnabled = true;

  bool enable(const KnownFace& known) const;
};

// How family names are sorted, for PLStringCompare.
constexpr uint32_t kFamilyNameOrder = kPLCompareCaseInsensitive | kPLCompareLocalized | kPLCompareNumerically;

class FaceTable {
 public:
  FaceTable(InstalledFonts installed, std::vector<RegisteredFonts> registered, FontSettings settings);
  FaceTable(const FaceTable&) = delete;

  // Registered faces first, then the installed ones in fontconfig's order; of the named instances of
  // variable faces only those that were registered by themselves.
  const std::vector<KnownFace>& plainFaces() const { return fPlain; }
  // With all named instances, by family, style and PostScript name. Opens the variable fonts.
  const std::vector<KnownFace>& faces() const;
  // The same of some plain faces only.
  std::vector<KnownFace> withInstances(const std::vector<KnownFace>& plain) const;
  const std::vector<std::string_view>& families() const;  // sorted, each once

  const KnownFace* named(std::string_view name, const FaceFilter& filter) const;
  // By PostScript or full name. The second opens the variable fonts.
  std::vector<KnownFace> plainFacesNamed(std::string_view name) const;
  std::vector<KnownFace> instancesNamed(std::string_view name) const;
  std::optional<KnownFace> at(const FontLocation& location) const;  // none when it names no known face
  const KnownFace* plainFaceNamed(std::string_view name) const;     // opens no font file
  const KnownFace* emojiAlias(std::string_view name) const;         // null for names that are none
  std::vector<KnownFace> ofFile(std::string_view file) const;
  // Also of a file whose fonts another file has too, and so are not among all faces.
  std::vector<KnownFace> plainFacesOf(std::string_view file) const;
  bool isInstalled(std::string_view file) const;  // in a font folder, registered or not
  bool hasInstalledFaces() const { return !fInstalled.faces->faces().empty(); }
  const FaceSource* madeFrom(const PLData* data) const;  // null when the data is not registered
  // Those that were registered, or whose fonts were switched on or off. None when any file may differ.
  std::optional<std::set<std::string>> filesThatDifferFrom(const FaceTable& other) const;

  // The face that shows a character best, by fontconfig's rules and the user's languages.
  const KnownFace* covering(char32_t character, const FaceFilter& filter) const;
  const std::string& genericFamily(XTGenericFamily family) const;  // fontconfig's choice; "" without fonts
  std::string defaultFamily(XTGenericFamily family) const;         // the user's choice, else the generic one
  bool hasFamily(std::string_view name) const;
  // Fontconfig's choice for a family that is not installed: another, or "sans-serif" and the like.
  TPLRef<PLString> familyInPlaceOf(const PLString* name) const;
  bool isSerifFamily(const std::string& name) const;

 private:
  std::string familyFor(const char* name) const;  // fontconfig's choice; "" without fonts
  std::vector<KnownFace> instancesOf(const std::vector<KnownFace>& plain) const;
  void sort(std::vector<KnownFace>& faces) const;
  const KnownFace* alias(std::string_view name) const;  // by a name of the library's own
  const NameIndex& plainNames() const;
  const NameIndex& instanceNames() const;

  InstalledFonts fInstalled;
  std::vector<RegisteredFonts> fRegistered;
  FontSettings fSettings;
  std::vector<KnownFace> fPlain;
  bool fHasVariableFaces = false;

  TPublished<std::unique_ptr<const NameIndex>> fPlainNames, fInstanceNames;
  TPublished<std::unique_ptr<const std::vector<KnownFace>>> fFaces, fInstances;
  TPublished<std::unique_ptr<const std::vector<std::string_view>>> fFamilies;
  TPublished<std::unique_ptr<const CharacterSearch>> fCharacters;
  TPublished<std::unique_ptr<const EmojiAliases>> fEmoji;
  SubstituteFaces fSubstitutes;
  mutable KXCache fFamiliesInPlace{"Families in place of others", 128};
  TPublished<std::unique_ptr<const std::string>> fGenericFamilies[size_t(XTGenericFamily::Emoji) + 1];
};
