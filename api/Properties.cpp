/*
 * The calls by which clients read and write the properties of nodes. Those for a single value wrap
 * the node, the request and the options in a NodeValues and leave lookup, conversion and copying
 * to the typed helpers of api/TypedValues.h. The calls for many nodes loop over the same Get, some
 * of them after listing the parent folder so that siblings are read together. Sort records are
 * filled one at a time in a local copy and written back at the client's stride. The remaining
 * calls go through Entry and resolve the handle with Valid or Weak; Weak can still find a node
 * that was removed.
 */
#include "tamsket/Properties.h"

#include <cstddef>
#include <cstring>

#include "api/TypedValues.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/items/LabelColors.h"
#include "platform/sources/ProviderItem.h"
#include "platform/threads/RunLoop.h"

// _NodeCopyValuesForSortRecordArray copies whole records to and from the client's memory, so a
// field that moves here would be read from the wrong place there. The number and the date have
// places of their own, and FillNumber writes one or the other.
static_assert(sizeof(NodeSortRecord) == 56 && offsetof(NodeSortRecord, string) == 24 &&
              offsetof(NodeSortRecord, number) == 32 && offsetof(NodeSortRecord, date) == 48);

// -- Getters

VKStatus NodeGetPropertyAsBool(NodeRef node, VKProperty code, bool* value, NodeRequestRef request,
                               NodeRequestOptions options) {
  return Get<bool>(NodeValues{node, request, options}, code, value);
}

VKStatus NodeGetPropertyAsBoolean(NodeRef node, VKProperty code, uint8_t* value,
                                  NodeRequestRef request, NodeRequestOptions options) {
  // Reads a bool although the result is a byte. NodeGetPropertyAsByte has the same kind of result
  // but reads a uint8_t, so the template argument is what tells the two apart.
  return Get<bool>(NodeValues{node, request, options}, code, value);
}

VKStatus NodeGetPropertyAsByte(NodeRef node, VKProperty code, uint8_t* value,
                               NodeRequestRef request, NodeRequestOptions options) {
  return Get<uint8_t>(NodeValues{node, request, options}, code, value);
}

VKStatus NodeGetPropertyAsInt16(NodeRef node, VKProperty code, int16_t* value,
                                NodeRequestRef request, NodeRequestOptions options) {
  return Get<int16_t>(NodeValues{node, request, options}, code, value);
}

VKStatus NodeGetPropertyAsInt32(NodeRef node, VKProperty code, int32_t* value,
                                NodeRequestRef request, NodeRequestOptions options) {
  return Get<int32_t>(NodeValues{node, request, options}, code, value);
}

VKStatus NodeGetPropertyAsInt64(NodeRef node, VKProperty code, int64_t* value,
                                NodeRequestRef request, NodeRequestOptions options) {
  return Get<int64_t>(NodeValues{node, request, options}, code, value);
}

VKStatus NodeGetPropertyAsOSType(NodeRef node, VKProperty code, uint32_t* value,
                                 NodeRequestRef request, NodeRequestOptions options) {
  return Get<uint32_t>(NodeValues{node, request, options}, code, value);
}

VKStatus NodeGetPropertyAsQkAbsoluteTime(NodeRef node, VKProperty code, QkAbsoluteTime* value,
                                         NodeRequestRef request, NodeRequestOptions options) {
  return Get<QkAbsoluteTime>(NodeValues{node, request, options}, code, value);
}

VKStatus NodeGetPropertyAsIconRef(NodeRef node, VKProperty code, IconRef* icon,
                                  NodeRequestRef request, NodeRequestOptions options) {
  // Goes through Copy like the strings and arrays below, although the name says Get.
  return Copy(NodeValues{node, request, options}, code, icon);
}

VKStatus NodeCopyPropertyAsQkString(NodeRef node, VKProperty code, QkStringRef* string,
                                    NodeRequestRef request, NodeRequestOptions options) {
  return Copy(NodeValues{node, request, options}, code, string);
}

VKStatus NodeCopyPropertyAsQkArray(NodeRef node, VKProperty code, QkArrayRef* array,
                                   NodeRequestRef request, NodeRequestOptions options) {
  return Copy(NodeValues{node, request, options}, code, array);
}

