/*
 * Gathers the installed and registered fonts and finds faces among them by name, file or
 * character. The constructor puts registrations and then installed faces into fPlain, merges
 * entries of one PostScript name and file, and switches them on or off. Listing named instances
 * opens font files, so name lookups try plain names and aliases before them. The sorted list,
 * families, name indexes and character search are made from fPlain at first use, so it has to stay
 * as the constructor left it.
 */
#include "platform/faceledger/FaceTable.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>
#include <tuple>
#include <unordered_map>

namespace {

bool HasLayoutTables(const Face& face) {
  FcChar8* text;
  if (FcPatternGetString(face.record(), FC_FONTFORMAT, 0, &text) != FcResultMatch) return false;
  const std::string_view format = reinterpret_cast<const char*>(text);
  return format == "TrueType" || format == "CFF";
}

// Which of several files with one font is best; the lowest is. Static fonts come before variable ones and
// newer versions before older ones, as in fontconfig. A variable font may come whole and again in parts,
// "Text.ttf" and "Text-italic.ttf", under one name.
std::tuple<bool, bool, int64_t, size_t> RankOfFile(const Face& face) {
  int version = 0;
  FcPatternGetInteger(face.record(), FC_FONTVERSION, 0, &version);
  // Compared from the left, false before true. The version is negated so that 131072 ranks before
  // 65536. Among variable files of one version the shorter path wins, "Text.ttf" with 8 characters
  // against "Text-italic.ttf" with 15; static ones tie.
  return {!HasLayoutTables(face), face.isVariable(), -int64_t(version),
          face.isVariable() ? face.file().size() : 0};
}

const Face* IfVariable(const Face& face) { return face.isVariable() ? &face : nullptr; }

KnownFace InstalledFace(const Face& face) {
  // Fonts outside /usr/share/ count as the user's own, which FontSettings::enable() can switch off
  // together. The "true" before that is provisional until enable() has run.
  return {&face, kXTScopeUser, true, !face.file().starts_with("/usr/share/"), IfVariable(face)};
}

// Lists every face once, with the scopes of all its registrations.
class Gatherer {
 public:
  explicit Gatherer(std::vector<KnownFace>& faces) : fFaces(faces) {}

  void add(const RegisteredFonts& fonts) {
    const auto isNamed = [&](const auto& face) {
      return fonts.names.contains(std::string(face->postScriptName()));
    };
    const bool isWhole = fonts.names.contains("");
    for (const auto& face : fonts.source->faces()) {
      // A whole file keeps its variable face, from which instancesOf() later lists the instances.
      // A face registered by name gets null there, so its instances don't come along.
      if (isWhole || isNamed(face))
        add({face.get(), fonts.scope, true, true, isWhole ? IfVariable(*face) : nullptr});
      if (isWhole) continue;
      for (const auto& instance : face->instances()) {
        if (isNamed(instance)) add({instance.get(), fonts.scope, true, true, nullptr});
      }
    }
  }

  // Packages install a font in several formats. One face is kept for each PostScript name, and stands for the
  // styles of a variable one too. But some families give their italic file the name of the upright one: it is
  // kept too, after that, unless it adds nothing.
  void add(const FaceSource& installed) {
    struct Best {
      const Face *face = nullptr, *variable = nullptr;
    };
    using BestByName = std::unordered_map<std::string_view, Best>;
    BestByName upright(installed.faces().size()), italic;
    // Upright and italic faces of one name compete apart, so neither drives out the other here.
    const auto bestLike = [&](const Face& face) -> Best& {
      return (face.isItalic() ? italic : upright)[face.postScriptName()];
    };
    for (const auto& face : installed.faces()) {
      const auto isBetterThan = [&](const Face* best) {
        return !best || RankOfFile(*face) < RankOfFile(*best);
      };
      Best& best = bestLike(*face);
      if (isBetterThan(best.face)) best.face = face.get();
      // Kept beside the overall winner: where a static and a variable file share "Text-Regular",
      // the static one is the face and the variable one still provides the instances.
      if (face->isVariable() && isBetterThan(best.variable)) best.variable = face.get();
    }
    const auto keep = [&](const Face& face) {
      KnownFace known = InstalledFace(face);
      known.variable = bestLike(face).variable;
      add(known);
    };
    std::vector<const Face*> namesakes;
    for (const auto& face : installed.faces()) {
      if (bestLike(*face).face != face.get()) continue;
      // An italic face with an upright namesake waits in namesakes, so that it comes after the
      // upright one wherever that stands in the list. It is dropped if the upright file has
      // italics already.
      const auto other = face->isItalic() ? upright.find(face->postScriptName()) : upright.end();
      if (other == upright.end()) {
        keep(*face);
      } else if (!installed.hasItalics(*other->second.face)) {
        namesakes.push_back(face.get());
      }
    }
    for (const Face* face : namesakes) keep(*face);
  }

