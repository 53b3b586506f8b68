// TNode, one item of the live graph: a file, a folder, a volume or a virtual item.
//
// A node holds the item's current record, which is replaced as a whole when the item changes. A
// folder owns its children, and a child knows its parent weakly. A node that has left the graph
// stays usable while somebody holds it; a real one then fails Validate.
//
// Any thread may call. Functions that return int32_t return a status, 0 for success. The members
// are defined by subject, in the folders that the headings name. docs/architecture.md has the order
// of the locks.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "events/Context.h"
#include "events/tasks/TaskKinds.h"
#include "foundation/CountedClasses.h"
#include "foundation/PropertyList.h"
#include "foundation/PropertyValue.h"
#include "fsinfo/FSInfo.h"
#include "nodes/NodeFlags.h"
#include "nodes/NodePtr.h"
#include "tamsket/Events.h"
#include "tamsket/NodeComparison.h"
#include "tamsket/Permissions.h"
#include "tamsket/Volumes.h"

// Sorted by name.
class ExternalRegistration;
class IRenameOperation;
class TBrindaPlusPropertyStore;
class TChildrenList;
class TNodeEvent;
class TNodeEventPtrs;
class TNodeIterator;
class TNodeTask;
class TNotifierList;
class TPropertyInfo;
class WvVKNode;
class YBItemDecoration;
enum VolumeEvent : unsigned long;
struct TChildCreator;
struct TNodeOverflow;
struct TTempProperties;
struct ZqDesc;

class TNode {
 public:
  using Volume = TFSInfo::Volume;

  // -- Making nodes (objects/Factory.cpp)

  // The node knows its parent, but is not yet among its children. Without a volume record, it gets
  // that of VolumeInfoFor, which may ask the disk.
  static TNodePtr CreateNode(const TNodePtr& parent, TFSInfo::Ptr record, Volume volume = nullptr);

  TNode(const TNode&) = delete;
  TNode& operator=(const TNode&) = delete;

  // -- Handles (Node.cpp). None of them counts a reference, and null gives null.

  static NodeRef AsNodeRef(const TNode* node);
  static TNode* NodeFromNodeRef(NodeRef handle);  // of a replica: the node that it stands for

  static int32_t WeakValidate(const TNode* node) { return node ? kStatusOK : kStatusNoItem; }
  static int32_t Validate(const TNode* node) { return node ? node->Validate() : kStatusNoItem; }
  int32_t Validate() const { return IsRemoved() ? kStatusNoItem : kStatusOK; }

  // -- Record, volume, parent and flags (Node.cpp)

  TFSInfo::Ptr GetFSInfo() const;  // never null
  // The new record inherits what was costly to learn. Nobody is told of the change.
  void SetFSInfo(TFSInfo::Ptr record, bool keepProviderItem);
  // The same, but only in place of the record that was compared, and never by an older reading.
  bool ReplaceFSInfo(const TFSInfo::Ptr& compared, TFSInfo::Ptr record, bool keepProviderItem);

  Volume GetVolumeInfo() const;  // may be null
  void SetVolumeInfo(Volume volume);
  static Volume VolumeInfoFor(const TNodePtr& parent, const TFSInfo& record);

  TNodePtr GetParent() const;
  void SetParent(const TNodePtr& parent);  // for the children list, under its lock

  bool IsRemoved() const;
  void MarkRemoved();  // this record, and every later one

  FSInfoVirtualType VirtualType() const;
  bool IsVirtual() const { return VirtualType() != FSInfoVirtualType::None; }
  bool IsContainer() const;
  bool IsAlias() const { return GetFSInfo()->IsAlias(); }
  bool IsFirmlink() const { return Has(NodeFlag::kFirmlink); }

  bool Has(NodeFlag flag) const { return fFlags & static_cast<uint16_t>(flag); }
  bool Set(NodeFlag flag, bool value = true);  // whether it was set before

  // Null unless the node is a container or once was. It lives as long as the node.
  TChildrenList* GetChildrenList() const { return fChildrenList; }

  // The client's own data. Its release callback gets the last one when the node ends.
  void* GetCustomNode() const;
  void SetCustomNode(void* data);

  // -- Replicas (objects/ReplicaRegistry.cpp)

  std::vector<TRef<NodeRef>> CopyReplicas() const;

  // -- Finding and adding nodes (children/)

  // These make the nodes that are missing on the way, and follow aliases in the middle of a path.
  // tamsket/RequestOptions.h has the options. When such an alias leads nowhere, GetNodeFromPath
  // gives its node with the failure.
  static int32_t GetNodeFromPath(const TString& path, TNodePtr& node, NodeRequestOptions options);
  static int32_t GetNodeFromURL(QkURLRef url, TNodePtr& node, NodeRequestOptions options);
  static int32_t GetNodeFromFSInfo(const TFSInfo::Ptr& record, TNodePtr& node);

