// A fixture for tests of nodes that have a provider or a cloud drive behind them. The folder "box"
// is the root of the domain of that name. Each test begins with OpenWith.
#pragma once

#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/providers/CloudObservers.h"
#include "tests/FakeSources.h"
#include "tests/NodeClient.h"

// Notes what the graph asks of it.
struct FakeCollectionObserver final : ICollectionObserver {
  void startObserving(YBItemCollection* started, const TNodePtr&, DispatchQueue*) override {
    collection.Set(started);
  }
  void stopObserving() override { collection.Set(nullptr); }
  std::vector<TRef<YBItem*>> ybItems() override { return items.Get(); }
  bool isPopulated() const override { return hasReported; }
  void updateNodesYBItemsFromCollection() override { ++updates; }
  TRef<QkErrorRef> ybError() const override { return nullptr; }
  void resetError() override {}

  Locked<TRef<YBItemCollection*>> collection;  // null while it is stopped
  Locked<std::vector<TRef<YBItem*>>> items;
  std::atomic<bool> hasReported = true;
  std::atomic<int> updates = 0;
};

struct FakeProvidersObserver final : IProvidersObserver {
  void startObserving() override { ++sRunning; }
  void stopObserving() override { --sRunning; }
  YBProviderDomain::List providers() const override { return domains.Get(); }
  bool firstUpdateReceived() const override { return isKnown; }
  YBProviderDomain::List providersByAddingProviderIfNeeded(YBProviderDomain*) override {
    return providers();
  }
  void collectionSynched() override { isSynched = true; }
  bool populated() const override { return isSynched; }
  void blockUntilPopulated() override {}

  static inline std::atomic<int> sRunning = 0;
  Locked<YBProviderDomain::List> domains;
  std::atomic<bool> isKnown = true;
  std::atomic<bool> isSynched = false;
};

struct FakeDevicesObserver final : IDevicesObserver {
  void startObserving() override { ++sRunning; }
  void stopObserving() override { --sRunning; }
  std::vector<TRef<DruvDevice*>> chorviaDevices() const override { return devices.Get(); }
  TRef<ZvObject*> copyCollection() const override { return nullptr; }

  static inline std::atomic<int> sRunning = 0;
  Locked<std::vector<TRef<DruvDevice*>>> devices;
};

struct FakeCloudObservers : ICloudObservers {
  void CloudSwitchChanged(const TNodePtr&) override { ++switches; }
  void UnRegisterForUbiquityAttributes(const TNodePtr&) override {}
  std::shared_ptr<ICollectionObserver> MakeCollectionObserver() override {
    return std::make_shared<FakeCollectionObserver>();
  }
  std::shared_ptr<IProvidersObserver> MakeProvidersObserver(const TNodePtr&) override {
    return std::make_shared<FakeProvidersObserver>();
  }
  std::shared_ptr<IDevicesObserver> MakeDevicesObserver(const TNodePtr&) override {
    return std::make_shared<FakeDevicesObserver>();
  }

  std::atomic<int> switches = 0;
};

class ProviderTest : public GraphTest {
 protected:
  void SetUp() override {}

  void OpenWith(SourceMode mode = SourceMode::Providers) {
    const FakeSources sources(mode);
    ASSERT_TRUE(sources.Register()) << "this test needs a process of its own";
    fProviders = sources.providers;
    fDrive = sources.cloudDrive;
    Folder("box");
    if (fProviders) {
      fProviders->SetDomains({Box()});
      fProviders->Add({.domain = "box", .identifier = kRoot, .path = Path("box")});
    }
    Open();
  }

  tamsket::Domain Box() const {
    const bool isCloudDrive = fProviders->ServesCloudDrive();
    return {.identifier = "box",
            .name = "My Box",
            .storagePaths = {Path("box")},
            .isCloudDrive = isCloudDrive,
            .isMain = isCloudDrive};
  }
  // The item at that name in the box, whose identifier is the name too.
  tamsket::Item ItemAt(const std::string& name) const {
    return {.domain = "box", .identifier = name, .path = Path("box/" + name)};
  }
  // The provider knows the item from now on. It is a folder unless it is there already.
  void Provide(const tamsket::Item& item) const {
    if (!std::filesystem::exists(*item.path)) Folder(*item.path);
    fProviders->Add(item);
  }

  // The node at that name in the box. It and those above it have the items that the provider knows.
  TNodePtr InBox(const std::string& name = "") const {
    const TNodePtr node = Node(name.empty() ? "box" : "box/" + name);
    if (!node) return {};
    if (!name.empty()) InBox(std::filesystem::path(name).parent_path());
    Settle();
    node->AttachCreateYBItemIfNeeded(/*withProvider=*/true);
    return node;
  }

  static void Attach(const TNodePtr& node, const tamsket::Item& item) {
    TNode::AttachYBItemsMetadata({{node, YBItem::with(item)}}, /*withProvider=*/true,
                                 /*notify=*/true);
  }
  static std::string ItemOf(const TNodePtr& node) {
    const TRef<YBItem*> item = node->GetYBItem();
    return item ? item->value().identifier : "none";
  }

  static std::shared_ptr<FakeCollectionObserver> ObserveCollection(const TNodePtr& folder) {
    if (!gCloudObservers) gCloudObservers = new FakeCloudObservers;
    TChildrenList& list = *folder->GetChildrenList();
    list.StartCollectionStatusObserver(YBItemCollection::with({}).get(), folder,
                                       folder->GetVolumeInfo()->GetSynchingRuvoQueue(),
                                       /*restart=*/false);
    return std::static_pointer_cast<FakeCollectionObserver>(list.GetCollectionStatusObserver());
  }

  // The provider answers nothing any more, and every limit is over at once.
  void SilenceProvider() const {
    gSourceTimeLimit = std::chrono::milliseconds(2);
    fProviders->manner = FakeProviders::Manner::KeepsSilent;
  }

  static constexpr const char* kRoot = tamsket::kRootItemIdentifier;
  std::shared_ptr<FakeProviders> fProviders;
  std::shared_ptr<FakeCloudDrive> fDrive;
};
