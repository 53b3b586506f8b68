// New items in a folder: on the disk, then in the graph.
#include "Storage/PropertyInfo.h"
#include "events/EventBatch.h"
#include "foundation/PathName.h"
#include "fsinfo/Helper.h"
#include "fsinfo/changes/ClippingKinds.h"
#include "fsinfo/changes/RecordRoute.h"
#include "nodes/Node.h"
#include "nodes/children/ChildCreator.h"
#include "nodes/children/Namesake.h"
#include "nodes/stores/StorePlaces.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/files/Files.h"

namespace {

constexpr uint32_t kCreator = "HLVX"_4cc;
constexpr uint32_t kTypeOfEmptyFile = "brok"_4cc;  // it is still to be filled

// Makes the item on the disk and reads its record; the node is left to CreateNewChild. It refers
// to the folder and the request, so it must not outlive them.
class TNewItem {
 public:
  TNewItem(TNode& folder, const TChildCreator& request)
      : fFolder(folder), fFolderRecord(folder.GetFSInfo()), fRequest(request) {
    // Without a namer fNames stays empty, Names() gives null, and a name that is taken ends in
    // kStatusExists.
    if (request.uniqueNamer) fNames.emplace(*request.uniqueNamer);
  }

  // Sends the request to the method for its kind. The switch has no default, so a compiler can
  // warn when a new kind is not handled; the line after it serves values outside the enum.
  int32_t Make(TFSInfo::Ptr& record) {
    using enum TChildCreator::Kind;
    switch (fRequest.kind) {
      case Folder:
        return MakeFolder(record);
      case Alias:
        return MakeAlias(record);
      case Location:
        return MakeLocation(record);
      case Clipping:
        return MakeClipping(record);
      case EmptyFile:
        return MakeEmptyFile(record);
    }
    return kStatusNoValue;
  }

 private:
  // Drops what is remembered of a former item under this name before a new one is made. The
  // request writes a slash where the disk has a colon, hence the conversion. The name comes back
  // as it was, so the call can wrap an argument.
  const TString& Fresh(const TString& name) const {
    ForgetFormerRecords(&fFolder, SlashesToColons(name));
    return name;
  }
  INameSource* Names() { return fNames ? &*fNames : nullptr; }

  int32_t MakeFolder(TFSInfo::Ptr& record) {
    if (fFolderRecord->IsVirtual()) return kStatusNoItem;
    // The operation is asked before the disk is touched, so a refusal leaves nothing behind.
    if (fRequest.operation && !fRequest.operation->MayCreateFolder(&fFolder, fRequest.name))
      return kStatusCancelled;
    const int32_t status = fFolderRecord->CreateDirectory(Fresh(fRequest.name), Names(), record);
    // Only a denied access is worth a second try with the helper. Success and other failures, such
    // as a name that is taken, are final.
    if (status != kStatusAccessDenied) return status;
    return MakeWithHelper(record, [&](IHelper& helper, const TString& name, TString& path) {
      return helper.CreateFolder(fFolderRecord->Path(), name, path);
    });
  }

  int32_t MakeAlias(TFSInfo::Ptr& record) {
    if (fFolderRecord->IsVirtual() || !fRequest.aliasTarget) return kStatusNoItem;
    const TFSInfo::Ptr target = fRequest.aliasTarget->GetFSInfo();
    // Fresh returns a reference to the request's own name, which is why its address can be passed
    // on.
    const int32_t status =
        fFolderRecord->SetAlias(target.get(), &Fresh(fRequest.name), Names(), record);
    if (status != kStatusAccessDenied) return status;
    return MakeWithHelper(record, [&](IHelper& helper, const TString& name, TString& path) {
      return helper.CreateAlias(fFolderRecord->Path(), name, target->Path(), path);
    });
  }

  int32_t MakeLocation(TFSInfo::Ptr& record) {
    const TRef<QkURLRef>& url = fRequest.locationURL;
    if (fFolderRecord->IsVirtual() || !url || TString(url->absoluteString()).IsEmpty())
      return kStatusNoValue;
    // The scheme of the URL decides the file's type, and with it the extension. The URL itself is
    // written only once the file exists.
    if (const int32_t status = MakeFile(FileTypeForURLScheme(TString(url->scheme())), record))
      return status;
    return record->AddURLData(url.get());
  }

  int32_t MakeClipping(TFSInfo::Ptr& record) {
    if (fFolderRecord->IsVirtual()) return kStatusNoValue;
    if (const int32_t status = MakeFile(fRequest.clippingType, record)) return status;
    return record->AddClippingData(fRequest.clippingData.get());
  }

