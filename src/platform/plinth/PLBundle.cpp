/*
 * Reads what a folder brings along and keeps it: the property list that describes it, the names of
 * its localizations and the string tables inside them. A lookup of a text first lists the
 * localizations, then asks TextIn for the key in one after another until a table has it. The
 * results of reading are cached in Contents under its mutex, so a file is read at most once per
 * bundle and later changes on disk go unseen. Bundles found by identifier are kept for the life of
 * the process.
 */
#include "platform/plinth/PLBundle.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <mutex>
#include <vector>

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/Folders.h"

// The caches of one bundle. The lock guards the other members, which are filled through const
// bundles that threads may share.
struct PLBundle::Contents {
  std::mutex lock;
  // Kept apart from the reference because null is also a valid outcome: without the flag, a folder
  // with no description would be read again at each request.
  bool informationRead = false;
  TPLRef<PLDictionary> information;
  TPLRef<PLArray> localizations;
  PLMutableDictionary tables;  // by their paths; null stands for a table that is missing
};

namespace {

// Null when the list is something other than a dictionary. The result holds its own reference,
// since the one to the list ends here.
TPLRef<PLDictionary> ReadDictionary(const std::string& path) {
  const TPLRef<const PLObject> list = PLPropertyListReadFile(path);
  return PLShare(PLCast<PLDictionary>(list));
}

TPLRef<PLArray> LocalizationsIn(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code error;
  // The error code keeps a missing or unreadable folder from throwing: the loop then ends, and the
  // result is an empty array rather than null, which LocalizationsOf can cache.
  for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    // "de.lproj" gives "de".
    if (entry->path().extension() == ".lproj") names.push_back(entry->path().stem());
  }
  // Directories are listed in no fixed order; sorting makes the result repeatable.
  std::sort(names.begin(), names.end());
  PLMutableArray localizations;
  for (const std::string& name : names) {
    if (const auto text = PLString::MakeUTF8(name)) localizations.append(text);
  }
  return PLArrayImmutableCopy(&localizations);
}

// Takes the lock itself, so a caller must not hold it: the mutex is not recursive.
TPLRef<PLArray> LocalizationsOf(const PLBundle& bundle) {
  std::lock_guard lock(bundle.contents->lock);
  auto& localizations = bundle.contents->localizations;
  if (!localizations) localizations = LocalizationsIn(bundle.folder);
  return localizations;
}

// The localization must be one of the bundle's own: it becomes part of a path.
TPLRef<PLString> TextIn(const PLBundle& bundle, const PLString* localization, const PLString* table,
                        const PLString* key) {
  const std::string name = table && table->length() > 0 ? table->utf8() : "Localizable";
  // The table must be a plain file name, so that the path stays within the localization's folder.
  if (name.find('/') != std::string::npos) return nullptr;
  // With the folder "/a", the localization "de" and no table this is
  // "/a/de.lproj/Localizable.strings".
  const std::string path = bundle.folder + "/" + localization->utf8() + ".lproj/" + name + ".strings";
  const TPLRef<PLString> pathKey = PLString::MakeUTF8(path);

  std::lock_guard lock(bundle.contents->lock);
  PLMutableDictionary& tables = bundle.contents->tables;
  // Asks whether the path is known, not whether it has a table: a missing file is stored as
  // kPLNull and so is not tried again. The typed lookup below turns that kPLNull into a null
  // pointer.
  if (!tables.contains(pathKey)) {
    const TPLRef<PLDictionary> read = ReadDictionary(path);
    tables.set(pathKey, read ? static_cast<PLTypeRef>(read.get()) : kPLNull);
  }
  const auto* texts = tables.value<PLDictionary>(pathKey);
  return PLShare(texts ? texts->value<PLString>(key) : nullptr);
}

}  // namespace

PLBundle::PLBundle(std::string folder) : folder(std::move(folder)), contents(new Contents) {}
// Defined here because the unique_ptr can destroy Contents only where that type is complete.
PLBundle::~PLBundle() = default;

