// What can be done with nodes: ordering them, reading their items, and making aliases.
#include "api/Entry.h"
#include "api/PermissionInfo.h"
#include "foundation/PathName.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/UniqueNamer.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/metadata/LastUsedDate.h"
#include "nodes/properties/ProgressMap.h"
#include "nodes/sync/SyncOptions.h"
#include "tamsket/Node.h"
#include "tamsket/Properties.h"

namespace {

// `find` turns a handle into a node, or refuses it.
template <class Function>
int16_t Compare(NodeRef a, NodeRef b, VKProperty property, Function function, VKStatus* status,
                TNode* (*find)(NodeRef)) {
  VKStatus ignored;
  VKStatus& outcome = status ? *status : ignored;
  // Set before the nodes are looked up, because 0 is also the result for equal nodes. Only the
  // status tells "equal" from "not compared".
  outcome = kStatusNoValue;
  return Entry([&]() -> int16_t {
    const TNode* const first = find(a);
    const TNode* const second = find(b);
    // Virtual nodes aren't compared. They leave 0 and kStatusNoValue, as a missing function or a
    // refused handle does.
    if (!function || !first || !second || first->IsVirtual() || second->IsVirtual()) return 0;
    outcome = kStatusOK;
    return first->Compare(second, Property{property}, function);
  });
}

// Has `map`, a member of the node, fill a value that the client then gets as an object.
template <class T, class Result>
VKStatus MapAccount(NodeRef node, Result* result, const auto& map) {
  // The one case in which nothing is written. After it the result is cleared, so on failure the
  // client finds null or 0 and not an old value.
  if (!result) return kStatusNoValue;
  *result = {};
  return Entry([&] {
    const TNode* const asked = Valid(node);
    if (!asked) return kStatusNoItem;
    T found = {};
    const VKStatus status = map(*asked, found);
    // Only a success is handed over. What `map` left in `found` on failure is released here, so
    // the callers needn't clean up.
    if (status == kStatusOK) *result = HandOver(std::move(found));
    return status;
  });
}

// The record of an item that was named by its URL alone.
VKStatus Read(const void* url, TFSInfo& record) {
  const auto place = qk_cast<QkURLRef>(url);
  // A null here, or an object that isn't a URL, ends as kStatusNoValue before the record is
  // touched.
  return place ? record.initialize(place, XjProperties::Fetch) : kStatusNoValue;
}

}  // namespace

// -- Ordering nodes

int16_t _NodeStringCompareWithError(NodeRef a, NodeRef b, VKProperty property,
                                    NodeStringCollation collation, VKStatus* status) {
  // A list in which an item still stands after its end has to be sorted all the same.
  const bool maybeRemoved =
      property == prName || property == prDisplayName || property == prIsVisible;
  // For these three properties Weak lets a removed item still be compared. For others Valid
  // refuses it, and the result is 0 with kStatusNoValue.
  return Compare(a, b, property, collation, status, maybeRemoved ? Weak : Valid);
}

int16_t NodeStringCompare(NodeRef a, NodeRef b, VKProperty property,
                          NodeStringCollation collation) {
  return _NodeStringCompareWithError(a, b, property, collation, /*status=*/nullptr);
}

int16_t _NodeNumberCompareWithError(NodeRef a, NodeRef b, VKProperty property,
                                    NodeNumberComparison comparison, VKStatus* status) {
  // Numbers have no such exception: both nodes must be valid for each property.
  return Compare(a, b, property, comparison, status, Valid);
}

int16_t NodeNumberCompare(NodeRef a, NodeRef b, VKProperty property,
                          NodeNumberComparison comparison) {
  return _NodeNumberCompareWithError(a, b, property, comparison, /*status=*/nullptr);
}

// -- Bringing a node in step with the disk

VKStatus NodeSynchronize(NodeRef node, NodeRequestRef request, NodeRequestOptions options) {
  return Entry([&] {
    TNode* const asked = Weak(node);
    // Only the presence of a request is passed on, not the request itself.
    return asked ? asked->Synchronize(/*hasRequest=*/request != nullptr, options) : kStatusNoItem;
  });
}

void NodeSync(NodeRef node) {
  Entry([&] {
    TNode* const asked = Weak(node);
    // Leaves a request for the work, whereas _NodeSyncSync calls HandleSync directly. Both pass
    // over virtual nodes and report nothing.
    if (asked && !asked->IsVirtual()) asked->RequestSynchronize(kNoOptions);
  });
}

void _NodeSyncSync(NodeRef node) {
  Entry([&] {
    TNode* const asked = Weak(node);
    if (asked && !asked->IsVirtual()) asked->HandleSync(kSyncByClient);
  });
}

// -- Owner and permissions

VKStatus NodeCopyPermissionInfo(NodeRef node, FSPermissionInfo* info, NodeRequestRef request,
                                NodeRequestOptions options) {
  if (!info) return kStatusNoValue;
  QkFileSecurityRef security = nullptr;
  if (const VKStatus status =
          NodeCopyPropertyAsQkSecurity(node, prSecurityRef, &security, request, options))
    return status;
  // With a request, missing security isn't an error, as it may arrive later. *info is then left
  // unfilled although the status is kStatusOK. Without a request nothing more will come, so it is
  // an error.
  if (!security) return request ? kStatusOK : kStatusBadParameter;
  // The property came as a copy that belongs to this function, and the TAutoRef releases it after
  // the fields are filled.
  FillPermissionInfo(*info, TAutoRef(security));
  return kStatusOK;
}

