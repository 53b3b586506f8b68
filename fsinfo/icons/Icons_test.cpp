/*
 * Checks which icon a record answers with, with what status, and whether it calls that a change,
 * for files, folders, placeholders, search hits, virtual records and sidebar entries. Many tests
 * send requests through Ask and compare icon, status and change flag as one Answer. Others hold an
 * older record against a newer one and look at the properties reported as different. The order of
 * the steps matters, because a request may leave an icon in the record that the next request
 * finds; where a test needs an untouched record it makes a new one.
 */
#include "fsaccess/volumes/VolumeRegistry.h"
#include "fsinfo/icons/IconOptions.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/NWNode.h"
#include "fsinfo/metadata/MetadataTest.h"
#include "platform/icons/ItemIcons.h"
#include "platform/icons/VyIcon.h"
#include "platform/sources/ProviderItem.h"
#include "tamsket/PropertyCodes.h"
#include "tests/FakeSources.h"
#include "tests/PlaceholderFile.h"
#include "tests/SamplePictures.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

constexpr NodeRequestOptions kUnlessStored{0x2};  // cached only, but a final icon is an answer

// Everything CopyIconRef hands back, so that one EXPECT_EQ checks all three parts. The stream
// operator is there for the message of a failed expectation.
struct Answer {
  TRef<IconRef> icon;
  int32_t status = kStatusOK;
  bool changed = false;
  friend bool operator==(const Answer&, const Answer&) = default;
  friend std::ostream& operator<<(std::ostream& out, const Answer& answer) {
    return out << (answer.icon ? answer.icon->description() : "null") << " " << answer.status
               << (answer.changed ? " changed" : "");
  }
};

class IconsTest : public MetadataTest {
 protected:
  static Answer Ask(const TFSInfo::Ptr& record, NodeRequestOptions options = kNoOptions) {
    Answer answer;
    answer.status = record->CopyIconRef(options, answer.icon, answer.changed);
    return answer;
  }
  static Answer Same(const TRef<IconRef>& icon, int32_t status = kStatusOK) {
    return {icon, status, /*changed=*/false};
  }
  static Answer Changed(const TRef<IconRef>& icon, int32_t status = kStatusOK) {
    return {icon, status, /*changed=*/true};
  }
  // Also checks that the returned flag agrees with the set, which works because the set starts out
  // empty. The call is not neutral: older may take over the icon of newer, so repeating it can
  // give another result.
  static PropertySet Differences(const TFSInfo::Ptr& older, const TFSInfo::Ptr& newer) {
    PropertySet changed;
    const bool found = older->SynchronizeIcons(*newer, changed);
    EXPECT_EQ(found, !changed.empty());
    return changed;
  }
  static PropertySet ObjectDifferences(const TFSInfo::Ptr& older, const TFSInfo::Ptr& newer) {
    PropertySet changed;
    older->SynchronizeVyIconAndSymbol(*newer, changed);
    return changed;
  }
  static TFSInfo::Ptr Server(QkStringRef type) {
    const TRef<HqNodeRef> node =
        HqBrowserNode::make({.displayName = "server"_qk, .typeIdentifier = type, .isServer = true});
    return std::make_shared<TFSInfo>(FSInfoVirtualType::NetworkNearby, node.get());
  }
  // Writes the icon through a record of its own, so a record that the test already holds learns of
  // it only by reading. The function returns void because ASSERT_EQ requires that, and a failure
  // leaves only this helper, not the test.
  void GiveCat(const std::string& name) const {
    ASSERT_EQ(Record(name)->SetCustomIcon(fCat->familyData(), /*elevated=*/false), kStatusOK);
  }

  const IconRef fDocument = SystemIcon(kGenericDocumentIcon);
  const IconRef fFolder = SystemIcon(kGenericFolderIcon);
  const IconRef fPNG = IconOfTypeIdentifier("image/png"_qk);
  const TRef<IconRef> fCat = SampleIcon("cat");
};

