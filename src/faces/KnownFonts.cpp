/*
 * Recognizes special fonts by comparing PostScript names with fixed names or prefixes, and library
 * fonts by comparing paths with folders from the preferences. The name tests keep no state. The
 * folders are read on first use and kept for the life of the process, so later changes to the
 * preferences have no effect.
 */
#include "faces/KnownFonts.h"

#include <quillet/QLFont.h>

#include "faces/TBaseFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLPreferences.h"

namespace {

template <size_t N>
bool BeginsWithAny(const PLString* name, const std::u16string_view (&prefixes)[N]) {
  // A missing name matches nothing, which spares the callers their own null check.
  if (!name) return false;
  for (const std::u16string_view prefix : prefixes) {
    if (name->view().starts_with(prefix)) return true;
  }
  return false;
}

TPLRef<PLString> CopyFolderSetting(const PLString* key) {
  const auto value = PLPreferencesCopyValue(key);
  const auto* folder = PLCast<PLString>(value);
  // An empty setting counts as none. IsSystemFontPath depends on this, since it looks at the last
  // character of each folder.
  return folder && folder->length() ? PLShare(folder) : nullptr;
}

}  // namespace

PLStringRef _QLGetEmojiFontName(bool forUserInterface) {
  return forUserInterface ? PLSTR(".KestrelColorEmojiUI") : PLSTR("KestrelColorEmoji");
}

void SetFontFlagsForKestrelColorEmoji(const PLString* postScriptName, uint32_t& flags) {
  if (PLEqual(postScriptName, _QLGetEmojiFontName(true))) {
    // The interface variant gets both flags, so code that tests only for the general one covers it
    // too. Flags already set stay.
    flags |= kFontIsKestrelColorEmoji | kFontIsKestrelColorEmojiUI;
  } else if (PLEqual(postScriptName, _QLGetEmojiFontName(false)) || XTIsColorEmojiFont(postScriptName)) {
    flags |= kFontIsKestrelColorEmoji;
  }
}

bool IsTesseraPostScriptName(const PLString* postScriptName) {
  return BeginsWithAny(postScriptName, {u".Tessera", u"Tessera"});
}

bool IsMicrosoftKoreanPostScriptName(const PLString* postScriptName) {
  return BeginsWithAny(postScriptName, {u"Batang", u"Dotum", u"Gulim", u"Gungsuh"});
}

bool IsInterfacePostScriptName(const PLString* postScriptName) {
  return BeginsWithAny(postScriptName, {u".ZRKX"});
}

bool IsConnectedPostScriptName(const PLString* postScriptName) {
  if (!postScriptName) return false;
  // The family is what precedes the first hyphen: "NotoSansAdlam-Bold" gives "NotoSansAdlam".
  // Without a hyphen it is the whole name. It must match exactly, so longer family names with the
  // same beginning are not included.
  const std::u16string_view family = postScriptName->view().substr(0, postScriptName->view().find(u'-'));
  return family == u"NotoSansAdlam" || family == u"NotoSansHanifiRohingya" || family == u"NotoSansMongolian";
}

bool IsRoundedPostScriptName(const PLString* postScriptName) {
  // Names with the first prefix also pass IsInterfacePostScriptName; those with the second don't.
  return BeginsWithAny(postScriptName, {u".ZRKXRounded", u".ZRCompactRounded"});
}

bool IsAntialiasedPostScriptName(const PLString* postScriptName) {
  return BeginsWithAny(postScriptName, {u"Quarry"});
}

bool IsSystemFontPath(const PLString* path) {
  static const auto& folders = *[] {
    auto* found = new std::vector<TPLRef<PLString>>;
    for (const PLString* key : {PLSTR("SystemFontFolder"), PLSTR("ReservedFontFolder")}) {
      if (auto folder = CopyFolderSetting(key)) found->push_back(std::move(folder));
    }
    return found;
  }();
  if (!path) return false;
  for (const auto& folder : folders) {
    // The minimum keeps substr within a path that is shorter than the folder, where it would
    // throw.
    const std::u16string_view rest = path->view().substr(std::min(path->length(), folder->length()));
    // The match must end at a path component: the folder "/a/Fonts" contains "/a/Fonts/x.ttf" but
    // not "/a/FontsOld/x.ttf".
    const bool endsFolder = rest.empty() || rest.front() == u'/' || folder->view().back() == u'/';
    if (path->view().starts_with(folder->view()) && endsFolder) return true;
  }
  return false;
}

const PLString* GetSystemUIFontFolder() {
  static const PLString* const folder = CopyFolderSetting(PLSTR("SystemUIFontFolder")).detach();
  return folder;
}
