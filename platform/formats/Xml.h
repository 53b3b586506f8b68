// Reads an XML document into a tree of plain values. Any thread may call.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Names are local names, without a namespace prefix: "xml:lang" is "lang". All text is UTF-8.
struct XmlElement {
  std::string name;
  std::vector<std::pair<std::string, std::string>> attributes;
  std::string text;  // what stands directly in the element, between its children
  std::vector<XmlElement> children;

  std::string_view attribute(std::string_view attributeName) const;  // empty when it is missing
  const XmlElement* child(std::string_view childName) const;         // the first one, or null
};

// The root element; nothing when the document is not well-formed or declares defaults for
// attributes. Entities that it declares are left out, so it can neither name other files nor
// unfold.
std::optional<XmlElement> ParseXml(std::string_view document);
