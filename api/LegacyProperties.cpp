// The older getters and setters of properties, and the older calls for property lists.
#include "api/TypedValues.h"
#include "foundation/PropertyList.h"
#include "platform/objects/Point.h"
#include "tamsket/Legacy.h"

// -- Properties of nodes

VKStatus GetNodePropertyAsBoolean(NodeRef node, VKProperty code, uint8_t* value,
                                  NodeRequestRef* request) {
  if (request) *request = nullptr;
  if (value) *value = false;
  return Get<bool>(KnownNodeValues{node}, code, value);
}

VKStatus GetNodePropertyAsByte(NodeRef node, VKProperty code, uint8_t* value,
                               NodeRequestRef* request) {
  if (request) *request = nullptr;
  return Get<uint8_t>(KnownNodeValues{node}, code, value);
}

VKStatus GetNodePropertyAsInt16(NodeRef node, VKProperty code, int16_t* value,
                                NodeRequestRef* request) {
  if (request) *request = nullptr;
  return Get<int16_t>(KnownNodeValues{node}, code, value);
}

VKStatus GetNodePropertyAsInt32(NodeRef node, VKProperty code, int32_t* value,
                                NodeRequestRef* request) {
  if (request) *request = nullptr;
  return Get<int32_t>(KnownNodeValues{node}, code, value);
}

VKStatus GetNodePropertyAsInt64(NodeRef node, VKProperty code, int64_t* value,
                                NodeRequestRef* request) {
  if (request) *request = nullptr;
  return Get<int64_t>(KnownNodeValues{node}, code, value);
}

VKStatus GetNodePropertyAsOSType(NodeRef node, VKProperty code, uint32_t* value,
                                 NodeRequestRef* request) {
  if (request) *request = nullptr;
  return Get<uint32_t>(KnownNodeValues{node}, code, value);
}

VKStatus GetNodePropertyAsIconRef(NodeRef node, VKProperty code, IconRef* icon,
                                  NodeRequestRef* request) {
  if (request) *request = nullptr;
  // Each such read has the icon looked up again, and so would be pending forever.
  const NodeRequestRef lookUp = NodeCreateNewRequest(/*notifier=*/nullptr);
  const VKStatus status = NodeGetPropertyAsIconRef(node, code, icon, lookUp, kNoOptions);
  NodeDisposeRequest(lookUp);
  return status;
}

VKStatus GetNodePropertyAsPoint(NodeRef node, VKProperty code, VKPoint* value,
                                NodeRequestRef* request) {
  if (request) *request = nullptr;
  if (!value) return kStatusNoValue;
  Point point;
  const VKStatus status = Get<Point>(KnownNodeValues{node}, code, &point);
  if (status == kStatusOK) *value = {point.v, point.h};
  return status;
}

VKStatus _GetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t capacity, size_t* length,
                                     uint16_t* buffer, NodeRequestRef* request) {
  if (request) *request = nullptr;
  if (length) *length = 0;
  return GetText(KnownNodeValues{node}, code, capacity, length, buffer);
}

VKStatus GetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t capacity, size_t* length,
                                    uint16_t* buffer) {
  if (length) *length = 0;
  return GetText(NodeValues{node}, code, capacity, length, buffer);
}

VKStatus GetNodePropertyAsDataNew(NodeRef node, VKProperty code, size_t capacity, size_t* size,
                                  void* buffer, NodeRequestRef* request) {
  if (request) *request = nullptr;
  return GetBytes(KnownNodeValues{node}, code, capacity, size, buffer);
}

VKStatus SetNodePropertyAsBoolean(NodeRef node, VKProperty code, uint8_t value) {
  return Set(NodeValues{node}, code, value != 0);
}
VKStatus SetNodePropertyAsByte(NodeRef node, VKProperty code, uint8_t value) {
  return Set(NodeValues{node}, code, value);
}
VKStatus SetNodePropertyAsInt16(NodeRef node, VKProperty code, int16_t value) {
  return Set(NodeValues{node}, code, value);
}
VKStatus SetNodePropertyAsInt32(NodeRef node, VKProperty code, int32_t value) {
  return Set(NodeValues{node}, code, value);
}
VKStatus SetNodePropertyAsInt64(NodeRef node, VKProperty code, int64_t value) {
  return Set(NodeValues{node}, code, value);
}
VKStatus SetNodePropertyAsOSType(NodeRef node, VKProperty code, uint32_t value) {
  return Set(NodeValues{node}, code, value);
}
VKStatus SetNodePropertyAsPoint(NodeRef node, VKProperty code, VKPoint value) {
  return Set(NodeValues{node}, code, Point{value.v, value.h});
}
VKStatus SetNodePropertyAsIconRef(NodeRef node, VKProperty code, IconRef icon) {
  return SetObjectOrNull(NodeValues{node}, code, icon);
}
VKStatus SetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t length,
                                    const uint16_t* units) {
  return SetText(NodeValues{node}, code, length, units);
}
VKStatus SetNodePropertyAsDataNew(NodeRef node, VKProperty code, size_t size, const void* bytes) {
  return SetBytes(NodeValues{node}, code, size, bytes);
}

