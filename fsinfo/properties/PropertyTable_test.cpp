// Every property code, read and written on a file, a folder, a symlink and a virtual record.
#include "foundation/Cast.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordTest.h"
#include "platform/icons/Icon.h"

namespace {

// The values serve as indexes into Statuses, so their order is that of the four columns in Rows. A
// new subject needs another column in each list that is written out.
enum Subject { kFile, kFolder, kLink, kVirtual };
using Statuses = std::array<int32_t, 4>;  // by subject

// For properties that answer alike whatever the item is.
constexpr Statuses All(int32_t status) {
  return {status, status, status, status};
}
constexpr int32_t kOK = kStatusOK;
constexpr int32_t kGuess = kStatusNotFetched;
constexpr int32_t kDenied = kStatusAccessDenied;
constexpr int32_t kNoURL = kStatusNoItem;
constexpr int32_t kNone = kStatusNoProperty;

constexpr Statuses kReadOnly = All(kStatusReadOnlyProperty);
// For writes that need an item on disk: the virtual record has none and answers kStatusNoItem.
constexpr Statuses kOnDisk = {kOK, kOK, kOK, kNoURL};
constexpr Statuses kInAttributes = {kOK, kOK, kDenied, kNoURL};  // which symlinks do not take
constexpr Statuses kNotOnLinux = {kStatusNotSupported, kStatusNotSupported, kStatusNotSupported,
                                  kNoURL};

// What one property is expected to do. The defaults describe the commonest case, a property that
// reads well on all four subjects and refuses writes, so such a row needs just its code and type.
struct Row {
  Property code;
  const char* type;  // of the value that is read
  Statuses read = All(kOK);
  // True serves for read-only rows of any type, because ReadOnlyError refuses without looking at
  // the value.
  TPropertyValue value = TPropertyValue(true);
  Statuses written = kReadOnly;
  // A subject may be missing here although its write succeeds. The test then makes no claim about
  // what is read afterwards.
  std::set<Subject> keptBy = {};  // a fresh record of these reads what was written
};

// Built at run time, since some of the values are objects that must be created first. The groups
// follow those of the property table, which makes a forgotten row easier to spot.
std::vector<Row> Rows() {
  using Value = TPropertyValue;
  const Value yes(true);
  const TRef<QkFileSecurityRef> security = QkFileSecurity::make();
  // Octal, as for chmod: all rights for the owner, read and search for the group, none for others.
  security->mode = 0750;
  const TRef<ZvArray*> tags =
      ZvArray::with({as_zv(TQkURLInfo::CreateTagDictionary("Work"_qk, nullptr))});
  // prWayfenTagAttrsLabel takes a pair, the array of tags and then the label number, where
  // prWayfenTagAndAttrs takes the tags alone.
  const TRef<ZvArray*> tagsAndLabel = ZvArray::with({tags, ZvNumber::with(2)});

  // The columns are file, folder, symlink and virtual record. For prLogicalSize, {kOK, kGuess,
  // kOK, kGuess} says that the size of a file or a symlink is known at once, while a folder and
  // the virtual record give a guess.
  return {
      {prName, "ustr"},
      {prDisplayName, "ustr"},
      {prPath, "ustr"},
      {prObjectIdentifier, "ustr"},
      {prIsExtensionHidden, "bool", All(kOK), yes, All(kOK), {kFile}},
      {prCanSetExtensionHidden, "bool"},

      {prIsFolder, "bool"},
      {prIsAlias, "bool"},
      {prIsVolume, "bool"},
      {prIsPackage, "bool"},
      {prIsApplication, "bool"},
      {prIsSystemCompressed, "bool"},
      {prIsResumableCopyTarget, "bool"},
      {prIsVisible, "bool", All(kOK), Value(false), kInAttributes, {kFile, kFolder}},
      {prKindWithoutPlatform, "ustr"},
      {prTypeIdentifier, "ustr"},
      {prZbType, "zvob"},

      {prCreationDate,
       "qkat",
       All(kOK),
       Value(1e8),
       {kOK, kOK, kDenied, kStatusNoValue},
       {kFile, kFolder}},
      {prModificationDate, "qkat", All(kOK), Value(2e8), kOnDisk, {kFile, kFolder, kLink}},
      {prDateAdded, "qkat"},
      {prLastUsedDate, "qkat"},
      {prDataForkLogicalSize, "comp"},
      {prResourceForkLogicalSize, "comp"},
      {prDataForkPhysicalSize, "comp"},
      {prResourceForkPhysicalSize, "comp"},
      {prLogicalSize, "comp", {kOK, kGuess, kOK, kGuess}},
      {prPhysicalSize, "comp", {kOK, kGuess, kOK, kGuess}},
      {prDeepItemCount, "comp"},
      {prDeepVisibleItemCount, "comp"},
      {prChildCount, "comp"},

      {prOwner, "long", All(kOK), Value(int32_t{0}), {kDenied, kDenied, kDenied, kNoURL}},
      {prUserGroups, "long", All(kOK), Value(int32_t{4711}), {kDenied, kDenied, kDenied, kNoURL}},
      {prPermissions, "shor", All(kOK), Value(int16_t{0710}), kOnDisk, {kFile, kFolder}},
      {prUserAccess, "shor"},
      {prSecurityRef, "qksr", All(kOK), Value(security), kOnDisk},
      {prIsLocked, "bool", All(kOK), yes, kInAttributes, {kFile, kFolder}},
      {prIsSystemRestricted, "bool"},
      {prIsNoUnlink, "bool"},

      {prType, "type", All(kOK), Value(uint32_t{"TEXT"_4cc}), {kOK, kOK, kDenied, kOK}, {kFile}},
      {prCreator, "type", All(kOK), Value(uint32_t{"maks"_4cc}), {kOK, kOK, kDenied, kOK}, {kFile}},
      {prIsStationery, "bool", All(kOK), yes, kInAttributes, {kFile, kFolder}},
      {prWayfenFlags, "shor"},
      {prOldViewStyle, "shor"},
      {prOldLocation, "tpnt"},
      {prOldIconOrigin, "tpnt"},

      {prCapacity, "comp", {kGuess, kGuess, kGuess, kNone}},
      {prFreeSpace, "comp", {kGuess, kGuess, kGuess, kNone}},
      {prReclaimableSpace, "comp", {kGuess, kGuess, kGuess, kNone}},
      {prVolumeFormat, "shor", {kOK, kOK, kOK, kNone}},
      {prVolumeFormatString, "ustr", {kOK, kOK, kOK, kNone}},
      {prSystemBuildVersion, "ustr", {kOK, kOK, kOK, kNone}},
      {prIsAboutToUnmount, "bool", {kOK, kOK, kOK, kNone}},
      {prVolumeUUID, "ustr", {kOK, kOK, kOK, kNone}},
      {prIgnoreOwnership,
       "bool",
       {kOK, kOK, kOK, kNone},
       yes,
       {kStatusBadParameter, kStatusBadParameter, kStatusBadParameter, kOK}},

      {prIconRef,
       "icnr",
       All(kOK),
       Value(QkIcon::withNames({"in-no-theme"})),
       {kOK, kOK, kStatusBadParameter, kNoURL}},
      {prHasCustomIcon, "bool"},
      {prSidebarIconRef, "icnr"},
      {prVyIcon, "zvob"},
      {prXqSymbol, "zvob"},

      {prLabel, "shor", All(kOK), Value(int16_t{3}), kInAttributes, {kFile, kFolder}},
      {prWayfenTagAndAttrs, "qkay", All(kOK), Value(tags), {kOK, kOK, kNoURL, kNoURL}},
      {prWayfenTagAttrsLabel, "qkay", All(kOK), Value(tagsAndLabel), kInAttributes},
      {prTagIsDiscovered, "bool"},
      {prTagInstancesCount, "comp"},
      {prTagShowsInSidebar, "bool", All(kNone), yes, All(kOK)},

      {prShortVersion, "ustr", All(kStatusPending)},
      {prLongVersion, "ustr", All(kStatusPending)},
      {prSystemVersion, "ustr", All(kStatusPending)},
      {prCopyrightString, "ustr", All(kStatusPending)},
      {prAppCategories, "qkay", {kNone, kNone, kNone, kNoURL}, Value(tags), All(kNoURL)},
      {prDozewellIsDisabled, "bool", {kNone, kNone, kNone, kNoURL}, yes, kNotOnLinux},
      {prCanSetDozewellState, "bool", {kNone, kNone, kNone, kNoURL}},
      {prPrefersExternalGPU, "bool", All(kOK), yes, kNotOnLinux},
      {prCanSetPrefersExternalGPU, "bool"},
      {prIsApplicationManaged, "bool"},
      {prApplicationVarnholmPolicy, "shor"},
      {prHasScriptingTerminology, "bool"},

      {prItemGroupID, "shor", All(kNone)},
      {prPwSortIdentifier, "comp", All(kNone)},
      {prGenerationCount, "long", All(kNone)},

      {prHideInWayfenSidebar, "bool", All(kNone), yes, All(kOK)},
      {prLockedInSidebar, "bool", All(kNone), yes, All(kNoURL)},
      {prSidebarIndex, "long"},
      {prSFLItem, "zvob", All(kStatusNoValue)},
      {prIsPublishedFolder, "bool"},
      {prIsOstrelInSidebar, "bool"},
      {prIsDataSeparatedOstrelInSidebar, "bool"},
      {prIsOstrelLibraryInSidebar, "bool"},
      {prIsBaylineInSidebar, "bool"},
      {prIsDeviceBusy, "bool"},
      {prIsDeviceOperationCancellable, "bool"},

      {prIsFileShare, "bool", All(kNone)},
      {prIsScreenShare, "bool", All(kNone)},
      {prIsMountedSharepoint, "bool", All(kNone)},
      {prODSRequiresAsk, "bool", All(kNone)},
      {prSortingGroup, "long", All(kNone)},
      {prNetworkConnectionState, "long", All(kNone)},
      {prServerUserName, "ustr", All(kNone)},
      {prNetworkComment, "ustr", All(kNone)},
      {prContact, "zvob", All(kNone)},

      {prUbiquityStatus, "comp", {kGuess, kGuess, kGuess, kOK}},
      {prProviderDownloadedState, "bool"},
      {prIsUbiquityFault, "bool"},
      {prUbiquityTotalBytes, "comp", All(kNone)},
      {prUbiquityTransferredBytes, "comp", All(kNone)},
      {prOstrelContainer, "zvob", All(kNone)},
      {prOstrelSharePerson, "zvob"},
      {prOstrelSharePersonString, "ustr"},
      {prOstrelLastShareEditor, "zvob"},
      {prOstrelLastChangedByMe, "bool"},
      {prIsTopLevelSharedItem, "bool"},
      {prKwHighlight, "zvob"},
      {prKwHighlightID, "ustr", {kStatusPending, kStatusPending, kStatusPending, kOK}},
      {prOriginatorInfo, "zvob"},
      {prItemDecorations, "qkay"},
  };
}

// Runs the tests once for each subject. Read and Write each take their record from Fresh, so a
// value that is found again after a write has come through the item and not through a record the
// test held on to.
class PropertyTableTest : public RecordTest, public testing::WithParamInterface<Subject> {
 protected:
  // A new item for each row, so that no row sees what another has written.
  void MakeItem() {
    // The counter makes the names differ: a file is "1.txt", then "2.txt", a folder "1", then "2".
    // The file alone has an extension, which gives the property for hiding it something to act on.
    // The virtual record does not use the name.
    fName = std::to_string(++fCount) + (GetParam() == kFile ? ".txt" : "");
    if (GetParam() == kFile) File(fName, "text");
    if (GetParam() == kFolder) Folder(fName);
    // The link leads nowhere, so whatever is read for it has to come from the link itself.
    if (GetParam() == kLink) std::filesystem::create_symlink("nowhere", At(fName));
  }
  // A virtual record is made anew on each call and has no item behind it, so nothing written to
  // one can be seen in the next. No row lists kVirtual in keptBy for that reason.
  TFSInfo::Ptr Fresh() const {
    return GetParam() == kVirtual ? std::make_shared<TFSInfo>(FSInfoVirtualType::Computer)
                                  : Record(fName);
  }
  // The value passed in decides which types are accepted: an empty one takes what the property
  // has, while one that already holds a number makes prName answer kStatusWrongType.
  int32_t Read(Property code, TPropertyValue& value) const {
    TPropertyReference reference(&value);
    bool changed = false;
    return Fresh()->GetProperty(code, reference, fVolume, kNoOptions, changed);
  }
  // Takes the value as a copy, because the reference needs the address of something that is not
  // const and the rows are const.
  int32_t Write(Property code, TPropertyValue value) const {
    return Fresh()->SetProperty(code, TPropertyReference(&value), fVolume, kNoOptions);
  }