  // A child that is not in the list is looked for on the disk. On the super root the name is a
  // volume's display name.
  TNodePtr FindChild(const TString& name, bool resync, bool doNotProbe);
  TNodePtr FindChildButDontSynchronize(const TString& name) const;
  // By the name that is shown. An alias stands for the folder to which it leads, which without
  // probing has to be known. No such child is no failure.
  int32_t FindShownChild(const TString& name, bool doNotProbe, TNodePtr& child);
  TNodePtr FindOrCreateChild(const TFSInfo::Ptr& record);  // none in a removed folder

  // Adds and announces the child, and gives it its first properties. `child` becomes the node that
  // is in the list for its item; none in a removed folder.
  void AddChild(TNodePtr& child);
  void AddChild(TNodePtr& child, const std::vector<TPropertyInfo>& properties,
                const std::shared_ptr<const PropertyMap>& propertyMap);
  // These two announce nothing, and remove a candidate whose item has a child already from the
  // graph. They lock the list by themselves, and it must not be locked.
  TNodePtr AddNewChild(const TNodePtr& child, bool& isNew, bool syncMetadataAttributes,
                       bool createProviderItem);
  bool AddNewChildren(const TNodePtrs& candidates, bool setParent, TNodePtrs& added,
                      TNodePtrs& existing, bool syncMetadataAttributes);
  static void DiscardCandidates(const TNodePtrs& refused);  // by a children list

  // Makes an item in this folder on the disk, and its node, which is announced (ChildCreator.h).
  int32_t CreateNewChild(const TChildCreator& request, TNodePtr& child);

  // For an item that has moved on the disk, within its volume, and now has the record `moved`. The
  // node goes along with its children, observers and locks. Gives the node that stands for the item
  // now, which is another one if a listing has removed this one meanwhile.
  TNodePtr MoveToParent(const TNodePtr& parent, const TFSInfo::Ptr& moved, TNodeEventPtrs& events);

  class StPopulating;  // ChildrenList.h

  TNodePtrs CopyChildren() const;
  // This node and the containers below it, each before those that it holds.
  TNodePtrs RecursiveChildrenAndSelf(bool observedOnly) const;

  // Null for a node that is no container. A folder that was never listed is listed now, or with a
  // request in the background.
  std::unique_ptr<TNodeIterator> NewNodeIterator(OpaqueNodeRequest* request,
                                                 NodeRequestOptions options);
  int32_t CopyEnumeratorError(TRef<QkErrorRef>& error) const;  // that its provider reported

  // -- Paths, URLs and names (children/)

  // Paths are built from the graph. A real node that is cut off from its volume has none.
  wstd::optional_err<TString, int> GetPath() const;
  wstd::optional_err<TString, int> GetOldStylePath() const;  // "Disk:home:joe"
  TString Path() const { return GetPath().value; }           // empty on failure
  int32_t CopyPathToCBuffer(char* buffer, size_t size) const;
  TRef<QkURLRef> CopyPathURL() const;

  TRef<QkURLRef> QkURL() const { return GetFSInfo()->ItemURL(); }
  int32_t CopyURL(TRef<QkURLRef>& url) const;  // also of a server and of a hit
  TRef<QkURLRef> CopyURL() const;
  bool ValidateURL() const;  // false when its URL leads nowhere; asks the disk

  TString Name() const { return GetFSInfo()->Name(); }
  TString DisplayName() const { return GetFSInfo()->DisplayName(); }
  TString CanonicalName() const;  // as a component of a path
  TString DisplayNameWithoutDirectionalFormatting() const;

  // With the name that its folder finds it by: -1, 0 or 1. A removed node is before all names.
  int Compare(const TString& name) const;
  bool LessThan(const TString& name) const { return Compare(name) < 0; }
  bool Equal(const TString& name) const { return Compare(name) == 0; }
  bool EqualDisplayName(const TString& name) const { return DisplayName() == name; }

  static bool NodesOnSameVolume(const TNodePtr& a, const TNodePtr& b);
  bool IsChildOf(const TNodePtr& ancestor) const;  // at any depth
  TNodePtr SecondParent() const { return {}; }     // only firmlinks have one, and Linux has none

  // -- Removal (children/)

  // The events go into the batch, if there is one. No list may be locked.
  void RemoveSelf(TNodeEventPtrs* events);                          // its children stay with it
  void Remove(bool removeStoreProperties, TNodeEventPtrs* events);  // with all below it
  // The rest of Remove for a child that TChildrenList::Apply has taken from its parent.
  void FinishRemoval(const TNodePtr& formerParent, TNodeEventPtrs* events);

  struct RemoveAllChildrenOptions {
    bool removesStoreProperties = false;
    bool sparesObservedFolders = false;  // they keep their children, and so stay themselves
  };
  bool RemoveAllChildren(RemoveAllChildrenOptions options, TNodeEventPtrs* events);  // all gone?
  bool RemoveChild(const TNodePtr& child);  // only from the list: the child stays valid

  // -- Synchronisation and population (sync/)

  // The options stand in sync/SyncOptions.h.

