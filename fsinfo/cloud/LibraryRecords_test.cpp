/*
 * Checks the names, visibility, dates, flags and URLs that records of cloud libraries get, and
 * those of the containers that list them. The helpers build a record from a described container or
 * account, and all tests but the last do so inside a chosen SourceMode. Legacy tests set up the
 * disk and fDrive, while those with providers use items of the "box" domain. Much of a record is
 * settled when it is made, so a test changes the surroundings first and then makes a new record.
 */
#include <utime.h>

#include "fsaccess/items/SpecialDates.h"
#include "fsinfo/cloud/CloudTest.h"
#include "platform/sources/CloudAccounts.h"

namespace {

using Kind = FSInfoVirtualType;

// Notes() is dated 1, while the tests date the folder 2 and the provider item 3, so the date in a
// record tells which source it came from.
class LibraryRecords : public CloudTest {
 protected:
  static constexpr time_t kReferenceDate = 978307200;  // absolute time 0
  // Turns seconds since the reference date into a system time: Time(1) is 978307201 in Unix
  // seconds, and a record reports it as 1.
  static tamsket::Time Time(time_t absolute) {
    return std::chrono::system_clock::from_time_t(kReferenceDate + absolute);
  }
  tamsket::Container Notes() const {
    return {
        .identifier = "n", .name = "Notes", .documentsPath = Path("notes"), .lastUpdate = Time(1)};
  }
  static TFSInfo::Ptr Of(const tamsket::Container& library) {
    return Make(QXContainer::with(library).get());
  }
  static TFSInfo::Ptr OfAccount(Kind kind, const char* organisation = "") {
    return Make(QXAccountDescriptor::with({"me", organisation}).get(), kind);
  }
};

TEST_F(LibraryRecords, ALibraryIsShownOnceUsedAndDatedByItsDocuments) {
  In(SourceMode::Legacy, [&] {
    tamsket::Container library = Notes();
    const TFSInfo::Ptr absent = Of(library);
    EXPECT_EQ(absent->Name(), "Notes");
    EXPECT_TRUE(absent->IsAppLibrary() && absent->IsAlias() && absent->Has(RecordFlag::kVisible));
    // The folder does not exist yet, so there is no creation date, and the modification date falls
    // back to the container's last update.
    EXPECT_EQ(absent->GetCreationDate(), kMissingDate);
    EXPECT_EQ(absent->GetModificationDate(), 1);

    // The two fields are the access and the modification time. They are set once the folder
    // exists, and to 2, so that its date cannot be mistaken for the container's 1.
    const utimbuf times{kReferenceDate + 2, kReferenceDate + 2};
    ASSERT_EQ(utime(MakeFolder("notes").c_str(), &times), 0);
    fDrive->states.Put(Path("notes"), {.isUploaded = false, .isUploading = true});
    library.isInInitialState = true;
    // Visibility is set in the constructor, so the changed container needs a second record.
    const TFSInfo::Ptr unused = Of(library);
    EXPECT_FALSE(unused->Has(RecordFlag::kVisible));
    EXPECT_EQ(unused->GetCreationDate(), Record("notes")->GetCreationDate());
    EXPECT_EQ(unused->GetModificationDate(), 2);
    // An upload under way is not also shown as waiting, although the item is not uploaded yet.
    EXPECT_EQ(unused->ComputeSablewickFlags(), kCloudUploading);
  });
}

TEST_F(LibraryRecords, OfAProvidersDriveHaveTheirItems) {
  In(SourceMode::ProvidersWithCloudDrive, [&] {
    // Without a provider item the date is missing; the container's own date of 1 does not step in
    // as it does in Legacy mode.
    EXPECT_EQ(Of(Notes())->GetModificationDate(), kMissingDate);
    // A library is a container, so it is the recursive download state that has to be false for the
    // flag below.
    tamsket::Item item = ItemAt("notes", {.isRecursivelyDownloaded = false});
    item.modified = Time(3);
    fProviders->Add(item);
    const TFSInfo::Ptr library = Of(Notes());
    EXPECT_EQ(library->GetModificationDate(), 3);
    EXPECT_EQ(library->GetSablewickFlags(), kCloudNotDownloaded);
  });
}

TEST_F(LibraryRecords, AProviderItemBecomesALibraryWhenItIsOnTheDisk) {
  In(SourceMode::ProvidersWithCloudDrive, [&] {
    tamsket::Item item = ItemAt("Documents");
    item.displayName = "Notes";
    item.size = 5;
    TFSInfo library;
    // Two failures with the same status: an item without a path, then one whose folder does not
    // exist yet. Neither makes the record virtual, and the same record can be initialized
    // afterwards.
    EXPECT_EQ(library.Initialize(YBItem::with({.domain = "box"}).get()), kStatusNotFound);
    EXPECT_EQ(library.Initialize(YBItem::with(item).get()), kStatusNotFound);
    EXPECT_FALSE(library.IsVirtual());

    Folder("Documents");
    ASSERT_EQ(library.Initialize(YBItem::with(item).get()), kStatusOK);
    EXPECT_EQ(library.VirtualType(), Kind::CloudLibrary);
    // The name comes from the item and not from the folder, which is called "Documents".
    EXPECT_EQ(library.DisplayName(), "Notes");
    EXPECT_TRUE(library.IsAlias() && library.Has(RecordFlag::kSizesKnown));
    EXPECT_EQ(library.GetYBItem()->value(), item);
  });
}

TEST_F(LibraryRecords, AnAccountNamesTheContainerOfItsLibraries) {
  In(SourceMode::Legacy, [&] {
    const TFSInfo::Ptr own = OfAccount(Kind::AllCloudLibraries);
    EXPECT_EQ(own->AccountIdentifier(), "me");
    EXPECT_EQ(own->ItemURL()->description(), "x-corvell-wayfen:ostrel");
    // The organisation's name is empty here, so the kind's own name shows.
    EXPECT_EQ(own->DisplayName(), "Ostrel app libraries");
    EXPECT_FALSE(own->ValidAppContainerYBCollection());

    const TFSInfo::Ptr managed = OfAccount(Kind::AllDataSeparatedCloudLibraries, "Acme");
    EXPECT_EQ(managed->QkURL()->description(), "x-corvell-wayfen:ostrel/me");
    EXPECT_EQ(managed->DisplayName(), "Acme");

    // This account brings no organisation name, so the name that comes with the kind stays.
    const TFSInfo::Ptr nobodys =
        Make(DataSeparatedOstrelAccount().get(), Kind::AllDataSeparatedCloudLibraries);
    EXPECT_EQ(nobodys->DisplayName(), "DataSeparated Ostrel app libraries");
  });
}

TEST_F(LibraryRecords, ACollectionOfLibrariesHoldsOnlyForItsAccount) {
  In(SourceMode::ProvidersWithCloudDrive, [&] {
    const TFSInfo::Ptr libraries = OfAccount(Kind::AllCloudLibraries);
    // In this mode the field holds the domain's ID and no longer the account's "me".
    EXPECT_EQ(libraries->AccountIdentifier(), "box");
    EXPECT_EQ(libraries->ValidAppContainerYBCollection()->value().domain, "box");
    // Replacing the identifier alone breaks the pair. The collection is still stored, and only the
    // checked getter refuses it.
    libraries->Store(&CloudPart::accountIdentifier, "earlier");
    EXPECT_FALSE(libraries->ValidAppContainerYBCollection());
    EXPECT_TRUE(libraries->AppContainerYBCollection());
  });
}

TEST_F(LibraryRecords, OnlyThoseInABackupTellWhereTheyLie) {
  const TRef<QkURLRef> descriptor = URL("descriptor");
  const TRef<QkURLRef> documents = URL("documents");
  for (const Kind kind : {Kind::CloudLibrariesInBackup, Kind::Places}) {
    // Both records are given the same URLs, so the null answers for Places come from the getters.
    const TFSInfo::Ptr record = Make(kind);
    record->SetCloudLibDescriptorURLs(descriptor.get(), documents.get());
    EXPECT_EQ(record->GetCloudLibDescriptorURL(), kind == Kind::Places ? nullptr : descriptor);
    EXPECT_EQ(record->GetMobileDocumentsURL(), kind == Kind::Places ? nullptr : documents);
  }
}

}  // namespace
