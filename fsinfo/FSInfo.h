// TFSInfo, the file information record: what is known of one item, on a disk or virtual (a sidebar
// entry, a tag, a search hit, a server, a cloud library, a device).
//
// A record is a snapshot. It reads each value once, and setters change the item, not the record,
// unless their line says so. Whoever wants fresher values makes a new record and compares the two
// (SynchronizeProperties). Functions that return int32_t return a status, 0 for success; the others
// answer "no", nothing or their value for "unknown" when the record lacks what they need.
//
// Any thread may call, except for binding (`initialize` and `Initialize`), which is for a record
// that nobody else has yet. The members are defined by subject, in the files that the headings
// name.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "foundation/FileDescriptor.h"
#include "foundation/FourCharCode.h"
#include "foundation/OptionalErr.h"
#include "foundation/PropertyReference.h"
#include "fsaccess/volumes/VirtualType.h"
#include "fsaccess/volumes/VolumeID.h"
#include "fsaccess/walking/FSIterator.h"
#include "fsinfo/FSInfoOverflow.h"
#include "fsinfo/RecordFlags.h"
#include "fsinfo/RequestOptions.h"
#include "platform/files/WayfenInfo.h"
#include "platform/formats/ResourceFile.h"
#include "platform/items/ResourceValues.h"
#include "platform/objects/UnfairLock.h"
#include "tamsket/NodeAttributes.h"
#include "tamsket/Status.h"

class IHelper;
class INameSource;
class QXAccountDescriptor;
class RzSearchableItem;
class TFSVolumeInfo;
class TNWBrowser;
class TQkURLInfo;
class ZbType;
struct FolderEntry;
struct VolumeInfoRecord;
using HqNodeRef = class HqBrowserNode*;
using PwItemRef = class PwItem*;
using XjSharedFileListItemRef = class XjSharedFileListItem*;
using XjSharedFileListRef = class XjSharedFileList*;
using nw_endpoint_t = class OS_nw_endpoint*;

// Describes a virtual record that is made by name.
struct TCatalogInfo {
  bool fIsContainer = false;
  bool fIsVolumeRoot = false;
  bool fIsAlias = false;
  bool fIsVisible = true;  // for the node; every such record starts visible
};

using PropertySet = std::set<Property>;

class TFSInfo {
 public:
  using Ptr = std::shared_ptr<TFSInfo>;
  using Volume = std::shared_ptr<TFSVolumeInfo>;

  // -- Making records of real items (FSInfo.cpp)

  TFSInfo() = default;
  TFSInfo(const TFSInfo& other);  // without its open file
  TFSInfo& operator=(const TFSInfo&) = delete;
  // A record that is never fetched, of an entry that a directory read gave. `folder` is the URL of
  // the parent's path. With a file reference to the parent, the record gets one too.
  TFSInfo(QkURLRef folder, const FolderEntry& entry, QkURLRef folderReference = nullptr);

  // With a file reference the record follows its item when that moves. It costs a call to the disk
  // and some 200 bytes.
  enum class Reference { kAsGiven, kMake };
  // Binds the record to an item and fetches. -43 also for a socket, a pipe or a device.
  int32_t initialize(QkURLRef url, XjProperties properties, Reference reference = Reference::kMake);
  void initializeWithoutFetching(QkURLRef url, Reference reference = Reference::kMake);
  int32_t Initialize(const TFSInfo* parent, const TString& name);
  int32_t Initialize(const char* path);

  Ptr CopyFSInfo() const;

  // -- Making virtual records (VirtualRecords.cpp; the other sources have theirs below)

  TFSInfo(FSInfoVirtualType kind, const TString& name, IconRef icon, const TCatalogInfo& catalog);
  explicit TFSInfo(FSInfoVirtualType kind);  // the container of that kind
  TFSInfo(FSInfoVirtualType kind, const TString& name, IconRef icon,
          std::shared_ptr<INodeQuery> query);
  TFSInfo(const TString& tag, uint32_t count, int16_t label);

  // -- State

  FSInfoVirtualType VirtualType() const { return fVirtualType; }
  bool IsVirtual() const { return fVirtualType != FSInfoVirtualType::None; }
  bool IsQueryHit() const { return fVirtualType == FSInfoVirtualType::QueryHit; }
  bool IsTag() const { return fVirtualType == FSInfoVirtualType::Tag; }