VKStatus NodeCopyPropertyAsQkDictionary(NodeRef node, VKProperty code, QkDictionaryRef* dictionary,
                                        NodeRequestRef request, NodeRequestOptions options) {
  return Copy(NodeValues{node, request, options}, code, dictionary);
}

VKStatus NodeCopyPropertyAsQkSecurity(NodeRef node, VKProperty code, QkFileSecurityRef* security,
                                      NodeRequestRef request, NodeRequestOptions options) {
  return Copy(NodeValues{node, request, options}, code, security);
}

VKStatus NodeCopyPropertyAsQkData(NodeRef node, VKProperty code, QkDataRef* data,
                                  NodeRequestRef request, NodeRequestOptions options) {
  // Bytes are read into a buffer on the stack first, and an object is made only once their number
  // is known. Null is stored before anything can fail, so the client finds null after an error.
  if (!data) return kStatusNoValue;
  *data = nullptr;
  uint8_t bytes[2048];  // a folder's store keeps nothing longer
  size_t size = 0;
  const VKStatus status =
      GetBytes(NodeValues{node, request, options}, code, sizeof bytes, &size, bytes);
  // An empty value is a success without an object: the status is kStatusOK and *data stays null.
  // Clients must therefore test the pointer as well as the status.
  if (status != kStatusOK || size == 0) return status;
  *data = QkDataCreate(bytes, size);
  return *data ? kStatusOK : kStatusNoMemory;
}

VKStatus NodeCopyPropertyAsQkDate(NodeRef node, VKProperty code, QkDateRef* date,
                                  NodeRequestRef request) {
  // While the value is still pending on a request the status is kStatusOK too, and null is then
  // what tells the client that there is no date yet. The old pointer is overwritten without a
  // release.
  if (date) *date = nullptr;
  return CopyMade<ZvDate, QkAbsoluteTime>(NodeValues{node, request}, code, date);
}

VKStatus NodeCopyPropertyAsQkNumber(NodeRef node, VKProperty code, QkNumberRef* number,
                                    QkNumberType type, NodeRequestRef request,
                                    NodeRequestOptions options) {
  // Cleared first, as for dates, so that a refused type or a pending value leaves null and not the
  // client's old pointer.
  if (number) *number = nullptr;
  return CopyNumber(NodeValues{node, request, options}, code, number, type);
}

VKStatus NodeCopyPropertyAsZvObject(NodeRef node, VKProperty code, const void** object,
                                    NodeRequestRef request, NodeRequestOptions options) {
  // Unlike the getters above, this one releases what *object held, so the variable must be
  // initialized before the call.
  if (!object) return kStatusNoValue;
  ZvObject* copied = nullptr;
  const VKStatus status = Copy(NodeValues{node, request, options}, code, &copied);
  // The old object is released only after the copy was attempted. On failure copied is still null,
  // so the client loses the old object and gets null.
  QkRelease(std::exchange(*object, copied));
  return status;
}

VKStatus NodeGetPropertyAsString(NodeRef node, VKProperty code, size_t capacity, size_t* length,
                                 uint16_t* buffer, NodeRequestRef request,
                                 NodeRequestOptions options) {
  // Capacity and length count UTF-16 units, not bytes. For the name "name" a capacity of 3 gives
  // kStatusBufferTooSmall and a length of 4, which is the capacity to call again with.
  return GetText(NodeValues{node, request, options}, code, capacity, length, buffer);
}

VKStatus NodeGetPropertyAsData(NodeRef node, VKProperty code, size_t capacity, size_t* size,
                               void* buffer, NodeRequestRef request) {
  return GetBytes(NodeValues{node, request}, code, capacity, size, buffer);
}

// -- Setters

VKStatus NodeSetPropertyAsBool(NodeRef node, VKProperty code, bool value, NodeRequestRef request) {
  return Set(NodeValues{node, request}, code, value);
}

VKStatus NodeSetPropertyAsBoolean(NodeRef node, VKProperty code, uint8_t value,
                                  NodeRequestRef request) {
  // Every byte but 0 counts as true, so 2 is set as true. The comparison also makes the argument a
  // bool; without it this would set a byte, as NodeSetPropertyAsByte does.
  return Set(NodeValues{node, request}, code, value != 0);
}

