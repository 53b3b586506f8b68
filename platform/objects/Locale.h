// The user's locale, as the environment names it.
#pragma once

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

// A process keeps the locale that it was started with, so that nobody ever posts this notice.
inline ZvString* const kQkLocaleCurrentLocaleDidChangeNotification =
    "kQkLocaleCurrentLocaleDidChangeNotification"_qk;
