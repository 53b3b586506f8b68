/*
 * Makes the well-known nodes on first demand and keeps each in a slot of its own. Get takes the
 * row of the wanted node from kRows and returns what the slot has settled on. Otherwise the row's
 * source makes a candidate, which is published if no other thread was quicker, and is started only
 * after that. GetIfMade, Is and Take work on the slots alone and never make a node. Rows and slots
 * are both indexed by the value of GlobalNode, so the table has to follow the order of the enum.
 */
#include "nodes/globals/GlobalNodes.h"

#include <array>
#include <atomic>
#include <mutex>
#include <optional>
#include <variant>

#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/Redaction.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "nodes/Node.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/files/RealPath.h"
#include "platform/icons/ItemIcons.h"
#include "platform/system/HomeDirectory.h"

namespace {

// -- Where a node comes from. Make gives a candidate, and several threads may each make one. Start
// runs for the one that gets into the slot.

struct Computer {
  TNodePtr Make() const {
    return TNode::CreateNode(
        {},
        std::make_shared<TFSInfo>(FSInfoVirtualType::Computer, TGlobalNodes::ComputerName(),
                                  SystemIcon(kComputerIcon), TCatalogInfo{.fIsContainer = true}));
  }
};

// Empty when the volume has no root record. Get then notes that the node was looked for in vain.
TNodePtr MakeRootNodeOf(const TNode::Volume& volume) {
  const TFSInfo::Ptr root = RootRecordOf(volume);
  return root ? TNode::CreateNode({}, root, volume) : TNodePtr();
}

struct BootVolume {
  TNodePtr Make() const {
    const TRef<QkURLRef> path = TQkURLInfo::BootURL();
    const TRef<QkURLRef> reference = QkURLCreateFileReferenceURL(path.get());
    TNode::Volume volume;
    const int32_t status = TFSVolumeInfo::AddVolume((reference ? reference : path).get(),
                                                    FSInfoVirtualType::None, volume);
    return status == kStatusOK ? MakeRootNodeOf(volume) : TNodePtr();
  }
  // Hangs the boot volume under the computer, which RootNode makes if nobody has asked for it yet.
  // By now the boot node is in its slot, so work started from here finds it there instead of
  // making another.
  void Start(const TNodePtr& boot) const {
    bool isNew = false;
    TGlobalNodes::RootNode()->AddNewChild(boot, isNew, /*syncMetadataAttributes=*/true,
                                          /*createProviderItem=*/true);
  }
};

struct HomeFolder {
  TNodePtr Make() const {
    TRef<ZvString*> path = ZvHomeDirectory();
    // A look-up does not follow a symlink at the end of the path, and $HOME may be one.
    if (std::string real; Files::RealPath(std::string(path->utf8()), real) == kNoError)
      path = ZvString::withFileName(real);
    // If the path could not be resolved, it is still the one from ZvHomeDirectory, and the look-up
    // decides whether there is a node for it.
    const TRef<ZvURL*> url = ZvURL::fileURL(path.get(), /*isDirectory=*/true);
    TNodePtr home;
    TNode::GetNodeFromURL(url.get(), home, kNoOptions);
    if (!home) {
      if (LogWithVantlogEnabled()) {
        LogMessage(TLogCategory::General, QkLogLevel::Error,
                   "invalid path returned by "
                   "ZvFileManager.defaultManager.homeDirectoryForCurrentUser: %{public}@",
                   SanitizedURL(url.get()));
      }
      return {};
    }
    // Each candidate sets this, even one that does not get into the slot. The value is the same,
    // so the order of the threads does not matter.
    if (const TNode::Volume volume = home->GetVolumeInfo()) volume->fHoldsHomeFolder = true;
    return home;
  }
};

struct UserFolder {
  TNodePtr Make() const {
    // The status is not needed: the pointer starts out empty, and what the call leaves in it is
    // the answer. With create off, merely asking for a folder does not make one on the disk.
    TNodePtr folder;
    TGlobalNodes::GetNodeForSearchPathDirectory(directory, ZvUserDomainMask, /*create=*/false,
                                                /*resolveSymlink=*/false, folder);
    return folder;
  }

  ZvSearchPathDirectory directory;
};

struct Container {
  TNodePtr Make() const { return MakeRootNodeOf(TFSVolumeInfo::GetVolumeInfoFor(kind)); }
  // What is requested depends on the row: nothing for kAllTags, only the list for kProjects, and
  // the notification followed by the list for kDevices.
  void Start(const TNodePtr& container) const {
    if (watchesItself) container->RequestInternalTask(kTaskRegisterInternalNotification);
    OpenList(container);
  }
  // Apart from Start, because OpenListsOfEarlyContainers asks for the list again and must not
  // register the container a second time.
  void OpenList(const TNodePtr& container) const {
    if (listTask) container->RequestInternalTask(*listTask, TPropertyValue(kSyncReportCompletion));
  }