VKStatus NodeSetPropertyAsByte(NodeRef node, VKProperty code, uint8_t value,
                               NodeRequestRef request) {
  // Set takes the type of the value from its argument, here and in the setters below, so a cast or
  // a changed parameter type would change what is set.
  return Set(NodeValues{node, request}, code, value);
}

VKStatus NodeSetPropertyAsInt16(NodeRef node, VKProperty code, int16_t value,
                                NodeRequestRef request) {
  return Set(NodeValues{node, request}, code, value);
}

VKStatus NodeSetPropertyAsInt32(NodeRef node, VKProperty code, int32_t value,
                                NodeRequestRef request) {
  return Set(NodeValues{node, request}, code, value);
}

VKStatus NodeSetPropertyAsInt64(NodeRef node, VKProperty code, int64_t value,
                                NodeRequestRef request) {
  return Set(NodeValues{node, request}, code, value);
}

VKStatus NodeSetPropertyAsOSType(NodeRef node, VKProperty code, uint32_t value,
                                 NodeRequestRef request) {
  return Set(NodeValues{node, request}, code, value);
}

VKStatus NodeSetPropertyAsQkAbsoluteTime(NodeRef node, VKProperty code, QkAbsoluteTime value,
                                         NodeRequestRef request) {
  return Set(NodeValues{node, request}, code, value);
}

VKStatus NodeSetPropertyAsIconRef(NodeRef node, VKProperty code, IconRef icon,
                                  NodeRequestRef request) {
  return SetObjectOrNull(NodeValues{node, request}, code, icon);
}

VKStatus NodeSetPropertyAsQkString(NodeRef node, VKProperty code, QkStringRef string,
                                   NodeRequestRef request) {
  return SetObject(NodeValues{node, request}, code, string);
}

VKStatus NodeSetPropertyAsQkArray(NodeRef node, VKProperty code, QkArrayRef array,
                                  NodeRequestRef request) {
  // SetObject looks at the real type of the object: a number that is passed as an array is
  // answered with kStatusNoValue.
  return SetObject(NodeValues{node, request}, code, array);
}

VKStatus NodeSetPropertyAsQkSecurity(NodeRef node, VKProperty code, QkFileSecurityRef security,
                                     NodeRequestRef request) {
  return SetObject(NodeValues{node, request}, code, security);
}

VKStatus NodeSetPropertyAsQkDate(NodeRef node, VKProperty code, QkDateRef date,
                                 NodeRequestRef request) {
  // The cast yields null for null and for an object of another type, so the date can be used
  // below.
  if (!qk_cast<QkDateRef>(date)) return kStatusNoValue;
  // Set as a plain time, just as NodeSetPropertyAsQkAbsoluteTime does it.
  return Set(NodeValues{node, request}, code, date->absoluteTime());
}

VKStatus NodeSetPropertyAsQkData(NodeRef node, VKProperty code, QkDataRef data,
                                 NodeRequestRef request) {
  // Checked before length() and bytes() are called on the object.
  if (!qk_cast<QkDataRef>(data)) return kStatusNoValue;
  return SetBytes(NodeValues{node, request}, code, data->length(), data->bytes().data());
}

VKStatus NodeSetPropertyAsQkNumber(NodeRef node, VKProperty code, QkNumberRef number,
                                   NodeRequestRef request) {
  // Not every number is taken: 0.5 gives kStatusNoValue.
  return SetNumber(NodeValues{node, request}, code, number);
}

VKStatus NodeSetPropertyAsString(NodeRef node, VKProperty code, size_t length,
                                 const uint16_t* units, NodeRequestRef request) {
  // A length above zero needs units; a null pointer with a length of 1 gives kStatusNoValue.
  return SetText(NodeValues{node, request}, code, length, units);
}

VKStatus NodeSetPropertyAsData(NodeRef node, VKProperty code, size_t size, const void* bytes,
                               NodeRequestRef request, NodeRequestOptions options) {
  // Null bytes are fine if the size is 0. The value then exists but is empty.
  return SetBytes(NodeValues{node, request, options}, code, size, bytes);
}

VKStatus RemoveNodePropertyValue(NodeRef node, VKProperty code) {
  return Entry([&] {
    TNode* const found = Valid(node);
    return found ? found->RemovePropertyValue(Property{code}) : kStatusNoItem;
  });
}

// -- One property of many nodes

