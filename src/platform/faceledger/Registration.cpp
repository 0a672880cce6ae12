// Adding fonts to those that every query sees, and taking them away.

#include <algorithm>

#include "platform/faceledger/FontFileReader.h"
#include "platform/faceledger/Registry.h"

PL_STRING_CONSTANT(kXTErrorDomain, "kestrelhq.Quillet.QLFontManagerErrorDomain");

namespace {

// What became of one URL of a call.
struct RegistrationRequest {
  // Members are set in the order they are declared, so location is ready when isInstalled reads
  // its file. The table is asked here, before Change runs, because table() takes the mutex that
  // Change's action runs under and would wait for itself there. For other scopes the comparison
  // ends the expression and the registry is not asked.
  RegistrationRequest(const PLURL* url, uint32_t scope)
      : url(PLShare(url)),
        location(FontLocationOf(url)),
        isInstalled(scope == kXTScopeUser && Registry::Shared().table()->isInstalled(location.file)) {}

  TPLRef<PLURL> url;
  FontLocation location;
  bool isInstalled;  // for the user, who finds it in a font folder
  // Filled by Read. XTUnregisterFonts leaves it null, as it needs no file's contents, so a font
  // whose file is gone can still be taken away.
  std::shared_ptr<const FaceSource> source;
  QLFontManagerError error = kXTNoError;
};

// A null array gives no requests, and an entry for which at gives null is passed over without a
// failure. A call left with nothing to do ends as false in Change.
std::vector<RegistrationRequest> RequestsFor(const PLArray* urls, uint32_t scope) {
  std::vector<RegistrationRequest> requests;
  for (PLIndex i = 0; urls && i < urls->count(); ++i) {
    if (const auto* url = urls->at<PLURL>(i)) requests.emplace_back(url, scope);
  }
  return requests;
}

// Runs before Change takes the registry's lock, so queries on other threads do not wait for the
// disk. An error noted here makes Change skip the action for this request.
void Read(RegistrationRequest& request) {
  if (request.location.isInMemory) {
    request.source = ReadInMemoryFont(DRFontCopyInMemoryFont(request.location.file));
    if (!request.source) request.error = kQLFontManagerErrorFileMissing;
  } else {
    const FontFileContents contents = ReadFontFile(request.location.file);
    request.source = contents.faces;
    request.error = contents.error;
  }
}

// The named instances of a variable font count like faces of their own, so a URL may name one of
// them.
std::set<std::string> NamesIn(const FaceSource& source) {
  std::set<std::string> names;
  for (const auto& face : source.faces()) {
    names.emplace(face->postScriptName());
    for (const auto& instance : face->instances()) names.emplace(instance->postScriptName());
  }
  return names;
}

// The checks come before the first write, so a refused request leaves the list as it was.
QLFontManagerError Register(FontList& list, const RegistrationRequest& request) {
  const auto& [path, name, isInMemory] = request.location;
  const auto known = list.files.find(path);
  if (request.isInstalled) return kQLFontManagerErrorAlreadyRegistered;
  if (known != list.files.end() && (known->second.names.contains("") || known->second.names.contains(name)))
    return kQLFontManagerErrorAlreadyRegistered;
  if (!name.empty() && !NamesIn(*request.source).contains(name)) return kQLFontManagerErrorNotAFont;
  if (list.hasNameOf(*request.source, path)) return kQLFontManagerErrorNameTaken;

  // A file already listed for another of its faces keeps its entry: the new name joins the old
  // ones and the source just read replaces the earlier one.
  FontList::File& file = list.files[path];
  file.source = request.source;
  file.names.insert(name);
  if (!isInMemory) file.version = FileVersion(path);
  return kXTNoError;
}

QLFontManagerError Unregister(FontList& list, const RegistrationRequest& request) {
  const auto& name = request.location.postScriptName;
  const auto known = list.files.find(request.location.file);
  // A font that the user merely has in a font folder is in no list, so it cannot be taken away
  // here and gets an error of its own.
  if (known == list.files.end())
    return request.isInstalled ? kQLFontManagerErrorRequiredBySystem : kQLFontManagerErrorNotRegistered;
  if (!name.empty()) {
    auto& file = known->second;
    // This is a copy, so a name that is not found leaves the entry unchanged. Taking one face from
    // a file registered as a whole first spells out its names: of A, B and C, removing B leaves A
    // and C.
    auto names = file.names.contains("") && file.source ? NamesIn(*file.source) : file.names;
    if (!names.erase(name)) return kQLFontManagerErrorNotRegistered;
    file.names = std::move(names);
    // When the last name has gone the entry must go too, so control falls through to the erase
    // below.
    if (!file.names.empty()) return kXTNoError;
  }
  list.files.erase(known);
  return kXTNoError;
}

using Action = QLFontManagerError (*)(FontList&, const RegistrationRequest&);

// Fonts that fail do not keep the others from being changed.
bool Change(std::vector<RegistrationRequest>& requests, uint32_t scope, Action action,
            std::vector<XTFailure>* failures) {
  const bool isKept = Registry::Shared().changeList(XTScope(scope), [&](FontList& list) {
    bool hasChanged = false;
    for (RegistrationRequest& request : requests) {
      if (request.error == kXTNoError) request.error = action(list, request);
      hasChanged |= request.error == kXTNoError;
    }
    return hasChanged;
  });
  bool isDone = !requests.empty();
  for (const RegistrationRequest& request : requests) {
    // changeList also answers false when no request succeeded, but then each request has its own
    // error and keeps it. With one name taken and one font accepted but not saved, the first
    // reports the taken name and the second the system limit.
    const QLFontManagerError error =
        request.error == kXTNoError && !isKept ? kQLFontManagerErrorSystemLimit : request.error;
    if (error == kXTNoError) continue;
    isDone = false;
    if (failures)
      failures->push_back({request.url, PLMake<PLError>(kXTErrorDomain, PLIndex(error), nullptr)});
  }
  return isDone;
}

// Any other value makes the calls below return false with no failure listed.
bool IsScope(uint32_t scope) {
  return scope == kXTScopeProcess || scope == kXTScopeUser || scope == kXTScopeSession;
}

}  // namespace

bool XTRegisterFonts(const PLArray* urls, uint32_t scope, std::vector<XTFailure>* failures) {
  if (!IsScope(scope)) return false;
  auto requests = RequestsFor(urls, scope);
  for (RegistrationRequest& request : requests) {
    Read(request);
    // Memory fonts end with the process, while the other scopes' lists outlive it. This replaces
    // whatever error Read noted.
    if (request.location.isInMemory && scope != kXTScopeProcess)
      request.error = kQLFontManagerErrorSystemLimit;
  }
  return Change(requests, scope, Register, failures);
}

bool XTUnregisterFonts(const PLArray* urls, uint32_t scope, std::vector<XTFailure>* failures) {
  if (!IsScope(scope)) return false;
  auto requests = RequestsFor(urls, scope);
  return Change(requests, scope, Unregister, failures);
}
