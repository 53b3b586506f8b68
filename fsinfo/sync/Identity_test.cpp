/*
 * Checks how records are told apart and put in order: LessThan, Equal, SameIdentity and the text
 * of ObjectIdentifier. The fixture's helpers build records from accounts, libraries, devices,
 * domains, search hits and sidebar entries, often with one shared name so that only the identifier
 * can decide. Tests mostly make two records of one source and compare them, which shows that the
 * answer comes from the source and not from the record's address. ExpectOrder takes a list in its
 * expected order and tries every pair in both directions.
 */
#include <algorithm>
#include <vector>

#include "fsinfo/RecordTest.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "platform/lists/SharedFileList.h"
#include "platform/network/BrowserNode.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/MediaDevice.h"
#include "platform/sources/ProviderDomain.h"
#include "tests/HomeFolder.h"

namespace {

using Kind = FSInfoVirtualType;

class IdentityTest : public RecordTest {
 protected:
  // The helpers below pass raw pointers taken from temporaries. Those live until the end of the
  // full expression, so until the record is made and no longer.
  static TFSInfo::Ptr Make(auto... arguments) { return std::make_shared<TFSInfo>(arguments...); }

  static TFSInfo::Ptr Account(const std::string& identifier, Kind kind) {
    return Make(QXAccountDescriptor::with({.identifier = identifier}).get(), kind);
  }
  // These three have the same name whatever their identifier.
  static TFSInfo::Ptr Library(const std::string& identifier) {
    return Make(QXContainer::with({.identifier = identifier, .name = "m"}).get());
  }
  static TFSInfo::Ptr Device(const std::string& identifier) {
    return Make(DruvDevice::with({.identifier = identifier, .name = "m"}).get());
  }
  static TFSInfo::Ptr Domain(const std::string& identifier) {
    // A bare nullptr would be deduced as std::nullptr_t here; the cast gives the second argument
    // the pointer type that the constructor is chosen by.
    return Make(YBProviderDomain::with({.identifier = identifier, .name = "m"}).get(),
                static_cast<YBItem*>(nullptr));
  }
  static TFSInfo::Ptr Invitation(const TString& identifier) {
    return Make(TPwItemRecord::Make(RzSearchableItem::with(identifier, "app"_qk, nullptr).get()));
  }

  TRef<XjSharedFileListItemRef> Favourite(const TString& url) const {
    const TRef<XjSharedFileListRef> list = XjSharedFileListCreate(kXjSharedFileListFavoriteItems);
    return XjSharedFileListInsertItemURL(list.get(), kXjSharedFileListItemLast, "m"_qk,
                                         ZvURL::withString(url).get(), nullptr);
  }
  static TFSInfo::Ptr Entry(const TRef<XjSharedFileListItemRef>& item) {
    return Make(Kind::Places, item.get());
  }

  // Each sorts before all that follow it and after all others.
  static void ExpectOrder(const std::vector<TFSInfo::Ptr>& records) {
    // A record is also compared with itself, where a < b is false, so the order has to be strict.
    // The 15 records of the first test make 225 comparisons.
    for (size_t a = 0; a < records.size(); ++a) {
      for (size_t b = 0; b < records.size(); ++b)
        EXPECT_EQ(records[a]->LessThan(*records[b]), a < b) << a << " against " << b;
    }
  }