  void add(const KnownFace& known) {
    const auto [position, isNew] =
        fPositions.try_emplace({known.face->postScriptName(), known.face->file()}, fFaces.size());
    if (isNew) {
      fFaces.push_back(known);
    } else {
      KnownFace& same = fFaces[position->second];
      // Face and flags of the first entry stand. A font installed for the user, 2, and registered
      // for the process, 1, ends with scopes 3.
      same.scopes |= known.scopes;
      if (!same.variable) same.variable = known.variable;
    }
  }

 private:
  std::vector<KnownFace>& fFaces;
  std::map<std::pair<std::string_view, std::string_view>, size_t> fPositions;
};

}  // namespace

bool FontSettings::enable(const KnownFace& known) const {
  // The scopes must equal the user's: a font also registered for the process, with 3, stays on.
  if (!userFontsEnabled && known.isUserInstalled && known.scopes == kXTScopeUser) return false;
  return !disabled || !disabled->count() || !disabled->contains(known.face->url());
}

FaceTable::FaceTable(InstalledFonts installed, std::vector<RegisteredFonts> registered, FontSettings settings)
    : fInstalled(std::move(installed)), fRegistered(std::move(registered)), fSettings(std::move(settings)) {
  fPlain.reserve(fInstalled.faces->faces().size());
  Gatherer gatherer(fPlain);
  // Registrations go first, so their entry stands where an installed font has the same name and
  // file.
  for (const RegisteredFonts& fonts : fRegistered) gatherer.add(fonts);
  gatherer.add(*fInstalled.faces);
  for (KnownFace& known : fPlain) {
    // Needs the merged scopes, so it can't be done while gathering.
    known.isEnabled = fSettings.enable(known);
    fHasVariableFaces |= known.variable != nullptr;
  }
}

std::vector<KnownFace> FaceTable::instancesOf(const std::vector<KnownFace>& plain) const {
  std::vector<KnownFace> instances;
  Gatherer gatherer(instances);
  for (const KnownFace& known : plain) {
    if (!known.variable) continue;
    for (const auto& instance : known.variable->instances()) {
      // Where a static file stands in for the variable one, an instance whose name a plain face
      // already has is left out in favour of that face. A variable face that stands for itself
      // keeps all its instances.
      const bool hasStaticFile = known.variable != known.face && plainFaceNamed(instance->postScriptName());
      if (!hasStaticFile) gatherer.add({instance.get(), known.scopes, true, known.isUserInstalled, nullptr});
    }
  }
  for (KnownFace& known : instances) known.isEnabled = fSettings.enable(known);
  return instances;
}

std::vector<KnownFace> FaceTable::withInstances(const std::vector<KnownFace>& plain) const {
  std::vector<KnownFace> faces;
  faces.reserve(plain.size());
  Gatherer gatherer(faces);
  // Plain faces go first: a variable face and its instance of the same PostScript name and file
  // become one entry, which keeps the plain face.
  for (const KnownFace& known : plain) gatherer.add(known);
  for (const KnownFace& known : instancesOf(plain)) gatherer.add(known);
  sort(faces);
  return faces;
}

void FaceTable::sort(std::vector<KnownFace>& faces) const {
  // The order of all families takes long to find out, and most lists have only one.
  const auto isOfFirstFamily = [&](const KnownFace& known) {
    return known.face->name(Face::NameKind::Family) == faces.front().face->name(Face::NameKind::Family);
  };
  std::unordered_map<std::string_view, size_t> ranks;
  // An empty list passes too, so front() is read just when there is a face.
  if (!std::ranges::all_of(faces, isOfFirstFamily)) {
    for (std::string_view family : families()) ranks.emplace(family, ranks.size());
  }

  struct Place {
    size_t family;
    std::string_view style, name;
    KnownFace known;
  };
  std::vector<Place> places;
  places.reserve(faces.size());
  for (const KnownFace& known : faces) {
    // A family without a rank gets 0. In a list of one family all are equal then, and in others a
    // face without a family name stands with the first family.
    places.push_back({ranks[known.face->name(Face::NameKind::Family)],
                      known.face->name(Face::NameKind::Style), known.face->postScriptName(), known});
  }
  std::stable_sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
    return std::tie(a.family, a.style, a.name) < std::tie(b.family, b.style, b.name);
  });
  std::transform(places.begin(), places.end(), faces.begin(), [](const Place& place) { return place.known; });
}