  RecordFlags Flags() const { return RecordFlags(fFlags.load()); }
  bool Has(RecordFlag flag) const { return Flags().Has(flag); }
  bool Set(RecordFlags flags, bool value = true) const;  // whether any of them was set before

  // A field of the overflow or of one of its parts: Stored(&CloudPart::item). Without that part,
  // the value that the field has in a fresh one.
  template <class P, class T>
  T Stored(T P::*field) const;
  // Makes the overflow and the part, unless the value is that of a fresh one. False when the record
  // has no such part afterwards.
  template <class P, class T>
  bool Store(T P::*field, std::type_identity_t<T> value) const;
  template <class P>
  bool HasPart() const;

  bool IsContainer() const { return Has(RecordFlag::kContainer); }
  bool IsPackage() const { return Has(RecordFlag::kPackage); }
  bool IsApplication() const { return Has(RecordFlag::kApplication); }
  bool IsSymlink() const { return Has(RecordFlag::kSymlink); }
  bool IsVolumeRoot() const { return Has(RecordFlag::kVolumeRoot); }
  bool IsAlias() const;
  bool IsLocked() const;
  bool IsTagChild() const { return IsTag() && !IsContainer(); }

  std::shared_ptr<INodeQuery> GetNodeQuery() const { return Stored(&QueryPart::query); }
  void SetNodeQuery(std::shared_ptr<INodeQuery> query) { Store(&QueryPart::query, query); }

  // -- Fetching (Fetch.cpp)

  // Reads the item's name, flags, type and creator. A second call with launch properties does
  // nothing.
  int32_t FetchProperties(bool withXjProperties) const;
  void FetchEnumeratorProperties() const;
  void SetOperationFractionCompleted(double fraction) const;

  static QkArrayRef IterationInfoPropertyKeys();
  static QkArrayRef XjPropertyKeys();
  static QkArrayRef IterationFullSetOfPropertyKeys();

  // -- Properties by code (properties/PropertyTable.cpp)

  // -8086 says that the value is there but provisional. `changed` is set by the getters that
  // compare a fresh value with the one that the record had.
  int32_t GetProperty(Property code, TPropertyReference& value, const Volume& volume,
                      NodeRequestOptions options, bool& changed) const;
  int32_t SetProperty(Property code, const TPropertyReference& value, const Volume& volume,
                      NodeRequestOptions options);

  // -- Names (FSInfo.cpp). The setters change only the record.

  TString Name() const;
  TString DisplayName() const;  // the name when there is no other
  TString LogicalName() const;  // of the item that a placeholder stands for, else the name
  bool HasExtension() const;
  void SetItemName(TString name) const;  // "?" for an empty one
  void SetDisplayName(TString name) const;

  // -- URLs, paths, parents and volumes (Paths.cpp)

  TRef<QkURLRef> ItemURL() const;  // keeps the values that were read; may be a file reference
  TRef<QkURLRef> QkURL() const;    // of its path
  TRef<QkURLRef> MakeURL() const;  // also for a hit that has none yet, and for a provider's domain
  // A new file reference. Null when another item has taken the place of the record's.
  TRef<QkURLRef> CreateQkURLRef() const;
  TRef<QkURLRef> CopyParentPathURL() const;
  std::shared_ptr<TQkURLInfo> GetNewFilePathQkURLInfo() const;
  // The item's folder has another path now. The record keeps its values, and no disk is asked.
  void FollowFolderTo(QkURLRef folder) const;

  wstd::optional_err<TString, int> GetPath() const;
  TString Path() const { return GetPath().value; }
  TString InitializeAndGetPath() const;  // also of a hit
  int32_t CopyPathToCBuffer(char* buffer, size_t size) const;
  TString QkURLStaleCachedPath() const;
  std::string dCPath() const;  // names the item for the observers of providers
  bool FileSystemObjectExists() const { return !Path().IsEmpty(); }

  int32_t GetParent(Ptr& parent) const;  // 0 and null for the root of a volume
  uint64_t GetParentObjectIdentifier() const;
  bool IsInPackage() const;
  bool IsRootItem() const;  // it lies in the root of its volume
  static int32_t FindFolder(int16_t domain, uint32_t folderType, bool create, Ptr& folder);

