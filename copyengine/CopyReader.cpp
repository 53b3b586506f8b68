/*
 * Turns the source of each record into a stream of items for the writer at the other end of the
 * queue. StartWriter has to come first, because Read and Finalize both wait for the writer. Read
 * takes one step after another: a step sends a span of the file being read, or else the root, the
 * next migrated item or the next item of the walk. An item is described, decided on, fetched if
 * need be, and then passes through HandOver into the queue. A failed step asks by way of fSubject
 * whether the copy goes on without that item. fPath follows the folders that were sent, so each
 * one entered needs its end sent too.
 */
#include "copyengine/CopyReader.h"

#include <algorithm>

#include "copyengine/CopyWriter.h"
#include "copyengine/MergeDecision.h"
#include "copyengine/MovedSources.h"
#include "copyengine/clones/ChoppedExtents.h"
#include "foundation/StatusTranslation.h"
#include "foundation/SwitchThreadToUser.h"
#include "platform/files/FileData.h"
#include "tamsket/Status.h"

namespace {

// A file of this size is read whole and goes along with its item. Measured: the fastest way for
// small files, also within a volume.
constexpr uint64_t kSmallFile = 64 * 1024;
// How much one span carries. It is also the step in which two files are compared, and the limit at
// which a file of unknown length is given up.
constexpr size_t kSpan = 2 * 1024 * 1024;
// Files up to this size are not looked at for holes, whatever their allocated size says.
constexpr uint64_t kBlock = 4096;

// Whatever is neither a folder nor a symbolic link counts as a file.
ItemKind KindOf(TQkURLInfo& info) {
  if (info.IsDirectory()) return ItemKind::Folder;
  return info.IsSymbolicLink() ? ItemKind::Link : ItemKind::File;
}

bool HasData(const FileExtent& extent) {
  return !extent.isHole();
}

// A BackupSet does not count here. The answer sets which items of a walk are claimed, and how
// Fetch coordinates.
bool IsBackingUp(CopyOperationKind kind) {
  return kind == CopyOperationKind::Backup || kind == CopyOperationKind::MobileBackupMigration;
}

// The date of a package says nothing of what lies deeper in it. That of a folder tells whether its
// items are the same ones.
bool HaveSameContents(const TQkURLInfo& package, const TQkURLInfo& other, bool areDatesExact) {
  // Walks the first package and looks up each of its items at the same relative path in the other.
  // The first one that is missing or differs settles it.
  TDeepQkURLIterator items(package, {.keys = TQkURLInfo::GetCopyItemRequestedPropertyKeys(),
                                     .childrenFullPrefetch = true});
  TDeepQkURLIterator::Step step;
  const auto item = std::make_shared<TQkURLInfo>();
  int32_t status = items.Next(item, step);
  for (; status == 0; status = items.Next(item, step)) {
    TString path;
    TQkURLInfo::Ptr there;
    int order = 0;
    if (!item->FileSystemRepresentationRelativeToSource(package.Path(), path) ||
        other.CreateQkURLInfoWithFileSystemRepresentationRelativeToBase(path, TString(), there) !=
            0 ||
        !item->CompareForMerge(there, order, /*flag=*/false, areDatesExact))
      return false;
  }
  // Only a walk that came to its end proves anything. One that broke off with an error counts as
  // different, so the package is not passed over by mistake.
  return status == kStatusEndOfWalk;
}

// Compares span by span. Two files of 5 MiB take three rounds of 2, 2 and 1 MiB, and the short one
// ends it. At exactly 4 MiB a third round reads nothing from either, which is short as well.
bool HaveSameData(int file, int other, TCopyQueue& queue) {
  std::vector<uint8_t> bytes(kSpan), others(kSpan);
  for (uint64_t offset = 0; !queue.IsOver(); offset += kSpan) {
    size_t count = 0, countOfOther = 0;
    if (Files::Read(file, offset, bytes, count) != kNoError ||
        Files::Read(other, offset, others, countOfOther) != kNoError || count != countOfOther ||
        !std::equal(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(count), others.begin()))
      return false;
    if (count < kSpan) return true;
  }
  // The copy ended before the comparison did. What was not compared must not pass for the same,
  // since a move relies on the answer.
  return false;
}

// Some volumes do not know how long a file is before it has been read.
int32_t ReadUnsized(int file, std::vector<uint8_t>& contents) {
  // Grows the buffer by 64 KiB a round until a read comes back short. A file of 100 KiB takes two
  // rounds, 65536 and 36864 bytes, and the rest of the buffer is cut off. After 32 full rounds, 2
  // MiB, it gives up, even when the file would have ended right there.
  size_t length = 0;
  size_t count = 0;
  do {
    contents.resize(length + kSmallFile);
    if (const ErrorNumber error =
            Files::Read(file, length, std::span(contents).subspan(length), count))
      return TranslatePOSIXError(error, nullptr);
    length += count;
  } while (count == kSmallFile && length < kSpan);
  contents.resize(length);
  return count == kSmallFile ? kStatusFileChanged : 0;  // it may never end
}

// Null stays null. The callers rely on that to tell whether the client gave an item of its own.
TQkURLInfo::Ptr InfoOf(const TRef<QkURLRef>& url) {
  if (!url) return nullptr;
  const auto info = std::make_shared<TQkURLInfo>();
  info->Initialize(url.get(), /*fetch=*/true, /*full=*/true);
  return info;
}

}  // namespace