  // Brings the record and the children in step with what the node stands for, on this thread. The
  // status is that of the record's refresh. The first form sends the events.
  int32_t HandleSync(NodeRequestOptions options);
  int32_t HandleSync(NodeRequestOptions options, TNodeEventPtrs& events);
  // Begin and end a first population, and say so at once. The first gives the options of the run.
  NodeRequestOptions HandleSyncStarted(NodeRequestOptions options, bool& started);
  void HandleSyncCompleted(NodeRequestOptions options);
  void SynchronizeChildren(NodeRequestOptions options, TNodeEventPtrs& events);
  void ReplaceChildrenWith(const TNodePtrs& children, bool sorted);
  bool NeedsChildReconcile() const;
  bool SetPrefetchPropertiesOnSync();  // whether the folder is listed in another way from now on

  // Has the fresh record load what the current one has loaded, so that the two can be compared.
  int32_t FetchAdditionalPropertiesForSync(const TFSInfo::Ptr& fresh, bool withProvider) const;
  // Takes the fresh record if it differs and is not the older reading, and adds an event for each
  // difference. Whether the item was replaced by another.
  bool ReconcileInternalProperties(const TFSInfo::Ptr& fresh, TNodeEventPtrs& events,
                                   bool keepProviderItem);

  // As a client asks for it. Without a request, a real item is synchronised on this thread.
  int32_t Synchronize(bool hasRequest, NodeRequestOptions options);
  void RequestSynchronize(NodeRequestOptions options);

  // Whether a request waits already, which then takes these options too. If not, the caller's is
  // the one that waits, and runs with the options that ClearSyncRequested gives for its own.
  bool RedundantSync(NodeRequestOptions options);
  [[nodiscard]] NodeRequestOptions ClearSyncRequested(NodeRequestOptions options);

  // The least time between two listings and between two sizings. All times are in microseconds,
  // deadlines since the start of the machine.
  uint64_t AdjustedSyncQuanta() const;
  uint64_t AdjustedResizeQuanta() const;
  void SetTimerToDispatchSyncRequest(uint64_t deadline, NodeRequestOptions options);
  static void SetTimerToDispatchResizeRequest(const std::shared_ptr<TNodeTask>& task,
                                              uint64_t deadline);
  static void DispatchResizeRequestNow(const std::shared_ptr<TNodeTask>& task);

  // Synchronisation keeps away from what an operation works on (OperationLock.h).
  bool IsSynchingAppropriate() const;
  bool SynchingSuspended() const;
  bool BeingOperatedOn(bool includeBelow) const;
  bool IsInUse() const;  // also below it, but not when items are only added to it

  bool IsPopulated() const { return Has(NodeFlag::kPopulated) && IsContainer(); }
  bool IsInitialPopulating() const { return Has(NodeFlag::kInitialPopulating) && IsContainer(); }
  bool IsInitialPopulationDeferred() const {
    return Has(NodeFlag::kInitialPopulationDeferred) && IsContainer();
  }
  bool ClearInitialPopulationDeferred() { return Set(NodeFlag::kInitialPopulationDeferred, false); }
  void HandlePopulate(bool scavenge, bool prefetch);
  // Lists a folder that is not populated, or whose last listing failed. Of several threads one
  // does it, and the others wait for it.
  void PopulateIfNeeded(bool prefetch);
  void NodeStartPopulationIfNeeded(NodeRequestOptions options);  // returns at once
  int64_t GetChildrenCount() const;

  // -- Properties and renaming (properties/)

  // The node answers a few codes itself, its record most, and its folder's store all others. A
  // value that is not known yet is kStatusNotFetched or kStatusPending.
  int32_t GetProperty(Property code, TPropertyReference& value, NodeRequestOptions options) const;
  // Fetches such a value too: at once, or by a task of the request. After posting one it answers 0
  // (or kStatusNoStore) and sets `isQueued`; the value may then be a guess, or unwritten.
  int32_t GetProperty(Property code, TPropertyReference& value, OpaqueNodeRequest* request,
                      NodeRequestOptions options, bool* isQueued = nullptr) const;
  // Fetches one property again and tells what changed. Read it afterwards, whatever the status.
  int32_t UpdatePropertySynchronous(Property code, NodeRequestOptions options, bool notifyAlways);

  int32_t CopyIconRef(NodeRequestOptions options, TRef<IconRef>& icon) const;
  int32_t CopyUnbadgedIcon(TRef<IconRef>& icon) const;
  TRef<QkDictionaryRef> CopyInlineProgress() const;  // null when nothing is under way

  // An item that a copy is still writing shows the dates, size, kind and icon of its source.
  void AddTemporaryProperties(const TNodePtr& source);
  void RemoveTemporaryProperties();

