// Nodes: finding one, what it is, and what can be done with it.
//
// A node is one item of the live graph: a file, a folder, a volume or a virtual item. An item that
// is renamed keeps its node.
//
// A handle is an object as those of Core.h. Each one that a function gives is a new reference,
// which the caller gives back with NodeDisposeNodeRef or QkRelease. Any thread may call.
//
// Outputs are null after a failure. Without an output to fill the answer is kStatusNoValue. For a
// handle that is null or none of a node it is kStatusNoItem, and mostly also when the node's item
// was deleted or its volume has gone. Nodes can be found only while the library is open.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/NodeAttributes.h"
#include "tamsket/NodeComparison.h"
#include "tamsket/Permissions.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/SpecialNodes.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"
#include "tamsket/UniqueNames.h"

VK_BEGIN_C

// -- Handles

// Adds a reference and returns the same handle.
VK_EXPORT NodeRef NodeCopyNodeRef(NodeRef node);
// Drops one. Null is ignored.
VK_EXPORT void NodeDisposeNodeRef(NodeRef node);

// 0 until the library sees that the node's item is gone.
VK_EXPORT VKStatus NodeValidate(NodeRef node);

// -- Finding a node
//
// Null whatever went wrong. With a request the answer is always null: a task looks for the node,
// and holds it once the task's status is 0.

// The path is absolute; any other finds nothing. A symlink at its end is not followed.
VK_EXPORT NodeRef NodeCopyFromPathName(QkStringRef path, NodeRequestRef request,
                                       NodeRequestOptions options);
VK_EXPORT NodeRef NodeCopyFromURL(QkURLRef url, NodeRequestRef request, NodeRequestOptions options);
// Of a bookmark, as an alias file holds it. It also leads to an item that was moved.
VK_EXPORT NodeRef NodeCopyFromBookmarkData(QkDataRef bookmark, NodeRequestRef request,
                                           NodeRequestOptions options);

// By a selector of SpecialNodes.h; kStatusNoSuchThing for any other. 0 and null when this machine
// has no such node. `reserved` is null.
VK_EXPORT VKStatus NodeCopySpecialFolder(uint32_t selector, NodeRef* node, const void* reserved);

// By a folder type of SpecialNodes.h: the folder that serves the volume of `node`, or without a
// node wherever the user has it. `create` makes a folder that is missing.
VK_EXPORT VKStatus NodeFindFolder(NodeRef node, uint32_t type, uint8_t create, NodeRef* folder);

// -- What a node is

// Replaces the questions in `attributes` by those whose answer is yes.
VK_EXPORT VKStatus NodeIs(NodeRef node, NodeAttributes* attributes);

// One question each. False also when there is no node.
VK_EXPORT bool NodeIsVirtual(NodeRef node);
VK_EXPORT bool NodeIsVolume(NodeRef node);  // the top folder of one
// A folder or another node with children, or an alias or a symlink that leads to one. A symlink
// counts as one until it was followed. That happens in the background, and kEventPropertyChanged of
// prIsFolder tells when the answer is final.
VK_EXPORT bool NodeIsContainer(NodeRef node);
VK_EXPORT bool NodeIsPackage(NodeRef node);  // a folder that is shown as a file
VK_EXPORT bool NodeIsVisible(NodeRef node);
VK_EXPORT bool NodeIsAlias(NodeRef node);  // or a symlink
VK_EXPORT bool NodeIsSymLink(NodeRef node);
VK_EXPORT bool NodeIsApplication(NodeRef node);
VK_EXPORT bool NodeIsClipping(NodeRef node);
VK_EXPORT bool NodeIsLocation(NodeRef node);  // a file that holds a URL
VK_EXPORT bool NodeIsFontFile(NodeRef node);
VK_EXPORT bool NodeHasCustomIcon(NodeRef node);
VK_EXPORT bool NodeUserIsOwner(NodeRef node);
VK_EXPORT bool NodeIsFullyFormed(NodeRef node);  // no copy is writing it
VK_EXPORT bool NodeIsComputer(NodeRef node);
VK_EXPORT bool NodeIsQuery(NodeRef node);
VK_EXPORT bool NodeIsSavedQuery(NodeRef node);
VK_EXPORT bool NodeIsQueryHit(NodeRef node);
VK_EXPORT bool NodeIsQueryHitsContainer(NodeRef node);

VK_EXPORT bool NodeIsOnSSD(NodeRef node);
// Whether it lies on a volume that the system started from and keeps read-only.
VK_EXPORT bool NodeIsOnReadOnlySystemVolume(NodeRef node);
// Mounts below /dev, /proc, /run and /sys count as part of the volume around them.
VK_EXPORT bool NodesOnSameVolume(NodeRef a, NodeRef b);

// -- Ordering nodes
//
// Each answers what the client's function does for the property of the two nodes: a name (prName,
// here as on the disk, or prDisplayName), or a date in whole seconds, a size, a type or a creator.
// For other properties and for virtual nodes the answer is 0. The longer forms tell whether the
// nodes could be compared: `status`, which may be null, receives 0 or kStatusNoValue.

VK_EXPORT int16_t NodeStringCompare(NodeRef a, NodeRef b, VKProperty property,
                                    NodeStringCollation collation);
VK_EXPORT int16_t _NodeStringCompareWithError(NodeRef a, NodeRef b, VKProperty property,
                                              NodeStringCollation collation, VKStatus* status);
