// What becomes of a read whose value is not known yet. Without a request the caller waits for it;
// with one it never does, and a task fetches the value and announces it.
#include "nodes/Node.h"
#include "nodes/sizing/SizeProperties.h"
#include "nodes/sync/SyncOptions.h"

namespace {

bool HoldsValue(const TPropertyReference& value) {
  return value.DataType() != RulesOf(PropertyKind::Empty).dataType;
}

// The record's guess is good enough for now. The next refresh of the record has the real value.
void RequestLaunchProperties(const TNode& node) {
  if (!node.GetFSInfo()->Has(RecordFlag::kLaunchPropertiesFetched))
    node.RequestInternalTask(kTaskSynchronize, TPropertyValue(kSyncRecordOnly));
}

}  // namespace

int32_t TNode::GetProperty(Property code, TPropertyReference& value, OpaqueNodeRequest* request,
                           NodeRequestOptions options, bool* isQueued) const {
  const TNodePtr self = this;
  if (isQueued) *isQueued = false;
  if (code == prKind) code = prKindWithoutPlatform;

  const int32_t status = GetProperty(code, value, request ? options | kCachedOnly : options);
  if (IsSize(code) && IsDeferredForSymlink(this, &TFSInfo::IsPackage))
    self->Set(NodeFlag::kPackageSizesWanted);

  const bool isGuess = status == kStatusNotFetched;
  const bool mayGetStore = status == kStatusNoStore && !IsVirtual();
  if (!isGuess && !mayGetStore && status != kStatusPending) return status;

  if (isGuess && (code == prCanSetExtensionHidden || code == prDisplayName)) {
    if (request || code == prCanSetExtensionHidden) RequestLaunchProperties(*this);
    return kStatusOK;
  }
  if (HasAny(options, kOnlyWhatIsKnown)) {
    if (isGuess && HoldsValue(value)) return kStatusOK;
    value.Clear();
    return status;
  }
  if (!request) {
    self->UpdatePropertySynchronous(code, options, /*notifyAlways=*/false);
    value.Clear();
    return GetProperty(code, value, options);
  }

  RequestTask(kTaskFetchProperty, code, TPropertyValue(options), request, kNoOptions);
  if (isQueued) *isQueued = true;
  return mayGetStore ? kStatusNoStore : kStatusOK;
}
