// The properties and attributes of an object node.

#include <algorithm>
#include <cstring>

#include "events/tasks/NodeRequest.h"
#include "foundation/Cast.h"
#include "fsaccess/items/TagEncoding.h"
#include "nodes/objects/ObjectNodes.h"
#include "platform/sources/ProviderValues.h"
#include "platform/threads/RunLoop.h"
#include "platform/types/Type.h"

namespace {

// Whether a read may hold up the calling thread. With kInBackground the caller takes what is there
// on return.
enum class Fetch { kNow, kInBackground };

Fetch FetchIf(bool synchronous) {
  return synchronous ? Fetch::kNow : Fetch::kInBackground;
}
// For values that can be slow to get: other threads wait for them, while the main thread goes on
// with what it has.
Fetch NeverOnMainThread() {
  return FetchIf(!IsMainThread());
}

// The value, or the type's zero when it cannot be had now.
template <class T>
T Read(const WvNode& node, VKProperty code, Fetch fetch) {
  // Passing no request makes GetProperty() fetch the value within the call. Passing one lets it
  // leave the work for later. The request has no receiver here, so a late value does not reach
  // this caller.
  const TRef<TNodeRequest*> request = fetch == Fetch::kNow ? nullptr : TNodeRequest::Make(nullptr);
  T value = {};
  TPropertyReference reference(&value);
  const int32_t status = node.asTNode()->GetProperty(
      Property{code}, reference, request ? request->AsHandle() : nullptr, kNoOptions);
  // After a failure value may have been written to, so a new zero is returned in its place.
  return status == kStatusOK ? value : T();
}

// Gives null for an entry that is no dictionary or has no name in it. A missing colour does not
// spoil the tag, which then has colour 0.
TRef<YBTag*> TagOf(QkTypeRef entry) {
  const auto dictionary = qk_cast<QkDictionaryRef>(entry);
  const auto name =
      qk_cast<QkStringRef>(dictionary ? dictionary->objectForKey(kWayfenTagNameKey) : nullptr);
  // A name can only have come from the dictionary, so past this line the dictionary is not null
  // either.
  if (!name) return nullptr;
  int16_t colour = 0;
  const auto data = qk_cast<QkDataRef>(dictionary->objectForKey(kWayfenTagColorKey));
  // The colour must be exactly two bytes long. They are copied because data bytes need not be
  // aligned for an int16_t.
  if (data && data->length() == sizeof colour)
    std::memcpy(&colour, data->bytes().data(), sizeof colour);
  return YBTag::with(*name, colour);
}

}  // namespace

// -- Any property

TRef<QkNumberRef> WvNode::propertyAsNumber(VKProperty code) const {
  // Only the two sizes keep the main thread from waiting. If the read fails, the number is 0 and
  // not null.
  const bool isSize = code == prLogicalSize || code == prPhysicalSize;
  return ZvNumber::with(Read<int64_t>(*this, code, isSize ? NeverOnMainThread() : Fetch::kNow));
}
TRef<QkDateRef> WvNode::propertyAsDate(VKProperty code) const {
  return ZvDate::with(Read<QkAbsoluteTime>(*this, code, Fetch::kNow));
}
TRef<QkStringRef> WvNode::propertyAsString(VKProperty code) const {
  return Read<TRef<QkStringRef>>(*this, code, Fetch::kNow);
}
TRef<QkArrayRef> WvNode::propertyAsArray(VKProperty code) const {
  // Does not wait on any thread, so null can also mean that the array has not been fetched yet.
  const auto array = Read<TRef<QkArrayRef>>(*this, code, Fetch::kInBackground);
  // The client gets a copy, so a later change to the node's own array does not show in it. copy()
  // returns a plain object, hence the cast.
  return array ? qk_cast<QkArrayRef>(array->copy().get()) : TRef<QkArrayRef>();
}
TRef<QkDictionaryRef> WvNode::propertyAsDictionary(VKProperty code) const {
  return Read<TRef<QkDictionaryRef>>(*this, code, Fetch::kNow);
}
TRef<ZvObject*> WvNode::propertyAsZvObject(VKProperty code) const {
  return Read<TRef<ZvObject*>>(*this, code, NeverOnMainThread());
}
bool WvNode::propertyAsBool(VKProperty code) const {
  return Read<bool>(*this, code, Fetch::kNow);
}

// -- What it is

TRef<QkStringRef> WvNode::displayName() const {
  return fsInfo()->DisplayName().Held();
}
TRef<QkStringRef> WvNode::fileName() const {
  return propertyAsString(prName);
}