  // With a request, what is not known yet comes by event. The last always leaves it to the event.
  TRef<PwItemRef> PwItem() const;  // attaches one when there is none
  TRef<PwItemRef> CachedPwItem() const;
  int32_t CopyPwAttribute(QkStringRef name, TRef<ZvObject*>& value, OpaqueNodeRequest* request,
                          NodeRequestOptions options) const;
  int32_t CopyPwAttributes(QkArrayRef names, TRef<QkDictionaryRef>& values,
                           OpaqueNodeRequest* request, NodeRequestOptions options) const;
  int32_t CopyPwAttributes(QkArrayRef names, TRef<QkArrayRef>& values, OpaqueNodeRequest* request,
                           NodeRequestOptions options) const;

  // With a request the write is queued, and the answer is 0.
  int32_t SetProperty(Property code, const TPropertyReference& value, OpaqueNodeRequest* request,
                      bool notify, NodeRequestOptions options);
  // All but the name. The map may be null.
  void CopyProperties(const std::shared_ptr<const PropertyMap>& properties, bool notify);
  void SetLastUsedDate(QkDateRef date, bool notify);  // only in the record; null keeps the date
  void MarkAsUsed() const { GetFSInfo()->MarkAsUsed(); }
  void NotifyNameChanges() const;  // of the targets of its children

  // `name` is as it is shown, with "/" for ":". Only with `setExtensionHidden` may it be the
  // current one. The operation is null outside of one.
  int32_t SetNameAndExtension(const TString& name, bool setExtensionHidden, bool extensionHidden,
                              IRenameOperation* operation);
  int32_t SetComputerName(const TString& name);  // of the record, never of the machine
  int32_t SetTagName(const TString& name);       // in the lists; its items are the caller's to tag

  // Whether the children's dates of last use are kept current, by a query of the folder's.
  bool SyncGlimmarkAttributes() const {
    return GetFSInfo()->Has(RecordFlag::kObservesChildMetadata);
  }
  void SetSyncGlimmarkAttributes(bool keepCurrent);
  void RequestGlimmarkAttributeSynchronize();  // the children are others now
  void HandleResetGlimmarkAttributeQuery();
  void ClearGlimmarkAttributeQuery(bool invalidate);

  // Of the node of a search (RunningQuery.h).
  int32_t CancelQuery(bool replaced);
  static void QueryFinishCallback(const TWeakNodePtr& observer);

  // -- Folder stores (stores/)

  // Only real items and provider domains have records in a store. StorePlaces.h says where.

  using Store = std::shared_ptr<TBrindaPlusPropertyStore>;

  static const TString& GetParentKeyName();  // of a folder's records in its own store
  TString GetPropertyStoreKeyName() const;
  TFSInfo::Ptr GetParentForStore() const;  // the folder whose store has this node's records

  // Null when there is none. With `create` it is made and read; without, only one in use is found.
  Store GetExtendedPropertyStore(bool create, bool forIconPosition) const;
  static Store GetExtendedPropertyStore(const TFSInfo::Ptr& folder, bool create);
  Store GetExtendedPropertyStoreAndKeyForProperty(bool create, Property code, TString& key) const;
  void OpenVKStoreIfPossible() const;  // ahead of need, and never on the main thread
  // From now on the target and its children use the stores of the source.
  static int32_t NodeMapVKStore(const TNodePtr& target, const TNodePtr& source);

  int32_t GetExtendedProperty(Property code, TPropertyReference& value, bool load) const;
  int32_t SetExtendedProperty(Property code, const TPropertyReference& value,
                              NodeRequestOptions options);
  int32_t RemoveProperty(Property code);
  int32_t RemovePropertyValue(Property code);  // tells observers; none to remove is no error
  // Puts the records of another item into this node's store, as its own.
  void CopyProperties(std::vector<TPropertyInfo> records, const Store& store);

  // ReconcileInternalProperties, after which the node's records follow it to a new name. Whether
  // another item has taken the place of the node's.
  bool ReconcileProperties(const TFSInfo::Ptr& fresh, TNodeEventPtrs& events,
                           bool keepProviderItem);
  // Call it while the node has its parent. It waits for no disk, and the records stay unless the
  // item is gone from there.
  void RemoveExtendedProperties() const;
  // Reads the folder's own store. Unless `openOnly`, removes the records of names that neither a
  // child nor the disk has, so ask for that only after a listing that succeeded.
  void ScavengeProperties(bool openOnly) const;

  // -- Folder sizes (sizing/)

  // Requests that come while one waits are merged into it, unless they are forced.
  void PostFolderSizingTaskRequest(const std::shared_ptr<TNodeTask>& task, bool force) const;
  int32_t UpdateSizeInfo();                          // sizes a folder on the caller's thread
  void RecalculateFreeSpaceAndCapacity(bool force);  // of the node's volume, and tells observers

  // A result is dropped (false) when another was accepted since its generation was read.
  static constexpr int64_t kAnySizingGeneration = -1;
  int64_t SizingGeneration() const;
  bool SetSizeProperties(const TFolderSizeRecord& sizes, int64_t generation,
                         bool containsDatalessFolders);
  void SetSizesAreValid(bool valid);

