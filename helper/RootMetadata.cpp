// Gives the clone of an item what it lacks: the attributes, dates and permissions of its source.
#include "copyengine/CopiedMetadata.h"
#include "copyengine/CopyRecord.h"
#include "foundation/StatusTranslation.h"
#include "helper/Requests.h"
#include "platform/files/CarriedAttributes.h"

using namespace HelperProtocol;

int32_t SetRootMetadata(TJob& job) {
  // The reply says kOperationNone until both source and clone are open, and kOperationCopy from
  // then on, even if giving the metadata fails halfway.
  job.reply.set(kCompletedOperation, kOperationNone);
  TQkURLInfo original, folder;
  ReachedItem reached;
  OpenFile around;
  int32_t status = original.Initialize(job.Get(kSourcePath).c_str());
  if (status == kStatusOK) status = original.Reach(reached);
  if (status == kStatusOK) status = folder.Initialize(job.Get(kDestinationPath).c_str());
  if (status == kStatusOK) status = folder.ReachAsFolder(around);
  if (status != kStatusOK) return status;

  const std::string target = job.Get(kTargetName);
  // Without a target name the clone bears the source's name: for /a/x and the destination /b it is
  // /b/x.
  const std::string& name = target.empty() ? reached.name : target;
  const Files::Place place(around.descriptor(), name);
  const ItemKind kind = reached.status.kind;
  // Asked of the source. The clone is then opened as the same kind, so a folder's metadata cannot
  // land on a file.
  if (kind != ItemKind::File && kind != ItemKind::Folder) return kStatusNotSupported;
  const CopyRules rules;
  SourceItem source;
  OpenFile clone;
  ErrorNumber error =
      ReadSourceItem(reached.place(), kind, ItemData::Open, rules.kind, rules.intoBackup, source);
  if (!error) {
    // A symlink in the clone's place is refused, not followed, or the metadata would go to
    // whatever it leads to.
    error = kind == ItemKind::Folder ? Files::OpenFolder(place, Files::Links::RefuseLast, clone)
                                     : Files::OpenRegularFile(place, Files::Access::Write,
                                                              Files::Links::RefuseLast, clone);
  }
  if (error) return TranslatePOSIXError(error, folder.PathAsCStr());

  job.reply.set(kCompletedOperation, kOperationCopy);
  const bool keepsAttributes = Files::KeepsAttributes(around.descriptor());
  status = GiveMetadata(source, clone.descriptor(), rules,
                        FolderGifts::Of(around.descriptor(), clone.descriptor()), keepsAttributes);
  // Locks come last, since a locked item would refuse the other changes. They are left out when
  // the metadata failed, and their own outcome does not alter the status.
  if (status == kStatusOK) GiveLocks(source, place, rules, keepsAttributes);
  return status;
}
