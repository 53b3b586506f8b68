#include "platform/types/MimeComment.h"

#include <algorithm>
#include <cstdlib>

#include "platform/formats/Xml.h"
#include "platform/types/MimeText.h"

std::vector<std::string> PreferredLanguages() {
  std::string_view list;
  for (const char* variable : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* const value = std::getenv(variable);
    if (list.empty() && value) list = value;
  }
  std::vector<std::string> languages;
  while (!list.empty()) {
    // "language_COUNTRY.encoding@variant", of which all but the language may be missing.
    const std::string_view locale = TakeField(list, ':');
    const std::string country(locale.substr(0, locale.find_first_of(".@")));
    const std::string language = country.substr(0, country.find('_'));
    if (const size_t at = locale.find('@'); at != locale.npos)
      languages.push_back(language + std::string(locale.substr(at)));
    if (country != language) languages.push_back(country);
    if (!language.empty()) languages.push_back(language);
  }
  return languages;
}

std::string MimeComment(std::string_view file, std::span<const std::string> languages) {
  const std::optional<XmlElement> root = ParseXml(file);
  if (!root) return {};
  const auto commentIn = [&](std::string_view wanted) -> const XmlElement* {
    for (const XmlElement& element : root->children) {
      std::string language(element.attribute("lang"));
      std::ranges::replace(language, '-', '_');  // databases write "pt_BR" or "pt-BR"
      if (element.name == "comment" && language == wanted) return &element;
    }
    return nullptr;
  };
  for (const std::string& language : languages) {
    if (const XmlElement* const comment = commentIn(language)) return comment->text;
    if (language == "en") break;  // the untranslated comment is the English one
  }
  const XmlElement* const comment = commentIn("");
  return comment ? comment->text : std::string();
}
