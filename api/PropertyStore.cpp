/*
 * Lets clients read and write the property store of a folder, either through a handle made from a
 * URL or through nodes. A URL handle is read-only or writable depending on the function that made
 * it, and lives until it is released. The bulk position functions share one check of their
 * arguments and then part: a real folder's positions go through its own store, while the children
 * of a virtual container are each asked for theirs. Outputs for children without a position keep
 * what the caller put there.
 */
#include "tamsket/PropertyStore.h"

#include <algorithm>
#include <span>
#include <unordered_map>

#include "Storage/VKPropertyType.h"
#include "api/Entry.h"
#include "api/PropertyStoreHandle.h"
#include "foundation/ClientBlock.h"
#include "foundation/PropertyList.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/stores/RecordsInTransit.h"
#include "nodes/stores/StorePlaces.h"

// Positions are handed to the store as raw bytes and clients pass them as arrays, so the struct
// must have no padding and must be usable at any address.
static_assert(sizeof(NodeSpatialData) == 16 && alignof(NodeSpatialData) == 1);

namespace {

using Children = std::span<const NodeRef>;

// The bytes of one position, as the value of a property.
class Position {
 public:
  // The bytes start as zeros, so a stored value that is shorter than 16 bytes is filled up with
  // zeros when it is read.
  Position() = default;
  explicit Position(const NodeSpatialData& bytes) : fBytes(bytes) {}
  // fValue points to fBlob and fBlob to fBytes. A copy would carry pointers into the object it was
  // made from.
  Position(const Position&) = delete;
  Position& operator=(const Position&) = delete;

  const NodeSpatialData& Bytes() const { return fBytes; }
  TPropertyReference& Value() { return fValue; }

