// The attributes of a node's metadata item.
#include "nodes/Node.h"
#include "platform/metadata/MetadataItem.h"

namespace {

// `names` is one name or an array of them. The values come by event.
template <class Names>
int32_t FetchLater(const TNode& node, Names names, OpaqueNodeRequest* request) {
  // The names travel as the task's value; the caller gets success at once, whatever the fetch
  // finds later.
  node.RequestTask(kTaskFetchAttribute, prPwAttributeRequest, TPropertyValue(names), request,
                   kNoOptions);
  return kStatusOK;
}

// Moves the value out only on success. On any other status the caller's variable keeps what it
// had.
template <class T>
int32_t Take(wstd::optional_err<T, int> read, T& value) {
  auto& [found, status] = read;
  if (status == kStatusOK) value = std::move(found);
  return status;
}

}  // namespace

TRef<PwItemRef> TNode::PwItem() const {
  return GetFSInfo()->GetPwItemRef();
}

TRef<PwItemRef> TNode::CachedPwItem() const {
  return GetFSInfo()->CachedPwItem();
}

int32_t TNode::CopyPwAttribute(QkStringRef name, TRef<ZvObject*>& value, OpaqueNodeRequest* request,
                               NodeRequestOptions options) const {
  if (!name) return kStatusNoValue;
  const TFSInfo::Ptr record = GetFSInfo();
  // The first try never fetches. Any status but pending is final, so a known value costs no task
  // and no wait.
  int32_t status = Take(record->CopyPwAttribute(name, options | kOnlyWhatIsKnown), value);
  if (status != kStatusPending) return status;
  if (request) return FetchLater(*this, TRef<QkStringRef>(TString(name).Held()), request);

  // Without a request the caller waits: the restriction to known values is taken out and a fetch
  // is demanded.
  status = Take(record->CopyPwAttribute(name, (options & ~kOnlyWhatIsKnown) | kFetchNow), value);
  // Pending would promise a later answer that nobody has asked for, so it becomes a missing
  // property.
  return status == kStatusPending ? kStatusNoProperty : status;
}

int32_t TNode::CopyPwAttributes(QkArrayRef names, TRef<QkDictionaryRef>& values,
                                OpaqueNodeRequest* request, NodeRequestOptions options) const {
  if (!names) return kStatusNoValue;
  // With a request, what is known is filled in now and its status is dropped, since all the names
  // are fetched again by the task.
  const int32_t status =
      Take(GetFSInfo()->CopyPwAttributes(names, request ? kOnlyWhatIsKnown : options), values);
  return request ? FetchLater(*this, names, request) : status;
}

int32_t TNode::CopyPwAttributes(QkArrayRef names, TRef<QkArrayRef>& values,
                                OpaqueNodeRequest* request, NodeRequestOptions options) const {
  if (!names) return kStatusNoValue;
  // Unlike the dictionary form, this leaves the array untouched when there is a request.
  if (request) return FetchLater(*this, names, request);
  return Take(GetFSInfo()->CopyPwAttributesAsArray(names, options), values);
}
