#include "platform/plinth/Base64.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/plinth/PLString.h"
#include "platform/plinth/PLUnicode.h"
#include "platform/system/Files.h"

namespace {

// Characters that XML has no way to write, not even by number.
bool CanStandInXML(std::u16string_view units) {
  for (size_t i = 0; i < units.size();) {
    const char32_t character = PLNextCodePoint(units, i);
    const bool isControl = character < 0x20 && character != '\t' && character != '\n' && character != '\r';
    const bool isSurrogate = character >= 0xD800 && character < 0xE000;
    if (isControl || isSurrogate || character == 0xFFFE || character == 0xFFFF) return false;
  }
  return true;
}

class Writer {
 public:
  bool append(PLTypeRef object, size_t depth) {
    if (depth > kPLPropertyListDepth) return false;
    if (const auto* string = PLCast<PLString>(object)) return appendText("string", *string, depth);
    if (const auto* boolean = PLCast<PLBoolean>(object)) {
      appendLine(boolean->value ? "<true/>" : "<false/>", depth);
    } else if (const auto* number = PLCast<PLNumber>(object)) {
      appendElement(number->isReal() ? "real" : "integer", number->describe()->utf8(), depth);
    } else if (const auto* data = PLCast<PLData>(object)) {
      appendElement("data", EncodeBase64(data->bytes()), depth);
    } else if (const auto* array = PLCast<PLArray>(object)) {
      appendLine("<array>", depth);
      for (PLTypeRef value : *array) {
        if (!append(value, depth + 1)) return false;
      }
      appendLine("</array>", depth);
    } else if (const auto* dictionary = PLCast<PLDictionary>(object)) {
      appendLine("<dict>", depth);
      for (const auto& [key, value, hash] : dictionary->entries()) {
        const auto* name = PLCast<PLString>(key);
        if (!name || !appendText("key", *name, depth + 1) || !append(value, depth + 1)) return false;
      }
      appendLine("</dict>", depth);
    } else {
      return false;
    }
    return true;
  }

  std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n";

 private:
  void appendLine(std::string_view line, size_t depth) { text.append(depth - 1, '\t').append(line) += '\n'; }

  void appendElement(std::string_view name, std::string_view content, size_t depth) {
    text.append(depth - 1, '\t') += '<';
    text.append(name).append(">").append(content).append("</").append(name).append(">\n");
  }

  bool appendText(std::string_view name, const PLString& string, size_t depth) {
    if (!CanStandInXML(string.view())) return false;
    std::string escaped;
    for (const char unit : string.utf8()) {
      switch (unit) {
        case '<':
          escaped += "&lt;";
          break;
        case '>':
          escaped += "&gt;";
          break;
        case '&':
          escaped += "&amp;";
          break;
        case '\r':
          escaped += "&#13;";
          break;  // a bare one would be read as a line feed
        default:
          escaped += unit;
      }
    }
    appendElement(name, escaped, depth);
    return true;
  }
};

}  // namespace

TPLRef<PLData> PLPropertyListWrite(PLTypeRef object) {
  Writer writer;
  if (!writer.append(object, 1)) return nullptr;
  writer.text += "</plist>\n";
  return PLData::Copy(std::as_bytes(std::span(writer.text)));
}

bool PLPropertyListWriteFile(PLTypeRef object, const std::string& path) {
  const TPLRef<PLData> text = PLPropertyListWrite(object);
  if (!text) return false;
  std::error_code error;
  ReplaceFile(path, text->bytes(), error);
  return !error;
}
