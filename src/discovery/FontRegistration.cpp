/*
 * Registers and unregisters fonts given as files, descriptors, font objects or data, and reports
 * failures as a single error, an array or a call to a handler. Requests about files and
 * descriptors meet in _QLFontManagerRegisterActionFontsForURLs, which calls the registry, groups
 * the failures and advances the generation seed. Descriptors are first reduced to their files, and
 * the errors are afterwards turned back into errors about descriptors. Fonts in memory go to the
 * registry on their own paths, and their errors hold the font or the data itself.
 */
#include "discovery/FontRegistration.h"

#include "core/Generations.h"
#include "discovery/FontManagerErrors.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontURLs.h"
#include "faces/TDRFontCache.h"
#include "platform/plinth/PLLog.h"

namespace {

uint32_t RegistryScope(uint32_t scope) {
  switch (scope) {
    case kQLFontManagerScopeProcess:
      return kXTScopeProcess;
    case kQLFontManagerScopePersistent:
      return kXTScopeUser;
    case kQLFontManagerScopeSession:
      return kXTScopeSession;
    default:
      return 0;
  }
}

// Returns false so that callers can write "done || Fail(...)". The reference given away by detach
// belongs to the caller of the public function.
template <class T>
bool Fail(const T** result, const TPLRef<T>& error) {
  if (result) *result = PLShare(error.get()).detach();
  return false;
}

}  // namespace

// --- Font files

bool _QLFontManagerRegisterActionFontsForURLs(const PLArray* urls, uint32_t scope, FontAction action,
                                              TPLRef<PLArray>* errors) {
  if (!urls || !urls->count()) {
    if (errors) *errors = PLArray::Make({InvalidArgument().get()});
    return false;
  }
  std::vector<XTFailure> failures;
  const auto change = action == FontAction::Register ? XTRegisterFonts : XTUnregisterFonts;
  // Failures are gathered only when the caller wants errors, so a list that is not empty also
  // proves that errors may be written to on the next line.
  const bool isDone = change(urls, RegistryScope(scope), errors ? &failures : nullptr);
  if (!failures.empty()) *errors = GroupedErrors(failures, action);
  // Advances even after a failure, because a false result does not rule out that some of the files
  // were changed.
  TGenerationSeed::Advance();
  return isDone;
}

bool _QLFontManagerRegisterActionFontsForURL(const PLURL* url, uint32_t scope, FontAction action,
                                             TPLRef<PLError>* error) {
  if (!url) {
    if (error) *error = InvalidArgument();
    return false;
  }
  TPLRef<PLArray> errors;
  const bool isDone = _QLFontManagerRegisterActionFontsForURLs(PLArray::Make({url}), scope, action,
                                                               error ? &errors : nullptr);
  if (isDone || !error) return isDone;
  // The array stays null when the registry fails without listing a failure. A caller who asked for
  // an error still gets one.
  if (errors) {
    *error = PLShare(errors->at<PLError>(0));
  } else {
    PLLog(PLLogLevel::Warning, "%s should not return an empty error array",
          "_QLFontManagerRegisterActionFontsForURLs");
    *error = InvalidArgument();
  }
  return false;
}

namespace {

bool ChangeFile(PLURLRef url, uint32_t scope, FontAction action, PLErrorRef* result) {
  TPLRef<PLError> error;
  return _QLFontManagerRegisterActionFontsForURL(url, scope, action, result ? &error : nullptr) ||
         Fail(result, error);
}

bool ChangeFiles(PLArrayRef urls, uint32_t scope, FontAction action, PLArrayRef* result) {
  TPLRef<PLArray> errors;
  const bool isDone =
      _QLFontManagerRegisterActionFontsForURLs(urls, scope, action, result ? &errors : nullptr);
  if (errors) *result = errors.detach();
  return isDone;
}

void ChangeFiles(const PLArray* urls, uint32_t scope, FontAction action,
                 const QLFontManagerHandler& handler) {
  TPLRef<PLArray> errors;
  _QLFontManagerRegisterActionFontsForURLs(urls, scope, action, handler ? &errors : nullptr);
  // The handler runs once, before this returns, and gets an empty array rather than null when
  // there are no errors.
  if (handler) handler(errors ? errors : PLArray::Make({}), true);
}

// Reduces descriptors to their files and reports in up to two calls. Two faces of one file and a
// descriptor without file give first an error about the latter with done false, then one change of
// the single file, whose report has done true.
void ChangeDescriptors(const PLArray* descriptors, uint32_t scope, FontAction action,
                       const QLFontManagerHandler& handler) {
  auto urls = PLMake<PLMutableArray>(), withoutFile = PLMake<PLMutableArray>();
  auto byURL = PLMake<PLMutableDictionary>();
  for (PLIndex i = 0; descriptors && i < descriptors->count(); ++i) {
    const auto* descriptor = descriptors->at<QLFontDescriptor>(i);
    if (!descriptor) continue;
    if (const auto url = descriptor->object.CopyAttributeExternal(kQLFontURLAttribute)) {
      if (!byURL->contains(url.get())) urls->append(url.get());  // once for all faces of a file
      // Later faces overwrite earlier ones, so the file stands for the last descriptor given for
      // it when errors are rewritten.
      byURL->set(url.get(), descriptor);
    } else {
      withoutFile->append(descriptor);
    }
  }
  if (handler && withoutFile->count()) {
    handler(PLArray::Make({DescriptorsWithoutFile(withoutFile, action).get()}), !urls->count());
  }
  if (!urls->count()) return;
  // An empty handler is passed on as it is. Wrapped in the lambda below it would count as set, and
  // errors would be gathered for nobody.
  if (!handler) return ChangeFiles(urls, scope, action, handler);
  // Capturing by reference works because ChangeFiles calls the handler before it returns, while
  // byURL still exists.
  ChangeFiles(urls, scope, action, [&](PLArrayRef errors, bool done) {
    const auto rewritten = ErrorsAboutDescriptors(*errors, *byURL);
    return handler(rewritten ? rewritten.get() : errors, done);
  });
}

}  // namespace