const PLBundle* PLBundleGetMain() {
  // Made on the first call and never destroyed, so the pointer stays valid even while the process
  // exits. An executable "/opt/x/bin/tool" gives the folder "/opt/x/bin".
  static const PLBundle& bundle = *[] {
    std::error_code error;
    return new PLBundle(std::filesystem::read_symlink("/proc/self/exe", error).parent_path());
  }();
  return &bundle;
}

// The pointer is borrowed from the table of known bundles, which never drops an entry. Failures
// are not recorded, so a folder that appears later can still be found.
const PLBundle* PLBundleGetWithIdentifier(const PLString* identifier) {
  static auto& lock = *new std::mutex;
  static auto& known = *new PLMutableDictionary;
  std::lock_guard guard(lock);
  if (const auto* bundle = known.value<PLBundle>(identifier)) return bundle;
  const std::string name = identifier ? identifier->utf8() : "";
  // The identifier must be a single folder name; the test for a leading dot also rules out "." and
  // "..".
  if (name.empty() || name[0] == '.' || name.find('/') != std::string::npos) return nullptr;
  for (const std::string& data : DataFolders()) {
    const std::string folder = data + "/quillet/" + name;
    std::error_code error;
    if (!std::filesystem::is_directory(folder, error)) continue;
    // The key is an immutable copy, because a caller's mutable string could change later and no
    // longer match its stored hash.
    known.set(PLStringImmutableCopy(identifier), PLMake<PLBundle>(folder));
    return known.value<PLBundle>(identifier);
  }
  return nullptr;
}

TPLRef<PLDictionary> PLBundleCopyInformation(const PLBundle* bundle) {
  if (!bundle) return nullptr;
  PLBundle::Contents& contents = *bundle->contents;
  std::lock_guard lock(contents.lock);
  if (!contents.informationRead) contents.information = ReadDictionary(bundle->folder + "/Info.plist");
  contents.informationRead = true;
  return contents.information;
}

TPLRef<PLString> PLBundleCopyIdentifier(const PLBundle* bundle) {
  const TPLRef<PLDictionary> information = PLBundleCopyInformation(bundle);
  return PLShare(information ? information->value<PLString>(PLSTR("PLBundleIdentifier")) : nullptr);
}

bool PLBundleIsOlderThan(const PLBundle* bundle, const PLString* identifier, std::pair<int, int> version) {
  const TPLRef<PLDictionary> information = PLBundleCopyInformation(bundle);
  if (!information || !PLEqual(PLBundleCopyIdentifier(bundle), identifier)) return false;
  const auto* const text = information->value<PLString>(PLSTR("PLBundleVersion"));
  std::pair<int, int> own;
  // The numbers start at zero and one is enough: "9" reads as {9, 0}, which is before {9, 4},
  // while "10.1" is not. Text without a leading number counts as not older.
  return text && std::sscanf(text->utf8().c_str(), "%d.%d", &own.first, &own.second) > 0 && own < version;
}

TPLRef<PLArray> PLBundleCopyLocalizations(const PLBundle* bundle) {
  return bundle ? LocalizationsOf(*bundle) : PLArray::Make({});
}

TPLRef<PLString> PLBundleCopyLocalizedString(const PLBundle* bundle, const PLString* key,
                                             const PLString* otherwise, const PLString* table) {
  if (!bundle || !key) return PLShare(otherwise);
  const TPLRef<PLArray> available = LocalizationsOf(*bundle);
  if (available->count() > 0) {
    const auto suitable =
        PLBundleCopyLocalizationsForPreferences(available, PLLocaleCopyPreferredLanguages());
    // A key that the first language lacks is looked for in the next one, so a partial translation
    // is filled in text by text.
    for (PLIndex i = 0; i < suitable->count(); ++i) {
      if (auto text = TextIn(*bundle, suitable->at<PLString>(i), table, key)) return text;
    }
  }
  return PLShare(otherwise);
}

TPLRef<PLString> PLBundleCopyLocalizedStringForLocalization(const PLBundle* bundle, const PLString* key,
                                                            const PLString* table,
                                                            const PLString* localization) {
  // This check upholds TextIn's rule that the localization is one of the bundle's own. There is no
  // fallback to other languages here.
  if (!bundle || !key || !LocalizationsOf(*bundle)->contains(localization)) return nullptr;
  return TextIn(*bundle, localization, table, key);
}
