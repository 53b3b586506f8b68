// The nodes of the user's folders and of the trash, by type and by search path.
#include "platform/system/SpecialFolders.h"

#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/Helper.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/files/RealPath.h"

namespace {

// Gives back the folder itself when it is no link or when its real path can't be found, so a
// failure here doesn't end the search.
TRef<ZvURL*> ResolveIfSymlink(const TRef<ZvURL*>& folder) {
  std::string target;
  if (!TQkURLInfo::GetBooleanProperty(folder.get(), kQkURLIsSymbolicLinkKey) ||
      Files::RealPath(std::string(folder->path()->utf8()), target) != kNoError)
    return folder;
  return ZvURL::fileURL(ZvString::withFileName(target).get(), /*isDirectory=*/true);
}

// Without a helper, the user's lack of rights stands.
int32_t RepairTrash(const TString& path) {
  const std::unique_ptr<IHelper> helper = MakeHelper(/*elevated=*/false);
  if (!helper) return kStatusAccessDenied;
  // If the connection fails, its status is returned and no repair is tried.
  const int32_t status = helper->ConnectAsUser();
  return status == kStatusOK ? helper->RepairTrash(path) : status;
}

// Only a writable volume that is local or holds the home folder can have a trash. An empty path
// means that there is none, or that none could be made.
int32_t FindTrash(const TFSVolumeInfo& volume, bool create, TFSInfo::Ptr& trash) {
  const VolumeTraits& traits = volume.Traits();
  if (volume.IsReadOnly() || !(traits.fIsLocal || volume.fHoldsHomeFolder)) return kStatusNoItem;
  const TString path = volume.TrashPath(create);
  if (path.IsEmpty()) return kStatusNoItem;

  const auto record = std::make_shared<TFSInfo>();
  if (const int32_t status = record->Initialize(path.Str().c_str())) return status;
  // The record is handed out before the rights are checked, so it is set even when the status that
  // follows is an error.
  trash = record;

  using enum RecordFlag;
  // The owner of a folder with mode 0500 can read and search it but not write it, so such a trash
  // goes on to the repair.
  if (record->Has(kReadable) && record->Has(kWritable) && record->Has(kSearchable))
    return kStatusOK;
  // A home folder on a volume that isn't local gets no repair; a trash without full rights counts
  // as missing there.
  return traits.fIsLocal ? RepairTrash(path) : kStatusNoItem;
}

}  // namespace

int32_t TGlobalNodes::GetNodeForSearchPathDirectory(ZvSearchPathDirectory directory,
                                                    unsigned long domainMask, bool create,
                                                    bool resolveSymlink, TNodePtr& node) {
  TRef<ZvURL*> url =
      ZvURLForDirectory(directory, domainMask, create ? IfMissing::Make : IfMissing::Fail);
  if (!url) return kStatusNotFound;
  if (resolveSymlink) url = ResolveIfSymlink(url);
  return TNode::GetNodeFromURL(url.get(), node, kNoOptions);
}

int32_t TNode::FindFolder(uint32_t type, bool create, TFSInfo::Ptr& folder) const {
  const Volume volume = GetVolumeInfo();
  if (IsVirtual() || !volume) return kStatusNoItem;
  // The trash depends on the volume's traits and may need a repair. Other types are looked up by
  // the volume's number.
  if (type == kTrashFolderType) return FindTrash(*volume, create, folder);
  return TFSInfo::FindFolder(volume->VRefNum(), type, create, folder);
}

// If no record is found, the caller's folder becomes null instead of keeping its old value.
int32_t TNode::FindFolder(uint32_t type, bool create, TNodePtr& folder) const {
  TNodePtr found;  // `folder` may hold the only reference to this node
  TFSInfo::Ptr record;
  int32_t status = FindFolder(type, create, record);
  if (status == kStatusOK) status = GetNodeFromFSInfo(record, found);
  folder = std::move(found);
  return status;
}

int32_t TNode::FindUserFolder(uint32_t type, bool create, TNodePtr& folder) {
  TQkURLInfo::Ptr item;
  // An early return leaves the caller's folder as it was, unlike the look-up from a node above.
  if (const int32_t status = TQkURLInfo::FindFolder(kUserDomain, type, create, item)) return status;
  return GetNodeFromURL(item->URL(), folder, kNoOptions);
}
