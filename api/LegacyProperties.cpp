// The older getters and setters of properties, and the older calls for property lists.
#include "api/TypedValues.h"
#include "foundation/PropertyList.h"
#include "platform/objects/Point.h"
#include "tamsket/Legacy.h"

namespace {

// Reads a property as a `T` and stores it in the caller's type `Out`; the two can differ, as for a
// `bool` that goes into a `uint8_t`.
template <class T, class Out>
VKStatus GetKnown(NodeRef node, VKProperty code, Out* value, NodeRequestRef* request) {
  // These getters never leave a request running. The null tells the caller that there is nothing
  // to wait for or to dispose of.
  if (request) *request = nullptr;
  return Get<T>(KnownNodeValues{node}, code, value);
}

}  // namespace

// -- Properties of nodes

VKStatus GetNodePropertyAsBoolean(NodeRef node, VKProperty code, uint8_t* value,
                                  NodeRequestRef* request) {
  // Set in advance, so that a caller who ignores the status reads false. The getters for numbers
  // below don't do this and leave the value to `Get`.
  if (value) *value = false;
  // `bool` has to be named here: the caller's type is `uint8_t`, the same as in
  // `GetNodePropertyAsByte`, so it can't tell a truth value from a byte.
  return GetKnown<bool>(node, code, value, request);
}

VKStatus GetNodePropertyAsByte(NodeRef node, VKProperty code, uint8_t* value,
                               NodeRequestRef* request) {
  return GetKnown<uint8_t>(node, code, value, request);
}

VKStatus GetNodePropertyAsInt16(NodeRef node, VKProperty code, int16_t* value,
                                NodeRequestRef* request) {
  return GetKnown<int16_t>(node, code, value, request);
}

VKStatus GetNodePropertyAsInt32(NodeRef node, VKProperty code, int32_t* value,
                                NodeRequestRef* request) {
  return GetKnown<int32_t>(node, code, value, request);
}

VKStatus GetNodePropertyAsInt64(NodeRef node, VKProperty code, int64_t* value,
                                NodeRequestRef* request) {
  return GetKnown<int64_t>(node, code, value, request);
}

// Has the same C++ type as an unsigned 32-bit number, while `GetNodePropertyAsInt32` asks for the
// signed type.
VKStatus GetNodePropertyAsOSType(NodeRef node, VKProperty code, uint32_t* value,
                                 NodeRequestRef* request) {
  return GetKnown<uint32_t>(node, code, value, request);
}

VKStatus GetNodePropertyAsIconRef(NodeRef node, VKProperty code, IconRef* icon,
                                  NodeRequestRef* request) {
  if (request) *request = nullptr;
  // Each such read has the icon looked up again, and so would be pending forever.
  const NodeRequestRef lookUp = NodeCreateNewRequest(/*notifier=*/nullptr);
  // The caller's request stays null even though one is used here, so an icon that comes later is
  // not announced through this call.
  const VKStatus status = NodeGetPropertyAsIconRef(node, code, icon, lookUp, kNoOptions);
  NodeDisposeRequest(lookUp);
  return status;
}

VKStatus GetNodePropertyAsPoint(NodeRef node, VKProperty code, VKPoint* value,
                                NodeRequestRef* request) {
  // The property is read as a `Point` and then converted, since `VKPoint` is a type of its own.
  Point point;
  // A null `value` is passed on as null, so that it is refused in the same place as for the other
  // getters. The line below depends on this: `kStatusOK` has to imply that `value` can be written.
  const VKStatus status = GetKnown<Point>(node, code, value ? &point : nullptr, request);
  if (status == kStatusOK) *value = {point.v, point.h};
  return status;
}

VKStatus _GetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t capacity, size_t* length,
                                     uint16_t* buffer, NodeRequestRef* request) {
  // Clears both outputs before the read, so a failure leaves a length of 0 and no request.
  if (request) *request = nullptr;
  if (length) *length = 0;
  return GetText(KnownNodeValues{node}, code, capacity, length, buffer);
}

