/*
 * Parses a document with libxml2 and copies the result into plain XmlElement values, so that
 * nothing of libxml2 outlives the call. ParseXml prepares a parser with its own handler for
 * attribute declarations, lets it build a tree and hands the root to ElementOf, which goes down
 * the elements recursively and collects their text through TextAmong.
 */
#include "platform/formats/Xml.h"

#include <libxml/parser.h>

#include <algorithm>
#include <climits>
#include <memory>
#include <mutex>

namespace {

const char* Text(const xmlChar* text) {
  return text ? reinterpret_cast<const char*>(text) : "";
}

std::string TextAmong(const xmlNode* first) {
  std::string text;
  for (const xmlNode* node = first; node; node = node->next) {
    // An entity that the document declares stays a reference node, because XML_PARSE_NOENT is not
    // set, and is passed over here. CDATA arrives as text through XML_PARSE_NOCDATA.
    if (node->type == XML_TEXT_NODE) text += Text(node->content);
  }
  return text;
}

// The parser refuses documents that are more than 256 elements deep, which bounds the recursion.
XmlElement ElementOf(const xmlNode& node) {
  XmlElement element;
  element.name = Text(node.name);
  element.text = TextAmong(node.children);
  for (const xmlAttr* attribute = node.properties; attribute; attribute = attribute->next)
    element.attributes.emplace_back(Text(attribute->name), TextAmong(attribute->children));
  for (const xmlNode* child = node.children; child; child = child->next) {
    // ElementOf reads properties, which belong to elements alone, so no other kind of node may be
    // passed down.
    if (child->type == XML_ELEMENT_NODE) element.children.push_back(ElementOf(*child));
  }
  return element;
}

// The parser would copy the default of a namespace attribute into every element, so that a small
// document fills the memory.
void RefuseAttributeDefault(void* parser, const xmlChar*, const xmlChar*, int, int,
                            const xmlChar* defaultValue, xmlEnumeration* choices) {
  // A handler for attribute declarations owns the list of choices and has to free it.
  xmlFreeEnumeration(choices);
  // A stopped parser yields no tree, so ParseXml refuses the whole document.
  if (defaultValue) xmlStopParser(static_cast<xmlParserCtxt*>(parser));
}

}  // namespace

// The view points into this element and must not outlive it. Since prefixes are dropped, a:x and
// b:x are both "x", and the first one wins.
std::string_view XmlElement::attribute(std::string_view attributeName) const {
  for (const auto& [key, value] : attributes) {
    if (key == attributeName) return value;
  }
  return {};
}

const XmlElement* XmlElement::child(std::string_view childName) const {
  const auto found = std::ranges::find(children, childName, &XmlElement::name);
  return found == children.end() ? nullptr : &*found;
}

std::optional<XmlElement> ParseXml(std::string_view document) {
  // libxml2 takes the length as an int, so a larger size would not survive the cast below.
  if (document.empty() || document.size() > INT_MAX) return std::nullopt;
  static std::once_flag once;
  std::call_once(once, xmlInitParser);

  constexpr int kOptions =
      XML_PARSE_NONET | XML_PARSE_NOCDATA | XML_PARSE_NOERROR | XML_PARSE_NOWARNING;
  const std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> parser(xmlNewParserCtxt(),
                                                                            xmlFreeParserCtxt);
  if (!parser) return std::nullopt;
  // This has to be set before the read, since declarations are handled while the document is
  // parsed.
  parser->sax->attributeDecl = RefuseAttributeDefault;
  const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> parsed(
      xmlCtxtReadMemory(parser.get(), document.data(), static_cast<int>(document.size()), nullptr,
                        nullptr, kOptions),
      xmlFreeDoc);
  const xmlNode* const root = parsed ? xmlDocGetRootElement(parsed.get()) : nullptr;
  if (!root) return std::nullopt;
  return ElementOf(*root);
}