  int32_t CopyBookmarkDataTo(TRef<QkDataRef>& data) const;
  TRef<QkDataRef> CopyBookmarkData() const;

  int16_t GetVRefNum() const;
  ROSPVolumeID GetVolumeID() const;
  TString VolumeUUID() const;
  int32_t GetVolumeInfoRecord(VolumeInfoRecord& record) const;
  bool IsLocalVolume() const;
  bool IsBootVolume() const;
  bool IsOnSystemVolume() const;
  Ptr GetWritableDataVolumeMountpointInfo() const;
  static int16_t GetHomeVRefNum();

  // -- Values of the item's URL (ItemValues.cpp)

  // Nothing when the item does not tell the value.
  std::optional<_QkURLFilePropertyValues> ReadValue(ResourceValue value) const;
  uint64_t GetObjectIdentifier() const;  // 0 when unknown, as is the next
  uint64_t GetVolumeIdentifier() const;
  bool IsDataless() const;
  bool IsDatalessNow() const;  // asks the disk

  int32_t SetProperty(QkStringRef key, QkTypeRef value) const;
  int32_t SetTimeProperty(QkStringRef key, QkAbsoluteTime time) const;

  // -- The legacy information. WayfenUpdate.h writes it. (properties/LegacyInformation.cpp)

  uint32_t GetType() const { return IsTag() ? 0 : Stored(&TFSInfoOverflow::type); }
  uint32_t GetCreator() const { return IsTag() ? 0 : Stored(&TFSInfoOverflow::creator); }
  int32_t SetType(uint32_t type);  // these two change the record too
  int32_t SetCreator(uint32_t creator);

  WayfenInfo GetWayfenInfo() const;  // zeros when there is none
  uint16_t GetWayfenFlags() const { return WayfenFlags(GetWayfenInfo()); }
  bool IsStationery() const { return GetWayfenFlags() & kWayfenIsStationery; }
  bool HasBeenInited() const;
  int16_t GetOldViewStyle() const;
  Point GetOldLocation() const;
  Point GetOldIconOrigin() const;

  // -- Dates, sizes and counts (properties/DatesAndSizes.cpp)

  QkAbsoluteTime GetCreationDate() const;
  QkAbsoluteTime GetModificationDate() const;
  QkAbsoluteTime GetDateAddedDate() const;

  int64_t GetDataLogicalSize() const;
  int64_t GetDataPhysicalSize() const;
  int64_t GetResourceLogicalSize() const;
  int64_t GetResourcePhysicalSize() const;
  int64_t GetLogicalSize() const;
  int64_t GetPhysicalSize() const;
  int64_t GetDeepLogicalSize() const;
  int64_t GetFlatItemCount(bool visibleOnly) const;  // reads the folder

  std::optional<TFolderSizeRecord> FolderStats() const;  // only while they are final
  std::optional<TFolderSizeRecord> TakeFolderSizeRecord();
  void SetFolderSizeRecord(std::optional<TFolderSizeRecord> record);

  // -- Owners, rights and restrictions (properties/Access.cpp)

  TRef<QkFileSecurityRef> CopyPermissions() const;  // the caller may change it
  uint32_t GetOwner() const;
  uint32_t GetUserGroups() const;
  uint16_t GetMode() const;
  uint16_t GetUserAccess() const;
  int32_t SetOwner(uint32_t owner);
  int32_t SetUserGroups(uint32_t group);
  int32_t SetModeDetails(uint16_t mode);

  static uint32_t GetUserID();
  static bool UserIsRoot() { return GetUserID() == 0; }
  bool UserIsOwner() const { return GetUserID() == GetOwner(); }
  bool UserCanChangeLock() const;
  bool IsDropBox() const;
  bool IsIgnoreOwnership() const;

  // Whether the flags kExtendedAccessFlags hold without asking the disk.
  bool HasExtendedUserAccess() const;
  bool SetExtendedUserAccess() const;  // asks; whether any of them changed

  bool IsSystemRestricted() const;
  bool IsSystemRestrictionEffective() const;
  bool IsNoUnlink() const;
  bool IsNoUnlinkEffective() const;

  // -- Questions about the item (properties/Attributes.cpp)

