#include "tamsket/Operations.h"

#include "api/Entry.h"
#include "foundation/Preferences.h"
#include "operations/MinimalOperation.h"
#include "operations/OperationMaker.h"
#include "operations/OperationTask.h"
#include "platform/sources/ActionOperation.h"
#include "platform/sources/ProviderItem.h"

namespace {

bool IsWhole(const OperationSelector* selector) {
  return selector && selector->options && selector->iterator && selector->iterator->first &&
         selector->iterator->next;
}

// Null once the operation has ended.
TNodeOperationTask::Ptr Running(OperationRef operation) {
  const TNodeOperationTask::Ptr task = operation->Task();
  return task && task->Operation() ? task : nullptr;
}

VKStatus Steer(OperationRef operation, const auto& steer) {
  return Entry([&] {
    if (!operation) return kStatusNoValue;
    if (const TNodeOperationTask::Ptr task = operation->Task()) steer(*task);
    return kStatusOK;
  });
}

VKStatus Request(OperationRef operation, TSuboperationRequest request) {
  if (!operation) return kStatusNoValue;
  const TNodeOperationTask::Ptr task = Running(operation);
  if (!task) return kStatusNoOperation;
  task->RequestSuboperation(std::make_shared<TSuboperationRequest>(std::move(request)));
  return kStatusOK;
}

constexpr NodeSuboperation kWithoutSecurity[] = {kCopyPermissions, kIgnoreOwners, kRespectOwners,
                                                 kLastSuboperation};

bool FitsKind(NodeSuboperation kind, bool hasName, bool hasNamer, bool hasNode) {
  switch (kind) {
    case kLastSuboperation:
      return !hasNode;
    case kRenameItem:
      return !hasNode && !hasNamer;
    case kNewAlias:
      return hasNode && hasName;
    default:
      return !hasNode && hasName;
  }
}

VKStatus RequestWithString(OperationRef operation, NodeSuboperation kind, QkStringRef name,
                           NodeUniqueNameStringCallback uniqueName,
                           const NodeClientContext* context, const TNodePtr& node,
                           PropertyListRef properties) {
  const auto text = qk_cast<QkStringRef>(name);
  if (!FitsKind(kind, text, uniqueName, static_cast<bool>(node))) return kStatusNoValue;
  TSuboperationRequest request{.kind = kind, .name = text, .node = node};
  if (uniqueName) request.uniqueNamer.emplace(uniqueName, context);
  request.properties = MapFromListRef(properties);
  return Request(operation, std::move(request));
}

}  // namespace

// -- Running an operation

VKStatus NodeVKCreateOperation(const OperationSelector* selector, OperationRef* operation,
                               const VKOperationHandlers* handlers, QkStringRef prompt,
                               QkURLRef /*url*/, OperationOptions options) {
  return Entry([&] {
    if (!IsWhole(selector) || !operation) return kStatusNoValue;
    const TRef<TOperation*> made =
        CreateNewOperation(*selector, TString(qk_cast<QkStringRef>(prompt)), options);
    if (!made) return kStatusNoValue;
    if (handlers) made->SetHandlers(*handlers);
    const TNodeOperationTask::Ptr task = TNodeOperationTask::Make(made);
    // First, since the operation may have completed before this returns.
    *operation = new OpaqueOperationRef(task);
    task->Run();
    return kStatusOK;
  });
}

VKStatus NodeOperateWithAuthorizationData(const OperationSelector* selector,
                                          OperationRef* operation, QkStringRef prompt, QkURLRef url,
                                          OperationOptions options) {
  if (operation) *operation = nullptr;
  return NodeVKCreateOperation(selector, operation, /*handlers=*/nullptr, prompt, url, options);
}

VKStatus NodeOperate(const OperationSelector* selector, OperationRef* operation) {
  return NodeOperateWithAuthorizationData(selector, operation, /*prompt=*/nullptr, /*url=*/nullptr,
                                          kOperationNoOptions);
}

VKStatus NodeDisposeOperation(OperationRef operation) {
  if (!operation) return kStatusNoValue;
  return Entry([&] {
    delete operation;
    return kStatusOK;
  });
}

VKStatus NodePauseOperation(OperationRef operation) {
  return Steer(operation, [](TNodeOperationTask& task) { task.Pause(); });
}

VKStatus NodeResumeOperation(OperationRef operation) {
  return Steer(operation, [](TNodeOperationTask& task) { task.Resume(); });
}

VKStatus NodeCancelOperation(OperationRef operation) {
  return Steer(operation, [](TNodeOperationTask& task) { task.Cancel(); });
}

VKStatus NodeOperationIsPaused(OperationRef operation, bool* isPaused) {
  return Entry([&] {
    const TNodeOperationTask::Ptr task = operation && isPaused ? Running(operation) : nullptr;
    if (!task) return kStatusNoValue;
    *isPaused = task->IsPaused();
    return kStatusOK;
  });
}