namespace {

// T is the type that is read and Out the one in the client's array: strings are read into a TRef
// and end up as plain references that the client owns.
template <class T, class Out>
VKStatus GetForNodes(const NodeRef* nodes, size_t count, VKProperty code, Out* out,
                     NodeRequestRef request, NodeRequestOptions options) {
  // Without nodes the call succeeds only for a count of 0. A null array of results is refused for
  // any count.
  if (!out || (!nodes && count > 0)) return kStatusNoValue;
  for (size_t i = 0; i < count; ++i) {
    // Cleared first, because Get leaves the place alone when it fails. With nodes {a, null, b}, of
    // which only b has the value 7, the result is {0, 0, 7}. Old references in the array are not
    // released.
    out[i] = {};
    // The status is dropped on purpose of the contract: one node without a value does not end the
    // loop, and clients see only a zero or null in its place.
    Get<T>(NodeValues{nodes[i], request, options}, code, &out[i]);
  }
  return kStatusOK;
}

// Listing a folder with all properties is faster than fetching those of each child. The folder then
// stays listed in this way.
void PrefetchWithSiblings(const TNode& node) {
  // A node without a parent is left as it is, and the parent is synchronized only if the setter
  // returns true.
  const TNodePtr parent = node.GetParent();
  if (parent && parent->SetPrefetchPropertiesOnSync())
    parent->HandleSync(kSyncByClient | kSyncPopulate);
}

// Like GetForNodes, but without a status: null nodes simply leave all results zero or null. Each
// node that was never fetched has its parent listed first. That listing fetches the siblings as
// well, so the flag is normally gone when the loop reaches them.
template <class T, class Out>
void PrefetchAndGet(const NodeRef* nodes, size_t count, VKProperty code, Out* out,
                    NodeRequestOptions options) {
  if (!out) return;
  std::fill_n(out, count, Out());
  for (size_t i = 0; nodes && i < count; ++i) {
    Entry([&] {
      const TNode* const node = Weak(nodes[i]);
      // A name needs no fetch, since even a node listed by its name alone has it. The display name
      // counts as one only for a removed node.
      const bool isName = code == prName || (code == prDisplayName && node && node->IsRemoved());
      if (node && !isName && node->GetFSInfo()->Has(RecordFlag::kNeverFetched))
        PrefetchWithSiblings(*node);
    });
    // Runs for every node, also when the listing was skipped. Its status is dropped, so a failure
    // leaves the value from fill_n.
    Get<T>(NodeValues{nodes[i], /*request=*/nullptr, options}, code, &out[i]);
  }
}

// Decides which field of a sort record receives the value: date for these four, number for all
// others.
bool IsDate(VKProperty code) {
  return code == prCreationDate || code == prLastUsedDate || code == prModificationDate ||
         code == prDateAdded;
}

// -- Sort records. Their strings are the client's.

QkStringRef Own(const TString& string) {
  // The TRef holds a reference of its own and detach() hands it to the client, so the string
  // outlives the TString. An empty TString gives an empty string, not null.
  return TRef<QkStringRef>(string.Held()).detach();
}

// On kStatusOK the string is never null: a value that is missing but tolerated becomes an empty
// string. On any other status the field is left as it was.
VKStatus FillString(const TNode& node, bool isHit, Property code, QkStringRef& string) {
  TRef<QkStringRef> value;
  // For a query hit the client gets the label's name, such as "Red", and not its number. The
  // result of the read is not checked; if it fails, label stays 0.
  if (isHit && code == prLabel) {
    int16_t label = 0;
    TPropertyReference reference(&label);
    node.GetProperty(code, reference, kNoOptions);
    value = LocalizedNameOfLabel(label);
  } else {
    TPropertyReference reference(&value);
    const VKStatus status = node.GetProperty(code, reference, kNoOptions);
    // A value that is still on its way is no error and gives an empty string, and so does a file
    // without a comment. Any other missing property is returned as an error, which ends the
    // client's whole call.
    const bool isKnown = status != kStatusPending && status != kStatusNotFetched;
    if (status != kStatusOK && isKnown && code != prWayfenComment) return status;
  }
  string = value ? value.detach() : Own({});
  return kStatusOK;
}

// Reports no failure. A date falls back to kMissingDate. A number falls back to 0 for an ordinary
// node, while for a query hit the field keeps what the client had in it.
void FillNumber(const TNode& node, bool isHit, Property code, NodeSortRecord& record) {
  if (IsDate(code)) {
    record.date = kMissingDate;
    TPropertyReference reference(&record.date);
    // Ordinary nodes give only a cached date here; hits are read without that limit.
    node.GetProperty(code, reference, isHit ? kNoOptions : kCachedOnly);
    return;
  }
  if (!isHit) record.number = 0;
  const NodeRequestOptions options = isHit ? kNoOptions : kOnlyWhatIsKnown;
  Get<int64_t>(NodeValues{record.node, /*request=*/nullptr, options}, code, &record.number);
}

VKStatus Fill(NodeSortRecord& record, Property stringCode, Property numberCode) {
  const TNode* const node = Weak(record.node);
  // A record with a display name counts as done, so a client that wants it filled again must clear
  // that field first. An unknown node is skipped without an error.
  if (!node || record.displayName) return kStatusOK;
  if (stringCode || numberCode) PrefetchWithSiblings(*node);

  const bool isHit = node->GetFSInfo()->IsQueryHit();
  // The names are stored before the string is read, so they are there even if the record then
  // fails.
  record.name = Own(isHit ? TString() : node->Name());
  record.displayName = Own(node->DisplayName());
  const VKStatus status =
      stringCode ? FillString(*node, isHit, stringCode, record.string) : kStatusOK;
  if (!numberCode) return status;
  FillNumber(*node, isHit, numberCode, record);
  // With a number to sort by, an ordinary node's unreadable string is forgiven: asking for a
  // missing property alone gives kStatusNoProperty, asking for it together with the size gives
  // kStatusOK and a null string. A hit reports the string's status in both cases.
  return isHit ? status : kStatusOK;
}

}  // namespace