  NodeAttributes InfoIs(NodeAttributes questions) const;  // those whose answer is yes
  bool LowLevelIsLockFile() const;                        // a copy is writing it
  bool IsTrash() const;
  bool IsFramework() const;
  bool IsEjectable(const Volume& volume) const;
  bool IsUnmountableVolume() const;
  int32_t SetIsInvisible(bool invisible);
  int32_t SetIsIncomplete(bool incomplete);
  void ResetContainerIncompleteState();

  // -- Types, kinds and versions (types/)

  int32_t GetZbType(TRef<ZbType*>& type, NodeRequestOptions options) const;
  TRef<ZbType*> GetZbType() const;  // the stored one
  bool SetZbType(ZbType* type, bool provisional) const;
  TRef<ZbType*> ApproximateZbType() const;
  bool RefreshZbTypeProperty(QkStringRef key) const;
  bool IsFontFile() const;

  int32_t GetKindWithoutPlatform(TString& kind, NodeRequestOptions options) const;
  bool KindWithoutPlatformFetched() const;
  TString LocalizedTypeDescription() const;  // the stored kind
  bool SetLocalizedTypeDescription(const TString& kind, bool provisional) const;

  int32_t GetShortVersion(TString& version, NodeRequestOptions options) const;
  int32_t GetLongVersion(TString& version, NodeRequestOptions options) const;
  int32_t GetSystemVersion(TString& version, NodeRequestOptions options) const;
  int32_t GetCopyrightString(TString& text, NodeRequestOptions options) const;
  int32_t FetchVersionMetaData(NodeRequestOptions options) const;
  bool SynchronizeVersions(const TFSInfo& newer, PropertySet& changed);
  void SynchronizeVersionsForce(const TFSInfo& newer, PropertySet& changed);

  // -- Applications (types/Applications.cpp)

  int32_t FetchAppCategories() const;
  TRef<QkArrayRef> CopyAppCategories() const { return Stored(&TFSInfoOverflow::appCategories); }
  int32_t SetAppCategories(QkArrayRef categories);
  bool SynchronizeAppCategories(const TFSInfo& newer, PropertySet& changed);
  bool CanSetPrefersExternalGPU() const;
  std::vector<TString> RegionRestrictions() const;
  bool IsRestricted(const TString& region) const;
  int8_t ApplicationHvlPolicy() const;  // -1 while it was not fetched
  int8_t FetchApplicationHvlPolicy() const;
  // The stored one. The first call says -8086 when there is none, and stores 0.
  int32_t GetApplicationHvlPolicy(int8_t& policy) const;
  bool IsBusyApplication() const;
  void XjRegister() const;
  void XjUnregister() const;
  void SynchronizeRivenset(const TFSInfo& newer, PropertySet& changed) const;

  // -- Icons (icons/)

  TRef<IconRef> CopyIconRef() const;  // the stored one
  // Gives an icon whatever the status. icons/IconOptions.h has the options.
  int32_t CopyIconRef(NodeRequestOptions options, TRef<IconRef>& icon, bool& changed) const;
  // A provisional icon replaces none. Tells whether the stored one changed.
  bool SetIconRef(IconRef icon, bool provisional) const;
  TRef<IconRef> CopyGenericIconRef(bool skipTypeInformation) const;
  TRef<IconRef> CopyIconRefFromTypeInfo() const;
  // Icons that show the same picture are one object.
  static bool IconRefAreEquivalent(IconRef a, IconRef b) { return a == b; }
  bool SynchronizeIcons(const TFSInfo& newer, PropertySet& changed);

  TRef<VyIcon*> GetVyIcon() const;  // the stored one
  void SetVyIcon(VyIcon* icon) const;
  TRef<VyIcon*> FetchVyIcon() const;
  TRef<XqSymbol*> FetchXqSymbol() const;
  void FetchXqSymbolForSidebar() const;
  void SynchronizeVyIconAndSymbol(const TFSInfo& newer, PropertySet& changed) const;

  bool HasCustomIcon() const;
  // Null removes it. A failure leaves the old icon.
  int32_t SetCustomIcon(TRef<QkDataRef> family, bool elevated);
  // An icon of the theme is kept by its names alone where its pictures do not fit.
  int32_t SetCustomIcon(const QkIcon& icon, bool elevated);

  // -- Metadata, search hits and last use (metadata/)

  explicit TFSInfo(std::shared_ptr<TPwItemRecord> hit);
  void InitializeIfQueryHit() const;  // gives a hit its URLs, and fetches

