#include "platform/vecglyph/DocumentElements.h"

#include <algorithm>
#include <set>

namespace {

// Behind the next `end`; at the end of the text when there is none.
size_t Behind(std::string_view text, std::string_view end, size_t from) {
  const size_t found = text.find(end, from);
  return found == text.npos ? text.size() : found + end.size();
}

// The value of an attribute may hold ">".
size_t BehindTag(std::string_view text, size_t from) {
  for (; from < text.size(); ++from) {
    if (text[from] == '>') return from + 1;
    if (text[from] == '"' || text[from] == '\'')
      from = std::min(text.find(text[from], from + 1), text.size());
  }
  return text.size();
}

std::string_view NameIn(std::string_view tag) { return tag.substr(1, tag.find_first_of(" \t\r\n/>", 1) - 1); }

std::string_view IdentifierIn(std::string_view tag) {
  constexpr std::string_view kAttribute = "id", kSpaces = " \t\r\n";
  for (size_t at = 0; (at = tag.find(kAttribute, at + 1)) != tag.npos;) {
    const size_t equals = tag.find_first_not_of(kSpaces, at + kAttribute.size());
    if (kSpaces.find(tag[at - 1]) == kSpaces.npos || equals == tag.npos || tag[equals] != '=') continue;
    const size_t quote = tag.find_first_not_of(kSpaces, equals + 1);
    if (quote == tag.npos) return {};
    return tag.substr(quote + 1, tag.find(tag[quote], quote + 1) - quote - 1);
  }
  return {};
}

}  // namespace

DocumentElements::DocumentElements(std::string text) : fText(std::move(text)) {
  const std::string_view document = fText;
  uint32_t parent = kNone;
  for (size_t at = 0, end; (at = document.find('<', at)) != document.npos; at = end) {
    const std::string_view rest = document.substr(at);
    if (rest.starts_with("<!--")) {
      end = Behind(document, "-->", at);
    } else if (rest.starts_with("<![CDATA[")) {
      end = Behind(document, "]]>", at);
    } else if (rest.starts_with("<!") || rest.starts_with("<?")) {
      end = BehindTag(document, at);
    } else if (rest.starts_with("</")) {
      end = BehindTag(document, at);
      if (parent == kNone) return;
      fElements[parent].end = uint32_t(end);
      parent = fElements[parent].parent;
    } else {
      end = BehindTag(document, at);
      const bool isEmpty = document.substr(at, end - at).ends_with("/>");
      const uint32_t index = uint32_t(fElements.size());
      fElements.push_back({uint32_t(at), uint32_t(end), uint32_t(isEmpty ? end : document.size()), parent});
      const std::string_view tag = tagOf(fElements.back());
      if (const auto identifier = IdentifierIn(tag); !identifier.empty())
        fByIdentifier.emplace(identifier, index);
      if (NameIn(tag) == "style") fStyleSheets.push_back(index);
      if (!isEmpty) parent = index;
    }
  }
}

std::string_view DocumentElements::tagOf(const Element& element) const {
  return std::string_view(fText).substr(element.begin, element.contents - element.begin);
}

std::vector<uint32_t> DocumentElements::neededFor(uint32_t wanted, size_t largest) const {
  std::set<uint32_t> needed, around;
  std::vector<uint32_t> found = fStyleSheets;
  found.push_back(wanted);
  size_t read = 0;
  const auto follow = [&](uint32_t begin, uint32_t end) {
    const std::string_view text = std::string_view(fText).substr(begin, end - begin);
    read += text.size();
    for (size_t at = 0; (at = text.find('#', at)) != text.npos; ++at) {
      const auto reference = text.substr(at + 1, text.find_first_of("\"')& \t\r\n", at) - at - 1);
      if (const auto named = fByIdentifier.find(reference); named != fByIdentifier.end())
        found.push_back(named->second);
    }
  };
  while (!found.empty()) {
    const uint32_t index = found.back();
    found.pop_back();
    if (!needed.insert(index).second) continue;
    const Element& element = fElements[index];
    follow(element.begin, element.end);
    for (uint32_t parent = element.parent; parent != kNone && around.insert(parent).second;
         parent = fElements[parent].parent) {
      follow(fElements[parent].begin, fElements[parent].contents);
    }
    if (read > largest) return {};
  }
  return {needed.begin(), needed.end()};
}

std::string DocumentElements::documentWith(std::string_view id, size_t largest) const {
  const auto wanted = fByIdentifier.find(id);
  if (wanted == fByIdentifier.end()) return {};
  std::string document;
  std::vector<uint32_t> open;
  const auto closeBefore = [&](uint32_t place) {
    for (; !open.empty() && fElements[open.back()].end <= place; open.pop_back())
      document.append("</").append(NameIn(tagOf(fElements[open.back()]))).append(">");
  };
  uint32_t written = 0;
  for (uint32_t index : neededFor(wanted->second, largest)) {
    const Element& element = fElements[index];
    if (element.begin < written) continue;  // as part of another one
    if (document.empty()) document.append(fText, 0, fElements[0].begin);
    closeBefore(element.begin);
    const auto firstNew = std::ptrdiff_t(open.size());
    const uint32_t around = open.empty() ? kNone : open.back();
    for (uint32_t parent = element.parent; parent != around; parent = fElements[parent].parent)
      open.push_back(parent);
    std::reverse(open.begin() + firstNew, open.end());
    std::for_each(open.begin() + firstNew, open.end(),
                  [&](uint32_t parent) { document.append(tagOf(fElements[parent])); });
    document.append(fText, element.begin, element.end - element.begin);
    written = element.end;
  }
  closeBefore(uint32_t(fText.size()));
  return document;
}