TRef<ZvObject*> WvNode::contentType() const {
  const TRef<ZbType*> type = obix_cast<ZbType>(propertyAsZvObject(prZbType));
  // ZbTypeItem fits any item and so says nothing about this one. It is treated like a missing
  // type, and the record decides between package, folder and item.
  if (type && type != ZbTypeItem()) return type;
  return isPackage() ? ZbTypePackage() : isFolder() ? ZbTypeDirectory() : ZbTypeItem();
}

TRef<QkStringRef> WvNode::typeIdentifier() const {
  const TRef<ZbType*> type = obix_cast<ZbType>(contentType());
  return type ? type->identifier() : nullptr;
}

bool WvNode::isFolder() const {
  // A package is a container as well, but clients are to see it as one item. No node is therefore
  // both a folder and a package.
  return asTNode()->IsContainer() && !isPackage();
}
bool WvNode::isPackage() const {
  return fsInfo()->IsPackage();
}
bool WvNode::isVisible() const {
  return fsInfo()->Has(RecordFlag::kVisible);
}
bool WvNode::isTrashed() const {
  return nodeIs(kNodeIsInTrash) != 0;
}
bool WvNode::requiresForcedSyncing() const {
  // A volume that reports its changes keeps its nodes up to date by itself. An unresolved alias is
  // left out whatever its volume does.
  return !nodeIs(kNodeIsUnresolvedAlias) && !volumeIs(kVolumeAttributeReportsChanges);
}

uint64_t WvNode::nodeIs(uint64_t attributes) const {
  return asTNode()->NodeIs(attributes);
}
uint32_t WvNode::volumeIs(uint32_t attributes) const {
  // VolumeIs() takes the mask by reference and leaves its answer there. The parameter is a copy,
  // so the caller's mask stays as it was. nodePermissions() works the same way.
  asTNode()->VolumeIs(attributes);
  return attributes;
}
uint32_t WvNode::nodePermissions(uint32_t permissions) const {
  asTNode()->GetPermissions(permissions);
  return permissions;
}

// -- Dates, sizes and tags

TRef<QkDateRef> WvNode::creationDate() const {
  return propertyAsDate(prCreationDate);
}
TRef<QkDateRef> WvNode::contentModificationDate() const {
  return propertyAsDate(prModificationDate);
}
TRef<QkDateRef> WvNode::lastUsedDate() const {
  return fetchLastUsedDate(/*synchronous=*/!IsMainThread());
}
TRef<QkDateRef> WvNode::fetchLastUsedDate(bool synchronous) const {
  return ZvDate::with(Read<QkAbsoluteTime>(*this, prLastUsedDate, FetchIf(synchronous)));
}

TRef<QkNumberRef> WvNode::documentSize() const {
  // kSizeUnknown is the lowest number given out: a smaller one from the record is raised to it.
  return ZvNumber::with(std::max(fsInfo()->GetLogicalSize(), kSizeUnknown));
}

TRef<QkNumberRef> WvNode::childItemCount() const {
  if (!asTNode()->IsContainer()) return nullptr;
  // Only the main thread brings a request, so only there can the count be queued instead of
  // delivered.
  const TRef<TNodeRequest*> request = IsMainThread() ? TNodeRequest::Make(nullptr) : nullptr;
  int64_t count = 0;
  TPropertyReference reference(&count);
  bool isQueued = false;
  const int32_t status =
      asTNode()->GetProperty(prChildCount, reference, request ? request->AsHandle() : nullptr,
                             kCountVisibleOnly, &isQueued);
  // A queued count can come with a good status while count is still 0. Null keeps that from
  // looking like an empty folder.
  return status == kStatusOK && !isQueued ? ZvNumber::with(count) : nullptr;
}

TRef<QkArrayRef> WvNode::tags() const {
  return fetchTags(/*synchronous=*/!IsMainThread());
}

TRef<QkArrayRef> WvNode::fetchTags(bool synchronous) const {
  const auto entries = Read<TRef<QkArrayRef>>(*this, prWayfenTagAndAttrs, FetchIf(synchronous));
  // A failed read, a value still on its way and an empty list all give null, so null does not
  // prove that the file has no tags.
  if (!entries || entries->count() == 0) return nullptr;
  std::vector<TRef<ZvObject*>> tags;
  for (const TRef<ZvObject*>& entry : *entries) {
    // Entries that give no tag are skipped: of three entries with one unnamed, two tags are
    // returned.
    if (TRef<YBTag*> tag = TagOf(entry.get())) tags.push_back(std::move(tag));
  }
  return ZvArray::with(std::move(tags));
}

// -- Providers and the cloud drive

TRef<QkArrayRef> WvNode::itemDecorations() const {
  return propertyAsArray(prItemDecorations);
}
TRef<ZvObject*> WvNode::ownerNameComponents() const {
  return propertyAsZvObject(prOstrelSharePerson);
}
bool WvNode::isTopLevelSharedItem() const {
  return propertyAsBool(prIsTopLevelSharedItem);
}