// Members are initialized in the order of their declaration, so fClaims has to be declared before
// fReservations, which takes its coordinator.
TCopyReader::TCopyReader(TCopyQueue& queue, int32_t operationID, const Options& options)
    : fQueue(queue),
      fOptions(options),
      fClaims(operationID),
      fReservations(fClaims.Coordinator()) {}

TCopyReader::~TCopyReader() = default;

// -- Running

void TCopyReader::StartWriter() {
  // The block holds a reference to the queue and nothing of the reader. The queue must therefore
  // live until Finalize has seen the writer end.
  DispatchQueue::make("Copy Engine Writer")->async([&queue = fQueue] {
    // Kept in a variable so that it lasts for the whole of Run.
    const auto asUser = SwitchThreadToUserIfNotAuthorized();
    TCopyWriter::Run(queue);
  });
}

void TCopyReader::Read(std::unique_ptr<CopyRecord> record) {
  Begin(std::move(record));
  while (Step()) continue;
  // Also after an early end. The next Begin replaces the record, which the writer may use until it
  // has signalled.
  fQueue.WaitOnRecordDone();
}

void TCopyReader::Finalize() {
  fQueue.Enqueue(CopyItemType::EndOfCopy);
  fQueue.WaitOnCopyDone();
}

// Resets what belongs to one record. fHardLinks and fClones are left as they are, so what they
// hold carries over to the next record. The record has to be set first, because the families are
// made from it. Whether data can be shared is forgotten, since the next destination may be on
// another volume.
void TCopyReader::Begin(std::unique_ptr<CopyRecord> record) {
  fQueue.SetRecord(std::move(record));
  fWalk.reset();
  fMigration.reset();
  fFamilies.reset();
  if (fQueue.Rules().kind == CopyOperationKind::Restore) fFamilies.emplace(Record());
  fPath.clear();
  fNewFrom.reset();
  fReading.reset();
  fHasBegun = false;
  fLinksThere.clear();
  fCanShareData.reset();
}

bool TCopyReader::Step() {
  const StAutoreleaseScope scope;
  if (fQueue.IsOver()) return false;
  int32_t status = 0;
  // An open file comes before anything else: its spans have to follow its item in the queue before
  // the walk moves on.
  if (fReading) {
    status = ReadSpan();
  } else if (!fHasBegun) {
    // Set before the attempt, so that a root that fails is not tried again. When the client goes
    // on without it there is no walk, and the next step ends the record. A root that is a single
    // file ends the same way.
    fHasBegun = true;
    status = BeginRoot();
  } else if (fMigration) {
    status = NextMigratedItem();
  } else {
    status = fWalk ? NextItem() : kStatusEndOfWalk;
  }
  if (status == kStatusEndOfWalk) {
    // Sent only when the source has been gone through. After an early end the writer finds out
    // from the queue itself.
    fQueue.Enqueue(CopyItemType::EndOfRecord);
    return false;
  }
  return status == 0 || GoesOnAfter(status);
}

bool TCopyReader::GoesOnAfter(int32_t status) {
  // Remembered before the reset, because the writer already has the item of a file whose spans
  // were being read. It has to be told that no more of them come.
  const bool isFile = fReading.has_value();
  fReading.reset();
  // Without a destination: only the writer knows the folder that the item would have gone into.
  if (!fQueue.GoesOnWithout(*fSubject, {.status = status, .isReadError = true})) return false;
  if (isFile) fQueue.Enqueue(CopyItemType::FailedFile);
  NoteSkipped(*fSubject);
  return true;
}