VK_EXPORT int16_t NodeNumberCompare(NodeRef a, NodeRef b, VKProperty property,
                                    NodeNumberComparison comparison);
VK_EXPORT int16_t _NodeNumberCompareWithError(NodeRef a, NodeRef b, VKProperty property,
                                              NodeNumberComparison comparison, VKStatus* status);

// -- Bringing a node in step with the disk. Nodes that are observed stay so by themselves.

// Without a request, reads the item and lists a folder before it returns; kSyncWithoutChildren
// leaves the children out. With one, and for a virtual node, this happens in the background, and
// the children are read only while somebody observes them.
VK_EXPORT VKStatus NodeSynchronize(NodeRef node, NodeRequestRef request,
                                   NodeRequestOptions options);
// The same as with a request, but for real items only.
VK_EXPORT void NodeSync(NodeRef node);       // in the background
VK_EXPORT void _NodeSyncSync(NodeRef node);  // before it returns

// -- Owner and permissions

// With a request, what would take long comes as kEventPropertyChanged of prSecurityRef: the answer
// is 0, and the record is left alone.
VK_EXPORT VKStatus NodeCopyPermissionInfo(NodeRef node, FSPermissionInfo* info,
                                          NodeRequestRef request, NodeRequestOptions options);

// Names, numbers and identifiers of users or groups, as the node's volume knows them. The caller
// releases the objects. kStatusNotFound when there is none.
VK_EXPORT VKStatus NodeCopyUserOrGroupUUIDToName(NodeRef node, bool isGroup, QkUUIDRef uuid,
                                                 QkStringRef* name);
VK_EXPORT VKStatus NodeMapNameToUserOrGroupUUID(NodeRef node, bool isGroup, QkStringRef name,
                                                QkUUIDRef* uuid);
VK_EXPORT VKStatus NodeCopyUserOrGroupIDToName(NodeRef node, bool isGroup, uint32_t id,
                                               QkStringRef* name);
VK_EXPORT VKStatus NodeMapNameToUserOrGroupID(NodeRef node, bool isGroup, QkStringRef name,
                                              uint32_t* id);

// -- Clippings and aliases

// What a clipping file holds, and its file type. In the dictionary, the four bytes of a type's code
// are the key of that type's data. With a request the data come as kEventClippingData.
// kStatusNotClipping for any other item.
VK_EXPORT VKStatus NodeCopyClippingData(NodeRef node, uint32_t* fileType, QkDictionaryRef* data,
                                        NodeRequestRef request);

// Makes an alias file for the item of one URL in the folder of the other. Without `uniqueName`, a
// name that is taken is kStatusExists. The library need not be open.
VK_EXPORT VKStatus _NodeCreateBookmarkFile(QkURLRef target, QkURLRef folder, QkStringRef name,
                                           NodeUniqueNameCallback uniqueName);

// The first two fields of a NodeNameSyntaxHint, the longest name in the lower half. It is the same
// for every node and without one.
VK_EXPORT VKStatus NodeGetNameSyntaxHint(NodeRef node, uint64_t* hint);

// Asks the program that copies or transfers the item to stop, if it can (prInlineProgress).
VK_EXPORT void NodeInlineProgressCancel(NodeRef node);

// -- Replicas
//
// A replica is a further handle of a node. Whatever is asked of it, the node answers; but it is
// another object, so a client can keep one node in two places and tell them apart. The events that
// a child was changed or removed come once for the child and once for each of its replicas.

// The same node and key give the same replica while that lives. The key is the client's own.
VK_EXPORT void NodeCreateNewReplicaNode(NodeRef node, const void* key, NodeRef* replica);
// Fills the caller's array, which has room for `count` handles, with the replicas that live, and
// sets `count` to their number. kStatusBufferTooSmall when that is larger; the array, which may be
// null, is then left alone.
VK_EXPORT VKStatus NodeCopyReplicaNodes(NodeRef node, uint32_t* count, NodeRef* replicas);
// The node that a replica stands for; of any other node, the node itself.
VK_EXPORT void NodeResolveReplicaNode(NodeRef node, NodeRef* original);

// -- A pointer of the client's

// A node and its replicas share one. What it replaces is the client's to free; the last one goes to
// the callback of _NodeSetCustomNodesCallBacks (Context.h) when the node ends.
VK_EXPORT void _NodeSetCustomNode(NodeRef node, void* data);
VK_EXPORT void* _NodeGetCustomNode(NodeRef node);

// -- For the whole process

// Whether an item that was never used gives its modification date as its date of last use. It does
// so at first.
VK_EXPORT void _NodeUseModDateAsDefaultOpenDate(bool use);

// How folders are listed, in place of the preferences: whether stores are kept off network volumes,
// whether names may be read without asking for each item's values, and whether the times that
// listings take are noted.
VK_EXPORT void _NodeSetPopulationPrefs(bool noNetworkStores, bool canUseReadDir,
                                       bool timeIterations);
// What was noted for the folder with this very path; null when nothing was. "iterationCount" says
// how often it was listed. The last time has its "duration" in seconds and its "numberOfItems", and
// whether names alone were read ("didUseReaddir") and would have been enough
// ("shouldHaveUsedReaddir").
VK_EXPORT QkDictionaryRef _NodeCopyPerfDataForPath(QkStringRef path);

// Whether a creation date is one of the two that mark a folder as busy.
VK_EXPORT bool VK_DateIsBusyFolderDate(QkAbsoluteTime date);

VK_END_C