VKStatus NodeCopyPropertyForNodesAsQkStrings(const NodeRef* nodes, size_t count, VKProperty code,
                                             QkStringRef* strings, NodeRequestRef request,
                                             NodeRequestOptions options) {
  // The client must release each string that is not null.
  return GetForNodes<TRef<QkStringRef>>(nodes, count, code, strings, request, options);
}

VKStatus NodeGetPropertyForNodesAsQkAbsoluteTimes(const NodeRef* nodes, size_t count,
                                                  VKProperty code, QkAbsoluteTime* times,
                                                  NodeRequestRef request,
                                                  NodeRequestOptions options) {
  return GetForNodes<QkAbsoluteTime>(nodes, count, code, times, request, options);
}

VKStatus NodeGetPropertyForNodesAsInt32s(const NodeRef* nodes, size_t count, VKProperty code,
                                         int32_t* values, NodeRequestRef request,
                                         NodeRequestOptions options) {
  return GetForNodes<int32_t>(nodes, count, code, values, request, options);
}

void NodeCopyPropertiesAsQkStrings(const NodeRef* nodes, size_t count, VKProperty code,
                                   QkStringRef* strings) {
  PrefetchAndGet<TRef<QkStringRef>>(nodes, count, code, strings, kNoOptions);
}

void NodeGetPropertiesAsQkAbsoluteTimes(const NodeRef* nodes, size_t count, VKProperty code,
                                        QkAbsoluteTime* times) {
  constexpr size_t kTooManyToFetch = 1000;
  // From 1000 nodes on, or on the main thread, only known dates are given and the others stay 0;
  // 999 nodes on another thread are fetched. This limits the single reads only: PrefetchAndGet may
  // still list a parent folder.
  const bool mayFetch = count < kTooManyToFetch && !IsMainThread();
  PrefetchAndGet<QkAbsoluteTime>(nodes, count, code, times,
                                 mayFetch ? kNoOptions : kOnlyWhatIsKnown);
}

void NodeCopyPropertiesAsInt32s(const NodeRef* nodes, size_t count, VKProperty code,
                                int32_t* values) {
  PrefetchAndGet<int32_t>(nodes, count, code, values, kNoOptions);
}

