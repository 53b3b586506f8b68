// Owner, group and permissions of an item, each of which may be unset.
#pragma once

#include <sys/types.h>

#include <optional>

#include "platform/Object.h"

class QkFileSecurity final : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = QkTypeID::FileSecurity;
  static TRef<QkFileSecurity*> make();

  std::optional<uid_t> owner;
  std::optional<gid_t> group;
  std::optional<mode_t> mode;  // permission bits only

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  TRef<ZvObject*> copy() const override;  // as changeable as the original

 private:
  QkFileSecurity() = default;
};
using QkFileSecurityRef = QkFileSecurity*;