VKStatus NodeCopyUserOrGroupUUIDToName(NodeRef node, bool isGroup, QkUUIDRef uuid,
                                       QkStringRef* name) {
  return MapAccount<TRef<ZvString*>>(node, name, [&](const TNode& asked, TRef<ZvString*>& found) {
    return asked.MapUserOrGroupUUIDToName(isGroup, qk_cast<QkUUIDRef>(uuid), found);
  });
}

VKStatus NodeMapNameToUserOrGroupUUID(NodeRef node, bool isGroup, QkStringRef name,
                                      QkUUIDRef* uuid) {
  return MapAccount<TRef<QkUUID*>>(node, uuid, [&](const TNode& asked, TRef<QkUUID*>& found) {
    return asked.MapNameToUserOrGroupUUID(qk_cast<QkStringRef>(name), isGroup, found);
  });
}

VKStatus NodeCopyUserOrGroupIDToName(NodeRef node, bool isGroup, uint32_t id, QkStringRef* name) {
  return MapAccount<TRef<QkStringRef>>(
      node, name, [&](const TNode& asked, TRef<QkStringRef>& found) {
        TString text;
        const VKStatus status = asked.MapUserOrGroupIDToName(isGroup, id, text);
        // Assigned whatever the status is, which does no harm because MapAccount hands it over
        // only on success.
        found = text.Held();
        return status;
      });
}

VKStatus NodeMapNameToUserOrGroupID(NodeRef node, bool isGroup, QkStringRef name, uint32_t* id) {
  // On failure the client's number is 0, which is also the ID of root, so the status has to be
  // checked before the number is used.
  return MapAccount<uint32_t>(node, id, [&](const TNode& asked, uint32_t& found) {
    return asked.MapNameToUserOrGroupID(TString(qk_cast<QkStringRef>(name)), isGroup, found);
  });
}

// -- Clippings and aliases

VKStatus NodeCopyClippingData(NodeRef node, uint32_t* fileType, QkDictionaryRef* data,
                              NodeRequestRef request) {
  if (!fileType || !data) return kStatusNoValue;
  *fileType = 0;
  *data = nullptr;
  return Entry([&] {
    TNode* const asked = Valid(node);
    if (!asked) return kStatusNoItem;
    TRef<QkDictionaryRef> clipping;
    // Unlike in MapAccount, the type and the data reach the client whatever the status is. With a
    // request, both may still be 0 and null on return.
    const VKStatus status = asked->CopyClippingData(*fileType, clipping, request);
    *data = clipping.detach();
    return status;
  });
}

VKStatus _NodeCreateBookmarkFile(QkURLRef target, QkURLRef folder, QkStringRef name,
                                 NodeUniqueNameCallback uniqueName) {
  return Entry([&] {
    const auto text = qk_cast<QkStringRef>(name);
    // The name is checked before either URL is read, so a bad name costs no access to the disk.
    if (!text) return kStatusNoValue;
    TFSInfo item;
    TFSInfo place;
    // Both records must be read before the alias can be made. The target goes first, so its error
    // wins if both fail.
    if (const VKStatus status = Read(target, item)) return status;
    if (const VKStatus status = Read(folder, place)) return status;
    const TString wanted(text);
    TUniqueNamer names(uniqueName);
    TFSInfo::Ptr alias;
    // The namer is passed only if the client gave a callback. It stands on the stack and lasts
    // just for this call.
    return place.SetAlias(&item, &wanted, uniqueName ? &names : nullptr, alias);
  });
}

VKStatus NodeGetNameSyntaxHint(NodeRef, uint64_t* hint) {
  // Two numbers share the hint, reserved1 in the upper 32 bits and the maximum length in the
  // lower. With 1 and 255 it would be 0x1000000FF. The first is widened before the shift, which
  // would otherwise exceed its type.
  if (!hint) return kStatusNoValue;
  *hint = uint64_t{kNameSyntax.reserved1} << 32 | kNameSyntax.maximumLength;
  return kStatusOK;
}

void NodeInlineProgressCancel(NodeRef node) {
  Entry([&] {
    if (const TNode* const item = Weak(node)) TProgressMap::CancelProgress(*item, /*byUser=*/true);
  });
}

// -- For the whole process

void _NodeUseModDateAsDefaultOpenDate(bool use) {
  // The flag is stored the other way round: true from the client clears it.
  gDontUseModDateAsDefaultOpenDate = !use;
}

void _NodeSetPopulationPrefs(bool noNetworkStores, bool canUseReadDir, bool timeIterations) {
  Entry([&] { TFSVolumeInfo::SetPopulationPrefs(noNetworkStores, canUseReadDir, timeIterations); });
}

QkDictionaryRef _NodeCopyPerfDataForPath(QkStringRef path) {
  return Entry([&]() -> TRef<QkDictionaryRef> {
    const auto text = qk_cast<QkStringRef>(path);
    // Anything but a string gives null, without asking the volumes.
    return text ? TFSVolumeInfo::CopyPerfCounterForPath(TString(text)) : nullptr;
  });
}

bool VK_DateIsBusyFolderDate(QkAbsoluteTime date) {
  // Compares for exact equality, so a date even slightly off either mark counts as an ordinary
  // one.
  return date == kZeroCreationDate || date == kBusyFolderDate;
}