  // Null for the virtual record, which is why the volume properties are expected to answer kNone
  // in its column. GoogleTest sets the parameter before it constructs the fixture, so GetParam may
  // be used here.
  const TFSInfo::Volume fVolume =
      GetParam() == kVirtual ? nullptr : TFSVolumeInfo::GetVolumeInfoFor(URL().get());
  std::string fName;
  int fCount = 0;
};

// For each row this reads the value, checks its status and type, writes, checks that status, and
// reads again. The expectations do not stop the loop, so one run reports all rows that are wrong.
TEST_P(PropertyTableTest, EveryCodeIsReadAndWritten) {
  for (const Row& row : Rows()) {
    // Names the property in each failure, since the line number is the same for all rows.
    SCOPED_TRACE(TQkURLInfo::PropertyToString(row.code).Str());
    MakeItem();
    TPropertyValue before;
    const int32_t status = Read(row.code, before);
    EXPECT_EQ(status, row.read[GetParam()]);
    // Other statuses promise no value, so there is no type to check.
    if (status == kOK || status == kGuess) {
      const uint32_t type = PropertyDataTypeToOSType(before.DataType());
      // Takes the type code apart from the highest byte down: 0x6C6F6E67 gives 6C, 6F, 6E, 67,
      // which reads "long".
      EXPECT_EQ(std::string({char(type >> 24), char(type >> 16), char(type >> 8), char(type)}),
                row.type);
    }

    EXPECT_EQ(Write(row.code, row.value), row.written[GetParam()]);
    // Skips writes that succeed without being kept, such as prIsExtensionHidden on a folder. What
    // remains is either kept or refused.
    if (!row.keptBy.contains(GetParam()) && row.written[GetParam()] == kOK) continue;
    TPropertyValue after;
    Read(row.code, after);
    // A kept write must read back as the value written, a refused one must have left the old value
    // alone. Hiding a symlink through prIsVisible is denied, for example, so the value from before
    // is expected.
    EXPECT_EQ(after, row.keptBy.contains(GetParam()) ? row.value : before);
  }
}

// Both refusals are expected for all subjects, the virtual record included.
TEST_P(PropertyTableTest, ValuesOfAnotherTypeAndUnknownCodesAreRefused) {
  MakeItem();
  TPropertyValue number(int64_t{0});
  EXPECT_EQ(Read(prName, number), kStatusWrongType);
  EXPECT_EQ(Write(prIsLocked, TPropertyValue(TString("yes"))), kStatusWrongType);
  // prWayfenComment is a code that has no row in the table, so the lookup fails before the type of
  // the value could matter.
  EXPECT_EQ(Read(prWayfenComment, number), kStatusNoProperty);
  EXPECT_EQ(Write(prWayfenComment, number), kStatusNoProperty);
}

// The index of the parameter ends the name of each test, so a name that ends in /2 is the run for
// the symlink.
INSTANTIATE_TEST_SUITE_P(Each, PropertyTableTest, testing::Values(kFile, kFolder, kLink, kVirtual));

}  // namespace
