// The properties of nodes: names, dates, sizes, kinds and all others. PropertyCodes.h has their
// codes, and says the type of each.
//
// A property is read and set as its type. kStatusWrongType says that it does not convert,
// kStatusNoProperty that the node has no such property or no value for it, as does kStatusNoStore
// for a virtual node. A handle without a node is kStatusNoItem, as is an item that is gone when it
// is to be changed; a missing output or value is kStatusNoValue.
//
// What was read once is kept, and follows the disk while the item or its folder is observed.
// Otherwise NodeSynchronize (Node.h) reads it again.
//
// -- Requests
//
// Some values have to be fetched from the disk or a server. Without a request (NULL), a call
// fetches them before it returns, which may take long. With a request it never waits: a getter
// answers 0 at once with 0, null or a first guess, and the value is fetched in the background. Who
// observes the node (Events.h) then gets kEventPropertyChanged unless the guess was right, and
// reads it again. The size of a folder comes only while the folder or its parent is observed with
// kNotifyDeepChildren. A setter with a request only says that the change is under way.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Permissions.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/PropertyValues.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"

VK_BEGIN_C

// -- Getters. The options are those for reading a property (RequestOptions.h).

// These leave the variable as it is unless the answer is 0.
VK_EXPORT VKStatus NodeGetPropertyAsBool(NodeRef node, VKProperty code, bool* value,
                                         NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyAsBoolean(NodeRef node, VKProperty code, uint8_t* value,
                                            NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyAsByte(NodeRef node, VKProperty code, uint8_t* value,
                                         NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyAsInt16(NodeRef node, VKProperty code, int16_t* value,
                                          NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyAsInt32(NodeRef node, VKProperty code, int32_t* value,
                                          NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyAsInt64(NodeRef node, VKProperty code, int64_t* value,
                                          NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyAsOSType(NodeRef node, VKProperty code, uint32_t* value,
                                           NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyAsQkAbsoluteTime(NodeRef node, VKProperty code,
                                                   QkAbsoluteTime* value, NodeRequestRef request,
                                                   NodeRequestOptions options);

// These give a new reference, which the caller releases, and null unless the answer is 0. It may be
// null even then.
VK_EXPORT VKStatus NodeGetPropertyAsIconRef(NodeRef node, VKProperty code, IconRef* icon,
                                            NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeCopyPropertyAsQkString(NodeRef node, VKProperty code, QkStringRef* string,
                                              NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeCopyPropertyAsQkArray(NodeRef node, VKProperty code, QkArrayRef* array,
                                             NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeCopyPropertyAsQkDictionary(NodeRef node, VKProperty code,
                                                  QkDictionaryRef* dictionary,
                                                  NodeRequestRef request,
                                                  NodeRequestOptions options);
VK_EXPORT VKStatus NodeCopyPropertyAsQkSecurity(NodeRef node, VKProperty code,
                                                QkFileSecurityRef* security, NodeRequestRef request,
                                                NodeRequestOptions options);
VK_EXPORT VKStatus NodeCopyPropertyAsQkData(NodeRef node, VKProperty code, QkDataRef* data,
                                            NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeCopyPropertyAsQkDate(NodeRef node, VKProperty code, QkDateRef* date,
                                            NodeRequestRef request);

// A new number of that type, which is an integer of 16, 32 or 64 bits: kStatusNoValue for another.
VK_EXPORT VKStatus NodeCopyPropertyAsQkNumber(NodeRef node, VKProperty code, QkNumberRef* number,
                                              QkNumberType type, NodeRequestRef request,
                                              NodeRequestOptions options);

// For the properties whose values are objects of a class of their own. The variable must hold null
// or an object, which is released.
VK_EXPORT VKStatus NodeCopyPropertyAsZvObject(NodeRef node, VKProperty code, const void** object,
                                              NodeRequestRef request, NodeRequestOptions options);

// UTF-16 units, without a NUL. Set `length` to 0 first; it receives the number of units. When that
// exceeds the capacity, the answer is kStatusBufferTooSmall and the buffer stays as it is.
VK_EXPORT VKStatus NodeGetPropertyAsString(NodeRef node, VKProperty code, size_t capacity,
                                           size_t* length, uint16_t* buffer, NodeRequestRef request,
                                           NodeRequestOptions options);

// The same for bytes, but the size is always written, and the buffer may be null to ask for it.
VK_EXPORT VKStatus NodeGetPropertyAsData(NodeRef node, VKProperty code, size_t capacity,
                                         size_t* size, void* buffer, NodeRequestRef request);

// -- Setters. Those that are given an object refuse null.
//
// Comments, positions of icons and codes of the client's own go into the store of the item's folder
// (PropertyStore.h), which takes up to 1,500 bytes for each and is written within five seconds. The
// answer is 0 also where the user may not write to that folder; the value then lasts only while the
// library is open.

VK_EXPORT VKStatus NodeSetPropertyAsBool(NodeRef node, VKProperty code, bool value,
                                         NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsBoolean(NodeRef node, VKProperty code, uint8_t value,
                                            NodeRequestRef request);  // all but 0 is true
VK_EXPORT VKStatus NodeSetPropertyAsByte(NodeRef node, VKProperty code, uint8_t value,
                                         NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsInt16(NodeRef node, VKProperty code, int16_t value,
                                          NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsInt32(NodeRef node, VKProperty code, int32_t value,
                                          NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsInt64(NodeRef node, VKProperty code, int64_t value,
                                          NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsOSType(NodeRef node, VKProperty code, uint32_t value,
                                           NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsQkAbsoluteTime(NodeRef node, VKProperty code,
                                                   QkAbsoluteTime value, NodeRequestRef request);
// The item's own icon from now on. It loses that again when prIconRef is set to no bytes with
// NodeSetPropertyAsData; null is refused.
VK_EXPORT VKStatus NodeSetPropertyAsIconRef(NodeRef node, VKProperty code, IconRef icon,
                                            NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsQkString(NodeRef node, VKProperty code, QkStringRef string,
                                             NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsQkArray(NodeRef node, VKProperty code, QkArrayRef array,
                                            NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsQkSecurity(NodeRef node, VKProperty code,
                                               QkFileSecurityRef security, NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsQkDate(NodeRef node, VKProperty code, QkDateRef date,
                                           NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsQkData(NodeRef node, VKProperty code, QkDataRef data,
                                           NodeRequestRef request);

// Sets an integer of the number's type: 16, 32 or 64 bits. kStatusNoValue for other numbers.
VK_EXPORT VKStatus NodeSetPropertyAsQkNumber(NodeRef node, VKProperty code, QkNumberRef number,
                                             NodeRequestRef request);

// UTF-16 units, and bytes. The options are those for writing a property (RequestOptions.h).
VK_EXPORT VKStatus NodeSetPropertyAsString(NodeRef node, VKProperty code, size_t length,
                                           const uint16_t* units, NodeRequestRef request);
VK_EXPORT VKStatus NodeSetPropertyAsData(NodeRef node, VKProperty code, size_t size,
                                         const void* bytes, NodeRequestRef request,
                                         NodeRequestOptions options);

// Removes what was set for an item and is kept in its folder's store, such as a comment.
VK_EXPORT VKStatus RemoveNodePropertyValue(NodeRef node, VKProperty code);

// -- One property of many nodes
//
// Each output has an element for each node, which is written whatever it held: null or 0 when the
// value was not read. The answer is 0 all the same. Strings are new references.

VK_EXPORT VKStatus NodeCopyPropertyForNodesAsQkStrings(const NodeRef* nodes, size_t count,
                                                       VKProperty code, QkStringRef* strings,
                                                       NodeRequestRef request,
                                                       NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyForNodesAsQkAbsoluteTimes(const NodeRef* nodes, size_t count,
                                                            VKProperty code, QkAbsoluteTime* times,
                                                            NodeRequestRef request,
                                                            NodeRequestOptions options);
VK_EXPORT VKStatus NodeGetPropertyForNodesAsInt32s(const NodeRef* nodes, size_t count,
                                                   VKProperty code, int32_t* values,
                                                   NodeRequestRef request,
                                                   NodeRequestOptions options);

// For the children of a few folders. The first listing of a server's folder reads only names: these
// list it again with all properties, instead of fetching them child by child. Dates that are not
// known yet are not fetched on the main thread, nor for 1,000 nodes or more.
VK_EXPORT void NodeCopyPropertiesAsQkStrings(const NodeRef* nodes, size_t count, VKProperty code,
                                             QkStringRef* strings);
VK_EXPORT void NodeGetPropertiesAsQkAbsoluteTimes(const NodeRef* nodes, size_t count,
                                                  VKProperty code, QkAbsoluteTime* times);
VK_EXPORT void NodeCopyPropertiesAsInt32s(const NodeRef* nodes, size_t count, VKProperty code,
                                          int32_t* values);

// What a client needs to sort a folder. The strings are new references.
typedef struct NodeSortRecord {
  NodeRef node;             // set this, and the others to null and 0
  QkStringRef name;         // as on the disk, where prName differs (":"); empty for a search's hit
  QkStringRef displayName;  // a record that has one already is passed over
  QkStringRef string;       // the property `stringCode`, or the empty string
  // The property `numberCode`, of the type int16 or int64, unless it is one of the dates below.
  int64_t number;
  void* reserved;  // not touched
  // prCreationDate, prModificationDate, prLastUsedDate or prDateAdded; kMissingDate for none.
  QkAbsoluteTime date;
} NodeSortRecord;

// Fills the records. `stride` is the distance from one to the next, so that each may be the start
// of a larger struct. Either code may be prNullProperty. Numbers and dates that are not known yet
// are not fetched. When only a string is asked for, this ends with the status of the first that
// could not be read, and the records behind it are as they were.
VK_EXPORT VKStatus _NodeCopyValuesForSortRecordArray(uint32_t count, NodeSortRecord* records,
                                                     size_t stride, VKProperty stringCode,
                                                     VKProperty numberCode);

// -- Permissions

// What the user may do. `permissions` has the bits to ask about, and keeps those that are granted.
VK_EXPORT VKStatus NodeGetPermissions(NodeRef node, Permissions* permissions);

// Gives the item the record's security or, when that is null, its owner, group and mode. The item
// then loses its access list (ACL).
VK_EXPORT VKStatus NodeSetPermissionInfo(NodeRef node, const FSPermissionInfo* info,
                                         NodeRequestRef request);

// -- Icons, decorations and use

// The icon as the item's own, without badges for links and the like. A new reference.
VK_EXPORT VKStatus _NodeGetUnbadgedIconRef(NodeRef node, IconRef* icon);

// Whether prIconRef is the item's final icon, and not a first guess by its name.
VK_EXPORT bool _NodeIconIsFetched(NodeRef node);

// The texts of a decoration that a file provider gives the item (an object of prItemDecorations);
// null when there are none. The variable must hold null or an array, which is released.
VK_EXPORT VKStatus NodeCopyDecorationLabels(NodeRef node, const void* decoration,
                                            QkArrayRef* labels);

// Makes now the item's date of last use, in the background. kStatusNoValue for a virtual node.
VK_EXPORT VKStatus _NodeMarkAsUsed(NodeRef node);

VK_END_C
