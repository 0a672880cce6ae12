#include <libxml/parser.h>

#include <algorithm>
#include <charconv>
#include <climits>
#include <optional>

#include "platform/plinth/Base64.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/plinth/PLString.h"
#include "platform/system/Files.h"

namespace {

enum class Element { List, Dictionary, Key, Array, String, Integer, Real, Data, True, False };

constexpr std::pair<std::string_view, Element> kElements[] = {
    {"plist", Element::List},  {"dict", Element::Dictionary}, {"key", Element::Key},
    {"array", Element::Array}, {"string", Element::String},   {"integer", Element::Integer},
    {"real", Element::Real},   {"data", Element::Data},       {"true", Element::True},
    {"false", Element::False},
};

std::string_view Trimmed(std::string_view text) {
  constexpr std::string_view kSpace = " \t\r\n";
  const size_t first = text.find_first_not_of(kSpace);
  return first == text.npos ? std::string_view()
                            : text.substr(first, text.find_last_not_of(kSpace) - first + 1);
}

template <class Value>
TPLRef<const PLObject> NumberFrom(std::string_view text) {
  text = Trimmed(text);
  Value value{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size()) return nullptr;
  return PLNumber::Make(value);
}

// Builds the objects while the parser walks the text. It knows no entities, so none can grow or reach
// outside.
class Reader {
 public:
  TPLRef<const PLObject> read(std::span<const std::byte> text) {
    if (text.empty() || text.size() > INT_MAX) return nullptr;
    xmlSAXHandler handler{};
    handler.initialized = XML_SAX2_MAGIC;
    handler.startElementNs = [](void* self, const xmlChar* name, auto...) {
      static_cast<Reader*>(self)->start(name);
    };
    handler.endElementNs = [](void* self, auto...) { static_cast<Reader*>(self)->end(); };
    handler.characters = handler.ignorableWhitespace = [](void* self, const xmlChar* text, int length) {
      static_cast<Reader*>(self)->characters({reinterpret_cast<const char*>(text), size_t(length)});
    };
    handler.reference = [](void* self, const xmlChar*) { static_cast<Reader*>(self)->fDamaged = true; };
    handler.serror = [](void*, auto) {};  // else the parser writes to standard error
    const int result =
        xmlSAXUserParseMemory(&handler, this, reinterpret_cast<const char*>(text.data()), int(text.size()));
    return result == 0 && !fDamaged ? fRoot : nullptr;
  }

 private:
  struct Open {
    Element element;
    std::vector<TPLRef<const PLObject>> values;  // of a dictionary: key, value, key, value ...
  };

  static bool HoldsValues(Element element) {
    return element == Element::List || element == Element::Dictionary || element == Element::Array;
  }

  void start(const xmlChar* name) {
    if (fDamaged) return;
    const auto* known = std::find_if(std::begin(kElements), std::end(kElements), [&](const auto& entry) {
      return entry.first == reinterpret_cast<const char*>(name);
    });
    if (known == std::end(kElements) || !maySeeHere(known->second)) {
      fDamaged = true;
      return;
    }
    fOpen.push_back({known->second, {}});
    fText.clear();
  }

  bool maySeeHere(Element element) const {
    if (fOpen.empty()) return element == Element::List;
    const Open& parent = fOpen.back();
    if (element == Element::List || !HoldsValues(parent.element) || fOpen.size() > kPLPropertyListDepth)
      return false;
    const bool keyExpected = parent.element == Element::Dictionary && parent.values.size() % 2 == 0;
    return keyExpected == (element == Element::Key);
  }

  void characters(std::string_view text) {
    if (fDamaged || fOpen.empty()) return;
    if (!HoldsValues(fOpen.back().element)) {
      fText += text;
    } else if (!Trimmed(text).empty()) {
      fDamaged = true;
    }
  }

  void end() {
    if (fDamaged) return;
    TPLRef<const PLObject> value = finished(fOpen.back());
    fOpen.pop_back();
    if (!value) {
      fDamaged = true;
    } else if (fOpen.empty()) {
      fRoot = std::move(value);
    } else {
      fOpen.back().values.push_back(std::move(value));
    }
  }

  // Null when the element does not say what its name promises.
  TPLRef<const PLObject> finished(const Open& open) const {
    switch (open.element) {
      case Element::List:
        return open.values.size() == 1 ? open.values[0] : nullptr;
      case Element::Array:
        return PLArray::Make(open.values);
      case Element::Dictionary:
        return dictionaryOf(open.values);
      case Element::Key:
      case Element::String:
        return PLString::MakeUTF8(fText);
      case Element::Integer:
        return NumberFrom<int64_t>(fText);
      case Element::Real:
        return NumberFrom<double>(fText);
      case Element::True:
      case Element::False:
        return Trimmed(fText).empty() ? PLShare(PLBooleanOf(open.element == Element::True)) : nullptr;
      case Element::Data:
        if (auto bytes = DecodeBase64(fText)) return PLMake<PLData>(std::move(*bytes));
        return nullptr;
    }
    return nullptr;
  }

  static TPLRef<const PLObject> dictionaryOf(const std::vector<TPLRef<const PLObject>>& values) {
    if (values.size() % 2 != 0) return nullptr;
    std::vector<PLDictionary::Pair> pairs;
    for (size_t i = 0; i < values.size(); i += 2) pairs.emplace_back(values[i].get(), values[i + 1].get());
    return PLDictionary::Make(pairs);
  }

  std::vector<Open> fOpen;
  std::string fText;  // of the innermost element
  TPLRef<const PLObject> fRoot;
  bool fDamaged = false;
};

}  // namespace

TPLRef<const PLObject> PLPropertyListRead(std::span<const std::byte> text) { return Reader().read(text); }

TPLRef<const PLObject> PLPropertyListReadFile(const std::string& path) {
  std::error_code error;
  const std::vector<std::byte> text = ReadFile(path, error);
  return error ? nullptr : PLPropertyListRead(text);
}
