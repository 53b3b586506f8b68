// A record as the folders below know it. These are no base classes of TFSInfo, which would make
// every record 24 bytes larger.
#pragma once

#include "fsaccess/items/ResourceForkScopes.h"
#include "fsaccess/volumes/ItemRecord.h"
#include "fsinfo/FSInfo.h"

// For TFSIterator. The record keeps the listing's URL, which knows its values already.
class ChildRecord final : public IChildRecord {
 public:
  explicit ChildRecord(TFSInfo& record) : fRecord(record) {}

  int32_t InitializeAsChild(QkURLRef url, XjProperties properties) override {
    return fRecord.initialize(url, properties, TFSInfo::Reference::kAsGiven);
  }
  bool IsOrdinaryItem() const override { return true; }  // no other can be bound

 private:
  TFSInfo& fRecord;
};

// For the scopes that open a resource fork.
class ForkOwner final : public IForkOwner {
 public:
  explicit ForkOwner(const TFSInfo& record) : fRecord(record) {}

  bool IsSymbolicLink() const override { return fRecord.IsSymlink(); }
  int32_t OpenResourceFork(Files::Access access, std::unique_ptr<ResourceFile>& file,
                           ResourceFile::Fork fork) const override {
    return fRecord.OpenResourceFork(access, file, fork);
  }

 private:
  const TFSInfo& fRecord;
};

// For volumes and folder stores.
class ItemRecord final : public IItemRecord {
 public:
  explicit ItemRecord(TFSInfo::Ptr record) : fRecord(std::move(record)) {}

  const TFSInfo::Ptr& Record() const { return fRecord; }

  FSInfoVirtualType VirtualType() const override { return fRecord->VirtualType(); }
  TRef<QkURLRef> QkURL() const override;
  uint64_t GetObjectIdentifier() const override { return fRecord->GetObjectIdentifier(); }
  uint64_t GetParentObjectIdentifier() const override {
    return fRecord->GetParentObjectIdentifier();
  }
  TString ObjectIdentifier() const override { return fRecord->ObjectIdentifier(); }

 private:
  const TFSInfo::Ptr fRecord;
};

// That of a volume's root, or of a virtual volume's container. Null when there is none.
TFSInfo::Ptr RootRecordOf(const TFSInfo::Volume& volume);

// Makes the root records of volumes. The node graph derives from it and adds the rest.
class VolumeRootMaker : public IVolumeDelegate {
 public:
  int32_t MakeRoot(QkURLRef folder, IItemRecord::Ptr& root) override;
  IItemRecord::Ptr MakeRoot(FSInfoVirtualType type) override;

 protected:
  ~VolumeRootMaker() = default;
};
