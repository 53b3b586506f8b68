#include "platform/FileSecurity.h"

TRef<QkFileSecurity*> QkFileSecurity::make() {
  return TAutoRef<QkFileSecurity*>(new QkFileSecurity);
}

QkTypeID QkFileSecurity::typeID() const {
  return kTypeID;
}

bool QkFileSecurity::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  if (!other || other->typeID() != kTypeID) return false;
  const auto& security = *static_cast<const QkFileSecurity*>(other);
  return owner == security.owner && group == security.group && mode == security.mode;
}

// Mutable, so a hash of the contents would change while the object sits in a set. Equal objects
// must have equal hashes all the same.
size_t QkFileSecurity::hash() const {
  return static_cast<size_t>(kTypeID);
}

TRef<ZvObject*> QkFileSecurity::copy() const {
  const TRef<QkFileSecurity*> made = make();
  made->owner = owner;
  made->group = group;
  made->mode = mode;
  return made;
}