// Later links to the file are then copied in full.
void TCopyReader::NoteSkipped(const SourceItem& source) {
  // When a repeated link fails, the entry stays: it stands for the first link, which was not the
  // one that failed.
  if (!source.info->IsRepeatedHardlink()) fHardLinks.erase(source.info->GetObjectIdentifier());
  fQueue.LeaveOut(source);
}

// -- Items

int32_t TCopyReader::BeginRoot() {
  CopyRecord& record = Record();
  const auto source = std::make_shared<SourceItem>();
  source->info = record.source;
  source->name = record.place.name;
  source->isPackage = record.source->IsPackage();
  source->isShown = record.source->IsVisible();
  // Set before the first thing that can fail, since GoesOnAfter needs a subject to report.
  fSubject = source;

  if (const int32_t status = Fetch(source->info)) return status;
  // A file may have become a folder, which needs another placeholder.
  if (source->info->IsDirectory() != record.source->IsDirectory()) record.place.placeholder.reset();
  FileStatus existing;
  // Merging needs a folder that is really there now. If the record asks for a merge but finds a
  // file or nothing at the place, the root is sent as a replacement.
  const bool isInto =
      record.place.existing == NewItem::Existing::Merge &&
      Files::Status({record.place.folder.descriptor(), record.place.name}, existing) == kNoError &&
      existing.kind == ItemKind::Folder;
  auto item = std::make_unique<TCopyItem>(CopyItemType::File);
  item->existing = isInto ? NewItem::Existing::Merge : NewItem::Existing::Replace;
  ReachedItem reached;
  if (const int32_t status = source->info->Reach(reached)) return status;
  if (const int32_t status = HandOver(reached.place(), source, std::move(item))) return status;
  if (!source->isFolder()) return 0;

  const CopyOperationKind kind = fQueue.Rules().kind;
  if (kind == CopyOperationKind::MobileBackupMigration) {
    fMigration = gNewMigrationSource ? gNewMigrationSource(*source->info) : nullptr;
    return fMigration ? 0 : kStatusNotSupported;
  }
  // The walk gets pointers to the hard links and clones of the reader. This is how NoteSkipped can
  // make it forget the first link to a file. Without a pointer to the hard links, it has nowhere
  // to note them.
  fWalk = std::make_unique<TDeepQkURLIterator>(
      *source->info,
      TDeepQkURLIterator::Options{
          .keys = TQkURLInfo::GetCopyItemRequestedPropertyKeys(),
          .skipTrash = true,
          .hardLinks = fOptions.keepsHardLinks || kind == CopyOperationKind::BackupSet ? &fHardLinks
                                                                                       : nullptr,
          .clones = &fClones,
          .reservations = &fReservations,
          .childrenFullPrefetch = true,
          .coordinatePackages = fOptions.coordinates,
          .claimOnlyDataless = IsBackingUp(kind),
          .kind = kind});
  return 0;
}

int32_t TCopyReader::NextItem() {
  const auto source = std::make_shared<SourceItem>();
  source->info = std::make_shared<TQkURLInfo>();
  TDeepQkURLIterator::Step step;
  int32_t status = fWalk->Next(source->info, step);
  std::string unread;
  // The walk may have left several folders on its way to this item, and the writer needs an end
  // for each. Going from "/a/b/c" to "/d" pops two levels, and fPath goes from "/a/b" over "/a" to
  // the empty path of the root. Only the last one popped can be the folder that could not be read.
  for (int level = 1; level <= step.popped; ++level) {
    const bool isUnread = step.isUnread && level == step.popped;
    // Taken before LeaveFolder shortens the path, for the error below.
    if (isUnread) unread = fPath;
    LeaveFolder(isUnread ? CopyItemType::FailedFolder : CopyItemType::EndOfFolder);
  }
  // Comes after the loop, so that the ends of the last folders are in the queue before the end of
  // the record.
  if (status == kStatusEndOfWalk) return status;
  const TQkURLInfo::Ptr package = fWalk->IsInPackage() ? fWalk->PackageRoot() : nullptr;
  if (status != 0 && status != kStatusNotClaimed) {
    // About the folder that is being listed, or one item of it that nobody can name.
    source->info = fWalk->CurrentContainerInfo();
    Describe(source, package);
    source->path = step.isUnread ? unread : fPath + "/";
    source->name.clear();
    return status;
  }
  Describe(source, package);

  auto item = std::make_unique<TCopyItem>(CopyItemType::File);
  // The walk may already stand inside the folder, before it is decided whether the folder is
  // copied at all.
  bool isEntered = step.pushed > 0;
  bool isCopied = false;
  status = status == kStatusNotClaimed ? AskAboutMissing(*source, *item, isCopied)
                                       : Decide(*source, *item, isCopied);
  if (status == 0 && isCopied) status = FetchAndHandOver(source, std::move(item), isEntered);
  // The items of a folder that is not copied would land in the one around it.
  if (isEntered && !IsOpen(*source)) fWalk->PopIterator();
  return status;
}

