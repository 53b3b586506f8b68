// The tasks that clients ask for with a request.
#include <utility>

#include "events/NodeEvent.h"
#include "events/tasks/CreateChildAtIndex.h"
#include "events/tasks/TaskHandlers.h"
#include "nodes/children/ChildCreator.h"
#include "nodes/objects/ObjectNodes.h"
#include "platform/metadata/MetadataKeys.h"

namespace {

// Marks a read that must not wait. The task is where the waiting is done.
constexpr NodeRequestOptions kOnBehalfOfRequest = kCachedOnly & ~kOnlyWhatIsKnown;

int32_t Store(const TNodeTask& task, const TNodePtr& node, Property code) {
  TPropertyValue value = task.Value();
  return node->SetProperty(code, TPropertyReference(&value), nullptr, /*notify=*/true, kNoOptions);
}

// Finishes the task, and then tells the node's observers.
int32_t Answer(TNodeTask& task, int32_t status, const TNodeEvent& event) {
  task.SetRequestStatus(status);
  TNodeEvent::NotifyNode(event, event.GetNode());
  return status;
}

template <class T>
TPropertyValue ValueOrNone(const TRef<T>& object) {
  return object ? TPropertyValue(object.get()) : TPropertyValue();
}

TRef<TCreateChildAtIndex*> ChildAtIndexOf(const TNodeTask& task) {
  if (task.Value().ReferenceCountedType() != RefCountedType::CreateChildAtIndex) return nullptr;
  return task.Value().As<TCreateChildAtIndex*>().value;
}

// The node that the task's value names: in a box with an index, or as its object.
TNodePtr ChildOf(const TNodeTask& task) {
  if (const TRef<TCreateChildAtIndex*> boxed = ChildAtIndexOf(task)) return boxed->fChild;
  const TRef<ZvObject*> object = task.Value().As<ZvObject*>().value;
  return TNodeFromWvNode(dynamic_cast<WvNode*>(object.get()));
}

int32_t FindNode(const TPropertyValue& value, TNodePtr& found, NodeRequestOptions options) {
  if (const auto [path, status] = value.As<TString>(); status == kStatusOK)
    return TNode::GetNodeFromPath(path, found, options);
  if (const QkURLRef url = value.As<QkURLRef>().value)
    return TNode::GetNodeFromURL(url, found, options);
  if (const QkDataRef bookmark = value.As<QkDataRef>().value)
    return TNode::GetNodeFromBookmarkData(bookmark, found, options);
  return kStatusOK;
}

}  // namespace

// -- Values

int32_t HandleFetchProperty(const TNodeTask::Ptr& task, const TNodePtr& node) {
  const Property code = task->GetProperty();
  const NodeRequestOptions options = task->ValueAsOptions() & ~kOnBehalfOfRequest;
  node->UpdatePropertySynchronous(code, options, /*notifyAlways=*/true);
  if (code == prWayfenTagAndAttrs) return kStatusOK;
  TPropertyValue scratch;
  TPropertyReference reference(&scratch);
  return node->GetProperty(code, reference, nullptr, options);
}

int32_t HandleStoreProperty(const TNodeTask::Ptr& task, const TNodePtr& node) {
  return Store(*task, node, task->GetProperty());
}

int32_t HandleFetchAttribute(const TNodeTask::Ptr& task, const TNodePtr& node) {
  const TFSInfo::Ptr record = node->GetFSInfo();
  if (const QkArrayRef names = task->Value().As<QkArrayRef>().value) {
    const auto [values, status] = record->CopyPwAttributes(names, kFetchNow);
    return Answer(*task, status,
                  {kEventMetadataAttributes, node, prNullProperty, ValueOrNone(values)});
  }
  const TString name = task->Value().As<TString>().value;
  const TRef<QkDictionaryRef> values =
      record->CopyPwAttributes(name.IsEmpty() ? TString(kPwAttributeDisplayValues) : name);
  return Answer(*task, kStatusOK,
                {name.IsEmpty() ? kEventMetadataDisplayValues : kEventMetadataAttributes, node,
                 prNullProperty, ValueOrNone(values)});
}

int32_t HandleFetchLocationData(const TNodeTask::Ptr& task, const TNodePtr& node) {
  TRef<QkURLRef> url;
  const int32_t status = node->GetFSInfo()->CopyLocationDataFromFile(url);
  if (status != kStatusOK || !url) return status;
  return Answer(*task, status, {kEventLocationData, node, prNullProperty, ValueOrNone(url), task});
}

