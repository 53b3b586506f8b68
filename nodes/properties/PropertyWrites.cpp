// Where the write of a node's property goes: a name to the renaming, most codes to the record, and
// all that the record does not know to the folder's store.
#include "fsinfo/lists/FileListItem.h"
#include "nodes/Node.h"
#include "nodes/properties/PropertySetterContext.h"
#include "nodes/properties/TagBearer.h"
#include "nodes/sync/SyncOptions.h"

namespace {

int32_t WriteName(TNode& node, const TPropertyReference& value) {
  // Asked first, so a node in the middle of an operation refuses any name, even one of the wrong
  // type.
  if (node.BeingOperatedOn(/*includeBelow=*/true)) return kStatusBeingOperatedOn;
  const auto [name, status] = value.As<TString>();
  if (status != kStatusOK) return status;
  return node.SetNameAndExtension(name, /*setExtensionHidden=*/false, /*extensionHidden=*/false,
                                  /*operation=*/nullptr);
}

// The record hears few of the caller's options: it is not to ask the user, or to use the helper.
NodeRequestOptions OptionsForRecord(Property code, NodeRequestOptions options) {
  if (code == prOriginatorInfo) return options;
  // The sidebar's code keeps just kForVolumeChange, which separates hiding by the volume from
  // hiding by the user.
  return code == prHideInWayfenSidebar ? options & kForVolumeChange : kNoOptions;
}

int32_t WriteToRecord(TNode& node, Property code, const TPropertyReference& value, bool notify,
                      NodeRequestOptions options) {
  const TFSInfo::Ptr record = node.GetFSInfo();
  const int32_t status =
      record->SetProperty(code, value, node.GetVolumeInfo(), OptionsForRecord(code, options));
  if (status != kStatusOK) return status;

  // No refresh would notice these two.
  const bool isIconOfBootVolume = code == prIconRef && notify && record->IsBootVolume();
  if (isIconOfBootVolume) node.HandleSync(kRefreshRecord);
  if (isIconOfBootVolume || code == prOriginatorInfo)
    node.SendNotification(kEventPropertyChanged, &node, code);
  return kStatusOK;
}

int32_t WriteNow(TNode& node, Property code, const TPropertyReference& value, bool notify,
                 NodeRequestOptions options) {
  // Opened before the write, while the old tags can still be read, and closed on return, after
  // everything below.
  TNodePropertySetterContext context(&node, code, value);
  const TNodePtr target = IsTagsProperty(code) ? TagBearerOf(node) : TNodePtr(&node);
  int32_t status = kStatusOK;
  if (target != &node) {
    // The tags belong to another node, which opens a context of its own in this call. The context
    // here still looks after this node's observers.
    status = target->SetProperty(code, value, /*request=*/nullptr, notify, kNoOptions);
  } else if (code == prName) {
    status = WriteName(node, value);
  } else {
    status = WriteToRecord(node, code, value, notify, options);
  }
  context.SetStatus(status);

  // The context was told of kStatusNoProperty and stays silent, so a value that went to the store
  // has to be announced by hand.
  if (status == kStatusNoProperty) {
    status = node.SetExtendedProperty(code, value, options);
    if (status == kStatusOK && notify) node.SendNotification(kEventPropertyChanged, &node, code);
  }
  // For the caller an unneeded write has succeeded. The context has already seen the true status
  // and announces nothing.
  return status == kStatusNothingChanged ? kStatusOK : status;
}

}  // namespace

int32_t TNode::SetProperty(Property code, const TPropertyReference& value,
                           OpaqueNodeRequest* request, bool notify, NodeRequestOptions options) {
  if (code == prKind) code = prKindWithoutPlatform;
  int32_t status = kStatusOK;
  if (request) {
    // kStatusOK now means just that the task is posted. How the write went is read from the
    // request's task.
    RequestTask(kTaskStoreProperty, code, TPropertyValue(value), request, kNoOptions);
  } else {
    status = WriteNow(*this, code, value, notify, options);
  }
  if (code == prDozewellIsDisabled) AddToDozewellCache();
  return status;
}

void TNode::CopyProperties(const std::shared_ptr<const PropertyMap>& properties, bool notify) {
  if (!properties) return;
  for (auto [code, value] : *properties) {
    // Each status is dropped, so one value that cannot be written does not stop the others.
    if (code != prName) SetProperty(code, &value, /*request=*/nullptr, notify, kNoOptions);
  }
}

void TNode::SetLastUsedDate(QkDateRef date, bool notify) {
  const TFSInfo::Ptr record = GetFSInfo();
  const QkAbsoluteTime known = record->GetCachedLastUsedDate();
  // Without a date the known one is stored again, so nothing differs and no event is sent.
  const QkAbsoluteTime time = date ? date->absoluteTime() : known;
  record->SetLastUsedDate(time);
  if (notify && time != known) SendNotification(kEventPropertyChanged, this, prLastUsedDate);
}

void TNode::NotifyNameChanges() const {
  // The targets are told, not the children themselves. Walking a copy lets an observer change the
  // list meanwhile.
  for (const TNodePtr& child : CopyChildren()) {
    if (const TNodePtr target = child->GetAliasTarget())
      target->SendNotification(kEventPropertyChanged, target, prDisplayName);
  }
}
