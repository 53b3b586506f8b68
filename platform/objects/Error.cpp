/*
 * Implements error objects as values: equality, hash and description come from the fields set at
 * construction, and the factories below build them.
 */
#include "platform/objects/Error.h"

#include "platform/objects/Values.h"

QkTypeID QkError::typeID() const {
  return kTypeID;
}

bool QkError::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  // The type ID decides, not the C++ class.
  if (!other || other->typeID() != kTypeID) return false;
  const auto& error = *static_cast<QkErrorRef>(other);
  return fCode == error.fCode && QkEqual(domain(), error.domain()) &&
         QkEqual(userInfo(), error.userInfo());
}

size_t QkError::hash() const {
  // The user info is left out: equal errors still hash alike, and those that differ only there
  // merely collide.
  return fDomain->hash() ^ static_cast<size_t>(fCode);
}

std::string QkError::description() const {
  return fDomain->description() + " " + std::to_string(fCode);
}

TRef<ZvObject*> QkError::copy() const {
  // No method here changes an error, so the object serves as its own copy.
  return const_cast<QkError*>(this);
}

TRef<ZvError*> ZvError::with(QkStringRef domain, int64_t code, QkDictionaryRef userInfo) {
  return TAutoRef<ZvError*>(new ZvError(domain, code, userInfo));
}

TRef<ZvError*> ZvError::withPOSIX(int number, QkStringRef path) {
  const auto userInfo = ZvDictionary::with({{kQkErrorFilePathKey, path ? path->copy() : nullptr}});
  return with(kQkErrorDomainPOSIX, number, userInfo.get());
}
