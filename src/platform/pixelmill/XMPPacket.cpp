// IPTC fields in XMP: properties of an RDF description, written as its attributes or as elements in it.
#include <libxml/parser.h>

#include <climits>
#include <memory>

#include "platform/pixelmill/ImageMetadata.h"
#include "platform/plinth/PLString.h"

namespace {

// The key is the address of a string constant, read through when a field is used, so the table
// itself can be constexpr.
struct IPTCField {
  const PLStringRef* key;
  const char *prefix, *nameSpace, *name;
};
constexpr IPTCField kIPTCFields[] = {
    {&kDRImagePropertyIPTCCredit, "photoshop", "http://ns.adobe.com/photoshop/1.0/", "Credit"},
    {&kDRImagePropertyIPTCExtDigitalSourceType, "Iptc4xmpExt", "http://iptc.org/std/Iptc4xmpExt/2008-02-29/",
     "DigitalSourceType"},
};

// XML has no way to write most control characters.
std::string AsAttributeValue(const std::string& text) {
  std::string value;
  for (const char c : text) {
    // Tab, line feed and carriage return go out as numeric references, since a parser turns them
    // into spaces when they stand raw in an attribute value. A quote becomes the reference with
    // number 34 and cannot end the value early.
    if (std::string_view("&<\"\t\n\r").find(c) != std::string_view::npos) {
      value += "&#" + std::to_string(int(c)) + ";";
    } else if (uint8_t(c) >= ' ') {
      // The cast matters where char is signed: the bytes of a UTF-8 sequence from 0x80 up would be
      // negative and be dropped as control characters.
      value += c;
    }
  }
  return value;
}

// Serves elements and attributes alike, since libxml2 gives both node types the members ns, name
// and children.
template <class Node>
void ReadIfIPTCField(const Node& node, PLMutableDictionary& fields) {
  for (const IPTCField& field : kIPTCFields) {
    // The namespace is compared by its address, not its prefix, so a packet may choose other
    // prefixes than the table's.
    if (!node.ns || !xmlStrEqual(node.ns->href, BAD_CAST field.nameSpace) ||
        !xmlStrEqual(node.name, BAD_CAST field.name))
      continue;
    // Only the first child counts. An empty attribute or element has none and yields an empty
    // string rather than no field.
    const bool hasText = node.children && node.children->type == XML_TEXT_NODE;
    if (const auto text =
            PLString::MakeUTF8(hasText ? reinterpret_cast<const char*>(node.children->content) : ""))
      fields.set(*field.key, text);
  }
}

// The parser limits the depth.
void ReadIPTCFields(const xmlNode* node, PLMutableDictionary& fields) {
  // Siblings are walked in the loop and only children recurse, so the stack grows with the depth
  // of the document, not its length.
  for (; node; node = node->next) {
    if (node->type != XML_ELEMENT_NODE) continue;
    ReadIfIPTCField(*node, fields);
    for (const xmlAttr* attribute = node->properties; attribute; attribute = attribute->next)
      ReadIfIPTCField(*attribute, fields);
    ReadIPTCFields(node->children, fields);
  }
}

}  // namespace

std::string WriteXMPPacket(const PLDictionary& properties) {
  const auto* values = properties.value<PLDictionary>(kDRImagePropertyIPTCDictionary);
  std::string attributes;
  for (const auto& [key, prefix, nameSpace, name] : kIPTCFields) {
    const auto* text = values ? values->value<PLString>(*key) : nullptr;
    if (!text) continue;
    // Each field declares its own prefix on the one description element. Two fields present with
    // the same prefix would repeat that declaration, which XML forbids, so prefixes in the table
    // must differ.
    attributes += std::string(" xmlns:") + prefix + "=\"" + nameSpace + "\" " + prefix + ":" + name + "=\"" +
                  AsAttributeValue(text->utf8()) + "\"";
  }
  if (attributes.empty()) return {};
  return "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\"><rdf:RDF "
         "xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">"
         "<rdf:Description rdf:about=\"\"" +
         attributes + "/></rdf:RDF></x:xmpmeta>";
}

void ReadXMPPacket(TableView packet, PLMutableDictionary& properties) {
  // libxml2 takes the length as an int, so a larger packet is passed over before the cast.
  if (packet.empty() || packet.size() > INT_MAX) return;
  xmlInitParser();
  // Without the recover option, a malformed packet gives null and leaves the properties untouched.
  // The option NONET keeps the parser from fetching anything over the network.
  const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> document(
      xmlReadMemory(reinterpret_cast<const char*>(packet.bytes().data()), int(packet.size()), nullptr,
                    "UTF-8", XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING),
      xmlFreeDoc);
  if (!document) return;
  const auto fields = PLMake<PLMutableDictionary>();
  ReadIPTCFields(document->children, *fields);
  // Set only when a field was found, so a packet without any does not put an empty dictionary in
  // the properties.
  if (fields->count() > 0) properties.set(kDRImagePropertyIPTCDictionary, fields);
}