void TCopyReader::Describe(const std::shared_ptr<SourceItem>& item, TQkURLInfo::Ptr package) {
  // From here on errors are about this item. The root has an empty path, so an item "b" directly
  // in it becomes "/b", and one in "/a" becomes "/a/b".
  fSubject = item;
  SourceItem& source = *item;
  source.name = source.info->Name().Str();
  source.path = fPath + "/" + source.name;
  source.isPackage = source.info->IsPackage();
  source.package = std::move(package);
  source.packageLength = fPackageLength;
  source.isShown =
      source.info->IsVisible() && !source.isInPackage() && !(fWalk && fWalk->IsInsideInvisible());
}

int32_t TCopyReader::FetchAndHandOver(const std::shared_ptr<SourceItem>& source,
                                      std::unique_ptr<TCopyItem> item, bool& isEntered) {
  // Fetch may put another info in its place. Comparing the pointers afterwards tells whether that
  // happened.
  const TQkURLInfo::Ptr listed = source->info;
  // What the client gave is copied in place of the item, so the contents of the item need not be
  // brought here.
  if (!item->IsClients()) {
    int32_t status = Fetch(source->info);
    bool isCopied = true;
    if (status == kStatusNotClaimed) status = AskAboutMissing(*source, *item, isCopied);
    if (status != 0 || !isCopied) return status;
  }
  if (source->info != listed) {
    // Whoever has brought the contents may have put another item there, even a folder for a file.
    if (isEntered) fWalk->PopIterator();
    int pushed = 0;
    const bool isFolder = source->info->IsDirectory();
    if (isFolder) fWalk->ResetCurrentItem(source->info, pushed);
    isEntered = pushed > 0;
    Describe(source, source->package);
    ReachedItem fetched;
    if (isFolder && !isEntered) return kStatusNotClaimed;
    if (const int32_t status = source->info->Reach(fetched)) return status;
    // The earlier decision was about the listed item, so the fetched one is compared anew. Inside
    // a new folder there is nothing to compare with.
    if (Record().resolution != kResolutionNone && !fNewFrom) {
      bool isCopied = true;
      DecideOnExisting(*source, *item, isCopied);
      if (!isCopied) return 0;
    }
    return HandOver(fetched.place(), source, std::move(item));
  }
  // The walk still stands on the listed item and knows its place. A replaced one had to be reached
  // by its own info above.
  const int32_t status = HandOver(fWalk->PlaceOfItem(), source, std::move(item));
  // A file that has just been deleted is no error.
  const bool isGone = status == kStatusNotFound || status == kStatusNoVolume;
  return isGone && !isEntered ? 0 : status;
}

int32_t TCopyReader::NextMigratedItem() {
  const auto source = std::make_shared<SourceItem>();
  source->info = std::make_shared<TQkURLInfo>();
  bool isTold = false;
  int32_t status = fMigration->Next(source->info, isTold);
  if (status == kStatusFolderFinished) {
    // The end of the root is that of the walk.
    if (!std::exchange(fIsSkipping, false) && !fPath.empty()) LeaveFolder();
    return 0;
  }
  if (status == kStatusEndOfWalk) {
    while (!fPath.empty()) LeaveFolder();
    // One more for the root, whose path is empty. With fPath at "/a/b" this makes three ends in
    // all.
    LeaveFolder();
    return status;
  }
  if (status != 0 && !(status == kStatusNotClaimed && source->info->URL())) {
    // Nothing more comes, whatever the client says.
    GoesOnAfter(status);
    // Makes the failure final even when the client would go on. The 0 returned below only leads to
    // the next step, which finds the copy over.
    fQueue.Fail(status);
    return 0;
  }
  Describe(source, fMigration->Package());
  const bool isFolder = source->info->IsDirectory();
  bool isCopied = false;
  if (status == 0) {
    const TOperationReporter::Decision decision =
        fQueue.Reporter().OperationKXKPre(source->info, isTold, Record().destination);
    auto item = std::make_unique<TCopyItem>(CopyItemType::File);
    item->given = InfoOf(decision.url);
    item->wish = item->given ? kPreProcLink : kPreProcCopy;
    const bool isLeftOut = isTold && source->info->IsTrash();
    // An item given by the client is copied even when the decision says skip or the source is
    // trash.
    isCopied = item->given || !(decision.kind == kPreProcSkip || isLeftOut);
    ReachedItem reached;
    if (isCopied) status = source->info->Reach(reached);
    if (isCopied && status == 0) status = HandOver(reached.place(), source, std::move(item));
  }
  if (isFolder && !IsOpen(*source)) {
    fMigration->SkipDescendants();
    // The source still reports the end of this folder. The flag keeps that from closing the folder
    // around it.
    fIsSkipping = true;
  }
  return status;
}