  // The logical and physical size that the store has kept, or kSizeUnavailable for each.
  std::pair<int64_t, int64_t> GetCachedPackageSize() const;
  int32_t SetIsIncomplete(bool incomplete) { return GetFSInfo()->SetIsIncomplete(incomplete); }

  // -- Predicates and attributes (traits/)

  NodeAttributes NodeIs(NodeAttributes questions) const;  // those whose answer is yes

  bool IsSymlink() const { return GetFSInfo()->IsSymlink(); }
  bool IsUnresolved() const { return VirtualType() == FSInfoVirtualType::UnresolvedAlias; }
  bool IsBurnFolder() const { return GetFSInfo()->IsBurnFolder(); }
  bool IsServer() const { return GetFSInfo()->IsServer(); }
  bool IsSharePoint() const { return GetFSInfo()->IsSharePoint(); }
  bool IsNetworkMounted() const { return GetFSInfo()->IsNetworkMounted(); }
  bool IsPublishedFolder() const;   // their container, or a folder that it lists
  bool LowLevelIsLockFile() const;  // a copy is writing it, or it is being unmounted

  // These never build the home node. Being in it ends at the first mount point above.
  bool IsHome() const;
  bool IsInHome() const;
  bool IsDesktopInHome() const;

  bool IsFolderProtected() const;  // it is not to be moved, renamed or deleted
  bool IsSystemApp() const;
  bool IsAppWithKEXTS() const;

  bool IsTrash() const;
  bool IsInTrash() const;  // or is the trash
  // The trash that serves this node, whose path is given. It need not exist.
  std::optional<TString> TrashPathForNode(const TString& path) const;

  // This system has no backups of its own, neither volumes nor items.
  bool IsBackup() const { return false; }
  bool IsBackupRoot() const { return false; }
  bool IsSnapshot() const { return false; }
  int32_t BrindaBackupForItem(TNodePtr& /*snapshot*/) const { return kStatusNotBackup; }
  TNodePtr AdjustForBackup() const { return this; }
  bool IsMobileBackup() const;

  // By a name, or by a date, size, type or creator. For another code the answer is 0 and `handled`
  // is false. A virtual node answers 0 and leaves `handled` alone.
  int16_t Compare(const TNode* other, Property code, NodeStringCollation collation) const;
  int16_t Compare(const TNode* other, Property code, NodeNumberComparison comparison) const;
  int16_t Compare(const TNode* other, Property code, NodeStringCollation collation,
                  bool& handled) const;
  int16_t Compare(const TNode* other, Property code, NodeNumberComparison comparison,
                  bool& handled) const;

  // -- Permissions (traits/)

  // Keeps those of the bits asked about that the user is granted. Never fails.
  int32_t GetPermissions(Permissions& permissions) const;
  TRef<QkFileSecurityRef> CopyPermissions() const { return GetFSInfo()->CopyPermissions(); }

  // As the node's volume knows users and groups.
  int32_t MapUserOrGroupUUIDToName(bool isGroup, QkUUIDRef uuid, TRef<ZvString*>& name) const;
  int32_t MapNameToUserOrGroupUUID(QkStringRef name, bool isGroup, TRef<QkUUID*>& uuid) const;
  int32_t MapUserOrGroupIDToName(bool isGroup, uint32_t id, TString& name) const;
  int32_t MapNameToUserOrGroupID(const TString& name, bool isGroup, uint32_t& id) const;

  // -- Aliases and exports (aliases/)

  // What an alias, a symlink or a sidebar entry was last found to stand for. It is a placeholder
  // (IsUnresolved) while a task looks for it. Only an alias takes a target, and then hears of its
  // changes.
  TNodePtr GetAliasTarget() const;
  void SetAliasTarget(const TNodePtr& target, bool notify) const;
  void ClearAliasTarget(bool notify) const { SetAliasTarget({}, notify); }

  // The target, or the node itself when it is no alias. With a request, a target that is not known
  // yet is the placeholder. tamsket/RequestOptions.h has the options.
  int32_t FollowAlias(TNodePtr& out, OpaqueNodeRequest* request, NodeRequestOptions options) const;
  int32_t SetNewAliasTarget(const TNodePtr& target);  // rewrites the alias file
  // Finds a sidebar entry's target, and takes over its name and icon.
  void ResolveSharedFileListAliasIfNeeded();
  // Never waits: a symlink that was not followed yet says yes, and is followed in the background.
  bool AliasIsContainer() const;
  // Asks the node's record, or that of a symlink's target. False while that is not known.
  static bool IsDeferredForSymlink(const TNode* node, bool (TFSInfo::*predicate)() const);

  // With a request, these two post a task and leave their results alone.
  int32_t CopyBookmarkDataTo(TRef<QkDataRef>& out, OpaqueNodeRequest* request);
  int32_t CopyClippingData(uint32_t& fileType, TRef<QkDictionaryRef>& out,
                           OpaqueNodeRequest* request);
  static int32_t GetNodeFromBookmarkData(QkDataRef data, TNodePtr& out, NodeRequestOptions options);
  int32_t GetZqDesc(ZqDesc& descriptor) const;  // of a virtual node: the empty one
  int32_t CopyOriginalPath(TString& out) const;