 private:
  NodeSpatialData fBytes{};
  // Lies over fBytes rather than holding bytes of its own, so what is read into Value() can be
  // seen in Bytes().
  Blob fBlob{sizeof fBytes.bytes, sizeof fBytes.bytes, fBytes.bytes};
  TPropertyReference fValue{&fBlob};
};

bool IsPosition(VKProperty code) {
  return code == prIconSpatialLocation || code == prDesktopIconSpatialLocation;
}

// Writing a value that is already there counts as success. Without this, SetInFolder would stop at
// the first child whose position is the same as before.
int32_t UnlessUnchanged(int32_t status) {
  return status == kStatusNothingChanged ? kStatusOK : status;
}

// -- One position, where the item keeps its values

int32_t SetOf(TNode& item, Property code, const NodeSpatialData& value,
              NodeRequestOptions options) {
  Position position(value);
  return UnlessUnchanged(item.SetExtendedProperty(code, position.Value(), options));
}

void GetOf(const TNode& item, Property code, NodeSpatialData& value) {
  Position position;
  // On any failure the caller's value stays as it was, and the failure is not told.
  if (item.GetExtendedProperty(code, position.Value(), /*load=*/true) == kStatusOK)
    value = position.Bytes();
}

// -- Positions in a real folder. All stand in its store, except that a volume has its own.

int32_t CheckChild(const TNode* child, const TNode& folder) {
  if (!child) return kStatusNoItem;
  // Compares node pointers, so only a direct child passes; an item in a subfolder gets
  // kStatusNoValue.
  return child->GetParent() == &folder ? kStatusOK : kStatusNoValue;
}

// Stops at the first child that fails. Positions written before it stay: with children a, null, b
// only a is set, and the result is kStatusNoItem.
int32_t SetInFolder(const TNode& folder, Property code, Children children,
                    const NodeSpatialData* values, NodeRequestOptions options) {
  const TNode::Store store = StoreIn(&folder, /*create=*/true);
  if (!store) return kStatusNoStore;
  int32_t status = kStatusOK;
  for (size_t i = 0; i < children.size() && status == kStatusOK; ++i) {
    TNode* const child = Weak(children[i]);
    status = CheckChild(child, folder);
    if (status != kStatusOK) break;
    if (child->IsVolume()) {
      status = SetOf(*child, code, values[i], options);
      continue;
    }
    Position position(values[i]);
    // The name to write under comes from Edit, not from the child. GetInFolder looks children up
    // by the same KeyOf, so the two have to change together.
    const auto set = [&](const TString& name) {
      return store->SetProperty(name, code, position.Value(), HasAny(options, kDontMarkStoreDirty));
    };
    status =
        UnlessUnchanged(TRecordsInTransit::Edit(*child, TRecordsInTransit::KeyOf(*child), set));
  }
  // Asked for even after a failure, because the children before the failing one may already have
  // changed the store.
  if (store->IsDirty()) RequestFlush(folder);
  // Sent once for the whole call and only if no child failed. It is sent as well when all
  // positions were the same as before.
  if (status == kStatusOK) folder.SendNotification(kEventIconPositionsWritten, &folder);
  return status;
}

int32_t GetInFolder(const TNode& folder, Property code, Children children,
                    NodeSpatialData* values) {
  // Creating the store makes a folder that had none read as one without positions: the answer is
  // kStatusOK and the values stay untouched.
  const TNode::Store store = StoreIn(&folder, /*create=*/true);
  if (!store) return kStatusNoStore;
  // All positions are gathered in one pass over the records, so each child costs one lookup
  // instead of a search through the store.
  std::unordered_map<TString, NodeSpatialData> positions;
  for (const TPropertyInfoRef& record : store->GetProperties().Records()) {
    if (record->Code() != code) continue;
    // Made anew for each record; a shared one would leave the tail of a longer value behind a
    // shorter one.
    Position position;
    // This error returns before any of the caller's values is written.
    if (const int32_t status = record->GetProperty(position.Value())) return status;
    positions.emplace(record->Name(), position.Bytes());
  }

  for (size_t i = 0; i < children.size(); ++i) {
    const TNode* const child = Weak(children[i]);
    // Values of the children before this one are already filled in; those from here on keep what
    // the caller put there.
    if (const int32_t status = CheckChild(child, folder)) return status;
    if (child->IsVolume()) {
      GetOf(*child, code, values[i]);
    } else if (!positions.empty()) {
      const auto found = positions.find(TRecordsInTransit::KeyOf(*child));
      // A child without a record is no failure, and its slot is left alone.
      if (found != positions.end()) values[i] = found->second;
    }
  }
  return kStatusOK;
}

// -- Positions in a virtual container, whose children may lie anywhere

int32_t SetOfEach(Property code, Children children, const NodeSpatialData* values,
                  NodeRequestOptions options) {
  // Unlike SetInFolder, this goes on after a failure, since the children do not share a store. For
  // results OK, kStatusNoStore, kStatusNoItem, OK it returns kStatusNoStore, and the first and
  // last child are set.
  int32_t firstFailure = kStatusOK;
  for (size_t i = 0; i < children.size(); ++i) {
    TNode* const child = Weak(children[i]);
    const int32_t status = child ? SetOf(*child, code, values[i], options) : kStatusNoItem;
    if (firstFailure == kStatusOK) firstFailure = status;
  }
  return firstFailure;
}

void GetOfEach(Property code, Children children, NodeSpatialData* values) {
  for (size_t i = 0; i < children.size(); ++i) {
    // Missing children are skipped in silence, so the bulk getter answers kStatusOK for a virtual
    // container even then.
    if (const TNode* const child = Weak(children[i])) GetOf(*child, code, values[i]);
  }
}

// Runs `work` on the folder once the arguments that both directions share are found sound.
template <class Work>
VKStatus WithPositions(NodeRef handle, VKProperty code, uint32_t count, const NodeRef* children,
                       const NodeSpatialData* values, const Work& work) {
  return Entry([&]() -> VKStatus {
    // The order of the checks can be seen from outside. A count of 0 succeeds even with null
    // pointers and no folder, but not with a code that is no position.
    if (!IsPosition(code)) return kStatusNoProperty;
    if (count == 0) return kStatusOK;
    if (!children || !values) return kStatusNoValue;
    const TNode* const folder = Weak(handle);
    return folder ? work(*folder) : kStatusNoItem;
  });
}

}  // namespace

// -- The store of a folder

PropertyStoreRef _CopyPropertyStoreWithURL(QkURLRef folderURL) {
  return Entry([&]() -> PropertyStoreRef {
    // The cast gives null for null and for an object that is not a URL.
    if (!qk_cast<QkURLRef>(folderURL)) return nullptr;
    const auto folder = std::make_shared<TQkURLInfo>();
    folder->Initialize(folderURL, true, false);  // a folder that is not there has no records
    const auto store = TBrindaPlusPropertyStore::CreateReadOnlyPropertyStore(folder);
    // The result is dropped; the call asks for the records now instead of at the client's first
    // query.
    store->GetProperties();
    return new OpaquePropertyStore{store};
  });
}

PropertyStoreRef _CreatePropertyStoreAtURL(QkURLRef folderURL) {
  return Entry([&]() -> PropertyStoreRef {
    if (!qk_cast<QkURLRef>(folderURL)) return nullptr;
    const auto folder = std::make_shared<TQkURLInfo>();
    // Here the folder has to exist, while _CopyPropertyStoreWithURL gives an empty store for a
    // missing one.
    if (folder->Initialize(folderURL, /*fetch=*/true, /*full=*/false) != kStatusOK) return nullptr;
    return new OpaquePropertyStore{
        TBrindaPlusPropertyStore::CreatePropertyStore(folder, /*persistent=*/true, /*local=*/true)};
  });
}

// Deletes the handle and with it the handle's hold on the store; null is allowed. For a store from
// _CreatePropertyStoreAtURL this is the step after which the values are in the file.
void _ReleasePropertyStore(PropertyStoreRef store) {
  Entry([&] { delete store; });
}

