/*
 * Checks which locale names yield a country, by setting the environment for one lookup at a time.
 */
#include "platform/objects/Locale.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

std::string CountryIn(const char* locale) {
  // LC_ALL is looked at first, so the machine's other settings cannot change the result.
  setenv("LC_ALL", locale, 1);
  const TRef<QkLocaleRef> current = QkLocaleCopyCurrent();
  unsetenv("LC_ALL");
  return current->countryCode() ? current->countryCode()->description() : "none";
}

TEST(Locale, NamesTheCountry) {
  EXPECT_EQ(CountryIn("de_CH.UTF-8@euro"), "CH");
  EXPECT_EQ(CountryIn("es_419"), "419");
  EXPECT_EQ(CountryIn("C.UTF-8"), "none");
  EXPECT_EQ(CountryIn("en"), "none");
}

}  // namespace