  // -- Sidebar lists and tags (sidebar/)

  // Each opens its list and keeps its container current from then on. Null when the list cannot be
  // read; the next call tries again.
  static TRef<XjSharedFileListRef> GetPlacesFileList();
  static TRef<XjSharedFileListRef> GetDevicesFileList();
  static TRef<XjSharedFileListRef> GetProjectsFileList();  // the tags
  static TRef<XjSharedFileListRef> GetPublishedFoldersList();
  static TRef<XjSharedFileListRef> GetOstrelDriveFileList();
  static TRef<XjSharedFileListRef> GetRecentDocumentsList();

  // Of a sidebar container. A proxy is a child that stands for an entry of the container's list.
  int32_t FindVirtualProxyIn(const TNodePtr& node, TNodePtr& proxy, uint32_t& index) const;
  int32_t CreateNewVirtualChildProxy(const TNodePtr& target, uint32_t index, TNodePtr& proxy,
                                     const std::shared_ptr<PropertyMap>& properties);

  // Of a proxy. The first two change the list, and the container follows.
  int32_t RemoveVirtualNode();  // a tag is only hidden
  int32_t SetIndex(uint32_t index);
  bool LockedInSidebar() const { return GetFSInfo()->IsLockedInSidebar(); }
  TRef<XjSharedFileListItemRef> CopyXjSharedFileListItemRef() const;

  // Inserts a tag behind an item of the list. Null when that fails.
  static TRef<XjSharedFileListItemRef> CreateTagNode(XjSharedFileListRef list, const TString& name,
                                                     int16_t label, XjSharedFileListItemRef after,
                                                     bool visible, bool pinned);
  // Puts the names that the list lacks before all tags that are not pinned, with the colours that
  // the tag dictionaries give them. Whether it added any.
  static bool AddNewTags(XjSharedFileListRef list, const std::vector<TString>& names,
                         QkArrayRef entries);
  // Replaces the list's tags by the dictionaries, which may be null.
  static void ResetTagList(XjSharedFileListRef list, QkArrayRef entries, bool withColourTags);
  static TRef<NodeRef> CopyNodeWithTagName(const TString& name);
  static TRef<ZvObject*> CopyTagQuery();  // the query that finds the tags in use, while it runs

  bool IsVisible() const;  // also asks the volume's hidden names

  // -- Start, stop and well-known nodes (globals/)

  // The graph's own steps of OpenGraph and CloseGraph (StartAndStop.h).
  static void Initialize();          // once in a process
  static void SynchronizeVolumes();  // only marks the super root as populated
  static void Finalize();

  // GlobalNodes.h has the nodes by name, and tamsket/SpecialNodes.h their selectors.

  static TNodePtr GetSuperRootNode();
  static TNodePtr GetBootNode();
  static TNodePtr GetPlacesNode();
  static TNodePtr GetProjectsNode();

  // Each of the three knows more selectors than the one before. A known selector whose node does
  // not exist gives 0 and an empty handle; after a failure the handle is unchanged.
  static int32_t GetSpecialNode(uint32_t selector, TNodePtr& node);
  static int32_t GetSpecialNodeWithStatus(uint32_t selector, TNodePtr& node);  // the network's
  static int32_t GetSpecialNodeForClient(uint32_t selector, TNodePtr& node);   // the cloud's
  static TNodePtr GetNetworkNode(uint32_t selector);
  bool IsNetworkNode(uint32_t selector) const;

  // By a folder type of SpecialNodes.h: on this node's volume, or wherever the user has the folder.
  int32_t FindFolder(uint32_t type, bool create, TNodePtr& folder) const;
  int32_t FindFolder(uint32_t type, bool create, TFSInfo::Ptr& folder) const;
  static int32_t FindUserFolder(uint32_t type, bool create, TNodePtr& folder);

  static TString ComputerName();
  static void ComputerNameChangedCallback();
  static void HandleSyncComputerName();

  // Applications whose power throttling was asked about are refreshed when the settings change.
  void AddToDozewellCache() const;
  static void UpdateDozewellCachedProperties();

  // -- Volumes (volumes/)

  // The node of a volume's root folder, as a child of the folder that holds the mount point.
  static int32_t AddVolume(QkURLRef root, FSInfoVirtualType type, TNodePtr& node);
  static void AddVolumeToSuperRoot(TNodePtr& node, bool synchronizeDevices);
  static TNodePtr GetVolumeNode(int16_t vRefNum, bool add);
  static TNodePtr GetVolumeNode(ROSPVolumeID volume, bool add);
  static int32_t RemoveVolume(ROSPVolumeID volume);
  static TNodePtr GetVolume(const TString& displayName);
  static std::unique_ptr<TNodeIterator> NewVolumeIterator();