TEST_F(IconsTest, TheGenericIconGoesByWhatTheRecordKnows) {
  const auto generic = [](const TFSInfo::Ptr& record, bool skipTypeInformation = false) {
    return record->CopyGenericIconRef(skipTypeInformation);
  };
  EXPECT_EQ(generic(FileRecord("a.png")), fPNG);
  EXPECT_EQ(generic(Record("a.png"), /*skipTypeInformation=*/true), fDocument);
  EXPECT_EQ(generic(FolderRecord("plain")), fFolder);
  // The part after the dot looks like an extension, so the type is asked for, but a folder that is
  // no package still gets the folder icon.
  EXPECT_EQ(generic(FolderRecord("version 1.2")), fFolder);
  EXPECT_EQ(generic(FolderRecord("Tool.app")), SystemIcon(kGenericApplicationIcon));
  EXPECT_EQ(generic(Record("/")), SystemIcon(kGenericFileServerIcon));  // nobody registered it
  // This lookup registers the volume, unlike the one behind CopyGenericIconRef. It has to come
  // after the expectation above, which needs the root unregistered.
  const TFSInfo::Volume registered = VolumeRegistry::GetVolumeInfoFor(URL("/").get());
  EXPECT_EQ(generic(Record("/")), SystemIcon(kGenericHardDiskIcon));
}

TEST_F(IconsTest, AnIconIsReadOnceAndThenKept) {
  // The name has no extension, so the PNG icon can only come from the contents.
  const TFSInfo::Ptr record = FileRecord("picture", SamplePNG(1));
  EXPECT_EQ(Ask(record), Changed(fPNG));
  // With the file gone, the answers below can only come from the record.
  std::filesystem::remove(At("picture"));
  EXPECT_EQ(Ask(record), Same(fPNG));
  EXPECT_EQ(Ask(record, kUnlessStored), Same(fPNG));
  // Unlike kUnlessStored, kOnlyWhatIsKnown gets kStatusPending even when the stored icon is final.
  EXPECT_EQ(Ask(record, kOnlyWhatIsKnown), Same(fPNG, kStatusPending));
}

TEST_F(IconsTest, ACachedOnlyRequestGetsAProvisionalIconThatTheNextOneReplaces) {
  File("a.png");
  GiveCat("a.png");
  const TFSInfo::Ptr record = Listed("a.png");
  // The custom icon is not read yet: the icon goes by the name and is stored as provisional, which
  // lets the next request replace it with the cat.
  EXPECT_EQ(Ask(record, kUnlessStored), Changed(fPNG, kStatusPending));
  EXPECT_EQ(Ask(record), Changed(fCat));
}

TEST_F(IconsTest, AProvisionalIconThatWasRightIsNoChange) {
  Folder("folder");
  const TFSInfo::Ptr record = Listed("folder");
  EXPECT_EQ(Ask(record, kUnlessStored), Changed(fFolder, kStatusPending));
  // The read confirms the provisional icon. Old and new are equivalent, so there is nothing to
  // redraw.
  EXPECT_EQ(Ask(record), Same(fFolder));
}

TEST_F(IconsTest, AQuickRequestStoresNothing) {
  File("a.png");
  GiveCat("a.png");
  const TFSInfo::Ptr record = Listed("a.png");
  // The cat is new to the caller but no change, since the record had no icon before and has none
  // stored now.
  EXPECT_EQ(Ask(record, kQuickIcon), Same(fCat));
  EXPECT_EQ(Ask(record, kQuickIcon | kUnlessStored), Same(fPNG, kStatusPending));
  EXPECT_EQ(record->CopyIconRef(), nullptr);
}

TEST_F(IconsTest, AFileThatIsBeingCopiedLooksLikeAnyDocument) {
  // This type is what makes the file count as one that is still being copied.
  ASSERT_EQ(FileRecord("a.png")->SetType("brok"_4cc), kStatusOK);
  const TFSInfo::Ptr record = Record("a.png");
  EXPECT_EQ(Ask(record), Changed(fDocument));
  // The document icon was only provisional, so it does not stand in the way of this request.
  EXPECT_EQ(Ask(record, kIconOfBusyItem), Changed(fPNG));

  // A new record is needed, as the first one now holds a final icon and would answer with that.
  const TFSInfo::Ptr withProgress = Record("a.png");
  withProgress->Set(RecordFlag::kShowsProgress);
  EXPECT_EQ(Ask(withProgress), Changed(fPNG));
}