void _SetPropertyListForName(PropertyStoreRef store, QkStringRef itemName, PropertyListRef list) {
  Entry([&] {
    if (!store || !list) return;
    const TString name = qk_cast<QkStringRef>(itemName);
    // Taken by reference because TPropertyReference needs the address of the value in the map.
    // Properties of the item that the list does not mention are not touched.
    for (auto& [code, value] : *MapFromListRef(list))
      store->fStore->SetProperty(name, code, TPropertyReference(&value), /*dontMarkDirty=*/false);
  });
}

bool _CopyDateAddedForName(PropertyStoreRef store, QkStringRef itemName, QkAbsoluteTime* date) {
  return Entry([&] {
    // With a date to write to, it is set to 0 before the store is looked at, so each false leaves
    // 0 behind, also for a null store.
    if (!date) return false;
    *date = 0;
    TPropertyReference value(date);
    return store && store->fStore->GetProperty(qk_cast<QkStringRef>(itemName), prDateAdded, value,
                                               /*load=*/true) == kStatusOK;
  });
}

QkStringRef _CopyCommentForName(PropertyStoreRef store, QkStringRef itemName) {
  return Entry([&] {
    TRef<QkStringRef> comment;
    // Points to `comment`, so the read fills it directly. It stays null if there is no store or no
    // comment, which is why the status is not needed.
    TPropertyReference value(&comment);
    if (store)
      store->fStore->GetProperty(qk_cast<QkStringRef>(itemName), prWayfenComment, value,
                                 /*load=*/true);
    return comment;
  });
}

// Searches the table backwards, from the client's type to the first kind whose data type maps to
// it. A type that no kind has, such as kVKPropertyData + 1, gets the code of the empty kind.
uint32_t VKPropertyTypeToPropertyReferenceDataType(VKPropertyType type) {
  const auto rules = std::ranges::find(kPropertyKinds, type, [](const PropertyKindRules& each) {
    return PropertyDataTypeToVKPropertyType(each.dataType);
  });
  const PropertyDataType none = RulesOf(PropertyKind::Empty).dataType;
  return PropertyDataTypeToOSType(rules == kPropertyKinds.end() ? none : rules->dataType);
}

void _EnumerateProperties(PropertyStoreRef store, const PropertyStoreBlock* block) {
  Entry([&] {
    if (store && block && block->function)
      store->fStore->GetProperties().EnumerateProperties(TClientBlock(*block));
  });
}

// -- The stores of nodes

VKStatus _NodeMapVKStore(NodeRef folder, NodeRef source) {
  return Entry([&] {
    const TNode* const from = Valid(source);
    const TNode* const to = Valid(folder);
    // The arguments swap sides in the reader's mind easily: `to` is the folder whose items will
    // show values, `from` the one whose store supplies them.
    return from && to ? TNode::NodeMapVKStore(to, from) : kStatusNoItem;
  });
}

VKStatus _NodeClearVKStoreMappings(NodeRef handle) {
  return Entry([&] {
    const TNode* const node = Valid(handle);
    if (!node) return kStatusNoItem;
    // Acts on the stores of the whole volume, not just the node's own, so a mapping can be cleared
    // through another node on it. A node without a volume still gets kStatusOK.
    if (const TNode::Volume volume = node->GetVolumeInfo()) volume->FlushPropertyStores();
    return kStatusOK;
  });
}

// -- The positions of many icons

VKStatus _NodeSetSpatialDataBulk(NodeRef folder, VKProperty code, uint32_t count,
                                 const NodeRef* children, const NodeSpatialData* values) {
  return _NodeSetSpatialDataBulkWithOptions(folder, code, count, children, values, kNoOptions);
}

VKStatus _NodeSetSpatialDataBulkWithOptions(NodeRef handle, VKProperty code, uint32_t count,
                                            const NodeRef* children, const NodeSpatialData* values,
                                            NodeRequestOptions options) {
  // The span over the children is built only in here, after WithPositions has made sure that
  // neither array is null.
  return WithPositions(handle, code, count, children, values, [&](const TNode& folder) {
    return folder.IsVirtual()
               ? SetOfEach(Property{code}, {children, count}, values, options)
               : SetInFolder(folder, Property{code}, {children, count}, values, options);
  });
}

VKStatus _NodeGetSpatialDataBulk(NodeRef handle, VKProperty code, uint32_t count,
                                 const NodeRef* children, NodeSpatialData* values) {
  // WithPositions sees the values as const and only checks the pointer; the lambda writes through
  // its own, writable one.
  return WithPositions(handle, code, count, children, values, [&](const TNode& folder) {
    if (!folder.IsVirtual()) return GetInFolder(folder, Property{code}, {children, count}, values);
    GetOfEach(Property{code}, {children, count}, values);
    return kStatusOK;
  });
}
