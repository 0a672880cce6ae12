/*
 * Finds the installed face that comes nearest to a name of the substitution table and wraps it in
 * a Face that bears that name. find gathers the candidates of a family once through MembersFor,
 * ranks them by Unlikeness and keeps the result as an alias. The candidates are pointers into the
 * table, so the caches hold good for that one table and no longer than it lives. Both caches are
 * used under fLock.
 */
#include "platform/faceledger/SubstituteFaces.h"

#include <algorithm>
#include <tuple>

#include "platform/faceledger/FaceTable.h"
#include "platform/tracery/DRFontURL.h"

namespace {

using Members = std::vector<const KnownFace*>;

bool CanStandIn(const KnownFace& known, const FaceTable& table) {
  // Fonts from memory stand in only where no face is installed, so that a program's own fonts do
  // not change what a substitute looks like.
  const bool isInMemory = known.face->file().starts_with(kDRFontURLInMemory);
  return known.isEnabled && !(isInMemory && table.hasInstalledFaces()) && !known.face->isColored() &&
         !known.face->isLastResort();
}

// Some families give their light and medium faces no typographic family name: "Text Light". Others have one
// for their variable fonts: "Text Variable".
bool BelongsTo(const Face& face, std::string_view family) {
  const std::string_view name = face.firstFamilyName();
  if (name.empty() || !name.starts_with(family)) return false;
  // The prefix was checked above, so substr stays in range. For the family "Text" this takes
  // "Text" and "Text Light" but neither "Text Condensed" nor "Textile".
  const std::string_view rest = name.substr(family.size());
  return rest.empty() || rest == " Light" || rest == " Medium" || rest == " Variable";
}

Members MembersOf(std::string_view family, const FaceTable& table) {
  Members members;
  for (const KnownFace& known : table.plainFaces()) {
    if (BelongsTo(*known.face, family) && CanStandIn(known, table)) members.push_back(&known);
  }
  return members;
}

XTGenericFamily DefaultFamilyOfKind(SubstituteFamily::Kind kind) {
  if (kind == SubstituteFamily::Kind::Serif) return XTGenericFamily::Serif;
  return kind == SubstituteFamily::Kind::Monospaced ? XTGenericFamily::Monospaced
                                                    : XTGenericFamily::SansSerif;
}

// Each step runs only while the ones before found nothing: the named family, the same without its
// ending, the family of a face that has the typical character, the default of the kind, and at
// last the first plain family with a usable face.
Members MembersFor(const SubstituteFamily& family, const FaceTable& table) {
  Members members = MembersOf(family.installed, table);
  // "Text UI" is tried again as "Text".
  if (constexpr std::string_view kCut = " UI"; members.empty() && family.installed.ends_with(kCut))
    members = MembersOf(family.installed.substr(0, family.installed.size() - kCut.size()), table);
  // Takes the whole family of the face found, so that weight and slant can still be chosen among
  // its members.
  const auto orFamilyOf = [&](const KnownFace* known) {
    if (members.empty() && known && !known->face->firstFamilyName().empty())
      members = MembersOf(known->face->firstFamilyName(), table);
  };
  if (members.empty() && family.character)
    orFamilyOf(table.covering(family.character, {kXTScopeAll, kXTForText | kXTNoHiddenFonts}));
  if (members.empty()) members = MembersOf(table.defaultFamily(DefaultFamilyOfKind(family.kind)), table);
  for (size_t i = 0; members.empty() && i < table.plainFaces().size(); ++i)
    orFamilyOf(&table.plainFaces()[i]);
  return members;
}

int IntegerIn(const Face& face, const char* property, int otherwise) {
  int value;
  return FcPatternGetInteger(face.record(), property, 0, &value) == FcResultMatch ? value : otherwise;
}

// Width counts before slant and slant before weight, as in CSS. Of two weights as near the heavier is more
// legible. Some condensed fonts have the numbers of the regular one, so that only their style's name tells.
auto Unlikeness(const Face& face, const SubstituteFont& wanted) {
  const int width = wanted.family->width < 0 ? FC_WIDTH_CONDENSED : FC_WIDTH_NORMAL;
  // A variable face counts as having the weight that is wanted, so its distance is 0.
  const int weight = face.isVariable() ? wanted.weightClass() : face.cssWeight();
  // Tuples compare from left to right, and the smallest wins. For a wanted weight of 500, faces of
  // 400 and 600 are both 100 away, and -600 is less than -400, so 600 is taken. The path at the
  // end settles ties between files whatever their order in the table.
  return std::tuple(std::abs(IntegerIn(face, FC_WIDTH, FC_WIDTH_NORMAL) - width),
                    face.isItalic() != wanted.isItalic, std::abs(weight - wanted.weightClass()), -weight,
                    !face.hasName(Face::NameKind::Style, wanted.styleName()), face.file());
}

}  // namespace

const KnownFace* SubstituteFaces::find(std::string_view name, const FaceTable& table) const {
  const auto font = FindSubstituteFont(name);
  if (!font) return nullptr;
  const std::lock_guard lock(fLock);
  if (const auto alias = fAliases.find(name); alias != fAliases.end()) return &alias->second.known;

  // A family without members is stored as well, so the search through the table is not repeated
  // for it.
  const auto [family, isNew] = fMembers.try_emplace(font->family);
  if (isNew) family->second = MembersFor(*font->family, table);
  // Must come before the search below, as the minimum of an empty range is undefined.
  if (family->second.empty()) return nullptr;
  const KnownFace* nearest = std::ranges::min(
      family->second, {}, [&](const KnownFace* known) { return Unlikeness(*known->face, *font); });

  // Entries of a map do not move, so pointers returned earlier stay valid as aliases are added.
  Alias& alias = fAliases[std::string(name)];
  alias.face = std::make_unique<Face>(*nearest->face, std::string(name), *font);
  alias.known = *nearest;
  // The copied entry still points to the installed face and has to lead to the renamed one.
  alias.known.face = alias.face.get();
  alias.known.variable = nullptr;
  return &alias.known;
}