VKStatus NodeGetStatus(OperationRef operation, VKStatus* status) {
  return Entry([&] {
    if (!operation || !status) return kStatusNoValue;
    const TRef<TOperation*> running = operation->Operation();
    *status = kStatusOK;
    if (!running) {
      *status = kStatusOperationEnded;
    } else if (running->CancelRequested()) {
      *status = kStatusCancelled;
    }
    return kStatusOK;
  });
}

bool NodeCopyMergeRecord(OperationRef operation, const OperationRecord* record,
                         NodeMergeRecord* merge) {
  return Entry([&] {
    const TRef<TOperation*> running =
        operation && record && merge ? operation->Operation() : nullptr;
    if (!running) return false;
    const uint64_t size = merge->size;
    if (size == sizeof(NodeMergeRecord)) return running->CopyMergeRecord(record, *merge);
    if (size != sizeof(NodeMergeRecord72) && size != sizeof(NodeMergeRecord48)) return false;

    NodeMergeRecord whole = {};
    whole.size = size;
    if (!running->CopyMergeRecord(record, whole)) return false;
    if (size == sizeof(NodeMergeRecord72)) {
      std::memcpy(merge, &whole, size);
      return true;
    }
    const NodeMergeRecord48 counts = {size,
                                      whole.sourceNewerCount,
                                      whole.destinationNewerCount,
                                      whole.onlyInSourceCount,
                                      whole.onlyInDestinationCount,
                                      whole.matchedCount,
                                      whole.otherMetadataCount,
                                      whole.firstSourceConflict,
                                      whole.firstDestinationConflict};
    std::memcpy(merge, &counts, size);
    return true;
  });
}

// -- Requests

VKStatus NodeRequestPermissionsOperation(OperationRef operation, NodeSuboperation kind,
                                         QkFileSecurityRef security) {
  return Entry([&] {
    const auto given = obix_cast<QkFileSecurity>(security);
    const bool needsNone = std::ranges::count(kWithoutSecurity, kind) > 0;
    const bool needsOne = kind >= kApplyOwner && kind <= kApplyAllPermissions;
    if (given ? needsNone : needsOne) return kStatusNoValue;
    return Request(operation, {.kind = kind, .security = given});
  });
}

VKStatus NodeRequestTagStampingOperation(OperationRef operation, NodeSuboperation kind) {
  return Entry([&] {
    if (kind != kTagItems && kind != kLastSuboperation) return kStatusNoValue;
    return Request(operation, {.kind = kind});
  });
}

VKStatus NodeRequestSuboperationWithStringAndNode(OperationRef operation, NodeSuboperation kind,
                                                  QkStringRef name,
                                                  NodeUniqueNameStringCallback uniqueName,
                                                  const NodeClientContext* context, NodeRef node,
                                                  PropertyListRef properties) {
  return Entry([&] {
    return RequestWithString(operation, kind, name, uniqueName, context, Weak(node), properties);
  });
}

VKStatus NodeRequestSuboperationWithStringAndURL(OperationRef operation, NodeSuboperation kind,
                                                 QkStringRef name,
                                                 NodeUniqueNameStringCallback uniqueName,
                                                 const NodeClientContext* context, QkURLRef url,
                                                 PropertyListRef properties) {
  return Entry([&] {
    TNodePtr node;
    if (const auto place = qk_cast<QkURLRef>(url)) {
      if (const VKStatus status = TNode::GetNodeFromURL(place, node, kNoOptions)) return status;
    }
    return RequestWithString(operation, kind, name, uniqueName, context, node, properties);
  });
}

// -- Asking a file provider beforehand

VKStatus WayfenPreflightYBOperation(YBActionOperationRef action, const OperationSelector* selector,
                                    const VKOperationHandlers* handlers) {
  return Entry([&] {
    if (!UseBaylineFramework()) return kStatusOK;
    if (!IsWhole(selector) || !obix_cast<YBActionOperation>(action)) return kStatusNoValue;
    const TRef<TOperation*> operation = TMinimalOperation::Make(*selector);
    if (handlers) operation->SetHandlers(*handlers);
    const bool isAllowed = operation->PreflightYBOperationBulk(*action, kOperationNone);
    operation->WaitForHandlers();  // the client may free what they use
    return isAllowed ? kStatusOK : kStatusCancelled;
  });
}

VKStatus NodeYBPreflightCreateOperation(NodeRef parent, const OperationSelector* selector,
                                        const VKOperationHandlers* handlers,
                                        QkStringRef folderName) {
  return Entry([&] {
    TNode* const folder = UseBaylineFramework() ? Weak(parent) : nullptr;
    const TRef<YBItem*> item = folder ? folder->FetchYBItem() : nullptr;
    const auto name = qk_cast<QkStringRef>(folderName);
    if (!item) return kStatusOK;
    if (!name) return kStatusNoValue;
    const auto action = YBActionOperation::creatingFolder(item->value(), TString(name).Str());
    return WayfenPreflightYBOperation(action.get(), selector, handlers);
  });
}
