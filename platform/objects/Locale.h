// The user's locale, as the environment names it.
#pragma once

#include <string>
#include <vector>

#include "platform/objects/String.h"

class QkLocale final : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeLocale;

  explicit QkLocale(TRef<ZvString*> countryCode) : fCountryCode(std::move(countryCode)) {}

  // Two letters ("DE") or a region's three digits; null when the locale names no country.
  QkStringRef countryCode() const { return fCountryCode.get(); }

  QkTypeID typeID() const override;
  std::string description() const override;

 private:
  TRef<ZvString*> fCountryCode;
};
using QkLocaleRef = const QkLocale*;

TRef<QkLocaleRef> QkLocaleCopyCurrent();

// The languages that the user wants messages in, the best first: "pt_BR", "pt".
std::vector<std::string> PreferredLanguages();

// A process keeps the locale that it was started with, so that nobody ever posts this notice.
inline ZvString* const kQkLocaleCurrentLocaleDidChangeNotification =
    "kQkLocaleCurrentLocaleDidChangeNotification"_qk;
