// The parts of a person's name, each of which may be missing. Any thread may use one.
#pragma once

#include "platform/String.h"

class ZvPersonNameComponents final : public ZvObject {
 public:
  struct Parts {
    TRef<QkStringRef> givenName;
    TRef<QkStringRef> familyName;
    TRef<QkStringRef> middleName;
    TRef<QkStringRef> namePrefix;
    TRef<QkStringRef> nameSuffix;
    TRef<QkStringRef> nickname;
  };

  static TRef<ZvPersonNameComponents*> with(Parts parts);
  const Parts& parts() const { return fParts; }

  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  TRef<ZvObject*> copy() const override;

 private:
  explicit ZvPersonNameComponents(Parts parts) : fParts(std::move(parts)) {}
  const Parts fParts;
};
