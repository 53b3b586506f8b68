/*
 * Picks a type's comment from its XML file by trying the wanted languages in order, then the
 * comment without a language.
 */
#include "platform/types/MimeComment.h"

#include <algorithm>

#include "platform/formats/Xml.h"

std::string MimeComment(std::string_view file, std::span<const std::string> languages) {
  const std::optional<XmlElement> root = ParseXml(file);
  if (!root) return {};
  const auto commentIn = [&](std::string_view wanted) -> const XmlElement* {
    for (const XmlElement& element : root->children) {
      std::string language(element.attribute("lang"));
      // Only the file's spelling is changed, so callers must write "pt_BR" with an underscore.
      std::ranges::replace(language, '-', '_');  // databases write "pt_BR" or "pt-BR"
      if (element.name == "comment" && language == wanted) return &element;
    }
    return nullptr;
  };
  for (const std::string& language : languages) {
    if (const XmlElement* const comment = commentIn(language)) return comment->text;
    // With the languages "en" and "de", a German comment is not used: the untranslated one suits
    // the first wish better.
    if (language == "en") break;  // the untranslated comment is the English one
  }
  const XmlElement* const comment = commentIn("");
  return comment ? comment->text : std::string();
}
