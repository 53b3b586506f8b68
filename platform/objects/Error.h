// Error objects: a domain, a code and what else is known. POSIX codes are the numbers of
// ErrorNumbers.h, never those of the machine.
#pragma once

#include "platform/objects/Collections.h"

class QkError : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeError;

  QkStringRef domain() const { return fDomain.get(); }
  int64_t code() const { return fCode; }
  QkDictionaryRef userInfo() const { return fUserInfo.get(); }  // null when there is none

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;  // the domain and the code: what is safe to log
  TRef<ZvObject*> copy() const override;

 protected:
  QkError(QkStringRef domain, int64_t code, QkDictionaryRef userInfo)
      : fDomain(domain), fCode(code), fUserInfo(userInfo) {}

 private:
  TRef<QkStringRef> fDomain;
  int64_t fCode;
  TRef<QkDictionaryRef> fUserInfo;
};

class ZvError final : public QkError {
 public:
  static TRef<ZvError*> with(QkStringRef domain, int64_t code, QkDictionaryRef userInfo = nullptr);
  // An error of the POSIX domain about a file.
  static TRef<ZvError*> withPOSIX(int number, QkStringRef path);

 private:
  using QkError::QkError;
};

inline ZvString* const kQkErrorDomainPOSIX = "ZvPOSIXErrorDomain"_qk;
inline ZvString* const kQkErrorDomainOSStatus = "ZvOSStatusErrorDomain"_qk;
inline ZvString* const kQkErrorDomainTindral = "ZvTindralErrorDomain"_qk;
inline ZvString* const ZvPOSIXErrorDomain = kQkErrorDomainPOSIX;
inline ZvString* const ZvTindralErrorDomain = kQkErrorDomainTindral;
inline ZvString* const ZvURLErrorDomain = "ZvURLErrorDomain"_qk;
inline ZvString* const kQkErrorUnderlyingErrorKey = "ZvUnderlyingError"_qk;
inline ZvString* const kQkErrorFilePathKey = "ZvFilePath"_qk;
inline ZvString* const ZvURLErrorKey = "ZvURL"_qk;