  std::shared_ptr<TPwItemRecord> MetadataRecord() const {
    return Stored(&TFSInfoOverflow::metadata);
  }
  std::shared_ptr<TPwItemRecord> MetadataOfHit() const {  // null for every other record
    return IsQueryHit() ? MetadataRecord() : nullptr;
  }
  TRef<PwItemRef> CachedPwItem() const;
  TRef<PwItemRef> GetPwItemRef() const;  // attaches one when there is none
  void SetPwItemRef(PwItemRef item) const;
  TRef<RzSearchableItem*> RzItem() const;
  void FetchMetadataOf(const TFSInfo& older) const;  // the attributes that the older record had
  void SynchronizeQueryProperties(const TFSInfo& newer, PropertySet& changed) const;

  // As the functions of PwItemRecord.h. -8051 for a record that can have no metadata item.
  wstd::optional_err<TRef<ZvObject*>, int> CopyPwAttribute(const TString& name,
                                                           NodeRequestOptions options) const;
  wstd::optional_err<TRef<QkDictionaryRef>, int> CopyPwAttributes(QkArrayRef names,
                                                                  NodeRequestOptions options) const;
  wstd::optional_err<TRef<QkArrayRef>, int> CopyPwAttributesAsArray(
      QkArrayRef names, NodeRequestOptions options) const;
  // The attributes that the schema of the item's type lists under the selector, or null.
  TRef<QkDictionaryRef> CopyPwAttributes(const TString& selector) const;
  int32_t SetPwAttributeIfAppropriate(Property code, QkTypeRef value) const;  // only the comment

  QkAbsoluteTime GetLastUsedDate(bool fetch, bool& isReal) const;
  QkAbsoluteTime GetCachedLastUsedDate() const;
  void SetLastUsedDate(QkAbsoluteTime time) const;  // changes only the metadata record
  void InvalidateLastUsedAndAddedDates() const;
  void MarkAsUsed() const;

  // -- Labels and tags (metadata/)

  int16_t GetLabel() const;
  int32_t SetLabel(int16_t label);
  void SetPwItemLabel(int16_t label) const;  // changes only the metadata record
  TRef<QkArrayRef> CopyTagsAndAttributes(bool fetch) const;
  int32_t SetTagsAndAttributes(QkArrayRef tags, bool alreadyEncoded, int16_t label);
  int32_t SetTagsAndAttributesLabel(QkArrayRef tagsAndLabel);
  static int16_t LabelNumberForLegacyTagName(const TString& name);

  // Of a tag.
  uint32_t GetTagCount() const { return Stored(&TFSInfoOverflow::creator); }
  void SetTagCount(uint32_t count) { Store(&TFSInfoOverflow::creator, count); }
  bool IsLabelTagNode() const;

  // -- Entries of sidebar lists (lists/Sidebar.cpp)

  TFSInfo(FSInfoVirtualType kind, XjSharedFileListItemRef item);

  std::shared_ptr<TFileListItem> GetFileListItem() const { return Stored(&ListEntryPart::item); }
  TRef<XjSharedFileListRef> CopyXjSharedFileListRef() const;
  TRef<XjSharedFileListItemRef> CopyXjSharedFileListItemRef() const;
  int32_t GetIndex() const;  // in its list or among the servers; -1 without either
  void SetIndex(int32_t index);
  bool IsIndexSorted() const;
  bool IsHiddenInSidebar() const;
  bool IsLockedInSidebar() const;
  bool IsBurnFolder() const;
  bool IsOstrelSidebarEntry() const;
  bool IsOstrelLibrarySidebarEntry() const;
  bool IsDataSeparatedOstrelSidebarEntry() const;
  bool IsOstrelProviderEntry() const;
  bool GetTagIsDiscovered() const { return !GetFileListItem(); }
  bool IsTagPinnedInSidebar() const;
  bool GetTagShowInSidebar() const;
  int32_t SetTagShowInSidebar(bool show);
  int32_t SetListEntryHidden(bool hidden) const;  // what SetIsInvisible writes to the list
  std::optional<bool> ListEntryIsEjectable() const;
  void SynchronizeSidebar(const TFSInfo& newer, PropertySet& changed) const;

  // -- Servers, share points and peers (lists/Network.cpp)