// -- Property lists

PropertyListRef CreatePropertyList(PropertyListRef* list) {
  return list ? *list = NodeNewPropertyList() : nullptr;
}

void DisposePropertyList(PropertyListRef list) {
  NodePropertyListRelease(list);
}

VKStatus CopyPropertyList(PropertyListRef source, PropertyListRef destination) {
  return Entry([&] {
    if (source && destination) *MapFromListRef(destination) = *MapFromListRef(source);
    return kStatusOK;
  });
}

VKStatus GetListPropertyAsBoolean(PropertyListRef list, VKProperty code, uint8_t* value) {
  return NodePropertyListGetAsBoolean(list, code, value);
}
VKStatus GetListPropertyAsByte(PropertyListRef list, VKProperty code, uint8_t* value) {
  return NodePropertyListGetAsByte(list, code, value);
}
VKStatus GetListPropertyAsInt16(PropertyListRef list, VKProperty code, int16_t* value) {
  return NodePropertyListGetAsInt16(list, code, value);
}
VKStatus GetListPropertyAsInt32(PropertyListRef list, VKProperty code, int32_t* value) {
  return NodePropertyListGetAsInt32(list, code, value);
}
VKStatus GetListPropertyAsInt64(PropertyListRef list, VKProperty code, int64_t* value) {
  return NodePropertyListGetAsInt64(list, code, value);
}
VKStatus GetListPropertyAsOSType(PropertyListRef list, VKProperty code, uint32_t* value) {
  return NodePropertyListGetAsOSType(list, code, value);
}
VKStatus GetListPropertyAsStringNew(PropertyListRef list, VKProperty code, size_t capacity,
                                    size_t* length, uint16_t* buffer) {
  return NodePropertyListGetAsString(list, code, capacity, length, buffer);
}
VKStatus GetListPropertyAsDataNew(PropertyListRef list, VKProperty code, size_t capacity,
                                  size_t* size, void* buffer) {
  return NodePropertyListGetAsData(list, code, capacity, size, buffer);
}

VKStatus SetListPropertyAsBoolean(PropertyListRef list, VKProperty code, uint8_t value) {
  return NodePropertyListSetAsBoolean(list, code, value);
}
VKStatus SetListPropertyAsByte(PropertyListRef list, VKProperty code, uint8_t value) {
  return NodePropertyListSetAsByte(list, code, value);
}
VKStatus SetListPropertyAsInt16(PropertyListRef list, VKProperty code, int16_t value) {
  return NodePropertyListSetAsInt16(list, code, value);
}
VKStatus SetListPropertyAsInt32(PropertyListRef list, VKProperty code, int32_t value) {
  return NodePropertyListSetAsInt32(list, code, value);
}
VKStatus SetListPropertyAsInt64(PropertyListRef list, VKProperty code, int64_t value) {
  return NodePropertyListSetAsInt64(list, code, value);
}
VKStatus SetListPropertyAsOSType(PropertyListRef list, VKProperty code, uint32_t value) {
  return NodePropertyListSetAsOSType(list, code, value);
}
VKStatus SetListPropertyAsStringNew(PropertyListRef list, VKProperty code, size_t length,
                                    const uint16_t* units) {
  return NodePropertyListSetAsString(list, code, length, units);
}
VKStatus SetListPropertyAsDataNew(PropertyListRef list, VKProperty code, size_t size,
                                  const void* bytes) {
  return NodePropertyListSetAsData(list, code, size, bytes);
}
VKStatus RemoveListPropertyValue(PropertyListRef list, VKProperty code) {
  return NodePropertyListRemoveValue(list, code);
}
