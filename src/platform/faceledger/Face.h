// One face of a font file, one named instance of a variable face, or another name for a face.
#pragma once

#include <fontconfig/fontconfig.h>

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/facereader/FRFont.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLURL.h"
#include "platform/plinth/TPublished.h"
#include "platform/substitutes/SubstitutionTable.h"

bool IsItalic(const FcPattern* record);
bool FlagIn(const FcPattern* record, const char* property);

// Told by fontconfig's record of the face, so that its file stays closed; only the instances of a
// variable face must be read from it. The record outlives the face.
class Face {
 public:
  Face(FcPattern* record, bool isVariable);
  Face(const Face& base, std::vector<double> coordinates, std::string postScriptName, std::string style);
  Face(const Face& base, std::string alias);
  Face(const Face& base, std::string alias, const SubstituteFont& substitute);

  // The path, or for a font in memory the location that its URL has in place of one.
  std::string_view file() const { return fFile; }
  std::string_view postScriptName() const { return fPostScriptName; }
  std::string_view firstFamilyName() const { return fFamily; }  // in any language; "" for none
  FcPattern* record() const { return fRecord; }
  bool isVariable() const { return fIsVariable; }
  const std::optional<SubstituteFont>& substitute() const { return fSubstitute; }  // what it stands for
  bool isHidden() const;
  bool isColored() const;
  bool isItalic() const { return IsItalic(fRecord); }  // or oblique; of the face, not of its instances
  // 1 to 1000. Opens the file where the record can't be trusted: some bold fonts count as regular in it.
  uint16_t cssWeight() const;
  bool isLastResort() const { return fPostScriptName == "Tailguard"; }
  const FcCharSet* characters() const;
  bool covers(char32_t character) const { return FcCharSetHasChar(characters(), character); }

  struct Name {
    std::string_view text;
    std::string_view language;  // as fontconfig writes it: "en", "zh-tw"
  };
  enum class NameKind { Family, Style, Full };
  std::optional<Name> name(NameKind kind, int index) const;  // a name in each language, and some twice
  std::string_view name(NameKind kind) const;                // in English, else the first
  // These ignore the case of ASCII letters.
  bool hasName(NameKind kind, std::string_view text) const;
  bool hasPlainName(NameKind kind, std::string_view text) const;         // one in English, or the only one
  bool hasNames(std::string_view family, std::string_view style) const;  // that belong together

  TPLRef<PLURL> url() const;
  int format() const;  // 1 and 2 OpenType, 3 TrueType, 4 PostScript; 0 when unknown

  // These open the file.
  bool draws(char32_t character) const;  // that of a coloured face only
  TPLRef<const FRFont> parserFont() const;
  TPLRef<PLArray> variationAxes() const;    // null for static faces
  TPLRef<PLDictionary> variations() const;  // where the face stands on its axes; null for static faces
  std::span<const std::unique_ptr<const Face>> instances() const;  // named ones; none for static faces

 private:
  FcPattern* fRecord;
  std::string_view fFile;
  std::string_view fPostScriptName;
  std::string_view fFamily;
  int fIndex = 0;
  bool fIsVariable = false;
  bool fIsAlias = false;
  std::optional<SubstituteFont> fSubstitute;

  std::string fOwnPostScriptName, fOwnStyle, fOwnFullName;  // of instances, and the first of aliases
  std::vector<double> fCoordinates;

  TPublished<std::unique_ptr<const TPLRef<PLURL>>> fURL;
  TPublished<std::unique_ptr<const std::vector<std::unique_ptr<const Face>>>> fInstances;
};