TEST_F(IconsTest, AnItemThatIsGoneStillHasAnIcon) {
  File("a.png");
  // The record has to exist before the file is removed, and it must not have fetched anything that
  // could answer in place of the disk.
  const TFSInfo::Ptr record = NeverFetched("a.png");
  std::filesystem::remove(At("a.png"));
  const Answer answer = Ask(record);
  EXPECT_EQ(answer.status, kStatusNoItem);
  EXPECT_NE(answer.icon, nullptr);
  // The fallback stays provisional, so a later request tries the disk again.
  EXPECT_TRUE(record->Has(RecordFlag::kIconProvisional));
}

TEST_F(IconsTest, TheContentsOfADatalessFileAreNotRead) {
  File("picture", SamplePNG(1));
  MakeDataless(At("picture"));
  const TFSInfo::Ptr record = Record("picture");
  // Without this the expectations below would say nothing about dataless files. The name has no
  // extension, so a PNG icon would prove that the contents were read.
  ASSERT_TRUE(record->IsDataless());
  EXPECT_NE(Ask(record).icon, fPNG);
  EXPECT_NE(record->FetchVyIcon()->icon(), fPNG);
}

TEST_F(IconsTest, APlaceholderGoesByItsNameAndIsNeverPending) {
  WithSources(SourceMode::Legacy, [&](FakeSources&) {
    const TFSInfo::Ptr record = Record(WritePlaceholder(Path(), "a.png"));
    // The same request on an ordinary file gives kStatusPending. For a placeholder the status is
    // dropped, as its icon comes from the name and no later read would improve it.
    EXPECT_EQ(Ask(record, kUnlessStored), Changed(fPNG));
    EXPECT_EQ(Ask(record), Same(fPNG));
    EXPECT_EQ(record->FetchVyIcon()->icon(), fPNG);
    std::filesystem::remove_all(Path());
  });
}

TEST_F(IconsTest, AHitHasTheIconOfItsItemOrElseOfItsType) {
  File("a.png");
  GiveCat("a.png");
  EXPECT_EQ(Ask(Hit("a.png")), Changed(fCat));
  EXPECT_EQ(Hit("a.png")->FetchVyIcon()->icon(), fCat.get());
  // The missing URL gives kStatusBadFileName, which becomes kStatusOK for a hit. A quick request
  // stores nothing, hence no change.
  EXPECT_EQ(Ask(Hit("a.png"), kQuickIcon), Same(fPNG));  // it has no path yet
  Folder("version 1.2");
  EXPECT_EQ(Ask(Hit("version 1.2"), kUnlessStored), Changed(fFolder, kStatusPending));

  // The hit is made while the file still exists and is asked only after it has gone. It then falls
  // back on its type with kStatusOK, where a listed record would report kStatusNoItem.
  const TFSInfo::Ptr vanished = Hit("a.png");
  std::filesystem::remove(At("a.png"));
  EXPECT_EQ(Ask(vanished), Changed(fPNG));

  const auto invitation = std::make_shared<TFSInfo>(Invitation({{kPwItemFilename, "Plan"_qk}}));
  // This hit has no item on disk, so it gets the generic icon at once, and storing that is not
  // reported as a change.
  EXPECT_EQ(Ask(invitation), Same(fDocument));
  EXPECT_EQ(invitation->FetchVyIcon()->icon(), SystemIcon(kSearchIndexItemIcon));
}

TEST_F(IconsTest, AVirtualRecordKeepsTheIconThatItWasGiven) {
  const auto virtualFolder = [](IconRef icon) {
    return std::make_shared<TFSInfo>(FSInfoVirtualType::Folder, "name", icon,
                                     TCatalogInfo{.fIsContainer = true});
  };
  // Even kOnlyWhatIsKnown gets kStatusOK here, because a record without an item on disk has
  // nothing left to wait for.
  EXPECT_EQ(Ask(virtualFolder(fCat.get()), kOnlyWhatIsKnown), Same(fCat));
  EXPECT_EQ(Ask(virtualFolder(nullptr)), Same(fFolder));
  EXPECT_EQ(virtualFolder(fCat.get())->FetchVyIcon(), nullptr);
}