// Every file, link or folder goes to the writer through here. The order matters: ReadSourceItem
// fills in the status that ResolutionOf judges by, and the resolution decides whether the contents
// are needed. All that can fail comes before Enqueue, so the writer gets no item that was given up
// here.
int32_t TCopyReader::HandOver(const Files::Place& place, const std::shared_ptr<SourceItem>& source,
                              std::unique_ptr<TCopyItem> item) {
  const CopyRules& rules = fQueue.Rules();
  const bool isClients = item->IsClients();
  const ItemKind kind = KindOf(*source->info);
  if (const ErrorNumber error =
          ReadSourceItem(place, kind, isClients ? ItemData::Leave : ItemData::Open, rules.kind,
                         rules.intoBackup, *source))
    return TranslatePOSIXError(error, source->info->PathAsCStr());

  item->resolution = ResolutionOf(*source, *item);
  if (item->resolution == Resolution::HardLink) {
    // The link was found at the destination earlier and passed over as the same. The writer can
    // link to that one.
    const auto there = fLinksThere.find(source->info->GetObjectIdentifier());
    if (there != fLinksThere.end()) item->there = there->second;
  }
  const bool isHere = !isClients && item->resolution != Resolution::CloudFault;
  if (isHere) {
    if (const int32_t status = CheckIsHere(*source)) return status;
  }
  if (isHere && kind == ItemKind::Folder) {
    item->type = CopyItemType::Folder;
    // Nothing after this can fail for a folder, so fPath and the folders known to the writer stay
    // in step.
    EnterFolder(*source, item->existing != NewItem::Existing::Merge);
  } else if (isHere && kind == ItemKind::File) {
    if (const int32_t status = OpenData(*source, *item)) return status;
  }
  // Read now, because the item is gone once it has been enqueued.
  const bool hasSpans = item->road == DataRoad::Spans;
  item->source = source;
  fQueue.Enqueue(std::move(item));
  if (hasSpans) fReading = {source};
  return 0;
}

void TCopyReader::EnterFolder(const SourceItem& folder, bool isNew) {
  fPath = folder.path;
  // The length of the path of the outermost new folder. Below it nothing can have been there
  // before, so no item is compared with the destination.
  if (isNew && !fNewFrom) fNewFrom = fPath.size();
  // Folders inside a package leave this alone, so items deep in it still get the length for the
  // folder entered last outside.
  if (!folder.isInPackage()) fPackageLength = fPath.size();
}

void TCopyReader::LeaveFolder(CopyItemType how) {
  if (!fPath.empty()) fPath.resize(fPath.rfind('/'));
  // With fNewFrom at 4 for "/new", leaving "/new/sub" gives a length of 4 and keeps it, and
  // leaving "/new" gives 0 and clears it. For a new root it is 0, which no path is shorter than,
  // so it holds for the whole record.
  if (fNewFrom && fPath.size() < *fNewFrom) fNewFrom.reset();
  fQueue.Enqueue(how);
}

Resolution TCopyReader::ResolutionOf(const SourceItem& source, const TCopyItem& item) {
  constexpr uint64_t kLargestWithoutLink = 10'000;
  const TQkURLInfo& info = *source.info;
  const bool isFile = source.status.kind == ItemKind::File;
  const bool isRestored = fFamilies && isFile;
  const bool wantsClone = item.wish == kPreProcClone || item.wish == kPreProcCloneChanges;
  // The volume is asked about sharing data only for a restored file or a known clone. A file of
  // 10,000 bytes still counts as too small to link, one of 10,001 does not.
  ResolutionFacts facts = {
      .wish = item.wish,
      .hasGiven = item.given && (isFile || !wantsClone),  // only files share data
      .hasVersion = bool(item.version),
      .isLink = source.status.kind == ItemKind::Link,
      .isLaterLink = info.IsRepeatedHardlink(),
      .isLaterClone = info.IsKnownClone(),
      .isFault = fOptions.faults == FaultCopyPolicy::LeaveToClient && source.isDataless,
      .mayClone = (isRestored || info.IsKnownClone()) && CanShareData(),
      .isBackup = fQueue.Rules().kind == CopyOperationKind::Backup,
      .isTooSmallToLink = fOptions.linksLargeFilesOnly && source.bytes() <= kLargestWithoutLink,
      .ofFamily = std::nullopt};
  // Comes after the other facts, because the family needs to know whether cloning is possible.
  if (isRestored) facts.ofFamily = fFamilies->ResolutionFor(info, facts.mayClone);
  return FindResolution(facts);
}

