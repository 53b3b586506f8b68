// The property store of a folder: what its items have beside their files, such as comments, the
// positions of icons, and when they were added to the folder.
//
// Each value stands under the name of its item, "." for the folder itself, and its property code.
// Programs that show folders use the properties of the nodes (Properties.h). The functions for
// stores are for programs that have no nodes, and need no open context. Any thread may call.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Loop.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/PropertyList.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// -- The store of a folder

typedef struct OpaquePropertyStore* PropertyStoreRef;

// The records that the folder's store has now: none when it has no store, or one that cannot be
// read. They are the caller's own, and nothing that is done to them is written. Null for no URL, or
// when memory ran out.
VK_EXPORT PropertyStoreRef _CopyPropertyStoreWithURL(QkURLRef folderURL);

// The same, but what is set is written when the store is released. Null, too, when there is no such
// folder.
VK_EXPORT PropertyStoreRef _CreatePropertyStoreAtURL(QkURLRef folderURL);

// Writes what was set, as far as the user may write to the folder. Ignores null.
VK_EXPORT void _ReleasePropertyStore(PropertyStoreRef store);

// Sets every value of the list for the item of that name. The file takes values of up to 1,500
// bytes, and of objects only strings; it is written without the others.
VK_EXPORT void _SetPropertyListForName(PropertyStoreRef store, QkStringRef itemName,
                                       PropertyListRef list);

// When the item was added to the folder. False, and a date of 0, when the store does not know.
VK_EXPORT bool _CopyDateAddedForName(PropertyStoreRef store, QkStringRef itemName,
                                     QkAbsoluteTime* date);

// Null when the item has no comment.
VK_EXPORT QkStringRef _CopyCommentForName(PropertyStoreRef store, QkStringRef itemName);

// -- Reading all values of a store

// The type of a value, and what its bytes are.
VK_ENUM(VKPropertyType){
    kVKPropertyObject = 0,    // no bytes; also a value that is empty
    kVKPropertyBool = 1,      // uint8_t, 0 or 1
    kVKPropertyByte = 2,      // uint8_t
    kVKPropertyInt16 = 3,     // int16_t
    kVKPropertyInt32 = 4,     // int32_t
    kVKPropertyInt64 = 5,     // int64_t
    kVKPropertyCode = 6,      // uint32_t, a code of four characters
    kVKPropertyPoint = 7,     // VKPoint
    kVKPropertyDateTime = 8,  // never: dates come as the next
    kVKPropertyTime = 9,      // QkAbsoluteTime
    kVKPropertyString = 10,   // UTF-16 units, without a NUL
    kVKPropertyData = 11,
};

// The code by which a store's file names the type: 'bool', 'long', 'ustr' and so on. 'null' for
// kVKPropertyObject and for numbers that are no type.
VK_EXPORT uint32_t VKPropertyTypeToPropertyReferenceDataType(VKPropertyType type);

// Is given one value. The name is UTF-8. The status is 0 unless the value has no bytes. The bytes
// may stand at any address, so read them by memcpy; like the name, they last as long as the call.
// False ends the reading.
typedef struct PropertyStoreBlock {
  bool (*function)(void* info, const char* itemName, VKProperty code, VKPropertyType type,
                   VKStatus status, uint32_t length, const void* bytes);
  NodeClientContext context;
} PropertyStoreBlock;

// Calls the block for each value, in the order of the names, before it returns.
VK_EXPORT void _EnumerateProperties(PropertyStoreRef store, const PropertyStoreBlock* block);

// -- The stores of nodes

// The bits of prVKStoreStatus. Writing kVKStoreHasChanges has the store written.
VK_CONSTANT(int32_t, kVKStoreIsLoaded, 0x1);
VK_CONSTANT(int32_t, kVKStoreHasChanges, 0x4);  // that are going to be written

// From now on the folder's items have the values that those of `source` have, and what is set for
// them goes to the store of `source`. kStatusNoItem when one of the two is gone.
VK_EXPORT VKStatus _NodeMapVKStore(NodeRef folder, NodeRef source);

// Undoes this for all folders of the node's volume. kStatusNoItem when the node is gone.
VK_EXPORT VKStatus _NodeClearVKStoreMappings(NodeRef node);

// -- The positions of many icons

// Where an item's icon stands in the window of its folder. The library does not look into it.
typedef struct NodeSpatialData {
  uint8_t bytes[16];
} NodeSpatialData;

// Set and get the positions of `count` children of a folder: the first value is that of the first
// child, and so on. The code is prIconSpatialLocation, or prDesktopIconSpatialLocation for items on
// the desktop; for any other the status is kStatusNoProperty.
//
// Both end with kStatusNoItem at a child that is no node, and with kStatusNoValue at one of another
// folder; what was done before stands. When all are set, the folder's observers hear
// kEventIconPositionsWritten. The children of a virtual container have their values in several
// stores. There all are set, and the status is that of the first that failed.
//
// The option kDontMarkStoreDirty leaves the writing to the store's next change.
VK_EXPORT VKStatus _NodeSetSpatialDataBulk(NodeRef folder, VKProperty code, uint32_t count,
                                           const NodeRef* children, const NodeSpatialData* values);
VK_EXPORT VKStatus _NodeSetSpatialDataBulkWithOptions(NodeRef folder, VKProperty code,
                                                      uint32_t count, const NodeRef* children,
                                                      const NodeSpatialData* values,
                                                      NodeRequestOptions options);
// The value of a child without a position stays as it is.
VK_EXPORT VKStatus _NodeGetSpatialDataBulk(NodeRef folder, VKProperty code, uint32_t count,
                                           const NodeRef* children, NodeSpatialData* values);

VK_END_C
