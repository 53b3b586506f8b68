// Renaming a real item. Its node stays the same, with its observers and its store records.
#include "events/EventBatch.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/Helper.h"
#include "fsinfo/changes/RecordRoute.h"
#include "nodes/Node.h"
#include "nodes/children/Namesake.h"
#include "nodes/properties/RenameOperation.h"
#include "nodes/properties/VirtualNames.h"
#include "nodes/stores/RecordsInTransit.h"
#include "nodes/stores/StorePlaces.h"
#include "platform/coordination/FileCoordinator.h"
#include "platform/sources/QuorvaneClient.h"

namespace {

// Null when the item cannot be read.
TFSInfo::Ptr RecordAt(const TString& path) {
  const auto record = std::make_shared<TFSInfo>();
  return record->Initialize(path.Str().c_str()) == kStatusOK ? record : nullptr;
}

struct Extension {
  bool isToBeSet = false;  // else it is shown or hidden as before
  bool isHidden = false;
};

class TRename {
 public:
  TRename(TNode& node, const TString& name, Extension extension, IRenameOperation* operation)
      : fNode(node),
        fRecord(node.GetFSInfo()),
        fName(SlashesToColons(name)),
        fExtension(extension),
        fOperation(operation) {}

  int32_t Run() {
    int32_t status = kStatusOK;
    if (fRecord->IsBootVolume()) {
      status = RunClaimed();
    } else {
      const TRef<ZvFileCoordinator*> coordinator = ZvFileCoordinator::make();
      const TRef<QkErrorRef> error = coordinator->coordinateWritingItemAtURL(
          fRecord->QkURL().get(), ZvFileCoordinatorWritingForMoving, [&](QkURLRef url) {
            status = RunClaimed();
            if (status == kStatusOK) coordinator->itemAtURLDidMoveToURL(url, fNode.QkURL().get());
          });
      if (error) status = TranslateQkError(error.get());
    }
    fEvents.SendNotifications();
    return status;
  }

 private:
  int32_t RunClaimed() {
    fRecord = fNode.GetFSInfo();  // whoever had the claim before may have renamed the item
    if (const int32_t status = AskRulesForApplications()) return status;

    if (fName != fRecord->Name()) ForgetFormerRecords(fNode.GetParent(), fName);
    const TRecordsInTransit records(fNode);
    TString path;
    int32_t status = RenameAsUser(path);
    if (status == kStatusOK) {
      status = HideExtension(path);
    } else if (IsRefusal(status) && !fNode.IsBackup()) {
      status = RenameWithHelper(status, path);
    }

    if (path.IsEmpty()) {
      // A client that shows the new name already reads the old one again.
      fEvents.AddPropertyChanges(&fNode, std::array{prName, prDisplayName});
    } else if (const TFSInfo::Ptr fresh = RecordAt(path)) {
      fresh->FetchEnumeratorProperties();
      fNode.FetchAdditionalPropertiesForSync(fresh, /*withProvider=*/false);
      RemoveNamesake(fNode.GetParent(), fresh->Name(), fresh->Reading(), &fNode, fEvents);
      fNode.ReconcileProperties(fresh, fEvents, /*keepProviderItem=*/true);
      // A listing that came in between may have taken the item for a new one.
      records.ArriveAt(*fresh);
    }
    return status;
  }

  TString NewPath() const {
    return AppendPath(fRecord->Path().Held()->deletingLastPathComponent(), fName);
  }

  int32_t AskRulesForApplications() const {
    if (!fNode.IsAppWithKEXTS()) return kStatusOK;
    const TRef<ZvURL*> to = ZvURL::fileURL(NewPath().Held(), fRecord->IsContainer());
    const TRef<QkErrorRef> error =
        OSQuorvaneClient::willReplaceAppAtURL(fRecord->QkURL().get(), to.get());
    return error ? TranslateQkError(error.get()) : kStatusOK;
  }

  // In these two, `path` becomes the item's once it has the name.

  int32_t RenameAsUser(TString& path) const {
    // This must not look like a lack of rights: the helper would rename the mount point.
    const TNode::Volume volume = fRecord->IsVolumeRoot() ? fNode.GetVolumeInfo() : nullptr;
    if (volume && volume->Traits().fRenameRefused && fName != fRecord->Name())
      return kStatusNotSupported;

    // With its own name the record does not look at the disk, where another item may stand by now.
    if (ReachedItem item; fName == fRecord->Name() && fExtension.isToBeSet) {
      if (const int32_t status = ReachItemOf(*fRecord, item)) return status;
    }

    const auto [newPath, status] = fRecord->Rename(fName, fExtension.isToBeSet);
    if (status == kStatusOK) path = newPath.IsEmpty() ? fRecord->Path() : newPath;
    return fRecord->IsVolumeRoot() && IsRefusal(status) ? kStatusNotSupported : status;
  }

  int32_t RenameWithHelper(int32_t refusal, TString& path) const {
    // The refusal may have come before the name was looked at, and the helper has every right.
    if (!Files::IsItemName(fName.Utf8())) return kStatusBadName;
    const auto [setsHidden, isHidden] = fExtension;
    int32_t status = refusal;
    if (fOperation) {
      status = fOperation->Rename(&fNode, fName, setsHidden, isHidden);
    } else if (const std::unique_ptr<IHelper> helper = MakeHelper(/*elevated=*/true)) {
      status = helper->Connect();
      if (status == kStatusOK)
        status = helper->RenamePath(fRecord->Path(), fName, setsHidden, isHidden);
    }
    if (status == kStatusOK) path = NewPath();
    return status;
  }

  // Whether an extension can be hidden depends on the new name.
  int32_t HideExtension(const TString& path) const {
    if (!fExtension.isToBeSet) return kStatusOK;
    const TFSInfo::Ptr renamed = RecordAt(path);
    return renamed ? renamed->SetIsExtensionHidden(fExtension.isHidden) : kStatusNotFound;
  }

  TNode& fNode;
  TFSInfo::Ptr fRecord;
  const TString fName;  // as on the disk
  const Extension fExtension;
  IRenameOperation* const fOperation;
  TNodeEventPtrs fEvents;
};

}  // namespace

int32_t TNode::SetNameAndExtension(const TString& name, bool setExtensionHidden,
                                   bool extensionHidden, IRenameOperation* operation) {
  if (IsFolderProtected()) return kStatusSystemRestricted;
  switch (VirtualType()) {
    case FSInfoVirtualType::None:
      return TRename(*this, name, {setExtensionHidden, extensionHidden}, operation).Run();
    case FSInfoVirtualType::RecentDocuments:
      return RenameVirtualNode(*this, name);
    case FSInfoVirtualType::Computer:
      return SetComputerName(name);
    case FSInfoVirtualType::Tag:
      return SetTagName(name);
    default:
      // Without an item there is nothing to claim. The others only show the name of their item.
      return QkURL() ? kStatusReadOnlyProperty : kStatusCancelled;
  }
}
