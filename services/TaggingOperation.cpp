#include "services/TaggingOperation.h"

#include "fsaccess/items/TagEncoding.h"
#include "nodes/properties/PropertySetterContext.h"
#include "nodes/properties/TagBearer.h"
#include "platform/metadata/MetadataItem.h"
#include "platform/metadata/MetadataKeys.h"

namespace {

TRef<QkArrayRef> TagsFor(const TOperationRecord& record) {
  const std::shared_ptr<PropertyMap> properties = record.GetPropertyList();
  if (!properties) return nullptr;
  const auto found = properties->find(prWayfenTagAttrsLabel);
  return found == properties->end() ? nullptr : found->second.As<QkArrayRef>().value;
}

// The URL of a search hit may be an old one.
TString PathOf(const TNode& node, const TFSInfo& item) {
  if (!node.GetFSInfo()->IsQueryHit()) return node.Path();
  const TRef<PwItemRef> metadata = item.CachedPwItem();
  const TRef<ZvObject*> path =
      metadata ? PwItemCopyAttribute(metadata.get(), kPwItemPath) : nullptr;
  return TString(qk_cast<QkStringRef>(path.get()));
}

}  // namespace

int32_t TTamsketHelperTaggingOperation::ResolveConflicts() {
  int64_t count = 0;
  ForEachRequestedRecord([&](const Record&) {
    ++count;
    return kStatusOK;
  });
  UpdateStatusItemsTotal(count, count);
  return TRequestOperation::ResolveConflicts();
}

int32_t TTamsketHelperTaggingOperation::ResolveConflict(const Record& record) {
  const TNodePtr node = record->GetSource();
  const int32_t status = node ? SetTags(node, TagsFor(*record)) : kStatusNoOperation;
  return FinishRecord(*record, status == kStatusOK ? kOperationTag : kOperationNone,
                      node ? node->DisplayName() : TString(), status);
}

int32_t TTamsketHelperTaggingOperation::SetTags(const TNodePtr& node,
                                                TRef<QkArrayRef> tagsAndLabel) {
  const TFSInfo::Ptr item = TagBearerOf(*node)->GetFSInfo();
  const TPropertyReference value(&tagsAndLabel);
  TNodePropertySetterContext write(node, prWayfenTagAttrsLabel, value);
  int32_t status = item->SetTagsAndAttributesLabel(tagsAndLabel.get());
  if (IsRefusal(status)) status = SetTagsThroughHelper(*node, *item, tagsAndLabel.get());
  write.SetStatus(status);
  return status;
}

int32_t TTamsketHelperTaggingOperation::SetTagsThroughHelper(const TNode& node, const TFSInfo& item,
                                                             QkArrayRef tagsAndLabel) {
  if (const int32_t status = Connect()) return status;
  const TString path = PathOf(node, item);
  if (path.IsEmpty()) return kStatusNoPath;
  TRef<QkArrayRef> tags;
  int16_t label = 0;
  if (const int32_t status = TagEncoding::EncodedTagsAndLabel(tagsAndLabel, tags, label))
    return status;
  return TVKHelperContext::SetTags(path, label, tags.get());
}