TEST_F(IconsTest, TheSidebarShowsTheIconOfTheServerOrOfTheListEntry) {
  const TFSInfo::Ptr server = Server("inode/directory"_qk);
  EXPECT_EQ(ValueOf<TRef<IconRef>>(server, prSidebarIconRef),
            QkIcon::withNames({"folder-symbolic", "folder"}));
  EXPECT_EQ(server->FetchXqSymbol()->name()->utf8(), "folder-symbolic");
  // The servers differ in type only, which shows in the icon of the node and in that of the
  // record.
  EXPECT_THAT(Differences(server, Server("image/png"_qk)),
              UnorderedElementsAre(prSidebarIconRef, prIconRef));

  const auto list = XjSharedFileListCreate(kXjSharedFileListFavoriteItems);
  const auto item =
      XjSharedFileListInsertItemURL(list.get(), nullptr, nullptr, URL().get(), nullptr);
  const auto entry = std::make_shared<TFSInfo>(FSInfoVirtualType::Places, item.get());
  const auto newer = std::make_shared<TFSInfo>(FSInfoVirtualType::Places, item.get());
  EXPECT_THAT(Differences(entry, newer), IsEmpty());
  // Only the newer record's entry gets the cat. Both records share the list's item, but each has
  // an entry object with an icon of its own.
  newer->GetFileListItem()->SetIconRef(fCat);
  EXPECT_EQ(ValueOf<TRef<IconRef>>(newer, prSidebarIconRef), fCat);
  EXPECT_THAT(Differences(entry, newer), ElementsAre(prSidebarIconRef));

  // A record with neither a node nor a list entry shows its ordinary icon in the sidebar.
  EXPECT_EQ(ValueOf<TRef<IconRef>>(FileRecord("a.png"), prSidebarIconRef), fPNG);
}

TEST_F(IconsTest, AFresherRecordIsComparedOnlyByWhatWasAskedFor) {
  // This record is never asked for an icon or symbol, so it must report no difference, even after
  // the folder gets a custom icon.
  const TFSInfo::Ptr unasked = FolderRecord("folder");
  const TFSInfo::Ptr asked = Record("folder");
  Ask(asked);
  asked->FetchXqSymbol();
  EXPECT_THAT(Differences(asked, Record("folder")), IsEmpty());
  EXPECT_THAT(ObjectDifferences(asked, Record("folder")), IsEmpty());

  GiveCat("folder");
  EXPECT_THAT(Differences(unasked, Record("folder")), IsEmpty());
  EXPECT_THAT(ObjectDifferences(unasked, Record("folder")), IsEmpty());
  EXPECT_THAT(ObjectDifferences(asked, Record("folder")), ElementsAre(prIconRef));
  EXPECT_THAT(ObjectDifferences(asked, FileRecord("a.png")),
              UnorderedElementsAre(prIconRef, prXqSymbol));
  // This comes after the comparisons above because it makes the record take over the newer icon,
  // as the next line checks.
  EXPECT_THAT(Differences(asked, Record("folder")), ElementsAre(prIconRef));
  EXPECT_EQ(asked->CopyIconRef(), fCat);
}

TEST_F(IconsTest, ACustomIconThatIsReadAgainIsNoChange) {
  Folder("folder");
  ASSERT_EQ(Put(Record("folder"), prIconRef, SampleIcon("held by the record alone")), kStatusOK);
  const TFSInfo::Ptr record = Record("folder");
  EXPECT_TRUE(Ask(record).icon->isCustom());
  record->FetchVyIcon();
  // Each record reads the custom icon for itself and may end up with a different object, so the
  // comparison has to go by equivalence and not by identity.
  EXPECT_THAT(Differences(record, Record("folder")), IsEmpty());
  EXPECT_THAT(ObjectDifferences(record, Record("folder")), IsEmpty());
}

TEST(ProviderIcons, AFolderThatMayNotBeReadWearsABadge) {
  WithSources(SourceMode::Providers, [](FakeSources&) {
    const TemporaryFolder folder;
    // Makes a new record for each set of capabilities, so nothing is carried over. EXPECT_EQ is
    // used since ASSERT_EQ cannot stand in a function that returns a value.
    const auto badges = [&folder](uint32_t capabilities) {
      TFSInfo record;
      EXPECT_EQ(record.Initialize(folder.Path().c_str()), kStatusOK);
      record.Store(&CloudPart::item, YBItem::with({.capabilities = capabilities}));
      return record.FetchVyIcon()->decorations()->count();
    };
    EXPECT_EQ(badges(tamsket::Item::kAllowsReading), 0u);
    EXPECT_EQ(badges(tamsket::Item::kAllowsWriting), 1u);
  });
}

}  // namespace