  // Notices of the system, and the tasks that they post.
  static void QkVolumeObserverCallback(VolumeEvent event, QkURLRef url, QkStringRef name);
  static void VolumeIconChanged(QkDictionaryRef userInfo);
  static int32_t HandleVolumeAdded(const std::shared_ptr<TNodeTask>& task, bool announce);
  static int32_t HandleVolumeDeleted(const std::shared_ptr<TNodeTask>& task, const TNodePtr& node);

  // The node of this node's volume: the nearest such ancestor, or the one with its number.
  TNodePtr GetVolume(bool byNumber) const;
  int16_t GetVRefNum() const;  // 0 without a volume record
  bool IsVolume() const { return GetFSInfo()->IsVolumeRoot(); }
  bool IsLocalVolume() const;  // also without a volume record
  bool IsEjectable() const { return GetFSInfo()->IsEjectable(GetVolumeInfo()); }
  bool IsUnmountableVolume() const;
  bool VolumeIsUnmountable() const;  // the same, but never on the boot volume
  bool VolumeHasNoVolumeSizes() const;
  bool VolumeIsReadOnly() const;
  bool VolumeSupportsACLs() const;
  bool VolumeIsNetworkRemoteDisk() const;
  bool VolumeIsBackupSnapshot() const;
  int32_t VolumeIs(VolumeAttributes& attributes) const;  // questions in, answers out

  // Both wait for the unmount. Whether the volume did leave, the volume notices tell.
  int32_t VolumeEject();
  int32_t VolumeUnmount();

  // -- Providers and the cloud drive (providers/)

  // Whatever fetches an item or finds a domain may wait for the provider, so never call it under a
  // lock. No wait is longer than gSourceTimeLimit.

  TRef<YBItem*> GetYBItem() const;
  TRef<YBProviderDomain*> GetYBProvider() const;  // its own, else that of the nearest ancestor

  // Neither item nor error for a URL whose item the graph does not attach. The usual limit is five
  // seconds.
  using FetchedItem = wstd::optional_err<TRef<YBItem*>, TRef<QkErrorRef>>;
  static FetchedItem CopyYBItemFromURLWithTimeout(QkURLRef url);
  static FetchedItem CopyYBItemFromURLWithTimeout(QkURLRef url, std::chrono::nanoseconds limit);

  // Gives each node a record with its item, and tells what changed. A null item takes the node's
  // away, except that `withProvider` keeps it while the node lies in a domain.
  using NodesAndItems = std::vector<std::pair<TNodePtr, TRef<YBItem*>>>;
  static void AttachYBItemsMetadata(const NodesAndItems& items, bool withProvider, bool notify);
  void AttachCreateYBItemIfNeeded(bool withProvider);  // fetches one for a real node without
  // The provider's item, also when it is still on its way to the node.
  TRef<YBItem*> FetchYBItem();
  void UpdateYBItemsMetadata(const TNodePtrs& children);  // the same later, on the sync queue
  void ClearYBItems();           // of the children; also stops the collection observer
  void DetachYBItemsMetadata();  // looks the domain up again, and clears the whole subtree

  TRef<YBItemCollection*> YBItemsCollection(YBItem* item) const;  // given the node's item, or null
  TRef<YBItemCollection*> YBItemsCollectionFromURL() const;       // only in the main cloud drive
  void RestartObservingCollection();                              // waits for the sync queue
  void RestartCollections(bool recursive);

  uint32_t ApplyYBItemRestrictions(uint32_t permissions) const;  // those that remain
  TRef<ZvArray*> CopyDecorationLabels(const YBItemDecoration* decoration) const;

  // An empty domain is the main cloud drive, and an empty item the domain's root.
  static TNodePtr NodeForDomainAndItemID(const TString& domain, const TString& item);
  static TNodePtr YBItemNodeFromObjectID(const TString& identifier);  // "domain/item", encoded
  static TNodePtr DruvDeviceFromObjectID(const TString& identifier);
  // A name for a provider's item or a media device that other processes understand. A string that
  // names nothing present gives 0 and no node, and one of another form kStatusBadParameter.
  TString CopyVirtualURLStringForNode() const;
  static int32_t GetNodeFromVirtualURLString(const TString& text, TNodePtr& node);
  // Whether this is a sidebar entry of that kind. If so, it is linked to its target, and hidden
  // while there is none.
  bool ResolveYBProvider() const;
  bool ResolveChorviaDevice() const;

  static TNodePtr MobileDocumentsNode();
  static TNodePtr DataSeparatedMobileDocumentsNode();
  // Links a library to its folder. The path may be empty; it is filled for the caller's next call.
  void ResolveQXContainer(TString& mobileDocumentsPath);

  // The cloud switch of a real folder, and the end of its observation (CloudObservers.h).
  void SetShouldSyncUbiquityAttributes(bool observe);
  void UnRegisterForUbiquityAttributes();

  // Observes kDownloadChangedNotification (CloudNotices.h), whose object is a path.
  static void DownloadChangedCallback(QkTypeRef path);

  // -- Events and registrations (events/)

  static bool IsContextOpen() { return TContext::IsOpen(); }