const std::vector<KnownFace>& FaceTable::faces() const {
  return *fFaces.get([&] { return std::make_unique<std::vector<KnownFace>>(withInstances(fPlain)); });
}

// Works from fPlain, not faces(), because sorting that list asks for the families. Instances add
// none, having the family names of their base.
const std::vector<std::string_view>& FaceTable::families() const {
  return *fFamilies.get([&] {
    std::map<std::string_view, TPLRef<PLString>> names;
    for (const KnownFace& known : fPlain) {
      const std::string_view family = known.face->name(Face::NameKind::Family);
      if (!family.empty()) names.try_emplace(family, PLString::MakeUTF8(family));
    }
    std::vector<std::pair<std::string_view, TPLRef<PLString>>> sorted(names.begin(), names.end());
    std::stable_sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) {
      return PLStringCompare(a.second, b.second, kFamilyNameOrder) < 0;
    });
    auto families = std::make_unique<std::vector<std::string_view>>();
    for (const auto& [family, text] : sorted) families->push_back(family);
    return families;
  });
}

bool FaceTable::hasFamily(std::string_view name) const {
  return std::ranges::any_of(
      fPlain, [&](const KnownFace& known) { return known.face->hasName(Face::NameKind::Family, name); });
}

const NameIndex& FaceTable::plainNames() const {
  return *fPlainNames.get([&] { return std::make_unique<NameIndex>(fPlain); });
}

const NameIndex& FaceTable::instanceNames() const {
  return *fInstanceNames.get([&] {
    const auto& instances =
        *fInstances.get([&] { return std::make_unique<std::vector<KnownFace>>(instancesOf(fPlain)); });
    return std::make_unique<NameIndex>(instances);
  });
}

std::vector<KnownFace> FaceTable::plainFacesNamed(std::string_view name) const {
  return plainNames().all(name);
}

std::vector<KnownFace> FaceTable::instancesNamed(std::string_view name) const {
  return fHasVariableFaces ? instanceNames().all(name) : std::vector<KnownFace>();
}

const KnownFace* FaceTable::emojiAlias(std::string_view name) const {
  if (!DRFontIsEmojiAlias(name)) return nullptr;
  return fEmoji.get([&] { return std::make_unique<EmojiAliases>(*this); })->find(name);
}

const KnownFace* FaceTable::plainFaceNamed(std::string_view name) const {
  return plainNames().find(name, FaceFilter{kXTScopeAll, kXTPostScriptNameOnly});
}

const KnownFace* FaceTable::alias(std::string_view name) const {
  const KnownFace* emoji = emojiAlias(name);
  return emoji ? emoji : fSubstitutes.find(name, *this);
}

const KnownFace* FaceTable::named(std::string_view name, const FaceFilter& filter) const {
  if (const KnownFace* known = plainNames().find(name, filter)) return known;
  // An alias that the filter refuses ends the search; the instances aren't tried.
  if (const KnownFace* known = alias(name)) return filter.admits(*known) ? known : nullptr;
  return fHasVariableFaces ? instanceNames().find(name, filter) : nullptr;
}

std::optional<KnownFace> FaceTable::at(const FontLocation& location) const {
  const auto& [file, name, isInMemory] = location;
  if (name.empty()) return std::nullopt;
  if (const KnownFace* known = plainNames().find(name, file)) return *known;
  if (const KnownFace* known = alias(name); known && known->face->file() == file) return *known;
  for (KnownFace known : fPlain) {
    if (!known.variable || known.variable->file() != file) continue;
    for (const auto& instance : known.variable->instances()) {
      if (instance->postScriptName() != name) continue;
      // This is a copy, so fPlain keeps its entry. The instance takes over the scopes, but is
      // switched on or off by its own URL.
      known.face = instance.get();
      known.variable = nullptr;
      known.isEnabled = fSettings.enable(known);
      return known;
    }
  }
  return std::nullopt;
}

