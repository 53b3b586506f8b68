// A fixture for tests of the sidebar's containers, with a client that observes one of them.
#pragma once

#include "nodes/aliases/AliasTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sidebar/SidebarEntries.h"
#include "platform/lists/SharedFileList.h"

// Show picks the container under test, has the client observe it and keeps the shared list behind
// it, so it must run before the helpers that use fContainer, fList or fClient. Listed reads the
// list itself and Shown the container's entries, so that a test can tell a change of the list from
// its arrival in the sidebar.
class SidebarTest : public AliasTest {
 protected:
  void TearDown() override {
    fClient.reset();
    AliasTest::TearDown();
  }

  // Returns when the container shows its list.
  void Show(GlobalNode container) {
    fContainer = TGlobalNodes::Get(container);
    fClient.emplace().Observe(fContainer);
    Settle();
    fList = fContainer->GetFSInfo()->CopyXjSharedFileListRef();
    ASSERT_TRUE(fList);
    fClient->Take();
  }

  // Both with spaces between the names.
  std::string Listed() const {
    std::string names;
    // value() throws when the list cannot be read, so such a list fails the test and does not pass
    // for an empty one.
    const XjSharedFileListSnapshot snapshot = XjSharedFileListCopySnapshot(fList.get()).value();
    for (const auto& item : snapshot.items)
      Append(names, XjSharedFileListItemCopyDisplayName(item.get()));
    return names;
  }
  std::string Shown() const {
    std::string names;
    for (const TNodePtr& entry : CopySidebarEntries(*fContainer)) Append(names, entry->Name());
    return names;
  }
  testing::AssertionResult ComesToShow(const std::string& names) {
    fClient->WaitUntil([&] { return Shown() == names; });
    Settle();
    // The wait may end at a match that does not last, so the names are compared again once all has
    // settled.
    if (Shown() == names) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it shows " << Shown();
  }
  TNodePtr Entry(const std::string& name) const {
    for (const TNodePtr& entry : fContainer->CopyChildren()) {
      if (entry->Name() == Text(name)) return entry;
    }
    return {};
  }

  // Returns when the container has followed.
  TNodePtr Insert(const TNodePtr& target, uint32_t index = 1000, const PropertyMap& wishes = {}) {
    TNodePtr proxy;
    EXPECT_EQ(fContainer->CreateNewVirtualChildProxy(target, index, proxy,
                                                     std::make_shared<PropertyMap>(wishes)),
              kStatusOK);
    Sync(fContainer);
    Settle();
    return proxy;
  }

  TNodePtr fContainer;
  TRef<XjSharedFileListRef> fList;
  std::optional<NodeClient> fClient;

 private:
  static void Append(std::string& names, const TString& name) {
    // The space goes in only behind text that is already there: "x" and then "y" give "x y".
    names += (names.empty() ? "" : " ") + name.Str();
  }
};