// -- What is copied, and how

int32_t TCopyReader::Decide(const SourceItem& source, TCopyItem& item, bool& isCopied) {
  // Status 0 with isCopied false means that the item is passed over without an error. The fixed
  // rules come first, then the options, then the comparison with the destination. The client is
  // asked only when the record has no resolution of its own.
  isCopied = false;
  const TQkURLInfo::Ptr& info = source.info;
  const CopyRecord& record = Record();
  if (IsLeftOut(*info)) return 0;
  const bool isUnwanted = (fOptions.faults == FaultCopyPolicy::Skip && info->IsDataless()) ||
                          (fOptions.skipsUnreadable && !info->IsDirectory() && !info->IsReadable());
  if (isUnwanted) {
    NoteSkipped(source);
    return 0;
  }
  if (record.resolution != kResolutionNone) {
    isCopied = true;
    // What the writer is about to replace is not what it will find.
    if (!fNewFrom) DecideOnExisting(source, item, isCopied);
    return 0;
  }

  TOperationReporter::Decision decision = fQueue.Reporter().OperationPre(info, record.destination);
  switch (decision.kind) {
    case kPreProcClone:
    case kPreProcCloneChanges:
      // Only files share data. A folder is copied item by item.
      if (!CanShareData() || (decision.kind == kPreProcClone && info->IsDirectory())) decision = {};
      // The kind is read again below, since it may just have been reset. That also dropped the url
      // and version, so nothing of the refused clone is left in the item.
      [[fallthrough]];
    case kPreProcCopy:
    case kPreProcLink:
    case kPreProcMove:
      item.wish = decision.kind;
      item.given = InfoOf(decision.url);
      item.version = InfoOf(decision.version);
      isCopied = true;
      return 0;
    default:
      NoteSkipped(source);
      return 0;
  }
}

// What never gets across, without anybody being asked. A move leaves it at its old place.
bool TCopyReader::IsLeftOut(TQkURLInfo& info) const {
  // Unreadable items are not sorted out here. Decide does that, when the options ask for it.
  const CopyRecord& record = Record();
  const bool hasLinks = record.destinationVolume.flags & VolumeInfoRecord::kSupportsSymbolicLinks;
  return info.IsVolume() || (info.IsSymbolicLink() && !hasLinks) ||
         info.ShouldSkip(record.largestFile, /*skipUnreadable=*/false) || info.IsTrash();
}

void TCopyReader::DecideOnExisting(const SourceItem& source, TCopyItem& item, bool& isCopied) {
  TQkURLInfo& info = *source.info;
  const CopyRecord& record = Record();
  TQkURLInfo::Ptr other;
  record.destination->CreateQkURLInfoWithFileSystemRepresentationRelativeToBase(
      ZvString::withFileName(source.path), ZvString::withFileName(record.place.name), other);
  MergeFacts facts = {.isFolder = info.IsDirectory() && !info.IsPackage(),
                      .isPackage = info.IsPackage(),
                      .isVisible = info.IsVisible(),
                      .exists = bool(other)};
  if (other) {
    const bool isExact = TQkURLInfo::CanPreserveDatesExactly(record.source, record.destination);
    int order = 0;
    // Where a link leads is not compared. With an empty shell, a move would delete contents that
    // are elsewhere.
    const bool isShell = fQueue.Rules().moved && info.IsDataless();
    // The order is filled in by this comparison and is used further down, also when the items turn
    // out to be different.
    facts.isSame = info.CompareForMerge(other, order, /*flag=*/false, isExact) &&
                   !info.IsSymbolicLink() && !other->IsSymbolicLink() && !isShell;
    // A move has to take the whole package.
    if (facts.isSame && facts.isPackage)
      facts.isSame = !fQueue.Rules().moved && HaveSameContents(info, *other, isExact);
    facts.isSourceOlder = order < 0;
    facts.isOtherFolder = other->IsDirectory();
    facts.isOtherFile = other->IsRegularFile();
    facts.isOtherUnfinished = other->IsLockFile();
    facts.resumes = record.resolution == kResolutionResume;
    if (facts.resumes && record.checkpoint) {
      facts.isCopyOfSource = true;
      facts.changedAfterCheckpoint =
          other->ModifiedAfterCheckPoint(*record.checkpoint, facts.changedWithinInterval);
    }
    item.keepsMetadata = facts.isFolder && order == 0;
  }
  const MergeDecision decision = DecideOnMerge(facts);
  // Skip ends up as Refuse too, but then isCopied is false and the item is not sent.
  item.existing = decision == MergeDecision::Replace ? NewItem::Existing::Replace
                  : decision == MergeDecision::Enter ? NewItem::Existing::Merge
                                                     : NewItem::Existing::Refuse;
  isCopied = decision != MergeDecision::Skip;
  // A move has to know that this file counts as copied, although no item of it reaches the writer.
  if (!isCopied && facts.isSame && fQueue.Rules().moved) NoteThere(source, *other);
  ReachedItem there;
  if (!isCopied && facts.isSame && info.IsHardlink() && other->Reach(there) == 0)
    fLinksThere.try_emplace(info.GetObjectIdentifier(),
                            EarlierCopies::Copy{source.path, there.status, FileTime()});
}