// Reads through `NodeValues`, where the form with the underscore reads through `KnownNodeValues`.
// It has no request parameter, and so none to clear.
VKStatus GetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t capacity, size_t* length,
                                    uint16_t* buffer) {
  if (length) *length = 0;
  return GetText(NodeValues{node}, code, capacity, length, buffer);
}

VKStatus GetNodePropertyAsDataNew(NodeRef node, VKProperty code, size_t capacity, size_t* size,
                                  void* buffer, NodeRequestRef* request) {
  // Only the request is cleared here; `size` is left to `GetBytes`.
  if (request) *request = nullptr;
  return GetBytes(KnownNodeValues{node}, code, capacity, size, buffer);
}

VKStatus SetNodePropertyAsBoolean(NodeRef node, VKProperty code, uint8_t value) {
  // The comparison makes a real `bool`, so that 2 is stored as true. Passing `value` itself would
  // choose the byte form, as in `SetNodePropertyAsByte`.
  return Set(NodeValues{node}, code, value != 0);
}
VKStatus SetNodePropertyAsByte(NodeRef node, VKProperty code, uint8_t value) {
  // The type of the argument decides the type that is stored, here and in the setters for numbers
  // below. Changing a parameter's type would therefore change the property, not just the
  // signature.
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
  // The reverse of `GetNodePropertyAsPoint`, with the vertical part first in both; the two have to
  // keep the same order.
  return Set(NodeValues{node}, code, Point{value.v, value.h});
}
VKStatus SetNodePropertyAsIconRef(NodeRef node, VKProperty code, IconRef icon) {
  // Takes the call that also allows for a null object, unlike the setters for plain values.
  return SetObjectOrNull(NodeValues{node}, code, icon);
}
VKStatus SetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t length,
                                    const uint16_t* units) {
  // `length` counts 16-bit units, whereas `SetNodePropertyAsDataNew` counts bytes.
  return SetText(NodeValues{node}, code, length, units);
}
VKStatus SetNodePropertyAsDataNew(NodeRef node, VKProperty code, size_t size, const void* bytes) {
  return SetBytes(NodeValues{node}, code, size, bytes);
}

// -- Property lists

PropertyListRef CreatePropertyList(PropertyListRef* list) {
  // The new list is both stored and returned, but it is one list with one reference, to be
  // disposed of once. With nowhere to store it, none is made and the result is null.
  return list ? *list = NodeNewPropertyList() : nullptr;
}

void DisposePropertyList(PropertyListRef list) {
  NodePropertyListRelease(list);
}

VKStatus CopyPropertyList(PropertyListRef source, PropertyListRef destination) {
  return Entry([&] {
    // Replaces the contents rather than merging them: values that only the destination had are
    // gone afterwards. If either list is null, nothing is copied and the status is still
    // `kStatusOK`.
    if (source && destination) *MapFromListRef(destination) = *MapFromListRef(source);
    return kStatusOK;
  });
}

// Unlike `GetNodePropertyAsBoolean`, doesn't set the value to false beforehand; what it holds
// after a failure is up to the current function.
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
// The capacity is in 16-bit units here and in bytes for the data getter that follows.
VKStatus GetListPropertyAsStringNew(PropertyListRef list, VKProperty code, size_t capacity,
                                    size_t* length, uint16_t* buffer) {
  return NodePropertyListGetAsString(list, code, capacity, length, buffer);
}
VKStatus GetListPropertyAsDataNew(PropertyListRef list, VKProperty code, size_t capacity,
                                  size_t* size, void* buffer) {
  return NodePropertyListGetAsData(list, code, capacity, size, buffer);
}

VKStatus SetListPropertyAsBoolean(PropertyListRef list, VKProperty code, uint8_t value) {
  // The byte is passed on as it is, not reduced to 0 or 1 as in `SetNodePropertyAsBoolean`.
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
