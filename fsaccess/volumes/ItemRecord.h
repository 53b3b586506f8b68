// What a volume needs of the records that the folders above keep of items, and of the node graph.
// Any thread may call all of it; no lock is held meanwhile.
#pragma once

#include <atomic>
#include <memory>

#include "foundation/String.h"
#include "fsaccess/volumes/VirtualType.h"
#include "fsaccess/volumes/VolumeID.h"

class IItemRecord {
 public:
  using Ptr = std::shared_ptr<IItemRecord>;
  virtual ~IItemRecord() = default;

  virtual FSInfoVirtualType VirtualType() const = 0;
  virtual TRef<QkURLRef> QkURL() const = 0;  // of its path; null for a virtual item
  // File identifiers; 0 when unknown.
  virtual uint64_t GetObjectIdentifier() const = 0;
  virtual uint64_t GetParentObjectIdentifier() const = 0;
  virtual TString ObjectIdentifier() const = 0;  // names a virtual item too
};

class IVolumeDelegate {
 public:
  virtual int32_t MakeRoot(QkURLRef folder, IItemRecord::Ptr& root) = 0;
  // Null when the service behind the type is missing; the volume then has no root.
  virtual IItemRecord::Ptr MakeRoot(FSInfoVirtualType type) = 0;

  // The volume's node then tells its observers of 'resp' and 'frsp'.
  virtual void ReclaimableSpaceChanged(ROSPVolumeID volume) = 0;

 protected:
  ~IVolumeDelegate() = default;
};

// Set when the library opens. A volume that is made without it has no root record.
inline std::atomic<IVolumeDelegate*> gVolumeDelegate = nullptr;