  TFSInfo(FSInfoVirtualType kind, HqNodeRef node);
  explicit TFSInfo(nw_endpoint_t endpoint);
  TFSInfo(FSInfoVirtualType kind, std::shared_ptr<TNWBrowser> browser);

  std::shared_ptr<TNWNode> GetNWNode() const { return Stored(&NetworkPart::node); }
  HqNodeRef GetHqNode() const;
  bool IsNetworkRoot() const;
  bool IsNetworkNeighborhood() const;
  bool IsServer() const;
  bool IsSharePoint() const;
  bool IsSkimlet() const;
  bool IsAll() const;
  bool IsNetworkMounted() const;
  bool IsNetworkRemoteDiskRequiresAsk() const;
  bool SupportsFileSharing() const;
  bool SupportsScreenSharing() const;
  void SetIsNetworkMounted(bool mounted);  // these two change only the record
  void SetNetworkConnectionState(NetworkConnectionState state);
  void SynchronizeNetwork(const TFSInfo& newer, PropertySet& changed) const;

  // -- What the whole process holds (lists/ProcessState.cpp)

  static void Validate();  // at the first open: aborts when a list or a browser is there already
  static void Finalize();  // at the last close: ends all browsing

  // -- Cloud drives, providers and devices (cloud/). The setters change only the record.

  TFSInfo(QXAccountDescriptor* account, FSInfoVirtualType kind);
  explicit TFSInfo(QXContainer* library);
  TFSInfo(YBProviderDomain* domain, YBItem* item);  // without an item, waits for the root's
  explicit TFSInfo(DruvDevice* device);
  int32_t Initialize(YBItem* library);

  TRef<DruvDevice*> GetDruvDevice() const { return Stored(&ListEntryPart::device); }
  TString AccountIdentifier() const { return Stored(&CloudPart::accountIdentifier); }
  bool IsAppLibrary() const;
  TRef<YBItemCollection*> AppContainerYBCollection() const;
  TRef<YBItemCollection*> ValidAppContainerYBCollection() const;  // unless the account has changed
  // Of the container of the libraries in a backup.
  TRef<QkURLRef> GetCloudLibDescriptorURL() const;
  TRef<QkURLRef> GetMobileDocumentsURL() const;
  void SetCloudLibDescriptorURLs(QkURLRef descriptor, QkURLRef mobileDocuments) const;

  TRef<YBItem*> GetYBItem() const { return Stored(&CloudPart::item); }
  TRef<YBProviderDomain*> GetYBProvider() const { return Stored(&CloudPart::domain); }
  void SetYBItem(YBItem* item) const;  // a root brings its domain, and is dropped without one
  void UpdateBayline(YBProviderDomain* domain) const;  // null: the domain that the item lies in
  void FetchProviderOf(const TFSInfo& older) const;    // the item and domain that it had
  uint32_t YBItemPermissionRestrictions() const;       // the bits of Permissions.h

  // The bits stand in cloud/SablewickFlags.h.
  VKSablewickFlags GetSablewickFlags() const;
  void SetSablewickFlags(VKSablewickFlags flags) const { Store(&CloudPart::state, flags); }
  VKSablewickFlags ComputeSablewickFlags() const;
  void FetchSablewickProperties() const;  // stores the flags, and who shares the item
  bool IsSablewickFault() const { return Has(RecordFlag::kPlaceholder); }
  TString SablewickPromisedName() const { return Stored(&CloudPart::promisedName); }
  TString ActualSuffix() const;  // the extension of the logical name, without its dot

  bool IsReadOnlyShare() const;
  bool IsTopLevelSharedItem() const;
  bool IsLastModifiedByMe() const;
  TRef<ZvPersonNameComponents*> CopyOstrelSharePerson() const;  // the owner
  TString CopyOstrelSharePersonString() const;                  // of a hit
  TRef<ZvPersonNameComponents*> CopyLastShareEditor() const;
  void SetOstrelSharePerson(ZvPersonNameComponents* owner) const;
  void SetLastShareEditor(ZvPersonNameComponents* editor) const;
  static bool PersonEqual(const ZvPersonNameComponents* a, const ZvPersonNameComponents* b);

  void FetchCollaborationID() const;
  std::optional<TString> KwHighlightID() const;
  TRef<YqCollaborationHighlight*> KwHighlight() const { return Stored(&CloudPart::highlight); }
  void SetKwHighlight(const YqCollaborationHighlight* highlight) const;
  std::optional<TString> QueryHitInvitationID() const;
  bool IsAcceptedCollaboration() const;
  bool IsCollaborationInvitation() const;