int32_t HandleFetchClippingData(const TNodeTask::Ptr& task, const TNodePtr& node) {
  const TFSInfo::Ptr record = node->GetFSInfo();
  TRef<QkDictionaryRef> clipping;
  const int32_t status = record->CopyClippingDataFromFile(clipping);
  if (status != kStatusOK || !clipping) return status;
  return Answer(
      *task, status,
      {kEventClippingData, node, Property(record->GetType()), ValueOrNone(clipping), task});
}

int32_t HandleFetchBookmarkData(const TNodeTask::Ptr& task, const TNodePtr& node) {
  TRef<QkDataRef> data;
  const int32_t status = node->GetFSInfo()->CopyBookmarkDataTo(data);
  if (status != kStatusOK) data = nullptr;
  return Answer(*task, status, {kEventBookmarkData, node, prNullProperty, ValueOrNone(data), task});
}

int32_t HandleFetchPermissionInfo(const TNodeTask::Ptr& task, const TNodePtr& node) {
  const TRef<QkFileSecurityRef> security = node->CopyPermissions();
  if (!security) return kStatusBadParameter;
  return Answer(*task, kStatusOK,
                {kEventPropertyChanged, node, prSecurityRef, ValueOrNone(security)});
}

int32_t HandleSetPermissionInfo(const TNodeTask::Ptr& task, const TNodePtr& node) {
  return Store(*task, node, prSecurityRef);
}

// -- Finding nodes

int32_t HandleResolveAlias(const TNodeTask::Ptr& task, const TNodePtr& alias) {
  const NodeRequestOptions options = task->ValueAsOptions();
  TNodePtr target;
  int32_t status =
      alias->FollowAlias(target, nullptr, options & ~(kOpenStoreOfTarget | kResolveInBackground));
  if (!target) status = kStatusNoTarget;
  if (status == kStatusOK) {
    if (HasAny(options, kOpenStoreOfTarget) && target->IsContainer())
      target->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
    task->SetNode(target);
  }
  return Answer(*task, status,
                {status == kStatusOK ? kEventAliasResolved : kEventAliasFailed, alias,
                 prNullProperty, TPropertyValue(status)});
}

int32_t HandleFetchNodeRequest(const TNodeTask::Ptr& task, const TNodePtr&) {
  TNodePtr found;
  const int32_t status = FindNode(task->Value(), found, task->RequestOptions());
  if (status == kStatusOK) task->SetNode(std::move(found));
  return status;
}

int32_t HandleFindChild(const TNodeTask::Ptr& task, const TNodePtr& folder) {
  TNodePtr child;
  const int32_t status =
      folder->FindShownChild(task->Value().As<TString>().value, /*doNotProbe=*/false, child);
  task->SetNode(std::move(child));
  return status;
}

int32_t HandleCreateChild(const TNodeTask::Ptr& task, const TNodePtr& folder) {
  const TPropertyValue value = task->Value();
  if (value.ReferenceCountedType() != RefCountedType::ChildCreator) return kStatusNoItem;
  const TRef<TCountedChildCreator*> request = value.As<TCountedChildCreator*>().value;
  TNodePtr child;
  const int32_t status = folder->CreateNewChild(request->fRequest, child);
  task->SetNode(std::move(child));
  return status;
}

// -- Aliases and sidebar entries

int32_t HandleSetAliasTarget(const TNodeTask::Ptr& task, const TNodePtr& alias) {
  const TNodePtr target = ChildOf(*task);
  return target ? alias->SetNewAliasTarget(target) : kStatusNoItem;
}

int32_t HandleSetVirtualChildAtIndex(const TNodeTask::Ptr& task, const TNodePtr& container) {
  const TRef<TCreateChildAtIndex*> entry = ChildAtIndexOf(*task);
  if (!entry || !entry->fChild) return kStatusNoItem;
  TNodePtr proxy;
  return container->CreateNewVirtualChildProxy(entry->fChild, entry->fIndex, proxy,
                                               entry->fProperties);
}

int32_t HandleSetVirtualIndex(const TNodeTask::Ptr& task, const TNodePtr& proxy) {
  const TRef<TCreateChildAtIndex*> entry = ChildAtIndexOf(*task);
  return proxy->SetIndex(entry ? entry->fIndex : task->Value().As<uint32_t>(0).value);
}
