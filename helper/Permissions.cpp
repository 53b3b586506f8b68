// Giving all that a folder holds an owner, a group, permissions or an access list.
#include <sys/stat.h>

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/EnclosedSecurity.h"
#include "fsaccess/items/URLInfo.h"
#include "helper/Refusals.h"
#include "helper/Requests.h"
#include "platform/files/FileAttributes.h"
#include "platform/files/FolderReader.h"
#include "platform/files/TreePath.h"
#include "platform/items/ItemReader.h"
#include "platform/items/ItemTypes.h"

using namespace HelperProtocol;

namespace {

class TEnclosedItems {
 public:
  TEnclosedItems(TClient& client, const QkFileSecurity& security)
      : fClient(client), fSecurity(security) {}

  void LeaveApplicationsInPackages() { fLeavesApplications = true; }

  // Goes on after a failure.
  void Change(const Files::Place& folder, bool isInPackage) {
    OpenFile opened;
    std::vector<FolderEntry> entries;
    ErrorNumber error = fPath.isTooDeep() ? kENAMETOOLONG : Open(folder, opened);
    if (!error) error = Files::ReadFolder(opened.descriptor(), entries);
    if (error) return Note(folder, TranslatePOSIXError(error, nullptr));
    for (const FolderEntry& entry : entries) {
      if (fClient.CancelRequested()) return;
      const TreePath::Step step(fPath, entry.name);
      ChangeItem({opened.descriptor(), entry.name}, entry.name, isInPackage);
    }
  }

  // Why something is not as it should be. A refusal comes first: more rights help against it.
  int32_t Status() const { return fClient.IsCancelled() ? kStatusCancelled : fFailure; }

 private:
  void ChangeItem(const Files::Place& place, const std::string& name, bool isInPackage) {
    FileStatus status;
    ItemFacts facts;
    ErrorNumber error = Files::Status(place, status);
    if (!error && status.isMountPoint) return;
    if (!error) error = fReader.read(place, status, kStatusFacts | kAttributeFacts, facts);
    if (error) return Note(place, TranslatePOSIXError(error, nullptr));
    const TRef<ZvString*> text = ZvString::withFileName(name);
    // Before the folder itself, which may get a mode that closes it to the user.
    if (facts.kind == ItemKind::Folder) Change(place, isInPackage || IsPackage(*text, facts));
    if (fLeavesApplications && isInPackage && IsApplication(*text, facts)) return;
    Note(place, GiveEnclosedSecurity(place, fSecurity));
  }

  // What it is to get may open a folder that is closed to the user.
  ErrorNumber Open(const Files::Place& folder, OpenFile& opened) const {
    const ErrorNumber error = Files::OpenFolder(folder, Files::Links::RefuseLast, opened);
    if (error != kEACCES || fPath.text().empty() || GiveEnclosedSecurity(folder, fSecurity))
      return error;
    return Files::OpenFolder(folder, Files::Links::RefuseLast, opened);
  }

  void Note(const Files::Place& place, int32_t status) {
    if (status == kStatusOK || status == kStatusNotFound) return;
    status = RefusalOrLock(status, {Files::AttributeItem(place).path()});
    if (fFailure == kStatusOK || IsRefusal(status)) fFailure = status;
  }

  TClient& fClient;
  const QkFileSecurity& fSecurity;
  bool fLeavesApplications = false;
  ItemReader fReader;
  TreePath fPath;
  int32_t fFailure = kStatusOK;
};

// What the request asks for. Zero is root and "closed to everybody", so a value that is missing
// must not count as that.
int32_t ReadRequest(const TJob& job, QkFileSecurity& security) {
  const int64_t kind = job.Get(kRequestedOperation);
  const auto wants = [&](NodeSuboperation one) {
    return kind == one || kind == kApplyAllPermissions;
  };
  if (kind < kApplyOwner || kind > kApplyAllPermissions) return kStatusNotSupported;
  if ((wants(kApplyOwner) && !job.Has(kOwner)) || (wants(kApplyGroup) && !job.Has(kGroup)) ||
      (wants(kApplyMode) && !job.Has(kMode)))
    return kStatusBadParameter;
  // The text of a list is in a form that no volume here has.
  if (wants(kApplyAccessList) && !job.Get(kAccessList).empty()) return kStatusNotSupported;
  if (wants(kApplyOwner)) security.owner = static_cast<uid_t>(job.Get(kOwner));
  if (wants(kApplyGroup)) security.group = static_cast<gid_t>(job.Get(kGroup));
  if (wants(kApplyMode)) security.mode = static_cast<mode_t>(job.Get(kMode)) & ALLPERMS;
  return kStatusOK;
}

int32_t ReadFolderItself(const std::string& path, TRef<QkFileSecurity*>& security) {
  TQkURLInfo folder;
  if (const int32_t status = folder.Initialize(path.c_str())) return status;
  security = folder.CreateStrippedFileSecurityRef(folder.CopySecurity().get());
  if (!security) return kStatusNoItem;
  if (!security->accessList) security->dropAccessList();
  return kStatusOK;
}

}  // namespace

int32_t SetChildPermissions(TJob& job) {
  const std::string path = job.Get(kSourcePath);
  const bool copies = job.Get(kRequestedOperation) == kCopyPermissions;
  TRef<QkFileSecurity*> security = QkFileSecurity::make();
  const int32_t status = copies ? ReadFolderItself(path, security) : ReadRequest(job, *security);
  if (status != kStatusOK) return status;
  TEnclosedItems items(job.client, *security);
  if (copies) items.LeaveApplicationsInPackages();
  items.Change(path, /*isInPackage=*/false);
  return items.Status();
}
