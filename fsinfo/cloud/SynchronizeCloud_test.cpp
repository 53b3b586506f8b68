#include "fsinfo/cloud/CloudTest.h"
#include "fsinfo/providers/DeviceOperations.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/Collaboration.h"
#include "tests/PlaceholderFile.h"

namespace {

class SynchronizeCloud : public CloudTest {
 protected:
  template <class Value>
  struct Case {
    std::function<void(Value&)> change;
    PropertySet expected;
  };

  static PropertySet Changes(const TFSInfo::Ptr& older, const TFSInfo::Ptr& newer) {
    PropertySet changed;
    older->SynchronizeCloud(*newer, changed);
    return changed;
  }
  // Compares the record of a value with that of each changed one.
  template <class Value>
  static void Check(const Value& value, const auto& recordOf, std::vector<Case<Value>> cases) {
    EXPECT_EQ(Changes(recordOf(value), recordOf(value)), PropertySet());
    for (const Case<Value>& one : cases) {
      Value changed = value;
      one.change(changed);
      EXPECT_EQ(Changes(recordOf(value), recordOf(changed)), one.expected) << &one - cases.data();
    }
  }
};

TEST_F(SynchronizeCloud, ProviderItems) {
  In(SourceMode::Providers, [&] {
    tamsket::Item item = ItemAt("a", {.download = {.failure = {{.code = EIO}}}});
    Check(item, [&](auto& value) { return Provided(value); },
          {
              {[](auto& it) { it.state.download.failure->code = EPERM; }, {prUbiquityStatus}},
              {[](auto& it) { it.state.upload.failure = {.code = EIO}; }, {prUbiquityStatus}},
              {[](auto& it) { it.state.isDownloaded = false; },
               {prUbiquityStatus, prProviderDownloadedState}},
              {[](auto& it) { it.identifier = "b"; }, {prObjectIdentifier}},
              {[&](auto& it) { it.path = Path("b"); }, {prObjectIdentifier}},
              {[](auto& it) { it.state.isTopLevelShare = true; }, {prIsTopLevelSharedItem}},
              {[](auto& it) { it.capabilities = 0; }, {prPermissions}},
              {[](auto& it) { it.isContainer = true; }, {prIconRef}},
              {[](auto& it) { it.decorations = {{"badge"}}; }, {prItemDecorations, prIconRef}},
              {[](auto& it) { it.decorations = {{.isSharing = true}}; },
               {prItemDecorations, prIconRef, prOstrelLastShareEditor, prOstrelSharePerson}},
          });
    item.state = {.role = tamsket::ShareRole::Participant, .owner = {{"Ada"}}};
    Check(item, [&](auto& value) { return Provided(value); },
          {{[](auto& it) { it.state.owner = {"Bob"}; }, {prOstrelSharePerson}}});
  });
}

TEST_F(SynchronizeCloud, AProviderItemThatComesOrGoes) {
  In(SourceMode::Providers, [&] {
    const TFSInfo::Ptr plain = FileRecord("a");
    tamsket::Item item = ItemAt("a");
    EXPECT_EQ(Changes(plain, Provided(item)),
              PropertySet({prUbiquityStatus, prOstrelLastShareEditor, prOstrelSharePerson}));
    item.state.isTopLevelShare = true;
    item.decorations = {{"badge"}};
    EXPECT_THAT(Changes(plain, Provided(item)),
                testing::IsSupersetOf({prIsTopLevelSharedItem, prItemDecorations, prIconRef}));
    EXPECT_THAT(Changes(Provided(item), plain),
                testing::IsSupersetOf({prObjectIdentifier, prIsTopLevelSharedItem, prIconRef}));
  });
}

TEST_F(SynchronizeCloud, OnlyTheFirstDifferenceOfADomainCounts) {
  In(SourceMode::None, [&] {
    Check(Box(), [](auto& value) { return Make(YBProviderDomain::with(value).get(), nullptr); },
          {
              {[](auto& it) { it.isHidden = !(it.isEnabled = false); },
               {prUbiquityStatus, prIsVisible, prIsFullyFormed}},
              {[](auto& it) { it.isHidden = it.needsAuthentication = true; },
               {prUbiquityStatus, prIsVisible}},
              {[](auto& it) { it.needsAuthentication = true; },
               {prUbiquityStatus, prIsVisible, prYBAuthenticated}},
              {[](auto& it) { it.disconnectionState = 2; },
               {prUbiquityStatus, prIsVisible, prPermissions, prNetworkConnectionState}},
              {[](auto& it) { it.isTransient = true; }, {prUbiquityStatus}},
          });
  });
}

TEST_F(SynchronizeCloud, Libraries) {
  In(SourceMode::Legacy, [&] {
    Check(tamsket::Container{.name = "Notes"},
          [](auto& value) { return Make(QXContainer::with(value).get()); },
          {
              {[](auto& it) { it.name = "Memos"; }, {prDisplayName}},
              {[&](auto& it) { it.documentsPath = Path(); }, {prAliasTargetChanged}},
              {[](auto& it) { it.hasPublicScope = false; }, {prIconRef}},
              {[](auto& it) { it.bundleIdentifiers = {"notes"}; }, {prIconRef}},
              {[](auto& it) { it.images = {"/icon.png"}; }, {prIconRef}},
              {[](auto& it) { it.lastUpdate = tamsket::Time(); }, {prModificationDate}},
          });
  });
}

TEST_F(SynchronizeCloud, ContentsThatComeOrGo) {
  In(SourceMode::Legacy, [&] {
    const TFSInfo::Ptr here = FileRecord("a");
    EXPECT_THAT(Changes(here, Record(WritePlaceholder(Path(), "a"))),
                testing::IsSupersetOf({prUbiquityStatus, prInlineProgress}));
    MakeDataless(Path("a"));
    EXPECT_EQ(Changes(here, Record("a")), PropertySet({prUbiquityStatus, prInlineProgress}));

    const TFSInfo::Ptr sized = InDrive("b", {});
    sized->Set(RecordFlag::kSizesKnown);
    EXPECT_EQ(Changes(sized, InDrive("b", {.isUploading = true})), PropertySet({prUbiquityStatus}));
    EXPECT_TRUE(sized->Has(RecordFlag::kSizesKnown));
    EXPECT_EQ(Changes(sized, InDrive("b", {.isDownloaded = false})),
              PropertySet({prUbiquityStatus, prProviderDownloadedState}));
    EXPECT_FALSE(sized->Has(RecordFlag::kSizesKnown));
  });
}

TEST_F(SynchronizeCloud, Devices) {
  const TRef<DruvDevice*> phone = DruvDevice::with({"phone", "Phone"});
  const TFSInfo::Ptr idle = Make(phone.get());
  EXPECT_TRUE(idle->IsContainer() && idle->IsAlias() && idle->Name() == "Phone");
  EXPECT_EQ(Changes(idle, Make(phone.get())), PropertySet());
  EXPECT_EQ(Changes(idle, Make(DruvDevice::with({"phone", "Renamed"}).get())),
            PropertySet({prName, prObjectIdentifier}));

  TDeviceOperations::AddOperation(phone.get(), /*cancellable=*/true, nullptr);
  const TFSInfo::Ptr busy = Make(phone.get());
  TDeviceOperations::RemoveOperation(phone.get());
  EXPECT_TRUE(ValueOf<bool>(busy, prIsDeviceBusy));
  EXPECT_EQ(Changes(idle, busy), PropertySet({prIsDeviceBusy, prIsDeviceOperationCancellable}));
}

TEST_F(SynchronizeCloud, HighlightsAndOriginators) {
  In(SourceMode::Legacy, [&] {
    fCollaboration->SetHighlights({{"plans"}});
    const TFSInfo::Ptr plain = FileRecord("a");
    const TFSInfo::Ptr highlighted = Record("a");
    highlighted->SetKwHighlight(YqCollaborationHighlight::with({"plans"}).get());
    EXPECT_EQ(Changes(plain, highlighted), PropertySet({prKwHighlight, prKwHighlightID}));

    const TFSInfo::Ptr received = Record("a");
    received->SetTemporaryOriginatorInfo(FyDocumentAttributes::with({}).get());
    EXPECT_EQ(Changes(received, received), PropertySet({prOriginatorInfo}));
    EXPECT_EQ(Changes(plain, received), PropertySet());
  });
}

}  // namespace
