#include "platform/plinth/PLURL.h"

#include <algorithm>
#include <filesystem>

#include "platform/plinth/PLPercentEscapes.h"

namespace {

using Text = std::u16string_view;

// The views point into the text given to PartsOf and must not outlive it. A scheme whose data() is
// null means that there was no colon to end one.
struct Parts {
  Text scheme;
  Text location;
  Text path;
  Text query;
  Text fragment;
  bool hasFragment = false;
};

// Takes from the text's front up to the first of the characters, which stays.
Text TakeUntil(Text& text, Text characters) {
  // When none of the characters occurs, npos makes substr take everything.
  const Text taken = text.substr(0, text.find_first_of(characters));
  text.remove_prefix(taken.size());
  return taken;
}

Parts PartsOf(Text text) {
  Parts parts;
  Text afterScheme = text;
  // Tried on a copy, because the text may have no scheme: in "a/b:c" the slash comes before the
  // colon, so all of it remains for the path.
  const Text scheme = TakeUntil(afterScheme, u":/?#");
  if (afterScheme.starts_with(u':')) {
    parts.scheme = scheme;
    text = afterScheme.substr(1);
  }
  if (text.starts_with(u"//")) {
    text.remove_prefix(2);
    parts.location = TakeUntil(text, u"/?#");
  }
  parts.path = TakeUntil(text, u"?#");
  parts.query = TakeUntil(text, u"#");
  // Tells an empty fragment, as in "a#", from none at all.
  parts.hasFragment = !text.empty();
  if (parts.hasFragment) parts.fragment = text.substr(1);
  return parts;
}

bool IsScheme(Text text) {
  return !text.empty() && PLIsASCIILetter(text[0]) && std::all_of(text.begin(), text.end(), [](char16_t c) {
    return PLIsASCIILetter(c) || PLIsASCIIDigit(c) || c == '+' || c == '-' || c == '.';
  });
}

bool IsURL(Text text) {
  if (text.empty()) return false;
  const Parts parts = PartsOf(text);
  // Text without a scheme is accepted as relative, but ":a" has an empty one and is refused.
  if (parts.scheme.data() && !IsScheme(parts.scheme)) return false;
  // The loop below lets "#" pass, so a second one has to be caught here.
  if (parts.fragment.find(u'#') != Text::npos) return false;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '%') {
      // An escape needs two hex digits after it; "%4" at the end of the text is refused.
      if (i + 2 >= text.size() || PLHexDigitValue(text[i + 1]) < 0 || PLHexDigitValue(text[i + 2]) < 0)
        return false;
    } else if (!PLIsPlainInURL(text[i]) && text[i] != '#' && text[i] != '[' && text[i] != ']') {
      return false;
    }
  }
  return true;
}

// The text of a URL is ASCII.
std::string Bytes(Text text) { return std::string(text.begin(), text.end()); }

std::string EscapedPath(std::string_view path) { return PLEscapeBytes(path, "?"); }

}  // namespace

TPLRef<PLURL> PLURL::MakeWithString(const PLString* text) {
  if (!text || !IsURL(text->view())) return nullptr;
  return PLAdopt(new PLURL(PLStringImmutableCopy(text)));
}

TPLRef<PLURL> PLURL::MakeWithPath(std::string_view path, bool isDirectory) {
  if (path.empty() || path.find('\0') != std::string_view::npos) return nullptr;
  std::string text = "file://";
  // A relative path is completed with the current folder at the time of the call, so later changes
  // of folder do not affect the URL.
  if (path[0] != '/') {
    std::error_code error;
    const std::string folder = std::filesystem::current_path(error).native();
    if (error) return nullptr;
    text += EscapedPath(folder);
    if (!folder.ends_with('/')) text += '/';
  }
  text += EscapedPath(path);
  if (isDirectory && !text.ends_with('/')) text += '/';
  return PLAdopt(new PLURL(PLString::MakeASCII(text)));
}

TPLRef<PLURL> PLURL::withFragment(const PLString* fragment) const {
  // Without a "#", find gives npos and the whole text is kept.
  PLMutableString text(fText->view().substr(0, fText->view().find(u'#')));
  if (fragment) {
    text.append(u"#");
    text.append(fragment->view());
  }
  return MakeWithString(&text);
}

bool PLURL::isFile() const {
  std::string scheme = Bytes(PartsOf(fText->view()).scheme);
  // Makes capitals small, so "FILE" matches too. The digits and signs allowed in a scheme already
  // have this bit and stay the same.
  for (char& c : scheme) c |= 0x20;
  return scheme == "file";
}

std::string PLURL::path() const {
  // Splitting comes before unescaping, so that an escaped delimiter stays part of the path:
  // "/a%23b" becomes "/a#b".
  std::string path = PLUnescapeBytes(Bytes(PartsOf(fText->view()).path));
  if (path.find('\0') != std::string::npos) return {};  // the system would open another file, cut there
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return path;
}

TPLRef<PLString> PLURL::fragment() const {
  const Parts parts = PartsOf(fText->view());
  return parts.hasFragment ? PLString::Make(parts.fragment) : nullptr;
}

TPLRef<PLString> PLURL::netLocation() const {
  const Text location = PartsOf(fText->view()).location;
  return location.empty() ? nullptr : PLString::Make(location);
}

std::string PLURL::lastComponent() const {
  const std::string path = this->path();
  // The root stays "/". Without any slash, npos + 1 is 0 and the whole path is returned.
  return path.size() > 1 ? path.substr(path.rfind('/') + 1) : path;
}

std::string PLURL::extension() const {
  const std::string name = lastComponent();
  const size_t dot = name.rfind('.');
  // A dot in front begins a hidden file's name, not an extension: ".profile" has none, "a.tar.gz"
  // has "gz".
  return dot == std::string::npos || dot == 0 ? std::string() : name.substr(dot + 1);
}

// The cast is unchecked, so the other object must be a PLURL.
bool PLURL::equal(const PLObject& other) const {
  return PLEqual(fText, static_cast<const PLURL&>(other).fText);
}
