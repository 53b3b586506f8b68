// Owner, group, permissions and access list of an item, each of which may be unset.
//
// Where an item has a POSIX access list, the group bits of its mode are the list's mask, not what
// the group may do. So the two travel together: a copy that took only the mode would give the group
// rights that it never had.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/files/AccessList.h"
#include "platform/objects/ErrorNumbers.h"
#include "platform/objects/Object.h"

struct FileStatus;

// The list as the disk holds it; nothing but the disk reads its entries.
using PosixAccessList = std::vector<uint8_t>;

class QkFileSecurity final : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeFileSecurity;
  static TRef<QkFileSecurity*> make();

  std::optional<uid_t> owner;
  std::optional<gid_t> group;
  std::optional<mode_t> mode;                 // permission bits only
  std::optional<PosixAccessList> accessList;  // an empty one removes the item's list

  // Never read from the disk nor written to it, see AccessList.h.
  std::optional<AccessList> orderedList;

  // Leave them to the item. A program then does not run as its owner or group, whoever that is.
  void clearOwner();
  void clearGroup();
  void clearSetIDBits();

  // Asks for no list; the group keeps what the list gave it.
  void dropAccessList();

  TRef<QkFileSecurity*> clone() const;

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  TRef<ZvObject*> copy() const override;  // a clone

 private:
  QkFileSecurity() = default;
};

// What the files in a folder get of its security: nothing that means something else for a file.
TRef<QkFileSecurity*> _FSFileSecurityCreateForFileFromDirectory(const QkFileSecurity& folder);

namespace Files {

class Place;

// Reads all four; the access list stays unset when the item has none. Links are not followed.
ErrorNumber ReadSecurity(const Place& place, QkFileSecurity& security);
ErrorNumber ReadSecurity(int descriptor, QkFileSecurity& security);

// Gives an open item what is set, as far as it goes, and returns the first error. Ordinary users
// may not give items away; not every volume has access lists, and the mode is then one without a
// list. A program that cannot have both its owner and its group runs as neither.
ErrorNumber ApplySecurity(int descriptor, const QkFileSecurity& security);
// The same for an item that may be closed even to its owner. A symbolic link has an owner and a
// group, and takes nothing else.
ErrorNumber ApplySecurity(const Place& place, const QkFileSecurity& security);
// For such an item that the caller has opened with Access::Watch, and whose status it has read.
ErrorNumber ApplySecurity(int item, const FileStatus& status, const QkFileSecurity& security);

// For a caller that forgives some errors, which would hide the later ones.
struct SecurityErrors {
  ErrorNumber group = kNoError;
  ErrorNumber owner = kNoError;
  ErrorNumber accessList = kNoError;
  ErrorNumber mode = kNoError;
};
SecurityErrors ApplyEachOfSecurity(int descriptor, const QkFileSecurity& security);

}  // namespace Files
