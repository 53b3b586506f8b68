/*
 * Reads the user's country and message languages from the environment variables that the C library
 * uses. The country comes from one locale name, the languages from a list that is expanded from
 * the most specific form to the least. Both are worked out anew at each call.
 */
#include "platform/objects/Locale.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>

namespace {

// The variable that decides, as for the C library: the first that is set and not empty.
std::string_view LocaleName() {
  for (const char* variable : {"LC_ALL", "LC_CTYPE", "LANG"}) {
    const char* const value = std::getenv(variable);
    // The view borrows the environment's own memory, so it must be used before the variable
    // changes.
    if (value && *value) return value;
  }
  return "";
}

// What stands behind the language in "de_DE.UTF-8@euro".
TRef<ZvString*> CountryOf(std::string_view locale) {
  // Encoding and variant go first, in either order: "de_DE.UTF-8@euro" leaves "de_DE", and the
  // country is then "DE".
  locale = locale.substr(0, locale.find_first_of(".@"));
  const size_t language = locale.find('_');
  if (language == locale.npos) return nullptr;
  const std::string_view country = locale.substr(language + 1);
  const auto all = [&](char first, char last) {
    return std::all_of(country.begin(), country.end(),
                       [=](char c) { return c >= first && c <= last; });
  };
  // Only capitals or digits pass, so "de_de" counts as having no country.
  const bool valid =
      (country.size() == 2 && all('A', 'Z')) || (country.size() == 3 && all('0', '9'));
  return valid ? ZvString::withUTF8(country) : nullptr;
}

}  // namespace

QkTypeID QkLocale::typeID() const {
  return kTypeID;
}

std::string QkLocale::description() const {
  return fCountryCode ? fCountryCode->description() : "<locale without a country>";
}

TRef<QkLocaleRef> QkLocaleCopyCurrent() {
  return TAutoRef<QkLocaleRef>(new QkLocale(CountryOf(LocaleName())));
}

std::vector<std::string> PreferredLanguages() {
  std::string_view list;
  for (const char* variable : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* const value = std::getenv(variable);
    // An empty value leaves the list empty, and the next variable gets its turn.
    if (list.empty() && value) list = value;
  }
  std::vector<std::string> languages;
  for (const auto part : std::views::split(list, ':')) {
    // "language_COUNTRY.encoding@variant", of which all but the language may be missing.
    const std::string_view locale(part.begin(), part.end());
    // For "sr_RS.UTF-8@latin" this is "sr_RS" and the language "sr", so the result is "sr@latin",
    // "sr_RS", "sr". Repeats are kept: "pt_BR:pt" gives "pt" twice.
    const std::string country(locale.substr(0, locale.find_first_of(".@")));
    const std::string language = country.substr(0, country.find('_'));
    if (const size_t at = locale.find('@'); at != locale.npos)
      languages.push_back(language + std::string(locale.substr(at)));
    if (country != language) languages.push_back(country);
    if (!language.empty()) languages.push_back(language);
  }
  return languages;
}
