// The children of a folder: listing them, finding one by name, and making virtual ones.
//
// A folder is any node with children, so also a volume, the computer or a list of the sidebar.
//
// A handle that comes back is a new reference, which the caller gives back with QkRelease. Outputs
// are null after a failure. Without an output to fill the answer is kStatusNoValue, for a handle
// without a node kStatusNoItem. While the library is closed there are no children: the answer is
// null or kStatusNoItem.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/PropertyList.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"
#include "tamsket/UniqueNames.h"

VK_BEGIN_C

// -- Listing
//
//   NodeIteratorRef children;
//   if (NodeNewIterator(folder, &children, NULL, kIterateVisibleOnly) == kStatusOK) {
//     for (NodeRef child = NodeIteratorFirst(children); child; child = NodeIteratorNext(children))
//     {
//       ...
//       QkRelease(child);
//     }
//     NodeDisposeIterator(children);
//   }

// The children that were known when the iterator was made: those of a sidebar list in its order,
// all others in any. Pipes, sockets and devices are left out. One thread at a time may use an
// iterator. A null one has no children.
typedef VK_CLASS TNodeIterator* NodeIteratorRef;

// Without a request, a folder that was never listed is listed now, which may take long. With one it
// is listed in the background, and the iterator has only what is known so far: make another after
// kEventSyncCompleted. Later changes on the disk show only in a folder that is observed, or after
// NodeSynchronize (Node.h).
//
// An item without children gives 0 and null. A folder that the user may not read looks like an
// empty one: NodeGetPermissions (Properties.h) tells, asked for kPermissionBrowse. A handle without
// a node is kStatusNoValue. The options are those for iterating (RequestOptions.h).
VK_EXPORT VKStatus NodeNewIterator(NodeRef folder, NodeIteratorRef* iterator,
                                   NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeNewSortedIterator(NodeRef folder, NodeIteratorRef* iterator,
                                         NodeRequestRef request, NodeRequestOptions options);

// Null at the end. These pass over what was removed since the iterator was made.
VK_EXPORT NodeRef NodeIteratorFirst(NodeIteratorRef iterator);  // begins again
VK_EXPORT NodeRef NodeIteratorNext(NodeIteratorRef iterator);

// These count what was removed, too. An index does not move the iterator.
VK_EXPORT uint64_t NodeIteratorSize(NodeIteratorRef iterator);
VK_EXPORT NodeRef NodeIteratorAtIndex(NodeIteratorRef iterator, uint32_t index);

// False when the folder's first listing had not ended, so that children may be missing.
VK_EXPORT bool NodeIteratorFullyPopulated(NodeIteratorRef iterator);

VK_EXPORT void NodeDisposeIterator(NodeIteratorRef iterator);

// How many children are known. It lists nothing; an item without children has 0.
VK_EXPORT VKStatus NodeGetChildrenCount(NodeRef folder, uint64_t* count);

// Why a file provider could not list the folder; null when it could. kStatusNoValue for a virtual
// node and for an item without children. The variable must hold null or an error, which is
// released.
VK_EXPORT VKStatus NodeCopyEnumeratorError(NodeRef folder, QkErrorRef* error);

// -- Finding

// Finds a child by the name that is shown (prName). A link or an alias of a folder is looked into
// as that folder. When there is no such child, the answer is 0 and null; for an item without
// children it is kStatusNoValue, and for a name of more than 255 UTF-16 units kStatusBadName.
//
// Without a request the disk is asked for a child that is not known yet. With one, only a known
// child comes at once. Otherwise a task of the kind kTaskFindChild looks on, and its node is then
// the child, or null.
VK_EXPORT VKStatus NodeCopyChildFromName(NodeRef folder, QkStringRef name, NodeRef* child,
                                         NodeRequestRef request);

// -- New items
//
// Each makes an item in a folder, on the disk and in the graph. "/" in a name is stored as ":".
// When the name is taken, `uniqueName` gives others; without it, the answer is kStatusExists. The
// properties, which may be null, are set on the new item. The answer for what is no folder is
// kStatusNoContainer.
//
// With a request, a task makes the item. The call answers 0 and null, and the task's status and
// node are the result.

VK_EXPORT VKStatus NodeCreateNewFolder(NodeRef folder, QkStringRef name,
                                       NodeUniqueNameCallback uniqueName,
                                       PropertyListRef properties, NodeRef* child,
                                       NodeRequestRef request, NodeRequestOptions options);

// An alias file, which finds its target also after that has moved.
VK_EXPORT VKStatus NodeCreateNewAlias(NodeRef folder, QkStringRef name,
                                      NodeUniqueNameCallback uniqueName, PropertyListRef properties,
                                      NodeRef target, NodeRef* child, NodeRequestRef request,
                                      NodeRequestOptions options);

// A file that leads to a URL. Its name gets the fitting extension.
VK_EXPORT VKStatus NodeCreateNewLocation(NodeRef folder, QkStringRef name,
                                         NodeUniqueNameCallback uniqueName,
                                         PropertyListRef properties, QkURLRef url, NodeRef* child,
                                         NodeRequestRef request, NodeRequestOptions options);

// A file that keeps dragged data: a dictionary of data, whose keys are the four bytes of a code.
VK_EXPORT VKStatus NodeCreateNewClipping(NodeRef folder, QkStringRef name,
                                         NodeUniqueNameCallback uniqueName,
                                         PropertyListRef properties, uint32_t type,
                                         QkDictionaryRef contents, NodeRef* child,
                                         NodeRequestRef request, NodeRequestOptions options);

// An empty file. Until it is marked as complete (Tags.h), it counts as one that is being written.
VK_EXPORT VKStatus NodeCreateNewFile(NodeRef folder, QkStringRef name,
                                     NodeUniqueNameCallback uniqueName, PropertyListRef properties,
                                     NodeRef* child, NodeRequestRef request,
                                     NodeRequestOptions options);

// -- Entries of the sidebar
//
// The lists of the sidebar (kSpecialNodeFavorites and the others of SpecialNodes.h) have virtual
// children, which stand for items anywhere. The change is written at once. The list's children
// follow a moment later, and the observers of the list hear of it.

// Puts an entry for `target` at that index; a larger one than the last is the end. The target needs
// a URL, unless it is a media device or the properties have prKind. They may be null, and say:
//
//   prName                           the entry's name, if not that of the target
//   prKind                           a URL to which the entry leads, instead of the target's
//   prObjectIdentifier               of the application or the provider to which the entry belongs
//   prIsOstrelInSidebar, prIsOstrelLibraryInSidebar, prIsDataSeparatedOstrelInSidebar,
//   prIsBaylineInSidebar             true for an entry of that kind
//
// kStatusNoValue when `container` is no virtual node. With a request the entry is put in by a task,
// whose status is the result, and the output stays null.
VK_EXPORT VKStatus NodeCreateNewVirtualChildAtIndexWithProperties(NodeRef container, NodeRef target,
                                                                  uint32_t index,
                                                                  PropertyListRef properties,
                                                                  NodeRef* entry,
                                                                  NodeRequestRef request);

// The same without properties.
VK_EXPORT VKStatus NodeCreateNewVirtualChildAtIndex(NodeRef container, NodeRef target,
                                                    uint32_t index, NodeRef* entry,
                                                    NodeRequestRef request);

// The same for a target that is a real item. For any other it answers kStatusNoValue.
VK_EXPORT VKStatus NodeCreateVirtualChildAtIndexIn(NodeRef container, NodeRef target,
                                                   uint32_t index, NodeRef* entry);

// The entry that stands for `target`, with its index. kStatusNoSuchThing when there is none.
VK_EXPORT VKStatus NodeFindVirtualChild(NodeRef container, NodeRef target, NodeRef* entry,
                                        uint32_t* index);

// Moves an entry to another index. With a request a task does it, whose status is the result.
VK_EXPORT VKStatus NodeSetVirtualChildIndex(NodeRef entry, uint32_t index, NodeRequestRef request);
VK_EXPORT VKStatus NodeSetVirtualNodeIndex(NodeRef entry, uint32_t index);

// Takes the entry out of its list, and hides a tag. kStatusNotRemovable for an entry that is
// locked.
VK_EXPORT VKStatus NodeRemoveVirtualNode(NodeRef entry);
VK_EXPORT bool NodeVirtualChildLocked(NodeRef entry);

// -- Nodes of the client's own
//
// These are in no list of children and nothing on the disk stands behind them. The parent, which
// may be null, does not come to know of them.

// A document, or with a target an alias of it. The options are ignored.
VK_EXPORT VKStatus NodeCreateNewVirtualNode(NodeRef parent, QkStringRef name, NodeRef target,
                                            NodeRequestOptions options, NodeRef* node);

// It has the icon of a folder, but can have no children. `reserved` is ignored.
VK_EXPORT VKStatus NodeCreateNewVirtualFolder(NodeRef parent, QkStringRef name,
                                              const void* reserved, NodeRef* folder);

VK_END_C
