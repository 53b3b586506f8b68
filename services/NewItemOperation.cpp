#include "services/NewItemOperation.h"

#include <utility>

#include "nodes/properties/PropertySetterContext.h"

namespace {

struct NewName {
  TString name;
  std::optional<bool> hidesExtension;  // else that stays
};

NewName NameFor(const TOperationRecord& record, const TSuboperationRequest& request) {
  const std::shared_ptr<PropertyMap> properties = record.GetPropertyList();
  if (!properties) return {request.name, std::nullopt};
  NewName result;
  if (const auto name = properties->find(prName); name != properties->end())
    result.name = name->second.As<TString>().value;
  if (const auto hides = properties->find(prIsExtensionHidden); hides != properties->end())
    result.hidesExtension = hides->second.As<bool>(false).value;
  return result;
}

}  // namespace

int32_t TTamsketHelperNewFileSystemObjectOperation::Perform() {
  const int32_t status = TRequestOperation::Perform();
  for (const TNodePtr& item : std::exchange(fItems, {})) ReportStepEnded(item);
  return status;
}

int32_t TTamsketHelperNewFileSystemObjectOperation::ResolveConflict(const Record& record) {
  ReportStepBegan();
  TNodePtr item;
  int32_t status = fRequest ? CarryOut(*record, item) : kStatusNoOperation;
  const bool isDone = status == kStatusOK;
  if (status == kStatusNothingChanged) status = kStatusOK;  // it had the name already
  record->SetTargetNode(status == kStatusOK ? item
                                            : TNodePtr());  // and not that of a request before

  const TNodePtr shown = isDone                             ? item
                         : GetSuboperation() == kRenameItem ? record->GetSource()
                                                            : record->GetDestination();
  if (status != kStatusOK)
    status = ReportErrorForNode(record, status, shown, record->GetRequestedOperation());
  fItems.push_back(record->GetTargetNode());
  return FinishRecord(*record, isDone ? kOperationNewItem : kOperationNone,
                      shown ? shown->DisplayName() : TString(), status);
}

int32_t TTamsketHelperNewFileSystemObjectOperation::CarryOut(const TOperationRecord& record,
                                                             TNodePtr& item) {
  switch (fRequest->kind) {
    case kRenameItem:
      return RenameSource(record, item);
    case kNewFolder:
      return MakeFolder(record, item);
    case kNewAlias:
      return MakeAlias(record, item);
    default:
      return kStatusNoOperation;
  }
}

int32_t TTamsketHelperNewFileSystemObjectOperation::RenameSource(const TOperationRecord& record,
                                                                 TNodePtr& item) {
  const TNodePtr source = record.GetSource();
  const NewName wanted = NameFor(record, *fRequest);
  if (!source || wanted.name.IsEmpty()) return kStatusNoValue;

  bool hidesExtension = wanted.hidesExtension.value_or(false);
  const TPropertyReference value(&hidesExtension);
  TNodePropertySetterContext write(source, prIsExtensionHidden, value);
  std::optional<TUniqueNamer> names = fRequest->uniqueNamer;
  const int32_t status =
      MakeUnderFreeName(wanted.name, names ? &*names : nullptr, [&](const TString& name) {
        if (!MayRename(source, name)) return kStatusCancelled;
        return source->SetNameAndExtension(name, wanted.hidesExtension.has_value(), hidesExtension,
                                           this);
      });
  write.SetStatus(status);
  item = source;
  return status;
}

int32_t TTamsketHelperNewFileSystemObjectOperation::MakeFolder(const TOperationRecord& record,
                                                               TNodePtr& item) {
  const TNodePtr folder = record.GetDestination();
  if (!folder) return kStatusNoOperation;
  return folder->CreateNewChild({.kind = TChildCreator::Kind::Folder,
                                 .name = fRequest->name,
                                 .uniqueNamer = fRequest->uniqueNamer,
                                 .properties = fRequest->properties,
                                 .operation = this},
                                item);
}

int32_t TTamsketHelperNewFileSystemObjectOperation::MakeAlias(const TOperationRecord& record,
                                                              TNodePtr& item) {
  const TNodePtr folder = record.GetDestination();
  if (!folder || !fRequest->node) return kStatusNoValue;
  // Without the lock the alias is made all the same: it replaces nothing.
  Locks().AcquireChildWriteLock(folder, /*suspendsParent=*/false);
  return folder->CreateNewChild({.kind = TChildCreator::Kind::Alias,
                                 .name = fRequest->name,
                                 .uniqueNamer = fRequest->uniqueNamer,
                                 .properties = fRequest->properties,
                                 .aliasTarget = fRequest->node,
                                 .operation = this},
                                item);
}

int32_t TTamsketHelperNewFileSystemObjectOperation::Rename(const TNodePtr& node,
                                                           const TString& name,
                                                           bool setExtensionHidden,
                                                           bool extensionHidden) {
  if (const int32_t status = Connect()) return status;
  return RenamePath(node->GetFSInfo()->Path(), name, setExtensionHidden, extensionHidden);
}