bool QLFontManagerRegisterFontsForURL(PLURLRef url, uint32_t scope, PLErrorRef* error) {
  return ChangeFile(url, scope, FontAction::Register, error);
}
bool QLFontManagerUnregisterFontsForURL(PLURLRef url, uint32_t scope, PLErrorRef* error) {
  return ChangeFile(url, scope, FontAction::Unregister, error);
}
bool QLFontManagerRegisterFontsForURLs(PLArrayRef urls, uint32_t scope, PLArrayRef* errors) {
  return ChangeFiles(urls, scope, FontAction::Register, errors);
}
bool QLFontManagerUnregisterFontsForURLs(PLArrayRef urls, uint32_t scope, PLArrayRef* errors) {
  return ChangeFiles(urls, scope, FontAction::Unregister, errors);
}
void QLFontManagerRegisterFontURLs(PLArrayRef urls, uint32_t scope, bool,
                                   const QLFontManagerHandler& handler) {
  ChangeFiles(urls, scope, FontAction::Register, handler);
}
void QLFontManagerUnregisterFontURLs(PLArrayRef urls, uint32_t scope, const QLFontManagerHandler& handler) {
  ChangeFiles(urls, scope, FontAction::Unregister, handler);
}
void QLFontManagerRegisterFontDescriptors(PLArrayRef descriptors, uint32_t scope, bool,
                                          const QLFontManagerHandler& handler) {
  ChangeDescriptors(descriptors, scope, FontAction::Register, handler);
}
void QLFontManagerUnregisterFontDescriptors(PLArrayRef descriptors, uint32_t scope,
                                            const QLFontManagerHandler& handler) {
  ChangeDescriptors(descriptors, scope, FontAction::Unregister, handler);
}

void QLFontManagerRegisterFontsWithAssetNames(PLArrayRef names, PLTypeRef, uint32_t, bool,
                                              const QLFontManagerHandler& handler) {
  if (handler) handler(PLArray::Make({NoSuchAssets(names).get()}), true);
}

// The nearest scope counts.
uint32_t QLFontManagerGetScopeForURL(PLURLRef url) {
  // The registry answers with bits, so a font can be in several scopes at once. With both the
  // process and the user bit set, the process is tested first and wins.
  const uint32_t scopes = url ? XTGetScopeForFont(url) : 0;
  if (scopes & kXTScopeProcess) return kQLFontManagerScopeProcess;
  if (scopes & kXTScopeSession) return kQLFontManagerScopeSession;
  return scopes & kXTScopeUser ? kQLFontManagerScopePersistent : kQLFontManagerScopeNone;
}

// --- Fonts in memory

namespace {

bool ChangeFont(DRFontRef font, FontAction action, PLErrorRef* error) {
  if (!font) return Fail(error, InvalidArgument());
  bool isInMemory;
  const auto url = CreateFontURLFromFont(font, &isInMemory);
  const auto change = action == FontAction::Register ? XTRegisterFonts : XTUnregisterFonts;
  // No list of failures is asked for, as the error is made from the font itself and not from its
  // URL.
  if (!url || !change(PLArray::Make({url.get()}), kXTScopeProcess, nullptr)) {
    return Fail(error, CannotChange(font, action));
  }
  // There is one font here, so the seed moves only when the change went through.
  TGenerationSeed::Advance();
  return true;
}

}  // namespace

bool QLFontManagerRegisterGraphicsFont(DRFontRef font, PLErrorRef* error) {
  return ChangeFont(font, FontAction::Register, error);
}
bool QLFontManagerUnregisterGraphicsFont(DRFontRef font, PLErrorRef* error) {
  return ChangeFont(font, FontAction::Unregister, error);
}

bool QLFontManagerRegisterFontForData(PLDataRef data, PLErrorRef* error) {
  if (!data) return Fail(error, InvalidArgument());
  return XTRegisterDataFont(data) || Fail(error, CannotChange(data, FontAction::Register));
}

bool QLFontManagerUnregisterFontForData(PLDataRef data, PLErrorRef* error) {
  if (!data) return Fail(error, InvalidArgument());
  // Taken while the data is still registered, because the font is removed from the cache by this
  // URL once the registry has let go of the data.
  const auto url = XTCopyFontURLForDataFont(data);
  if (!XTUnregisterDataFont(data)) return Fail(error, CannotChange(data, FontAction::Unregister));
  TDRFontCache::RemoveFont(url);
  return true;
}

bool _QLFontManagerUnregisterFontForData(PLDataRef data, PLErrorRef* error) {
  return QLFontManagerUnregisterFontForData(data, error);
}