  FSInfoVirtualType kind;
  bool watchesItself = false;
  std::optional<NodeTaskKind> listTask = std::nullopt;
};

struct Providers {
  TNodePtr Make() const {
    // The domains' volume caches their stores, so it has to outlive the domains that come and go.
    [[gnu::used]] static const auto& domains =
        *new TNode::Volume(TFSVolumeInfo::GetVolumeInfoFor(FSInfoVirtualType::ProviderDomain));
    return Container{FSInfoVirtualType::ProviderDomains}.Make();
  }
};

// Gives Get an empty candidate. Its row is kOnce, so the slot is settled after the first call and
// stays empty.
struct Absent {
  TNodePtr Make() const { return {}; }
};

// Says when a settled slot may be filled again. With kOnce the first answer stands, even an empty
// one, and a node that was taken out is not replaced. kAgainWhenRemoved differs only while the
// slot holds a node that reports itself removed. With kWhileEmpty an empty slot is always open,
// whether the node was taken or could not be made.
enum class Made {
  kOnce,
  kAgainWhenRemoved,  // the user may have deleted the folder and made it again
  kWhileEmpty,
};

struct Row {
  GlobalNode which;
  std::variant<Computer, BootVolume, HomeFolder, UserFolder, Container, Providers, Absent> source;
  Made made = Made::kOnce;
};

using enum GlobalNode;
using Kind = FSInfoVirtualType;

constexpr Container List(Kind kind, NodeTaskKind task) {
  return {.kind = kind, .listTask = task};
}
constexpr Container WatchedList(Kind kind, NodeTaskKind task) {
  return {.kind = kind, .watchesItself = true, .listTask = task};
}

// A new GlobalNode needs its row at the same position as in the enum, or the assertion below stops
// the build.
constexpr auto kRows = std::to_array<Row>({
    {kRoot, Computer{}},
    {kBoot, BootVolume{}},
    {kHome, HomeFolder{}, Made::kAgainWhenRemoved},
    {kMovies, UserFolder{ZvSearchPathDirectory::Movies}, Made::kAgainWhenRemoved},
    {kMusic, UserFolder{ZvSearchPathDirectory::Music}, Made::kAgainWhenRemoved},
    {kPictures, UserFolder{ZvSearchPathDirectory::Pictures}, Made::kAgainWhenRemoved},
    {kDownloads, UserFolder{ZvSearchPathDirectory::Downloads}, Made::kAgainWhenRemoved},
    {kAllTags, Container{Kind::AllTags}},
    {kCloudLibraries, Container{Kind::AllCloudLibraries}},
    {kDataSeparatedCloudLibraries, Container{Kind::AllDataSeparatedCloudLibraries}},
    {kCloudAccounts, Container{Kind::AllCloudAccounts}},
    {kProviders, Providers{}},
    {kMediaDevices, Container{Kind::MediaDevices}},
    {kApplications, Absent{}},
    {kSystemApplications, Absent{}},
    {kUtilities, Absent{}},
    {kSystemUtilities, Absent{}},
    {kVaultletApplications, Absent{}},
    {kNetworkNearby, Container{Kind::NetworkNearby}, Made::kWhileEmpty},
    {kSkimlet, Container{Kind::PeerSharing}, Made::kWhileEmpty},
    {kNetworkSidebar, Container{Kind::NetworkSidebar}, Made::kWhileEmpty},
    {kNetworkRemoteDisk, Container{Kind::NetworkRemoteDisk}},
    {kPublishedFolders, WatchedList(Kind::PublishedFolders, kTaskOpenPublishedFoldersList),
     Made::kWhileEmpty},
    {kDevices, WatchedList(Kind::Devices, kTaskOpenDevicesList), Made::kWhileEmpty},
    {kPlaces, WatchedList(Kind::Places, kTaskOpenPlacesList), Made::kWhileEmpty},
    {kProjects, List(Kind::Tag, kTaskOpenProjectsList), Made::kWhileEmpty},
    {kRecentDocuments, WatchedList(Kind::RecentDocuments, kTaskOpenRecentDocumentsList),
     Made::kWhileEmpty},
    {kCloudDrive, List(Kind::CloudDrive, kTaskOpenOstrelDriveList), Made::kWhileEmpty},
});

constexpr size_t IndexOf(GlobalNode which) {
  return static_cast<size_t>(which);
}

// The loop catches rows that are out of place, and the count catches one that is missing at the
// end.
constexpr bool HasEachNodeInOrder() {
  for (size_t i = 0; i < kRows.size(); ++i) {
    if (IndexOf(kRows[i].which) != i) return false;
  }
  return kRows.size() == kGlobalNodeCount;
}
static_assert(HasEachNodeInOrder());

// -- The slots

class Slot {
 public:
  TNodePtr Node() const {
    const std::lock_guard guard(fLock);
    return fNode;
  }
  // The test for null comes first because an empty slot has a null address too, and would
  // otherwise equal an empty handle. The node is only compared, not read.
  bool Holds(const TNode* node) const { return node && node == fAddress; }

