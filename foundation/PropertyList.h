// The record behind a client's property-list handle, and the ways from one to the other.
//
// The map is shared, not copied: who keeps it beyond a call sees later changes, and keeps it when
// the handle is gone. It has no lock; its holders must not change it while another reads it.
#pragma once

#include <atomic>
#include <memory>
#include <unordered_map>

#include "foundation/CountedClasses.h"
#include "foundation/PropertyValue.h"

using PropertyMap = std::unordered_map<Property, TPropertyValue>;

struct PropertyList {
  std::shared_ptr<PropertyMap> fMap = std::make_shared<PropertyMap>();
  std::atomic<int64_t> fCount = 1;  // references of the handle
};

inline PropertyList* ToPropertyList(OpaquePropertyListRef* handle) {
  return reinterpret_cast<PropertyList*>(handle);
}
inline OpaquePropertyListRef* ToNodePropertyListRef(PropertyList* list) {
  return reinterpret_cast<OpaquePropertyListRef*>(list);
}

// Empty for a null handle.
inline std::shared_ptr<PropertyMap> MapFromListRef(OpaquePropertyListRef* handle) {
  return handle ? ToPropertyList(handle)->fMap : nullptr;
}