// A file that was there already is as good as copied, when all of its data is the same. Size and
// date do not tell: whatever unpacks archives gives old dates to new files. It may also be the
// source itself, through another mount.
void TCopyReader::NoteThere(const SourceItem& source, const TQkURLInfo& copy) {
  // The cheap checks come first, and all the data is read only when they pass. The caller has made
  // sure that this is a move.
  OpenFile file, other;
  FileStatus status, there;
  ReachedItem reached;
  if (source.info->IsRegularFile() && copy.Reach(reached) == 0 &&
      Files::OpenListedFile(fWalk->PlaceOfItem(), file, status) == kNoError &&
      Files::OpenListedFile(reached.place(), other, there) == kNoError &&
      !there.IsSameItem(status) && HaveSameData(file.descriptor(), other.descriptor(), fQueue))
    fQueue.Rules().moved->Add(source.path, status);
}

// -- Data

bool TCopyReader::CanShareData() {
  // Asked once per record, at the first need. Begin forgets the answer.
  if (!fCanShareData) fCanShareData = Files::CanShareData(Record().place.folder.descriptor());
  return *fCanShareData;
}

int32_t TCopyReader::Fetch(TQkURLInfo::Ptr& info) {
  // Gives up the claim on the item before. A claim thus lasts while its item is handed over and
  // its spans are read, until the next item is fetched.
  fClaim.reset();
  const bool isElsewhere = info->IsFault() || info->IsDataless();
  if (isElsewhere && fOptions.faults == FaultCopyPolicy::Refuse) return kStatusDataless;
  const bool mayFetch = fOptions.coordinates || fOptions.faults == FaultCopyPolicy::Fetch;
  // An item whose contents are elsewhere may pass here without being fetched. CheckIsHere then
  // decides whether its shell may be copied.
  if (!isElsewhere || !mayFetch) return 0;
  fClaim = std::make_unique<TFileCoordinationRecord>(fClaims.Coordinator());
  return fClaim->CoordinateReading(info, IsBackingUp(fQueue.Rules().kind));
}

// A copy of an empty shell would pass for the file, and a move would then delete that.
int32_t TCopyReader::CheckIsHere(const SourceItem& source) const {
  const bool isWanted = fOptions.faults == FaultCopyPolicy::CopyAsTheyAre && !fQueue.Rules().moved;
  return source.isDataless && !isWanted ? kStatusDataless : 0;
}

int32_t TCopyReader::AskAboutMissing(const SourceItem& source, TCopyItem& item, bool& isCopied) {
  TRef<QkURLRef> url;
  const int32_t status =
      fQueue.Reporter().OperationCoordination(source.info, Record().destination, url);
  item.given = InfoOf(url);
  item.wish = url ? kPreProcLink : kPreProcCopy;
  // It does not go into a folder, but would take its place.
  if (item.existing == NewItem::Existing::Merge) item.existing = NewItem::Existing::Refuse;
  isCopied = status == 0 && url;
  if (status == 0 && !url) NoteSkipped(source);
  // Step would take the end of a walk for the end of the record and drop the remaining items. Here
  // it is an error of this one item.
  return status == kStatusEndOfWalk ? kStatusNotClaimed : status;
}

