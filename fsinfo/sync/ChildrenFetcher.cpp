#include "fsinfo/sync/ChildrenFetcher.h"

#include <algorithm>
#include <optional>
#include <string>
#include <unordered_set>

#include "foundation/Log.h"
#include "foundation/StatusTranslation.h"
#include "foundation/StoreNames.h"
#include "fsaccess/items/NewFileCoordinator.h"
#include "fsaccess/walking/FSIterator.h"
#include "fsinfo/sync/UnchangedFiles.h"
#include "platform/files/FolderReader.h"
#include "platform/threads/Parallel.h"
#include "platform/volumes/SilentServers.h"

namespace {

// About 0.15 ms of work: a smaller folder is done before another thread has woken.
constexpr size_t kRecordsAtOnce = 384;

bool IsStoreDraft(const TString& name) {
  return name.Utf8() == kStoreDraftName;
}

bool IsOrdinary(ItemKind kind) {
  return kind == ItemKind::File || kind == ItemKind::Folder || kind == ItemKind::Link;
}

// Has the provider of a dataless folder bring its entries. Without them it would seem empty.
int32_t Materialize(const TFSInfo& folder) {
  const TRef<QkErrorRef> error =
      NewFileCoordinator()->coordinateReadingWithinLimit(folder.QkURL().get());
  if (!error) return kStatusOK;

  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
               "Synchronizer coordinateReadingItemAtURL error: %@", error.get());
  }
  return folder.IsDatalessNow() ? TranslateQkError(error.get()) : kStatusOK;
}

}  // namespace

// The record keeps the listing's URL, which knows its values already. The store's draft gets none.
int32_t TFSInfoSynchronizer::MakeChild(QkURLRef url, XjProperties properties,
                                       TFSInfo::Ptr& out) const {
  TFSInfo::Ptr child = std::make_shared<TFSInfo>();
  if (const int32_t status = child->initialize(url, properties, TFSInfo::Reference::kAsGiven))
    return status;
  if (IsStoreDraft(child->Name())) return kStatusOK;
  child->SetReading(fReading);
  UnchangedFiles::NoteIfSettled(*child, fStart);

  // The icon of an item that is being written shows the progress, and is wanted at once.
  if (child->Has(RecordFlag::kShowsProgress)) {
    TRef<IconRef> icon;
    bool changed = false;
    child->CopyIconRef(kNoOptions, icon, changed);
  }
  out = std::move(child);
  return kStatusOK;
}

int32_t TFSInfoSynchronizer::FetchChildren(const Options& options) {
  if (!fParentInfo) return kStatusOK;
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
    if (!IsOrdinary(*entry.kind)) continue;
    fChildren.push_back(std::make_shared<TFSInfo>(url.get(), entry, reference.get()));
    fChildren.back()->SetReading(fReading);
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
  // These count as unread: waiting for them would hold up all work on the folder's own volume.
  const std::vector<std::string> silent = SilentMountPointsIn(fParentInfo->Path().Str());
  std::optional<UnchangedFiles> files;
  if (!options.known.empty() && UnchangedFiles::CanBeToldIn(*fParentInfo))
    files.emplace(*fParentInfo, options.known, fReading);
  if (files || !silent.empty()) {
    const int32_t status = walk.ResetWithout([&](const Files::Place& item, ItemReader& reader) {
      return std::ranges::count(silent, item.path()) > 0 || (files && files->Confirm(item, reader));
    });
    if (status != kStatusOK) return status;
  }
  std::vector<TRef<ZvURL*>> urls;
  const int32_t status = walk.ReadURLs(urls);

  // On one thread, filling the records would take a third as long as reading their values did.
  std::vector<int32_t> statuses(urls.size());
  fChildren.resize(urls.size());
  ForEachRangeInParallel(urls.size(), kRecordsAtOnce, [&](size_t begin, size_t end) {
    for (size_t i = begin; i < end; ++i) {
      statuses[i] = MakeChild(urls[i].get(), options.properties, fChildren[i]);
      if (statuses[i] == kStatusOK) urls[i] = nullptr;  // while it is in this processor's cache
    }
  });
  std::erase(fChildren, nullptr);

  for (size_t i = 0; i < urls.size(); ++i) {
    if (statuses[i] != kStatusOK) walk.PassOver(urls[i].get(), statuses[i]);
  }
  fUnreadNames = walk.UnreadNames();
  std::erase_if(fUnreadNames, IsStoreDraft);
  for (const std::string& name : silent) fUnreadNames.emplace_back(ZvString::withFileName(name));
  if (status != kStatusOK || !walk.HasMissedItems()) return status;
  return AddRenamedChildren(options);
}

// An item that is renamed after the names were read, but before its own turn, is found under
// neither name and would be taken for removed. When a program renames many files, the first rename
// starts a listing, so this is common.
int32_t TFSInfoSynchronizer::AddRenamedChildren(const Options& options) {
  const TRef<QkURLRef> folderURL = fParentInfo->QkURL();
  OpenFile folder;
  std::vector<FolderEntry> entries;
  ErrorNumber error = Files::OpenFolder(*folderURL->path(), Files::Links::RefuseLast, folder);
  if (error == kNoError) error = Files::ReadFolder(folder.descriptor(), entries);
  if (error != kNoError) return TranslateXAttrError(error);

  std::unordered_set<std::string> names = {kStoreDraftName};
  std::unordered_set<uint64_t> identifiers;
  for (const TString& name : fUnreadNames) names.insert(name.Str());
  const auto note = [&](const TFSInfo& child) {
    names.insert(child.Name().Str());
    identifiers.insert(child.GetObjectIdentifier());
  };
  for (const TFSInfo::Ptr& child : fChildren) note(*child);
  for (const TFSInfo::Ptr& child : options.known) {
    if (child->Reading() >= fReading) note(*child);
  }
  for (const FolderEntry& entry : entries) {
    if (!names.insert(entry.name).second) continue;
    const TRef<ZvString*> name = ZvString::withFileName(entry.name);
    const TRef<ZvURL*> url =
        ZvURL::fileURL(folderURL.get(), name.get(), entry.kind == ItemKind::Folder);
    TFSInfo::Ptr child;
    if (const int32_t status = MakeChild(url.get(), options.properties, child)) {
      if (status != kStatusNotFound) fUnreadNames.emplace_back(name);
    } else if (!identifiers.contains(child->GetObjectIdentifier())) {
      // One that was renamed after its turn is in the list already, under its old name.
      fChildren.push_back(std::move(child));
    }
  }
  return kStatusOK;
}
