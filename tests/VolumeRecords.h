// Stands in for the folders above the volumes, for the time of a test: records of items, and the
// delegate that makes the roots.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"

// Supplies the item records and the delegate that volume code asks for, so a test needs no real
// parent folders. VolumeRecords installs itself as the global delegate, answers requests for roots
// with new TestItemRecord objects, and keeps the volumes whose reclaimable space is said to have
// changed. Tests steer the outcome through statusOfRoot and read changedVolumes.
class TestItemRecord final : public IItemRecord {
 public:
  explicit TestItemRecord(QkURLRef url) { fItem.Initialize(url, true, false); }
  explicit TestItemRecord(const std::string& path) { fItem.Initialize(path.c_str()); }
  // Leaves fItem uninitialized by any path or URL; only the type and the name are set.
  explicit TestItemRecord(FSInfoVirtualType type, TString name = {}) : fType(type), fName(name) {}

  FSInfoVirtualType VirtualType() const override { return fType; }
  TRef<QkURLRef> QkURL() const override { return fItem.URL(); }
  uint64_t GetObjectIdentifier() const override { return fItem.GetObjectIdentifier(); }
  uint64_t GetParentObjectIdentifier() const override { return 0; }
  TString ObjectIdentifier() const override { return fName; }

 private:
  TQkURLInfo fItem;
  const FSInfoVirtualType fType = FSInfoVirtualType::None;
  const TString fName;
};

class VolumeRecords final : public IVolumeDelegate {
 public:
  VolumeRecords() {
    TFSVolumeInfo::SetFullEnvironment();
    // The global holds a plain pointer to this object, and the destructor of any VolumeRecords
    // clears it. Have only one at a time, and let it outlive the calls that use the delegate.
    gVolumeDelegate = this;
  }
  ~VolumeRecords() { gVolumeDelegate = nullptr; }

  static TRef<ZvURL*> URL(const std::string& path) {
    return ZvURL::fileURL(ZvString::withFileName(path).get(), true);
  }
  static TFSVolumeInfo::Ptr VolumeAt(const std::string& path) {
    return TFSVolumeInfo::GetVolumeInfoFor(URL(path).get());
  }
  static IItemRecord::Ptr Item(const std::string& path) {
    return std::make_shared<TestItemRecord>(path);
  }

  // A test may replace this to make a root fail; 0 is the default for every folder.
  std::function<int32_t(QkURLRef)> statusOfRoot = [](QkURLRef) { return 0; };
  std::vector<ROSPVolumeID> changedVolumes;

 private:
  int32_t MakeRoot(QkURLRef folder, IItemRecord::Ptr& root) override {
    // The root is filled in before the status is asked for, so a caller gets a record even along
    // with an error status.
    root = std::make_shared<TestItemRecord>(folder);
    return statusOfRoot(folder);
  }
  IItemRecord::Ptr MakeRoot(FSInfoVirtualType type) override {
    return std::make_shared<TestItemRecord>(type);
  }
  // Keeps the order of the calls, and repeats too.
  void ReclaimableSpaceChanged(ROSPVolumeID volume) override { changedVolumes.push_back(volume); }
};