// Chooses the road of the data. Without checksums, clones or holes, a file of 64 KiB from another
// volume goes along with its item, and one byte more makes it go in spans. On the same volume the
// larger one is left to the writer. Checksums need the data to pass through the reader, so they
// rule that out.
int32_t TCopyReader::OpenData(SourceItem& source, TCopyItem& item) {
  const CopyRecord& record = Record();
  const int file = source.file.descriptor();
  const uint64_t size = source.status.size;
  // The writer may find that it has to copy these after all, or only in part.
  const bool needsSource = item.resolution != Resolution::Regular;
  if (size == 0 && !needsSource) {
    item.road = DataRoad::Contents;
    return ReadUnsized(file, source.contents);
  }
  const bool isSparse = size > kBlock && source.status.allocatedSize < size;
  if (isSparse || item.resolution == Resolution::ClientChanges) {
    if (const ErrorNumber error = Files::ReadExtents(file, source.extents))
      return TranslatePOSIXError(error, nullptr);
  } else if (size > 0) {
    source.extents = {{.fileOffset = 0, .deviceOffset = 0, .length = size}};
  }
  if (item.resolution == Resolution::ClientChanges) LeaveOutUnchanged(source, *item.version);

  const bool hasData = std::ranges::any_of(source.extents, HasData);
  const bool isReadHere = fQueue.Rules().checksums;
  // A file that is all holes has to go this way: ReadSpan counts on at least one extent with data.
  if (needsSource || (size > 0 && !hasData) || (record.mayShareData && size > 0 && !isReadHere)) {
    item.road = DataRoad::FromSource;
  } else if (size <= kSmallFile && !isSparse) {
    item.road = DataRoad::Contents;
    source.contents.resize(size);
    size_t count = 0;
    if (const ErrorNumber error = Files::Read(file, 0, source.contents, count))
      return TranslatePOSIXError(error, nullptr);
    // The contents are complete, so neither the extents nor the open file are needed. Otherwise
    // each small file waiting in the queue would hold a descriptor.
    source.extents.clear();
    source.file.close();
    return count < size ? kStatusFileChanged : 0;
  } else if (source.status.device == record.destinationStatus.device && !isReadHere) {
    item.road = DataRoad::FromSource;
  } else {
    item.road = DataRoad::Spans;
    Files::AvoidCaching(file);
  }
  return 0;
}

// Device offsets say something only about two files of one volume.
void TCopyReader::LeaveOutUnchanged(SourceItem& source, const TQkURLInfo& version) const {
  ReachedItem earlier;
  // When in doubt the extents stay as they are, and all of the file is copied.
  if (version.Reach(earlier) != 0 || earlier.status.device != source.status.device) return;
  if (auto changed = ExtentsToCopy(source.extents, version.GetExtentsList(), source.status.size))
    source.extents = std::move(*changed);
}

// Sends one span per step. With 3 MiB of data at 0, a hole, and 1 MiB at 10 MiB, the spans are 2
// MiB at 0, 1 MiB at 2 MiB and 1 MiB at 10 MiB. A span does not reach across extents.
int32_t TCopyReader::ReadSpan() {
  Reading& reading = *fReading;
  const SourceItem& source = *reading.source;
  fSubject = reading.source;
  const auto end = source.extents.end();
  auto extent =
      std::find_if(source.extents.begin() + static_cast<ptrdiff_t>(reading.extent), end, HasData);
  CopySpan::Ptr span = fQueue.GetSpan();
  if (!span) return kStatusCancelled;
  const uint64_t length = std::min<uint64_t>(kSpan, extent->length - reading.position);
  span->offset = extent->fileOffset + reading.position;
  span->bytes.resize(length);
  size_t count = 0;
  if (const ErrorNumber error =
          Files::Read(source.file.descriptor(), span->offset, span->bytes, count))
    return TranslatePOSIXError(error, nullptr);
  // The file has become shorter since its size was taken.
  if (count < length) return kStatusFileChanged;

  reading.position += length;
  if (reading.position == extent->length) {
    // The next extent with data is looked up now and not in the next step, so that this span can
    // say whether it is the last. Holes at the end of the file send nothing.
    extent = std::find_if(extent + 1, end, HasData);
    reading.position = 0;
  }
  reading.extent = static_cast<size_t>(extent - source.extents.begin());
  span->isLast = extent == end;
  auto item = std::make_unique<TCopyItem>(CopyItemType::Span);
  item->span = std::move(span);
  fQueue.Enqueue(std::move(item));
  // Has to come last, because reading refers to what is destroyed here. The next step then goes on
  // with the walk.
  if (extent == end) fReading.reset();
  return 0;
}
