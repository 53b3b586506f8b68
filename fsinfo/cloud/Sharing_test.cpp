#include "fsinfo/cloud/CloudTest.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "platform/items/MetadataAttributes.h"
#include "platform/metadata/MetadataKeys.h"
#include "platform/sources/Collaboration.h"

namespace {

using tamsket::ShareRole;

class Sharing : public CloudTest {
 protected:
  static SyncState Theirs() {
    return {.role = ShareRole::Participant,
            .isTopLevelShare = true,
            .isReadOnlyShare = true,
            .isModifiedSinceShared = true,
            .owner = {{"Olga"}},
            .creator = {{"Carl"}},
            .editor = {{"Edda"}}};
  }
  void SetMetadata(const std::string& name, QkStringRef key, ZvObject* value) {
    if (!Has(name)) File(name);
    ASSERT_EQ(
        _PwItemSetAttributesWithURL(URL(name).get(), ZvDictionary::with({{key, value}}).get()),
        kNoError);
  }
  TPwItemRecord::Ptr MetadataOf(const std::string& name) const {
    return TPwItemRecord::Make(Record(name)->GetPwItemRef().get());
  }

  // `share` gives a fresh record of an item in that state.
  static void CheckWhoShares(const std::function<TFSInfo::Ptr(const SyncState&)>& share) {
    SyncState state = Theirs();
    TFSInfo::Ptr record = share(state);
    EXPECT_EQ(PersonOf(record, prOstrelSharePerson), "Olga");
    EXPECT_EQ(PersonOf(record, prOstrelLastShareEditor), "Edda");
    EXPECT_TRUE(ValueOf<bool>(record, prIsTopLevelSharedItem));
    EXPECT_FALSE(ValueOf<bool>(record, prOstrelLastChangedByMe));
    EXPECT_TRUE(record->IsReadOnlyShare());

    // Inside a shared folder, an item belongs to who made it.
    state.isTopLevelShare = false;
    state.isReadOnlyShare = false;
    state.editor.reset();
    state.isLastModifiedByMe = true;
    record = share(state);
    EXPECT_EQ(PersonOf(record, prOstrelSharePerson), "Carl");
    EXPECT_EQ(PersonOf(record, prOstrelLastShareEditor), "nobody");
    EXPECT_FALSE(ValueOf<bool>(record, prIsTopLevelSharedItem));
    EXPECT_TRUE(ValueOf<bool>(record, prOstrelLastChangedByMe));
    EXPECT_FALSE(record->IsReadOnlyShare());

    EXPECT_EQ(PersonOf(share({.role = ShareRole::Owner}), prOstrelSharePerson), "nobody");
    EXPECT_EQ(PersonOf(share({.editor = {{"Edda"}}}), prOstrelLastShareEditor), "nobody");
  }
};

TEST_F(Sharing, TheCloudDriveTellsWhoShares) {
  In(SourceMode::Legacy, [&] { CheckWhoShares([&](auto& state) { return InDrive("a", state); }); });
}

TEST_F(Sharing, AProviderTellsTheSame) {
  In(SourceMode::ProvidersWithCloudDrive,
     [&] { CheckWhoShares([&](auto& state) { return Provided(ItemAt("a", state)); }); });
}

TEST_F(Sharing, TheUsersOwnShareIsNeverReadOnly) {
  In(SourceMode::Providers, [&] {
    EXPECT_FALSE(Provided(ItemAt("a", {.role = ShareRole::Owner, .isReadOnlyShare = true}))
                     ->IsReadOnlyShare());
  });
}

TEST_F(Sharing, ASearchKeepsPeopleBesideItsQuery) {
  const TRef<ZvPersonNameComponents*> ada = NameComponentsFrom({{"Ada"}});
  const TFSInfo::Ptr search = Make(FSInfoVirtualType::QueryHits);
  search->SetOstrelSharePerson(nullptr);
  EXPECT_FALSE(search->HasPart<QueryPart>() || search->HasPart<CloudPart>());
  search->SetOstrelSharePerson(ada.get());
  search->SetLastShareEditor(ada.get());
  search->SetOstrelSharePerson(nullptr);
  EXPECT_TRUE(search->HasPart<QueryPart>());
  EXPECT_EQ(PersonOf(search, prOstrelSharePerson), "nobody");
  EXPECT_EQ(PersonOf(search, prOstrelLastShareEditor), "Ada");
}

TEST_F(Sharing, PeopleAreEqualByEveryPartOfTheirNames) {
  const auto equal = [](std::optional<tamsket::Person> a, std::optional<tamsket::Person> b) {
    return TFSInfo::PersonEqual(NameComponentsFrom(a).get(), NameComponentsFrom(b).get());
  };
  EXPECT_TRUE(equal({{"Ada", "Ash"}}, {{"Ada", "Ash"}}));
  EXPECT_FALSE(equal({{"Ada"}}, {{.givenName = "Ada", .nickname = "A"}}));
  EXPECT_FALSE(equal({{"Ada"}}, std::nullopt));
  EXPECT_TRUE(equal(tamsket::Person(), std::nullopt));
}

TEST_F(Sharing, ASharedItemFindsTheHighlightOfItsCollaboration) {
  In(SourceMode::Legacy, [&] {
    SetMetadata("a", kPwItemCollaborationIdentifier, "plans"_qk);
    EXPECT_EQ(Get<TString>(InDrive("a", {}), prKwHighlightID).second, kStatusPending);
    EXPECT_EQ(ValueOf<TString>(Make(FSInfoVirtualType::Places), prKwHighlightID), "");

    const TFSInfo::Ptr record = InDrive("a", Theirs());
    EXPECT_EQ(ValueOf<TString>(record, prKwHighlightID), "plans");
    EXPECT_FALSE(record->IsAcceptedCollaboration());
    fCollaboration->SetHighlights({{"plans"}});
    EXPECT_TRUE(record->IsAcceptedCollaboration());
    EXPECT_EQ(VKGetHighlight(ValueOf<TRef<ZvObject*>>(record, prKwHighlight).get())->identifier,
              "plans");

    // An identifier that is no text counts as empty, once the record has a place for it.
    SetMetadata("a", kPwItemCollaborationIdentifier, kQkBooleanTrue);
    record->FetchSablewickProperties();
    EXPECT_EQ(ValueOf<TString>(record, prKwHighlightID), "");
    EXPECT_FALSE(record->IsAcceptedCollaboration());
  });
}

TEST_F(Sharing, AStoredHighlightHasItsAttributionsAndGoesWithTheSources) {
  In(SourceMode::Legacy, [&] {
    const TRef<YqCollaborationHighlight*> bare = YqCollaborationHighlight::with({"plans"});
    fCollaboration->SetHighlights({{"plans", {{"Ada"}}}});
    const TFSInfo::Ptr record = FileRecord("a");
    record->SetKwHighlight(bare.get());
    EXPECT_EQ(record->KwHighlight()->value().attributions.size(), 1u);
    EXPECT_EQ(ValueOf<TString>(record, prKwHighlightID), "plans");
    fCollaboration->SetHighlights({});
    record->SetKwHighlight(bare.get());
    EXPECT_FALSE(record->KwHighlight());
  });
}

TEST_F(Sharing, AHitAnswersFromItsMetadata) {
  In(SourceMode::Legacy, [&] {
    SetMetadata("a", kPwItemCollaborationIdentifier, "plans"_qk);
    SetMetadata("a", _kPwItemOwnerName, "Olga"_qk);
    const TPwItemRecord::Ptr metadata = MetadataOf("a");
    const TFSInfo::Ptr hit = Make(metadata);
    EXPECT_FALSE(hit->QueryHitInvitationID() || hit->KwHighlightID());

    metadata->SetAttributeValue(_kPwItemIsShared, kQkBooleanTrue);
    EXPECT_EQ(hit->QueryHitInvitationID(), TString("plans"));
    EXPECT_EQ(ValueOf<TString>(hit, prKwHighlightID), "plans");
    EXPECT_EQ(ValueOf<TString>(hit, prOstrelSharePersonString), "Olga");
    EXPECT_EQ(ValueOf<TString>(Record("a"), prOstrelSharePersonString), "");

    const TFSInfo::Ptr invitation =
        Make(TPwItemRecord::Make(RzSearchableItem::with("plans"_qk, nullptr, nullptr).get()));
    EXPECT_TRUE(invitation->IsCollaborationInvitation() && invitation->IsTopLevelSharedItem());
    EXPECT_FALSE(invitation->IsAcceptedCollaboration() || invitation->QueryHitInvitationID());
  });
}

}  // namespace