  // Tells this node's registrations of `node`, which is this one or a child. See NodeEvent.h.
  void SendNotification(NodeEventKind kind, const TNodePtr& node,
                        Property property = prNullProperty, int32_t status = kStatusOK) const;
  // One kEventPropertyChanged for each code, in the order of the set.
  template <class PropertySet>
  void SendNotifications(const PropertySet& properties) const {
    for (const Property code : properties) SendNotification(kEventPropertyChanged, this, code);
  }

  // Call these four under no lock: they start and stop watches.
  int32_t RegisterChangeNotification(TClientChangeNotifier* client,
                                     NodeNotificationOptions options);
  int32_t UnregisterChangeNotification(TClientChangeNotifier* client,
                                       const TNodePtr& registrationParent,
                                       NodeNotificationOptions options);
  // `watcher`, an alias or this node itself, follows what happens to this node.
  void RegisterForInternalNotifications(const TNodePtr& watcher, NodeNotificationOptions options);
  void UnRegisterForInternalNotifications(const TNodePtr& watcher, NodeNotificationOptions options);

  TNotifierList& GetNotifierList();         // made on first use
  TNotifierList* FindNotifierList() const;  // null until then
  // How often kNotifyChildren is held, and kNotifyDeepChildren. They may be asked under any lock
  // but an info lock.
  uint32_t ChildRegistrationCount() const;
  uint32_t DeepChildRegistrationCount() const;

  // To be called, under no lock, when the node has got another parent. That folder takes over
  // counting it among its registered children, and with that the watch.
  void CarryRegistrationsToNewParent();

  // Something in the folder has changed: it is listed again.
  void HandleListeners(NodeRequestOptions options);
  // Something below the folder has changed: it is sized again, if somebody still shows its size.
  void HandleRecursiveListeners();
  bool FSNotificationsSupported() const;

  // -- Tasks and changes on disk (events/tasks/, events/watching/)

  // The request keeps the task; without one (null), nobody can ask for it. Answers kStatusPending.
  int32_t RequestTask(NodeTaskKind kind, Property property, const TPropertyValue& value,
                      OpaqueNodeRequest* request, NodeRequestOptions options) const;
  void RequestInternalTask(NodeTaskKind kind, const TPropertyValue& value = {},
                           NodeRequestOptions options = kNoOptions) const;

  // Lives as long as the node.
  ExternalRegistration& GetExternalRegistration();
  // For the node's tasks. Each starts or stops the sources only if the child registrations ask for
  // it then. The first tells whether it started them.
  bool DoExternalRegistration();
  void DoExternalUnRegistration();
  void StopExternalSources();  // of a node that has left the graph: also its watches

  // Makes the folder's watches match its path and its counts of child registrations, registered
  // children and deep registrations. Call it, under no lock, whenever one of those counts has left
  // or reached 0. On a local volume the watches are in place on return.
  void UpdateWatches();
  // For a folder that has another name or parent: watches and lists each observed folder at and
  // below it anew.
  void RecursiveSyncOfObserveNodes();

  // Something changed in the folder at that path. Runs on the system-notification queue.
  static void HandleChange(const TString& path, NodeRequestOptions options);
  static uint32_t KQueueRegistrationCount();

 private:
  friend class TAliasTarget;
  friend class TChildrenList;
  friend class WvVKNode;

  TNode(const TNodePtr& parent, TFSInfo::Ptr record, Volume volume);
  ~TNode();

  // One of a few hundred locks that all nodes share, so never hold two. Under it only copy or swap;
  // a record's lock may be taken.
  UnfairLock& InfoLock() const;
  TNodeOverflow& Overflow();  // under the info lock

  // Runs `exchange`, which gives the node the record, and takes along what depends on it. False
  // when `exchange` says that it did not.
  bool TakeRecord(const TFSInfo::Ptr& record, bool keepProviderItem,
                  const std::function<bool()>& exchange);
  // Both give the old record, or null when the new one was refused. The first runs the second under
  // the parent's list lock, so that no search misses the node under its new name.
  TFSInfo::Ptr ExchangeRecordAndPlace(const TFSInfo::Ptr& record, const TFSInfo* compared);
  TFSInfo::Ptr ExchangeRecord(const TFSInfo::Ptr& record, const TFSInfo* compared);
  void MoveRecordsBelow() const;

  std::shared_ptr<const TTempProperties> TemporaryProperties() const;  // mostly null

  // A folder of 100,000 items has as many nodes: what few of them need belongs in the overflow.

  // Guarded by the info lock.
  Volume fVolumeInfoPtr;
  TFSInfo::Ptr fFSInfo;
  TWeakNodePtr fParent;
  std::unique_ptr<TNodeOverflow> fOverflow;

  std::atomic<TChildrenList*> fChildrenList = nullptr;  // owned, set once
  uint32_t fJoinedAt = 0;  // the generation of the parent's list then; guarded by that list's lock
  std::atomic<uint16_t> fFlags = 0;
};