VKStatus _NodeCopyValuesForSortRecordArray(uint32_t count, NodeSortRecord* records, size_t stride,
                                           VKProperty stringCode, VKProperty numberCode) {
  // The stride may exceed the 56 bytes of a record, so that records can sit inside larger rows of
  // the client's. A count of 0 is an error here, unlike in GetForNodes.
  if (count == 0 || !records || stride < sizeof(NodeSortRecord)) return kStatusNoValue;
  auto* place = reinterpret_cast<std::byte*>(records);
  for (; count > 0; --count, place += stride) {
    NodeSortRecord record;
    // Copied out and back, so a record need not be aligned for its fields, and the bytes between
    // records are never touched.
    std::memcpy(&record, place, sizeof record);
    const VKStatus status =
        Entry([&] { return Fill(record, Property{stringCode}, Property{numberCode}); });
    // Written back before the status is looked at. Otherwise the names that Fill has already
    // handed over would be lost to the client and leak.
    std::memcpy(place, &record, sizeof record);
    // Later records stay untouched. A second call passes over those that have a display name and
    // goes on with the rest.
    if (status != kStatusOK) return status;
  }
  return kStatusOK;
}

// -- Permissions

VKStatus NodeGetPermissions(NodeRef node, Permissions* permissions) {
  // The argument works both ways: it comes in with the permissions asked for and goes out with
  // those granted.
  if (!permissions) return kStatusNoValue;
  return Entry([&] {
    const TNode* const found = Weak(node);
    return found ? found->GetPermissions(*permissions) : kStatusNoItem;
  });
}

VKStatus NodeSetPermissionInfo(NodeRef node, const FSPermissionInfo* info, NodeRequestRef request) {
  if (!node || !info) return kStatusNoValue;
  return Entry([&] {
    // A security object in the record takes precedence, and owner, group and mode are then
    // ignored. Otherwise an object is made from those three fields.
    TRef<QkFileSecurityRef> security = info->security;
    if (!security) {
      security = TAutoRef(QkFileSecurityCreate(info->owner, info->group, info->mode));
      if (!security) return kStatusNoMemory;
      // The three fields say nothing of an access list, so the new object is to carry none.
      security->dropAccessList();
    }
    // Uses the public setter, so a request has the same effect as it has there.
    return NodeSetPropertyAsQkSecurity(node, prSecurityRef, security.get(), request);
  });
}

// -- Icons, decorations and use

VKStatus _NodeGetUnbadgedIconRef(NodeRef node, IconRef* icon) {
  if (!icon) return kStatusNoValue;
  *icon = nullptr;
  return Entry([&] {
    const TNode* const found = Valid(node);
    if (!found) return kStatusNoItem;
    TRef<IconRef> copied;
    const VKStatus status = found->CopyUnbadgedIcon(copied);
    // The reference passes to the client only on success; in all other cases *icon stays null.
    if (status == kStatusOK) *icon = copied.detach();
    return status;
  });
}

bool _NodeIconIsFetched(NodeRef node) {
  return Entry([&] {
    const TNode* const found = Valid(node);
    // False means either that the icon is provisional or that there is no such node.
    return found && !found->GetFSInfo()->Has(RecordFlag::kIconProvisional);
  });
}

VKStatus NodeCopyDecorationLabels(NodeRef node, const void* decoration, QkArrayRef* labels) {
  if (!labels) return kStatusNoValue;
  return Entry([&] {
    const TNode* const found = Weak(node);
    if (!found) return kStatusNoItem;
    TRef<ZvArray*> copied = found->CopyDecorationLabels(obix_cast<YBItemDecoration>(decoration));
    // As in NodeCopyPropertyAsZvObject, the old array is released, so *labels must be initialized.
    // If the node is not found, the array stays in place and remains the client's.
    QkRelease(std::exchange(*labels, copied.detach()));
    return kStatusOK;
  });
}

VKStatus _NodeMarkAsUsed(NodeRef node) {
  return Entry([&] {
    const TNode* const found = Weak(node);
    // Stands before the other checks, so that no node, or the node of provider domains, is quietly
    // accepted whatever they would say.
    if (!found || found->VirtualType() == FSInfoVirtualType::ProviderDomains) return kStatusOK;
    if (found->IsRemoved()) return kStatusNoItem;
    if (found->IsVirtual()) return kStatusNoValue;
    // Only requests the task. kStatusOK therefore does not mean that the date of last use has
    // changed yet.
    found->RequestInternalTask(kTaskMarkAsUsed);
    return kStatusOK;
  });
}
