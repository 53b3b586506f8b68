#include "services/Services.h"

#include "operations/OperationMaker.h"
#include "services/BackupDeletion.h"
#include "services/NewItemOperation.h"
#include "services/PermissionsOperation.h"
#include "services/TaggingOperation.h"
#include "services/TrashOperation.h"

namespace {

TRef<TOperation*> MakeOperation(OperationType type, const OperationSelector& selector,
                                const TString& prompt, OperationOptions options) {
  const auto make = [&]<class Operation>(std::type_identity<Operation>) {
    return TAutoRef<TOperation*>(new Operation(selector, prompt, options));
  };
  switch (type) {
    case kOperationEmptyTrash:
      return make(std::type_identity<TTrashOperation>());
    case kOperationDeleteBackupSnapshot:
    case kOperationDeleteBackupItem:
      return make(std::type_identity<TBackupDeletion>());
    case kOperationSetPermissions:
      return make(std::type_identity<TPermissionsOperation>());
    case kOperationNewItem:
      return make(std::type_identity<TNewItemOperation>());
    case kOperationTag:
      return make(std::type_identity<TTaggingOperation>());
    case kOperationMove:
    case kOperationCopy:
    case kOperationForcedMove:
    case kOperationRename:
    case kOperationDelete:
    case kOperationPutBack:
      return nullptr;  // LATER(copying): MakeCopyMoveOperation(type, selector, prompt, options)
    // LATER(searches): kOperationRenameTag, kOperationDeleteTag and kOperationSetTagColor.
    default:
      return nullptr;
  }
}

// One bit has both meanings.
std::unique_ptr<IHelper> MakeContext(bool elevated) {
  return std::make_unique<TVKHelperContext>(elevated ? kOperationWithoutUser : kOperationNoOptions);
}

}  // namespace

void InstallServices() {
  gOperationMaker = MakeOperation;
  gHelperMaker = MakeContext;
}