  // Who sent the document.
  TRef<FyDocumentAttributes*> OriginatorInfo() const;  // the stored one
  bool CanHaveOriginatorInfo() const;
  void SetTemporaryOriginatorInfo(FyDocumentAttributes* attributes) const;  // unless it has one
  int32_t RemoveOriginatorInfo() const;                                     // from the item too

  // Cloud drive, provider item, domain and device; then highlights and the originator.
  void SynchronizeCloud(const TFSInfo& newer, PropertySet& changed) const;

  // -- Changing the item (changes/). None changes another item that has taken its place.

  // In this folder. With a source of names, a name that is taken gives way to the next one. "/" in
  // a name is stored as ":".
  struct NewFile {
    uint32_t type = "    "_4cc;
    uint32_t creator = "    "_4cc;
    bool isVisible = true;
    bool withResourceFork = false;
  };
  int32_t CreateFile(const TString& name, INameSource* names, const NewFile& file, Ptr& out) const;
  int32_t CreateDirectory(const TString& name, INameSource* names, Ptr& out) const;

  int32_t Delete(bool deleteLocked, bool deleteBusy) const;
  int32_t DeleteDeep1(bool deleteLocked, bool deleteBusy) const;  // -8081 when something stays
  int32_t DeleteUntilFailure(bool deleteBusy) const;  // deep, and with the status of what stays
  // Deep, and through the helper, if there is one, when the user may not delete the item itself.
  int32_t Delete(IHelper* helper, bool deleteLocked, bool deleteBusy) const;
  int32_t MoveAndRenameTo(const TFSInfo& folder, const TString* newName, TString& path) const;
  wstd::optional_err<TString, int> Rename(const TString& name, bool acceptSameName);

  int32_t SetIsExtensionHidden(bool hidden);
  int32_t SetIsUserLocked(bool locked);  // changes the record too
  int32_t TriggerMount() const;

  // A record has one descriptor, which belongs to one thread at a time.
  int32_t Open(OpenFlags flags, Symlinks symlinks, QkFileSecurityRef security, bool noCache,
               bool applySecurity, bool refuseHardLinked);
  std::shared_ptr<TFileDescriptor> GetFileDescriptor() const {
    return Stored(&TFSInfoOverflow::file);
  }
  int32_t Close();
  int32_t CreateResourceFile() const;  // -48 when the fork holds anything
  // -192 when the fork is empty, -8060 when the item cannot be reached.
  int32_t OpenResourceFork(Files::Access access, std::unique_ptr<ResourceFile>& file,
                           ResourceFile::Fork fork) const;

  // -- Aliases and symlinks (changes/). The `Ptr&` arguments receive a new record on success.

  // What the alias does not tell stays as it is.
  int32_t GetAliasInfoFrom(bool& isVolume, bool& isContainer, TString* originalPath,
                           TString* targetName) const;
  int32_t FollowAlias(NodeRequestOptions options, Ptr& target) const;
  int32_t ResolveSharedFileListItem(NodeRequestOptions options, Ptr& target) const;
  // With a name, makes an alias file in this folder; without, gives this alias another target.
  int32_t SetAlias(const TFSInfo* target, const TString* name, INameSource* names,
                   Ptr& alias) const;

  // -- Clippings and locations (changes/; ClippingKinds.h has their names and file types)

  bool IsClipping() const;
  bool IsLocation() const;

  // Clipping data are a dictionary of data. Each key is the four bytes of a code.
  int32_t CopyClippingDataFromFile(TRef<QkDictionaryRef>& clipping) const;
  int32_t CopyLocationDataFromFile(TRef<QkURLRef>& url) const;  // 0 and null when it holds none
  // The file exists. When writing fails, it keeps what it held.
  int32_t AddClippingData(QkDictionaryRef clipping) const;
  int32_t AddURLData(QkURLRef url) const;

  // -- Identity and order (sync/Identity.cpp)

  TString ObjectIdentifier() const;
  bool LessThan(const TFSInfo& other) const;
  bool Equal(const TFSInfo& other) const;         // the very same item
  bool SameIdentity(const TFSInfo& other) const;  // the same entry, perhaps of a replaced file