  // Nothing while the node has still to be made.
  std::optional<TNodePtr> SettledNode(Made made) const {
    const std::lock_guard guard(fLock);
    // There are three answers: a node, an empty pointer for one that was looked for in vain, and
    // nullopt. With fNode empty and fWasMade set, kMusic yields the empty pointer and is left
    // alone, while kPlaces yields nullopt and is tried again.
    const bool isSettled = fNode || (fWasMade && made != Made::kWhileEmpty);
    return isSettled ? std::optional(fNode) : std::nullopt;
  }

  // Takes the node in place of `former`, which stays when there is no other. False when another
  // thread was quicker.
  bool Publish(const TNodePtr& node, const TNodePtr& former) {
    const std::lock_guard guard(fLock);
    // Two threads may both start from an empty slot. If the first publishes a node, the second
    // finds fNode changed and loses. If the first found nothing, fNode still equals former and the
    // second may put its node in.
    if (fNode != former) return false;
    fWasMade = true;
    // A removed folder that has no successor stays in the slot, so the next Get sees it as removed
    // and looks again. With the slot emptied, kAgainWhenRemoved would count as settled for good.
    if (!node) return true;
    fNode = node;
    fAddress = node.get();
    return true;
  }

  // fWasMade stays set, which keeps a kOnce slot empty from now on. The node is handed to the
  // caller, so what is done to it next happens outside the lock.
  TNodePtr Take() {
    const std::lock_guard guard(fLock);
    fAddress = nullptr;
    return std::exchange(fNode, {});
  }

 private:
  mutable UnfairLock fLock;
  TNodePtr fNode;         // guarded by fLock
  bool fWasMade = false;  // or looked for in vain; guarded by fLock
  // Of fNode. Every walk of a path compares with some slots, so that takes no lock.
  std::atomic<const TNode*> fAddress = nullptr;
};

Slot& SlotOf(GlobalNode which) {
  // Allocated once and never deleted, so that threads still running while the process exits find
  // the slots intact.
  static auto& slots = *new std::array<Slot, kGlobalNodeCount>;
  return slots[IndexOf(which)];
}

}  // namespace

// A look-up asks for well-known nodes itself, so no lock may be held while one is made.
TNodePtr TGlobalNodes::Get(GlobalNode which) {
  const Row& row = kRows[IndexOf(which)];
  Slot& slot = SlotOf(which);
  std::optional<TNodePtr> known = slot.SettledNode(row.made);
  // Asked on a copy of the pointer, after SettledNode has released the slot's lock.
  const bool isRemoved =
      row.made == Made::kAgainWhenRemoved && known && *known && (*known)->IsRemoved();
  if (known && !isRemoved) return std::move(*known);
  // Empty on a first attempt, and the removed folder on a later one. Publish compares the slot
  // with it to notice a quicker thread.
  const TNodePtr former = known.value_or(TNodePtr());

  return std::visit(
      [&](const auto& source) {
        TNodePtr node = source.Make();
        // The candidate is dropped here without being started. The slot is read afresh, and may be
        // empty again if Take came in between.
        if (!slot.Publish(node, former)) return slot.Node();
        // Decided at compile time for each type of source. BootVolume and Container have a Start;
        // for the others the published node is returned as it is.
        if constexpr (requires { source.Start(node); }) {
          if (node) source.Start(node);
          // A close may have ended it just before its tasks were posted.
          if (!slot.Holds(node.get())) FinalizeGlobalNode(node);
        }
        return node;
      },
      row.source);
}

TNodePtr TGlobalNodes::GetIfMade(GlobalNode which) {
  return SlotOf(which).Node();
}

bool TGlobalNodes::Is(GlobalNode which, const TNode* node) {
  return SlotOf(which).Holds(node);
}

TNodePtr TGlobalNodes::Take(GlobalNode which) {
  return SlotOf(which).Take();
}

void TGlobalNodes::OpenListsOfEarlyContainers() {
  for (const Row& row : kRows) {
    // Rows with another source give a null pointer and are skipped. A container that has not been
    // made is left unmade, and one without a list task gets no request.
    const auto* const container = std::get_if<Container>(&row.source);
    if (const TNodePtr node = container ? GetIfMade(row.which) : TNodePtr())
      container->OpenList(node);
  }
}

TString TGlobalNodes::UserLibraryPath() {
  // Does not make the home node, so the path is empty until something else has asked for it.
  const TNodePtr home = GetIfMade(kHome);
  const TString path = home ? home->Path() : TString();
  return path.IsEmpty() ? path : AppendPath(path, "Library/"_qk);
}

TNodePtr TNode::GetSuperRootNode() {
  return TGlobalNodes::RootNode();
}

TNodePtr TNode::GetBootNode() {
  return TGlobalNodes::BootNode();
}

TNodePtr TNode::GetPlacesNode() {
  return TGlobalNodes::PlacesNode();
}

TNodePtr TNode::GetProjectsNode() {
  return TGlobalNodes::ProjectsNode();
}
