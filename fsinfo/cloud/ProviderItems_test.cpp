/*
 * Checks what a record does with a provider item: whether it keeps it, which domain and name come
 * with it, and which permissions and sizes follow from it. Most tests make a record with Provided,
 * and those about synchronisation pass it through Refreshed to see what a new record takes over.
 * Domains come from the fixture's "box" or are described in the test, and detached roots are
 * registered through TDetachedSyncRoots::Sync before the record is made.
 */
#include "fsinfo/cloud/ProviderItems.h"

#include "fsinfo/cloud/CloudTest.h"
#include "fsinfo/providers/DetachedSyncRoots.h"
#include "tamsket/Permissions.h"
#include "tests/PlaceholderFile.h"

namespace {

class ProviderItems : public CloudTest {
 protected:
  // What a synchronisation makes of the record.
  TFSInfo::Ptr Refreshed(const TFSInfo::Ptr& older) const {
    // A new record for the same path, so what it knows of an item or a domain comes through
    // FetchProviderOf.
    const TFSInfo::Ptr fresh = Record(older->Path().Str());
    fresh->FetchProviderOf(*older);
    return fresh;
  }
};

TEST_F(ProviderItems, AreNotKeptWithoutProviders) {
  In(SourceMode::Legacy, [&] {
    EXPECT_FALSE(Provided(ItemAt("a"))->GetYBItem());
    // The item has a path, yet without providers no URL is given for it.
    EXPECT_FALSE(CopyURLForYBItem(YBItem::with(ItemAt("a")).get(), /*createPlaceholder=*/false));
  });
}

TEST_F(ProviderItems, AnOrdinaryItemIsCarriedOverWithoutADomain) {
  In(SourceMode::Providers, [&] {
    tamsket::Item item = ItemAt("a");
    item.decorations = {{"badge"}};
    const TFSInfo::Ptr fresh = Refreshed(Provided(item));
    EXPECT_EQ(fresh->GetYBItem()->value(), item);
    // SetYBItem looks up a domain only for roots and detached roots, so an ordinary item brings
    // none along.
    EXPECT_FALSE(fresh->GetYBProvider());
    EXPECT_EQ(ValueOf<TRef<QkArrayRef>>(fresh, prItemDecorations)->count(), 1u);
    fresh->SetYBItem(nullptr);
    EXPECT_FALSE(ValueOf<TRef<QkArrayRef>>(fresh, prItemDecorations));
  });
}

TEST_F(ProviderItems, ARootBearsItsDomainsNameAndIsDroppedWithoutOne) {
  In(SourceMode::Providers, [&] {
    const TFSInfo::Ptr root = Refreshed(Provided(RootItem()));
    EXPECT_EQ(root->DisplayName(), "My Box");
    EXPECT_EQ(root->GetYBProvider()->value(), Box());

    // A root of a domain that nobody knows. Setting it does not leave the earlier root item in
    // place but clears it.
    tamsket::Item stray = RootItem();
    stray.domain = "unknown";
    root->SetYBItem(YBItem::with(stray).get());
    EXPECT_FALSE(root->GetYBItem());
  });
}

TEST_F(ProviderItems, ARootWithoutADomainIsCarriedOverOnlyInsideOne) {
  In(SourceMode::Providers, [&] {
    const TemporaryFolder outside;
    for (const std::string& path : {Path(), outside.Path()}) {
      const TFSInfo::Ptr older = Record(path);
      // Stored directly, because SetYBItem would look up the domain as well. This gives a root
      // with an item and no domain, for which the new record must search by its own URL.
      older->Store(&CloudPart::item, YBItem::with(RootItem()));
      // The fixture's own folder lies in a domain and the temporary one does not, so only the
      // first keeps its item.
      EXPECT_EQ(bool(Refreshed(older)->GetYBItem()), path == Path());
    }
  });
}

TEST_F(ProviderItems, ADetachedRootKeepsItsNameAndItsItemWhileItIsOne) {
  In(SourceMode::Providers, [&] {
    tamsket::Domain domain = Box();
    // As a storage path of the domain, the folder counts as a detached root once Sync has been
    // told.
    domain.storagePaths.push_back(MakeFolder("Desktop"));
    TDetachedSyncRoots::Sync({YBProviderDomain::with(domain)});
    const TFSInfo::Ptr root = Refreshed(Provided(ItemAt("Desktop")));
    EXPECT_TRUE(root->GetYBItem() && root->GetYBProvider());
    // A root would be called "My Box" here.
    EXPECT_EQ(root->DisplayName(), "Desktop");

    // The older record is still marked as a detached root, but the mark is checked against the
    // registry again, and the item is dropped.
    TDetachedSyncRoots::Sync({});
    EXPECT_FALSE(Refreshed(root)->GetYBItem());
  });
}

TEST_F(ProviderItems, AFolderStaysWithADomainThatKeepsItsItemsWhileDisconnected) {
  In(SourceMode::Providers, [&] {
    // State 1 is the counterexample: the domain is there too, but is not carried over.
    for (const int state : {1, tamsket::Domain::kDisconnectedKeepingItems}) {
      const TFSInfo::Ptr older = FolderRecord("folder");
      older->UpdateBayline(YBProviderDomain::with({.disconnectionState = state}).get());
      EXPECT_EQ(bool(Refreshed(older)->GetYBProvider()), state != 1);
    }
  });
}

TEST_F(ProviderItems, ForbidWhatTheyAreNotEligibleOrCapableFor) {
  In(SourceMode::Providers, [&] {
    using Item = tamsket::Item;
    constexpr uint32_t kAdding =
        kPermissionAddFiles | kPermissionAddFolders | kPermissionAddFilesAndFolders;
    constexpr uint32_t kLooking = kPermissionBrowse | kPermissionListContent;
    const struct {
      // ofFolder repeats ofFile unless a case says otherwise, so only the cases where the two
      // differ name both.
      uint32_t lacksActions, lacksCapabilities, ofFile, ofFolder = ofFile;
    } cases[] = {
        {0, 0, 0},
        {Item::kImportHere, 0, kAdding, kAdding | kPermissionWriteData},
        {Item::kReparent | Item::kTrash, 0, kPermissionMove | kPermissionTrash},
        {Item::kCopy | Item::kUntrash, 0, kPermissionRead | kPermissionPutBack},
        {Item::kRename | Item::kTag, 0, kPermissionRename | kPermissionTag},
        {Item::kDelete | Item::kModifyFlags, 0, kPermissionDelete | kPermissionChangePermissions},
        {0, Item::kAllowsReading, kLooking | kPermissionRead, kLooking},
        {0, Item::kAllowsWriting, kAdding | kPermissionWriteData, 0},
    };
    // The folder has to exist for its record to be a container, on which the second expectation
    // depends.
    Folder("folder");
    for (const auto& one : cases) {
      const auto restrictionsOf = [&](Item item) {
        // The item is a copy, so each case starts from the full set and takes away only its own
        // bits.
        item.eligibleActions &= ~one.lacksActions;
        item.capabilities &= ~one.lacksCapabilities;
        return Provided(item)->YBItemPermissionRestrictions();
      };
      // The difference of the pointers is the index of the case, printed when the check fails.
      EXPECT_EQ(restrictionsOf(ItemAt("file")), one.ofFile) << &one - cases;
      EXPECT_EQ(restrictionsOf(ItemAt("folder")), one.ofFolder) << &one - cases;
    }
  });
}

TEST_F(ProviderItems, TellTheSizeOfWhatIsNotDownloaded) {
  In(SourceMode::Providers, [&] {
    const auto sizeOf = [&](const char* name, bool isHere, std::optional<int64_t> size) {
      tamsket::Item item =
          ItemAt(name, {.isDownloaded = isHere, .isRecursivelyDownloaded = isHere});
      item.size = size;
      return Provided(item)->GetLogicalSize();
    };
    // The file has 3 bytes and the provider says 70, so the answer shows whose size was taken.
    File("a", "abc");
    EXPECT_EQ(sizeOf("a", /*isHere=*/true, 70), 3);
    EXPECT_EQ(sizeOf("a", /*isHere=*/false, 70), 70);
    // The 3 bytes on the disk do not stand in for a size that the provider leaves out.
    EXPECT_EQ(sizeOf("a", /*isHere=*/false, std::nullopt), kSizeUnavailable);
    // An application is a folder too, but takes the provider's size like a file; the plain folder
    // below has none to give.
    MakeDataless(MakeFolder("Sketcher.app"));
    EXPECT_EQ(sizeOf("Sketcher.app", /*isHere=*/false, 70), 70);
    MakeDataless(MakeFolder("folder"));
    EXPECT_EQ(sizeOf("folder", /*isHere=*/false, 70), kSizeUnavailable);
  });
}

TEST_F(ProviderItems, AnItemWithoutAPlaceGetsOneOnRequest) {
  In(SourceMode::LegacyAndProviders, [&] {
    const tamsket::Item nowhere{.domain = "box", .identifier = "a"};
    fProviders->Add(nowhere);
    fProviders->pathsOnDemand.Put("a", Path("a"));
    WritePlaceholder(Path(), "a");
    const TRef<YBItem*> item = YBItem::with(nowhere);
    // The coordinated read runs out of time. The URL is given all the same, but no file has
    // appeared.
    fDrive->materializer.Set(OutlastTheLimit);
    EXPECT_TRUE(CopyURLForYBItem(item.get(), /*createPlaceholder=*/true));
    EXPECT_FALSE(Has("a"));

    fDrive->materializer.Set([](tamsket::Path path, bool, tamsket::Reply<tamsket::Done> reply) {
      std::ofstream(path) << "contents";
      reply(tamsket::Done());
      return nullptr;
    });
    // The item itself still has no path, so without leave to create one there is no URL, even
    // after the earlier request.
    EXPECT_FALSE(CopyURLForYBItem(item.get(), /*createPlaceholder=*/false));
    EXPECT_TRUE(
        QkEqual(CopyURLForYBItem(item.get(), /*createPlaceholder=*/true).get(), URL("a").get()));
    // The read inside the call has waited for the contents, so they are there as soon as it
    // returns.
    EXPECT_EQ(Read("a"), "contents");
  });
}

}  // namespace
