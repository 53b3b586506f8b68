#include "operations/OperationRecord.h"

#include "events/NodeEvent.h"
#include "fsaccess/items/UniqueNamer.h"
#include "platform/threads/Dispatch.h"

namespace {

bool IsAliasOfSharedDocument(const TFSInfo& item) {
  return !item.IsVirtual() && item.IsAlias() && !item.IsSymlink() &&
         HasAny(item.GetSablewickFlags(), kCloudSharedWithMe);
}

}  // namespace

TOperationRecord::TOperationRecord(OperationRecord& record) : fRecord(record) {
  record.originalSourceParent = record.resolvedDestination = record.targetNode = nullptr;
}

TNodePtr TOperationRecord::Node(NodeRef OperationRecord::*field) const {
  return TNode::NodeFromNodeRef(Get(field));
}

void TOperationRecord::SetNode(NodeRef OperationRecord::*field, const TNodePtr& node) {
  const std::lock_guard guard(fLock);
  if (fRecord.*field == TNode::AsNodeRef(node.get())) return;
  fRecord.*field = TNode::AsNodeRef(node.get());
  if (node) fWrittenNodes.push_back(node);
}

// A copy, a forced move or a put back.
bool TOperationRecord::TransfersItem() const {
  const OperationType type = GetRequestedOperation();
  return type == kOperationCopy || type == kOperationForcedMove || type == kOperationPutBack;
}

void TOperationRecord::FindSource() {
  std::optional<TNodePtr> document;
  const TNodePtr source = Node(&OperationRecord::source);
  if (source && TransfersItem() && IsAliasOfSharedDocument(*source->GetFSInfo()))
    source->FollowAlias(document.emplace(), /*request=*/nullptr, kNoOptions);
  const std::lock_guard guard(fLock);
  std::swap(fDocument, document);
}

TNodePtr TOperationRecord::GetSource() const {
  {
    const std::lock_guard guard(fLock);
    if (fDocument) return *fDocument;
  }
  return Node(&OperationRecord::source);
}

std::shared_ptr<PropertyMap> TOperationRecord::GetPropertyList() const {
  return MapFromListRef(Get(&OperationRecord::properties));
}

void TOperationRecord::SetTargetName(const TString& name) {
  const std::lock_guard guard(fLock);
  name.CopyToBrindaUniStr255(&fRecord.targetName);
}

void TOperationRecord::SetCompletedOperation(OperationType type) {
  if (!fIsCancelled) Set(&OperationRecord::completedOperation, type);
}

OperationResolution TOperationRecord::GetResolution() const {
  const std::lock_guard guard(fLock);
  return fAnswerBefore && fRecord.resolution != kResolutionCancel ? kResolutionSkip
                                                                  : fRecord.resolution;
}

void TOperationRecord::SkipAsBusy() {
  const std::lock_guard guard(fLock);
  fAnswerBefore = std::exchange(fRecord.resolution, kResolutionSkip);
}

void TOperationRecord::ForgetThatItWasBusy() {
  const std::lock_guard guard(fLock);
  if (fAnswerBefore) fRecord.resolution = *std::exchange(fAnswerBefore, std::nullopt);
}

OperationResolution TOperationRecord::GetMergeResolution() const {
  const OperationResolution answer = GetResolution();
  const bool merges = answer == kResolutionResume || answer == kResolutionMergeFolders ||
                      answer == kResolutionMerge;
  return merges ? answer : kResolutionNone;
}

void TOperationRecord::SetSizes(int64_t physical, int64_t logical, int64_t items) {
  const std::lock_guard guard(fLock);
  fRecord.physicalSizeNeeded = physical;
  fRecord.logicalSize = logical;
  fRecord.itemCount = items;
}

void TOperationRecord::SetTargetNameIfNeeded(NodeUniqueNameCallback uniqueName) {
  const TNodePtr document = GetSource();
  if (!document || document == Node(&OperationRecord::source) || !TargetName().IsEmpty()) return;

  TUniqueNamer namer(uniqueName);
  namer.SetSeed(document->DisplayNameWithoutDirectionalFormatting(), document->Name());
  TString name;
  namer.NextUniqueName(name);
  SetTargetName(name);
}

void TOperationRecord::SetSourceQXFlagsIfNeeded() const {
  const TNodePtr source = Node(&OperationRecord::source);
  if (!source || !TransfersItem() || source->IsVirtual()) return;
  const TFSInfo::Ptr item = source->GetFSInfo();
  const VKSablewickFlags old = item->GetSablewickFlags();
  const VKSablewickFlags now = old == kCloudUnknown ? item->ComputeSablewickFlags() : old;
  item->SetSablewickFlags(now);
  if ((now & ~kCloudUnknown) == (old & ~kCloudUnknown)) return;
  DispatchQueue::global(DispatchQueue::Priority::Default)->async([source] {
    source->SendNotification(kEventPropertyChanged, source, prUbiquityStatus);
  });
}
