// TAccessFacts, what the rules of permissions ask about one node. It lives for one question, on one
// thread, and reads what is costly only when a rule needs it.
#pragma once

#include <optional>

#include "fsaccess/volumes/VolumeTraits.h"
#include "nodes/Node.h"

class TAccessFacts {
 public:
  explicit TAccessFacts(TNodePtr node);

  const TNode& Node() const { return *fNode; }
  // The node's record, or a fetched one in place of a record that a fast listing made.
  const TFSInfo& Item() const { return *fItem; }
  const VolumeTraits& Volume() const;  // without a volume record, a local volume's
  const TAccessFacts* Parent() const;  // may be null

  bool IsLockedOrRestricted() const;
  bool CannotLeaveItsFolder() const;  // that, or marked as not to be unlinked
  bool IsOrLeadsToContainer() const { return fItem->IsContainer() || fNode->AliasIsContainer(); }
  bool IsSticky() const;

  bool UserCanRead() const { return fItem->Has(RecordFlag::kReadable); }
  // The data, the resource fork and the item's information alike.
  bool UserCanWrite() const { return fItem->Has(RecordFlag::kWritable); }
  bool UserCanWriteWayfenExtendedProperties() const;
  bool UserIsOwner() const { return fItem->IsVirtual() || fItem->UserIsOwner(); }
  bool UserCanChangePermissions() const;
  bool UserCanBrowse() const {
    return UserCanListContent() && (fItem->IsVirtual() || UserCanRead());
  }
  bool UserCanListContent() const;

  // Whether the rights of kExtendedAccessFlags are known. The main thread waits at most a
  // millisecond for them; an event for prUserAccess tells when they turn out to differ.
  bool FetchExtendedUserAccess() const;
  // One of those rights. While they are not known, the user is taken to have them all.
  bool UserHas(RecordFlag right) const { return !FetchExtendedUserAccess() || fRecord->Has(right); }

 private:
  const TNodePtr fNode;
  const TFSInfo::Ptr fRecord;
  const TFSInfo::Ptr fItem;
  const TNode::Volume fVolume;

  mutable std::optional<bool> fHasExtendedAccess;
  mutable std::optional<std::unique_ptr<TAccessFacts>> fParent;
};