std::vector<KnownFace> FaceTable::plainFacesOf(std::string_view file) const {
  std::vector<KnownFace> faces;
  for (KnownFace known : fPlain) {
    if (known.face->file() != file) continue;
    if (known.variable != known.face) known.variable = nullptr;  // it lies in another file
    faces.push_back(known);
  }
  if (!faces.empty()) return faces;
  // The file may have lost its names to better files in Gatherer. It still gets an answer, from
  // the installed faces, whose switches have yet to be set.
  for (const auto& face : fInstalled.faces->faces()) {
    if (face->file() == file) faces.push_back(InstalledFace(*face));
  }
  for (KnownFace& known : faces) known.isEnabled = fSettings.enable(known);
  return faces;
}

std::vector<KnownFace> FaceTable::ofFile(std::string_view file) const {
  const auto faces = plainFacesOf(file);
  // Where plainFacesOf() leaves variable set, it is the face itself, so instancesOf() leaves no
  // instance out.
  return faces.empty() ? faces : withInstances(faces);
}

bool FaceTable::isInstalled(std::string_view file) const {
  const auto& faces = fInstalled.faces->faces();
  return std::any_of(faces.begin(), faces.end(), [&](const auto& face) { return face->file() == file; });
}

const FaceSource* FaceTable::madeFrom(const PLData* data) const {
  for (const RegisteredFonts& fonts : fRegistered) {
    if (data && PLEqual(fonts.source->data(), data)) return fonts.source.get();
  }
  return nullptr;
}

std::optional<std::set<std::string>> FaceTable::filesThatDifferFrom(const FaceTable& other) const {
  // No value means that the change can't be told by files: the installed fonts are another set, or
  // the user's fonts were switched as a whole.
  if (fInstalled.faces != other.fInstalled.faces ||
      fSettings.userFontsEnabled != other.fSettings.userFontsEnabled) {
    return std::nullopt;
  }
  std::set<std::string> files;
  // The set difference needs both lists sorted, so copies are. It leaves the registrations that
  // just one table has.
  auto own = fRegistered, others = other.fRegistered;
  std::ranges::sort(own);
  std::ranges::sort(others);
  std::vector<RegisteredFonts> changed;
  std::ranges::set_symmetric_difference(own, others, std::back_inserter(changed));
  for (const RegisteredFonts& fonts : changed) {
    // Each face of a collection in memory has a location of its own.
    for (const auto& face : fonts.source->faces()) files.emplace(face->file());
  }

  // Adds the files of fonts disabled in the first set and not in the second. It is called both
  // ways round, to catch those switched off and those switched on.
  const auto addSwitched = [&](const PLSet* disabled, const PLSet* otherwise) {
    if (!disabled) return;
    for (const auto& entry : disabled->entries()) {
      const auto* url = PLCast<PLURL>(entry.key.get());
      if (!otherwise || !otherwise->contains(url)) files.insert(FontLocationOf(url).file);
    }
  };
  addSwitched(fSettings.disabled, other.fSettings.disabled);
  addSwitched(other.fSettings.disabled, fSettings.disabled);
  return files;
}

const KnownFace* FaceTable::covering(char32_t character, const FaceFilter& filter) const {
  const KnownFace* const emoji = (filter.options & kXTForText) ? nullptr : emojiAlias(kDREmojiFontName);
  // Emoji presentation is asked for, not mere emoji: U+1F600 can get the emoji font here, while
  // the digit U+0031, an emoji without that presentation, goes on to the general search.
  if (emoji && filter.admits(*emoji) && u_hasBinaryProperty(UChar32(character), UCHAR_EMOJI_PRESENTATION) &&
      emoji->face->covers(character)) {
    return emoji;
  }
  const auto& search = *fCharacters.get(
      [&] { return std::make_unique<CharacterSearch>(fInstalled.configuration.get(), fPlain); });
  const KnownFace* const known = search.find(character, filter);
  // The search may find the emoji font under its own name. An alias shares the record of its base,
  // which shows that both are one font, and the alias is given out for it.
  return emoji && known && known->face->record() == emoji->face->record() ? emoji : known;
}