  // Shared by locations and clippings. Fresh returns a reference to the joined name, a temporary
  // that lives until the end of this statement, so it must not be kept.
  int32_t MakeFile(uint32_t type, TFSInfo::Ptr& record) {
    return fFolderRecord->CreateFile(
        Fresh(fRequest.name + ClippingExtensionForFileType(type)), Names(),
        {.type = type, .creator = kCreator, .withResourceFork = true}, record);
  }

  int32_t MakeEmptyFile(TFSInfo::Ptr& record) {
    if (fFolderRecord->IsVirtual()) return kStatusNoItem;
    return fFolderRecord->CreateFile(Fresh(fRequest.name), Names(),
                                     {.type = kTypeOfEmptyFile, .creator = kCreator}, record);
  }

  // Without a helper, the refusal stands.
  template <class Make>
  int32_t MakeWithHelper(TFSInfo::Ptr& record, const Make& make) {
    // An operation lends its helper; without an operation one is made here, and `own` keeps it
    // alive until the method returns. If the operation has no helper, no other is made.
    const std::unique_ptr<IHelper> own =
        fRequest.operation ? nullptr : MakeHelper(/*elevated=*/false);
    IHelper* const helper = fRequest.operation ? fRequest.operation->Helper() : own.get();
    if (!helper) return kStatusAccessDenied;
    if (const int32_t status = helper->Connect()) return status;
    // The helper goes by path, and the user may have taken minutes to authorise it.
    ReachedItem folder;
    if (const int32_t status = ReachItemOf(*fFolderRecord, folder)) return status;

    TString path;
    // Called for one name after another until one is free. The conversion comes before the check:
    // "a/b" becomes "a:b", a single item name.
    const auto tryName = [&](const TString& each) {
      const TString name = SlashesToColons(each);
      // The helper has every right, and must not be led into another folder.
      return Files::IsItemName(name.Utf8()) ? make(*helper, name, path) : kStatusBadName;
    };
    if (const int32_t status = MakeUnderFreeName(fRequest.name, Names(), tryName)) return status;
    // The helper reports just a path, so the record is read from there. The caller's record is set
    // only when that has worked.
    const auto made = std::make_shared<TFSInfo>();
    if (const int32_t failure = made->Initialize(path.Str().c_str())) return failure;
    record = made;
    return kStatusOK;
  }

  TNode& fFolder;
  const TFSInfo::Ptr fFolderRecord;
  const TChildCreator& fRequest;
  std::optional<TUniqueNamer> fNames;  // the request is only read
};

}  // namespace

// The item is made on the disk first, then old nodes of the same name leave the graph, then the
// new node joins. The child is null until then, so an early failure leaves it null.
int32_t TNode::CreateNewChild(const TChildCreator& request, TNodePtr& child) {
  child = {};
  // An empty name is reported before the folder is looked at, so it gives kStatusBadName even for
  // a node that is no container.
  if (request.name.IsEmpty()) return kStatusBadName;
  if (!IsContainer()) return kStatusNoContainer;

  // Must be taken before the item is made. It lets RemoveNamesake tell a node of a former item
  // from one that somebody else has already made for the new item.
  const uint64_t reading = TFSInfo::NextReading();
  TFSInfo::Ptr record;
  if (const int32_t status = TNewItem(*this, request).Make(record)) return status;
  TNodeEventPtrs events;
  // Goes by the record's name, which may differ from the requested one through the namer or an
  // added extension.
  RemoveNamesake(this, record->Name(), reading, /*owner=*/nullptr, events);
  events.SendNotifications();
  child = CreateNode(this, record);
  // May change `child`: to the node that the list already has for this item, or to null if the
  // folder takes no more children.
  AddChild(child, {}, request.properties);
  if (!child) return kStatusNoItem;  // the folder has left the graph meanwhile

  // What was written into it is newer than its record.
  const bool hasContents = request.kind == TChildCreator::Kind::Location ||
                           request.kind == TChildCreator::Kind::Clipping;
  if (hasContents) child->HandleSync(kRefreshRecord);
  // A folder just made is empty, so its sizes are set at once instead of waiting for a count.
  if (child->IsContainer()) {
    child->SetSizeProperties({.fItemCount = 1, .fVisibleItemCount = 1}, /*generation=*/0,
                             /*containsDatalessFolders=*/false);
  }
  // Called for its effect: the store is created now, and the result is not needed.
  if (child->IsBurnFolder())
    child->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
  return kStatusOK;
}
