// The elements of an SVG document that many glyphs share, so that one can be drawn without reading the
// others.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class DocumentElements {
 public:
  explicit DocumentElements(std::string text);
  DocumentElements(const DocumentElements&) = delete;

  // A document of the element with that id, what it refers to, the style sheets, and the tags around these.
  // Empty when there is no such element, or when that is more text than allowed.
  std::string documentWith(std::string_view id, size_t largest) const;

 private:
  static constexpr uint32_t kNone = ~0u;
  struct Element {
    uint32_t begin;
    uint32_t contents;  // behind its first tag
    uint32_t end;
    uint32_t parent;
  };

  std::string_view tagOf(const Element& element) const;
  std::vector<uint32_t> neededFor(uint32_t wanted, size_t largest) const;

  const std::string fText;
  std::vector<Element> fElements;  // in the order of the text
  std::unordered_map<std::string_view, uint32_t> fByIdentifier;
  std::vector<uint32_t> fStyleSheets;
};