  const HomeFolder fHome;
};

TEST_F(IdentityTest, RecordsOfAllKindsHaveOneOrder) {
  std::vector entries = {Favourite("smb://one"), Favourite("smb://two")};
  // The list gives out the identifiers, so the test sorts by them first and expects the records to
  // follow, lowest first.
  std::ranges::sort(entries, {},
                    [](const auto& item) { return XjSharedFileListItemGetID(item.get()); });
  // Accounts go up by identifier, while libraries, devices and domains of one name go down, "b"
  // before "a". "B" before "a" among the files fits the order of their bytes, 0x42 before 0x61,
  // but not one that ignores case. The last account comes after all others although "a" is less
  // than "aa": its kind decides first.
  ExpectOrder({Entry(entries[0]), Entry(entries[1]), Account("aa", Kind::AllCloudLibraries),
               Account("b", Kind::AllCloudLibraries), Library("b"), Library("a"), Device("b"),
               Device("a"), FileRecord("B"), FileRecord("a"), FileRecord("z"),
               Make(Kind::ProviderDomain), Domain("b"), Domain("a"),
               Account("a", Kind::AllDataSeparatedCloudLibraries)});
}

TEST_F(IdentityTest, OfOneNameTheGreaterFileIdentifierComesFirst) {
  // Both files are called "file" and differ only in their folder, so the name cannot decide. The
  // disk hands out the numbers, hence the sort before the check.
  std::vector files = {FileRecord("a/file"), FileRecord("b/file")};
  std::ranges::sort(files, std::greater(), &TFSInfo::GetObjectIdentifier);
  ExpectOrder(files);
}

TEST_F(IdentityTest, ServersSortByTheirBrowsersNodes) {
  // Two nodes with equal descriptions are still two objects. The vector keeps them alive while the
  // records made from them are compared.
  std::vector nodes = {HqBrowserNode::make({.displayName = "m"_qk, .isServer = true}),
                       HqBrowserNode::make({.displayName = "m"_qk, .isServer = true})};
  // With equal names the address of the node is what remains to sort by, and that differs from run
  // to run.
  std::ranges::sort(nodes, {}, [](const auto& node) { return node.get(); });
  const auto server = [&](int index) { return Make(Kind::NetworkNearby, nodes[index].get()); };
  ExpectOrder({server(0), server(1)});
  EXPECT_TRUE(server(0)->Equal(*server(0)));
  EXPECT_FALSE(server(0)->SameIdentity(*server(1)));

  PropertySet changed;
  EXPECT_FALSE(server(0)->SynchronizeProperties(*server(0), changed));
  // Another node counts as a change although no code describes it, so a true result may come with
  // an empty set.
  EXPECT_TRUE(server(0)->SynchronizeProperties(*server(1), changed));
  EXPECT_TRUE(changed.empty());
}

TEST_F(IdentityTest, AReplacedFileKeepsItsIdentityButIsNotEqual) {
  // The comma operator makes the file before the listing looks for it.
  const TFSInfo::Ptr file = (File("item"), Listed("item"));
  EXPECT_TRUE(file->Equal(*Record("item")));
  // A hard link has the same volume and file number as the first name, so those numbers alone must
  // not make two records the same.
  std::filesystem::create_hard_link(Path("item"), Path("other name"));
  EXPECT_FALSE(file->Equal(*Record("other name")));
  EXPECT_FALSE(file->SameIdentity(*Record("other name")));

  // FileRecord puts a new file at the old path. Equal notices the exchange, while SameIdentity
  // accepts it because the place and the sort of item are unchanged.
  std::filesystem::remove(Path("item"));
  EXPECT_FALSE(file->Equal(*FileRecord("item")));
  EXPECT_TRUE(file->SameIdentity(*Record("item")));
  std::filesystem::remove(Path("item"));
  // A link or a folder at the same path is an item of another sort, so here the path is not enough
  // for SameIdentity either.
  EXPECT_FALSE(file->SameIdentity(*LinkRecord("item", "other name")));
  std::filesystem::remove(Path("item"));
  EXPECT_FALSE(file->SameIdentity(*FolderRecord("item")));
}

TEST_F(IdentityTest, VirtualRecordsAreKnownByWhatTheirSourceCallsThem) {
  const auto account = [](const std::string& name) {
    return Account(name, Kind::AllCloudLibraries);
  };
  const TFSInfo::Ptr file = FileRecord("m");
  // The plus turns the lambda into a function pointer. All four elements then have one type, as
  // the list needs, and can be compared with Device below.
  for (const auto make : {Library, Domain, Device, +account}) {
    EXPECT_TRUE(make("a")->SameIdentity(*make("a")));
    EXPECT_EQ(make("a")->Equal(*make("a")), make != Device);  // which has no URL
    // The second candidate is a file whose name is "m", the name that libraries, domains and
    // devices get here, so a match by name alone would fail the test.
    for (const TFSInfo::Ptr& other : {make("b"), file}) {
      EXPECT_FALSE(make("a")->SameIdentity(*other));
      EXPECT_FALSE(make("a")->Equal(*other));
    }
  }
  // One identifier under two kinds gives two different records.
  EXPECT_FALSE(account("a")->Equal(*Account("a", Kind::AllDataSeparatedCloudLibraries)));
  EXPECT_TRUE(Make(Kind::ProviderDomain)->Equal(*Make(Kind::ProviderDomain)));
  EXPECT_FALSE(Make(Kind::ProviderDomain)->Equal(*file));
  EXPECT_FALSE(Make(Kind::MediaDevice)->SameIdentity(*file));

  const auto favourite = Favourite("smb://one");
  EXPECT_TRUE(Entry(favourite)->Equal(*Entry(favourite)));
  // Both entries are labelled "m"; they differ in the list item behind them.
  EXPECT_FALSE(Entry(favourite)->SameIdentity(*Entry(Favourite("smb://two"))));
  EXPECT_FALSE(file->SameIdentity(*Entry(favourite)));
}

TEST_F(IdentityTest, HitsWithoutAFileAreNotAllTheSame) {
  // Each call makes a new searchable item, so equality has to come from the identifier "a" and not
  // from the object.
  EXPECT_TRUE(Invitation("a")->Equal(*Invitation("a")));
  EXPECT_TRUE(Invitation("a")->SameIdentity(*Invitation("a")));
  EXPECT_FALSE(Invitation("a")->Equal(*Invitation("b")));
  EXPECT_FALSE(Invitation("a")->SameIdentity(*Invitation("b")));
  // Hits go up by identifier, unlike the libraries and devices above.
  ExpectOrder({Invitation("a"), Invitation("b")});
}

TEST_F(IdentityTest, TheIdentityTextOfEachKind) {
  const TFSInfo::Ptr file = FileRecord("file");
  // The text is volume, dot, file number, both in decimal: volume 5 and file 77 would give "5.77".
  const QkFileIdentity identity = *QkURLGetFileIdentity(URL("file").get());
  EXPECT_EQ(file->ObjectIdentifier().Str(),
            std::to_string(identity.volume) + "." + std::to_string(identity.file));
  // The trash has no source that names it, so it ends at the same two numbers, and both are zero.
  EXPECT_EQ(Make(Kind::Trash)->ObjectIdentifier(), "0.0");
  EXPECT_EQ(Device("serial 1")->ObjectIdentifier(), "serial 1");
  // A domain's identifier is escaped, the slash to %2F and the space to %20, whereas the device's
  // space above stays as it is.
  EXPECT_EQ(Domain("com.example/a b")->ObjectIdentifier(), "com.example%2Fa%20b");
  EXPECT_EQ(Entry(Favourite("x-wayfen-Chorvia:serial"))->ObjectIdentifier(), "serial");

  // An entry with this mark but no bundle identifier still gives what follows its URL's scheme.
  // Once the bundle identifier is set, it takes precedence. Each check makes a new record from the
  // same list item.
  const auto provider = Favourite("x-wayfen-provider:domain");
  XjSharedFileListItemSetProperty(provider.get(), kXjSharedFileListItemIsBayline, kQkBooleanTrue);
  EXPECT_EQ(Entry(provider)->ObjectIdentifier(), "domain");
  XjSharedFileListItemSetProperty(provider.get(), kXjSharedFileListItemBundleID, "com.example"_qk);
  EXPECT_EQ(Entry(provider)->ObjectIdentifier(), "com.example");
}

}  // namespace