  // -- Which of two records is the fresher (sync/Readings.cpp)

  // A number is taken before the item is read, and a new one after a setter has written to it. A
  // record gets one when it is made; a copy keeps that of its original.
  static uint64_t NextReading();
  uint64_t Reading() const { return fReading; }
  void SetReading(uint64_t reading) { fReading = reading; }  // while nobody else has the record
  void ConfirmAt(uint64_t reading) const;                    // its values still held then

  // -- Comparing with a fresher record of the item (sync/)

  int32_t FetchAdditionalProperties(const TFSInfo& older, bool withProvider) const;
  // Adds the codes of the values that differ. True when the set is not empty then, or the fresher
  // record stands for another node of a network browser.
  bool SynchronizeProperties(const TFSInfo& newer, PropertySet& changed);
  // Whether a value of the item's URL differs. One that this record never read does not.
  bool LazySync(QkStringRef key, const TFSInfo& newer) const;

 private:
  // Of a virtual record: visible, with all that a fetch would give.
  void BecomeVirtual(FSInfoVirtualType kind, const TString& name, RecordFlags flags);
  void AdoptLibraryCollection();  // cloud/; for the containers of all libraries
  void BecomeNetworkItem(FSInfoVirtualType kind, const TString& name,
                         std::shared_ptr<TNWNode> node);          // lists/
  void SetTypeAndCreator(uint32_t type, uint32_t creator) const;  // only in the record
  void SetIfSavedSearch() const;
  void SetURLs(TRef<QkURLRef> item, TRef<QkURLRef> path) const;
  void ReplaceFlags(RecordFlags mask, RecordFlags flags) const;  // in one step

  template <class T>
  T Guarded(const T& field) const;
  template <class T>
  T Exchange(T& field, std::type_identity_t<T> value) const;

  // A record learns lazily, so const members store what they have read. A folder of 100,000 items
  // has as many records: what few of them need belongs in the overflow.

  // Guarded by fLock. Nothing is called while it is held, and it may be taken under a node's lock.
  mutable TRef<QkURLRef> fItemURL;
  mutable TRef<QkURLRef> fPathURL;  // a listed record has one URL for both
  mutable TString fName;
  mutable TString fDisplayName;  // empty: the same as the name
  mutable TRef<ZbType*> fZbType;
  mutable TString fKind;
  mutable TRef<IconRef> fIcon;
  mutable std::unique_ptr<TFSInfoOverflow> fOverflow;
  mutable UnfairLock fLock;

  FSInfoVirtualType fVirtualType = FSInfoVirtualType::None;
  mutable std::atomic<int8_t> fApplicationPolicy = -1;
  mutable std::atomic<uint64_t> fReading = NextReading();
  mutable std::atomic<uint64_t> fFlags = RecordFlags(RecordFlag::kIconProvisional).Bits();
};
static_assert(sizeof(TFSInfo) <= 88, "with its control block, a record fits a block of 112 bytes");

template <class T>
T TFSInfo::Guarded(const T& field) const {
  const std::lock_guard guard(fLock);
  return field;
}

// The old value is released by the caller, outside the lock.
template <class T>
T TFSInfo::Exchange(T& field, std::type_identity_t<T> value) const {
  const std::lock_guard guard(fLock);
  return std::exchange(field, std::move(value));
}

template <class P, class T>
T TFSInfo::Stored(T P::*field) const {
  static const P& fresh = *new P();
  const std::lock_guard guard(fLock);
  const P* const part = fOverflow ? fOverflow->Find<P>() : nullptr;
  return (part ? *part : fresh).*field;
}

template <class P, class T>
bool TFSInfo::Store(T P::*field, std::type_identity_t<T> value) const {
  static const P& fresh = *new P();
  const bool makesPart = !(value == fresh.*field);
  const std::lock_guard guard(fLock);
  if (!fOverflow && makesPart) fOverflow = std::make_unique<TFSInfoOverflow>();
  P* const part = !fOverflow ? nullptr : makesPart ? fOverflow->Use<P>() : fOverflow->Find<P>();
  if (part) std::swap(part->*field, value);
  return part;
}

template <class P>
bool TFSInfo::HasPart() const {
  const std::lock_guard guard(fLock);
  return fOverflow && fOverflow->Find<P>();
}
