// The parts of a person's name, each of which may be missing. Any thread may use one. Clients read
// them by key: "givenName" and so on.
#pragma once

#include "platform/objects/String.h"

class ZvPersonNameComponents final : public ZvObject {
 public:
  struct Parts {
    TRef<QkStringRef> givenName = nullptr;
    TRef<QkStringRef> familyName = nullptr;
    TRef<QkStringRef> middleName = nullptr;
    TRef<QkStringRef> namePrefix = nullptr;
    TRef<QkStringRef> nameSuffix = nullptr;
    TRef<QkStringRef> nickname = nullptr;
  };

  static TRef<ZvPersonNameComponents*> with(Parts parts);
  const Parts& parts() const { return fParts; }

  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  TRef<ZvObject*> copy() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  explicit ZvPersonNameComponents(Parts parts) : fParts(std::move(parts)) {}
  const Parts fParts;
};
