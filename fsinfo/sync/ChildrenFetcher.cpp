#include "fsinfo/sync/ChildrenFetcher.h"

#include <chrono>

#include "foundation/Log.h"
#include "foundation/StatusTranslation.h"
#include "foundation/StoreNames.h"
#include "fsaccess/items/NewFileCoordinator.h"
#include "fsinfo/RecordAdapters.h"
#include "platform/files/FolderReader.h"
#include "platform/threads/Dispatch.h"

namespace {

constexpr std::chrono::seconds kLongestWaitForContents{10};

bool IsStoreDraft(const TString& name) {
  return name.Utf8() == kStoreDraftName;
}

bool IsOrdinary(ItemKind kind) {
  return kind == ItemKind::File || kind == ItemKind::Folder || kind == ItemKind::Link;
}

// Has the provider of a dataless folder bring its entries. Without them it would seem empty.
int32_t Materialize(const TFSInfo& folder) {
  const TRef<ZvFileCoordinator*> coordinator = NewFileCoordinator();
  const TRef<DispatchTimer*> timer =
      DispatchTimer::make(DispatchQueue::global(DispatchQueue::Priority::Default),
                          std::chrono::steady_clock::now() + kLongestWaitForContents,
                          [coordinator] { coordinator->cancel(); });
  const TRef<QkErrorRef> error = coordinator->coordinateReadingItemAtURL(
      folder.QkURL().get(), ZvFileCoordinatorReadingWithoutChanges, [](QkURLRef) {});
  timer->cancel();
  if (!error) return kStatusOK;

  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
               "Synchronizer coordinateReadingItemAtURL error: %@", error.get());
  }
  return folder.IsDatalessNow() ? TranslateQkError(error.get()) : kStatusOK;
}

// The icon of an item that is being written shows the progress, and is wanted at once.
void FetchIconIfInProgress(const TFSInfo& child) {
  if (!child.Has(RecordFlag::kShowsProgress)) return;
  TRef<IconRef> icon;
  bool changed = false;
  child.CopyIconRef(kNoOptions, icon, changed);
}

}  // namespace

int32_t TFSInfoSynchronizer::FetchChildren(const Options& options) {
  if (!fParentInfo) return kStatusOK;
  // LATER(live graph): the children of virtual containers, which come from their node's observers,
  // browsers, lists and queries.
  if (fParentInfo->IsVirtual()) return kStatusNotSupported;
  return options.useDirectoryRead ? ReadDirectory(options.useReferenceURLs) : Iterate(options);
}

TFSInfo::Ptr TFSInfoSynchronizer::Next() {
  return fNextIndex < fChildren.size() ? std::move(fChildren[fNextIndex++]) : nullptr;
}

int32_t TFSInfoSynchronizer::ReadDirectory(bool useReferenceURLs) {
  char path[kQkPathLimit];
  if (const int32_t status = fParentInfo->CopyPathToCBuffer(path, sizeof path)) return status;
  OpenFile folder;
  if (const ErrorNumber error = Files::OpenFolder(path, Files::Links::RefuseLast, folder)) {
    const int32_t status = TranslateXAttrError(error);
    return status == kStatusAccessDenied ? kStatusOK : status;
  }
  std::vector<FolderEntry> entries;
  if (const ErrorNumber error = Files::ReadFolder(folder.descriptor(), entries))
    return TranslateXAttrError(error);

  const TRef<ZvURL*> url = ZvURL::fileURL(ZvString::withFileName(path).get(), /*isDirectory=*/true);
  const TRef<ZvURL*> reference =
      useReferenceURLs ? QkURLCreateFileReferenceURL(url.get()) : nullptr;
  fChildren.reserve(entries.size());
  for (FolderEntry& entry : entries) {
    if (entry.name == kStoreDraftName) continue;
    if (!entry.kind) {
      FileStatus status;
      if (const ErrorNumber error = Files::Status({folder.descriptor(), entry.name}, status)) {
        if (error != kENOENT) fUnreadNames.emplace_back(ZvString::withFileName(entry.name));
        continue;
      }
      entry.kind = status.kind;
    }
    if (IsOrdinary(*entry.kind))
      fChildren.push_back(
          std::make_shared<TFSInfo>(reference ? reference.get() : url.get(), entry));
  }
  return kStatusNotFetched;
}

int32_t TFSInfoSynchronizer::Iterate(const Options& options) {
  if (const int32_t status = fParentInfo->IsDataless() ? Materialize(*fParentInfo) : kStatusOK)
    return status;

  const QkArrayRef keys = options.properties == XjProperties::Skip
                              ? TFSInfo::IterationInfoPropertyKeys()
                              : TFSInfo::IterationFullSetOfPropertyKeys();
  TFSIterator walk(fParentInfo->QkURL().get(), keys, options.properties, options.logFailures);
  while (true) {
    TFSInfo::Ptr child = std::make_shared<TFSInfo>();
    ChildRecord record(*child);
    if (const int32_t status = walk.Next(record)) {
      fUnreadNames = walk.UnreadNames();
      std::erase_if(fUnreadNames, IsStoreDraft);
      return status == kStatusEndOfWalk ? kStatusOK : status;
    }
    if (IsStoreDraft(child->Name())) continue;
    FetchIconIfInProgress(*child);
    fChildren.push_back(std::move(child));
  }
}
