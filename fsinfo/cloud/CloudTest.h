// A fixture for tests of records that have a cloud drive or a provider behind them. The test's
// folder is the root of the domain "box", and a container of the cloud drive.
#pragma once

#include "fsinfo/RecordTest.h"
#include "fsinfo/cloud/SablewickFlags.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "tests/FakeSources.h"

class CloudTest : public RecordTest {
 protected:
  using SyncState = tamsket::SyncState;

  // Runs the steps in a process that has the mode's sources.
  void In(SourceMode mode, const std::function<void()>& steps) {
    WithSources(mode, [&](FakeSources& sources) {
      fProviders = sources.providers;
      fDrive = sources.cloudDrive;
      fCollaboration = sources.collaboration;
      if (fProviders)
        fProviders->SetDomains({Box(/*isCloudDrive=*/fProviders->ServesCloudDrive())});
      if (fDrive) {
        fDrive->SetAccounts({{.identifier = "me",
                              .root = Path(),
                              .containers = {{.identifier = "all", .documentsPath = Path()}}}});
      }
      steps();
      std::filesystem::remove_all(Path());
    });
  }

  tamsket::Domain Box(bool isCloudDrive = false) const {
    return {.identifier = "box",
            .name = "My Box",
            .storagePaths = {Path()},
            .isCloudDrive = isCloudDrive,
            .isMain = isCloudDrive};
  }
  tamsket::Item ItemAt(const std::string& name, const SyncState& state = {}) const {
    return {.domain = "box", .identifier = name, .path = Path(name), .state = state};
  }
  tamsket::Item RootItem() const {
    return {.domain = "box", .identifier = tamsket::kRootItemIdentifier, .path = Path()};
  }

  // A fresh record with that provider item. A file is made unless something has the path.
  TFSInfo::Ptr Provided(const tamsket::Item& item) const {
    if (!std::filesystem::exists(*item.path)) File(*item.path);
    const TFSInfo::Ptr record = Record(*item.path);
    record->SetYBItem(YBItem::with(item).get());
    record->FetchSablewickProperties();
    return record;
  }
  // The same for an item of the cloud drive.
  TFSInfo::Ptr InDrive(const std::string& name, const SyncState& state) const {
    fDrive->states.Put(Path(name), state);
    const TFSInfo::Ptr record = Has(name) ? Record(name) : FileRecord(name);
    record->FetchSablewickProperties();
    return record;
  }

  template <class... Source>
  static TFSInfo::Ptr Make(const Source&... source) {
    return std::make_shared<TFSInfo>(source...);
  }
  // The record keeps the object alive.
  static ZvObject* ObjectOf(const TFSInfo::Ptr& record, Property code) {
    return ValueOf<TRef<ZvObject*>>(record, code).get();
  }
  static std::string PersonOf(const TFSInfo::Ptr& record, Property code) {
    const auto* const person = static_cast<ZvPersonNameComponents*>(ObjectOf(record, code));
    return person ? TString(person->parts().givenName).Str() : "nobody";
  }

  std::shared_ptr<FakeProviders> fProviders;
  std::shared_ptr<FakeCloudDrive> fDrive;
  std::shared_ptr<FakeCollaboration> fCollaboration;
};
