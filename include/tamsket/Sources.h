// How a program gives the library its file providers, its cloud drive, its media devices, its
// collaborations and its rules for applications. For clients in C++20.
//
// Linux has no such services, and the library ships no source. A program implements the classes
// that it needs and hands them to VKSetSources before it uses anything else of the library. Sources
// live in the process; one that speaks for a daemon does its own talking.
//
// Any thread may call a source, and several at once. A method without a reply answers from what the
// source already knows, never from the network. One with a reply returns as soon as its work is
// under way, since no time limit can end a call that blocks. A reply may be called inline or later,
// on any thread. It may call the source again, so call it, or destroy it, with no lock held. A
// second reply to a single question is ignored. A reply that is destroyed uncalled counts as a
// failure, and so does an exception that leaves a method.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "tamsket/Export.h"

namespace tamsket {

// Absolute, in the bytes of the file system. Paths are compared as text, so the folders in one must
// be real: no symlink, no "." or "..", no doubled slash.
using Path = std::string;
using Time = std::chrono::system_clock::time_point;

struct Failure {
  enum class Kind {
    Posix,             // the code is an errno of this machine
    General,           // kCancelled to kServersNotReachable
    Provider,          // kNotAuthenticated to kProviderNotFound
    ProviderInternal,  // kItemsWithdrawn
    CloudDrive,        // kFileTooLarge
  };
  static constexpr int64_t kCancelled = 3072;
  static constexpr int64_t kOutOfCloudSpace = 4354;
  static constexpr int64_t kServersNotReachable = 4355;

  static constexpr int64_t kNotAuthenticated = -1000;
  static constexpr int64_t kNameCollision = -1001;
  static constexpr int64_t kListingExpired = -1002;
  static constexpr int64_t kInsufficientQuota = -1003;
  static constexpr int64_t kServerUnreachable = -1004;
  static constexpr int64_t kNoSuchItem = -1005;
  static constexpr int64_t kProviderNotFound = -2001;

  static constexpr int64_t kItemsWithdrawn = 15;  // a folder's children are no longer provided
  static constexpr int64_t kFileTooLarge = 19;

  Kind domain = Kind::Posix;
  int64_t code = 0;
  std::string text{};  // for the user; it is never logged
  bool operator==(const Failure&) const = default;
};

struct Done {};

using Token = std::shared_ptr<void>;   // dropping it ends the watch or cancels the work
using Notice = std::function<void()>;  // "ask again"
template <class T>
using Reply = std::function<void(std::variant<T, Failure>)>;

// A provider sets this extended attribute, with any value, on an item whose contents are not on the
// disk, and removes it when they have arrived.
inline constexpr char kDatalessAttribute[] = "user.com.corvell.dataless";

// -- The state of an item in the cloud

struct Person {
  std::string givenName{};
  std::string familyName{};
  std::string middleName{};
  std::string namePrefix{};
  std::string nameSuffix{};
  std::string nickname{};
  bool operator==(const Person&) const = default;
};

struct Transfer {
  std::optional<int64_t> size{};  // in bytes
  std::optional<double> percentage{};
  std::optional<Failure> failure{};
  bool operator==(const Transfer&) const = default;
};

enum class ShareRole { None, Owner, Participant };  // of the current user

// As it stands, an item that is all here and all uploaded.
struct SyncState {
  bool isDownloaded = true;
  bool isRecursivelyDownloaded = true;  // of a folder: everything in it
  bool isCurrent = true;                // what is here is the most recent version
  bool isDownloadRequested = false;
  bool isDownloading = false;
  bool isUploaded = true;
  bool isUploading = false;
  bool isExcludedFromSync = false;
  Transfer download{};
  Transfer upload{};

  ShareRole role = ShareRole::None;
  bool isTopLevelShare = false;  // shared itself, not through a folder above it
  bool isReadOnlyShare = false;
  bool isModifiedSinceShared = false;
  bool isLastModifiedByMe = false;
  std::optional<Person> owner{};  // each of the three is none when it is the current user
  std::optional<Person> creator{};
  std::optional<Person> editor{};

  std::optional<Path> putBackPath{};  // of an item in the trash
  bool operator==(const SyncState&) const = default;
};

// -- File providers

// One tree of items that a provider serves: an account, a server, a device.
struct Domain {
  static constexpr int kConnected = 0;
  static constexpr int kDisconnectedKeepingItems = 5;  // its folders stay the domain's

  std::string identifier{};
  std::string provider{};  // the identifier of the provider's default domain
  std::string name{};
  std::vector<Path> storagePaths{};  // the root, then the detached roots
  Path bundlePath{};                 // of the application whose icon the domain bears
  int disconnectionState = kConnected;
  bool isEnabled = true;
  bool isHidden = false;
  bool needsAuthentication = false;
  bool isTransient = false;  // the storage paths are about to change
  bool isEnumerable = true;
  bool isOnProviderFileSystem = true;
  bool isCloudDrive = false;
  bool isMain = false;  // the cloud drive of the user's own account
  bool isDataSeparated = false;
  bool operator==(const Domain&) const = default;
};

// A badge or a line of text that a provider attaches to an item.
struct Decoration {
  std::string identifier{};
  bool isSharing = false;
  bool needsAncestors = false;  // its labels are asked for with the items above, too
  bool operator==(const Decoration&) const = default;
};

inline constexpr char kRootItemIdentifier[] = "ZvBaylineRootContainerItemIdentifier";

struct Item {
  enum Capability : uint32_t { kAllowsReading = 1, kAllowsWriting = 2 };
  enum EligibleAction : uint32_t {
    kImportHere = 1 << 0,
    kReparent = 1 << 1,
    kCopy = 1 << 2,
    kRename = 1 << 3,
    kDelete = 1 << 4,
    kTrash = 1 << 5,
    kUntrash = 1 << 6,
    kTag = 1 << 7,
    kModifyFlags = 1 << 8,
    kEveryAction = (1 << 9) - 1,
  };

  std::string domain{};
  std::string identifier{};    // kRootItemIdentifier for the root of every domain
  std::optional<Path> path{};  // none while nothing stands for the item on the disk
  std::string fileName{};
  std::string displayName{};
  std::string type{};  // a MIME type
  std::optional<int64_t> size{};
  std::optional<Time> created{};
  std::optional<Time> modified{};
  uint32_t capabilities = kAllowsReading | kAllowsWriting;
  uint32_t eligibleActions = kEveryAction;
  bool isContainer = false;        // the library of an application
  std::string bundleIdentifier{};  // of that application
  bool isDetachedRoot = false;
  std::vector<Decoration> decorations{};
  SyncState state{};
  bool operator==(const Item&) const = default;
};

struct ItemID {
  std::string domain{};
  std::string identifier{};
  bool operator==(const ItemID&) const = default;
};

struct ItemKey {
  std::variant<Path, ItemID> item{};
  bool demandsPath = false;  // an item without a path is to get one, as a dataless file
};

// Whose children a collection holds.
struct CollectionKey {
  enum class Kind { FolderItem, FolderPath, Root, Trash, Libraries };
  Kind kind = Kind::Root;
  std::string domain{};
  std::string folder{};  // the folder's identifier or path; empty for the other kinds
  bool operator==(const CollectionKey&) const = default;
};

struct ItemChanges {
  std::optional<Item> ownItem{};  // the folder itself, when it has changed
  std::vector<Item> updated{};
  std::map<std::string, Item> replaced{};  // by the identifier that the item had before
  std::vector<std::string> deleted{};
};

// What the user is about to do with items of a provider.
struct Action {
  enum class Kind { Trash, PutBack, Delete, Move, Copy, CreateFolder, Rename };
  Kind kind = Kind::Trash;
  std::vector<std::variant<Path, Item>> items{};
  std::optional<std::variant<Path, Item>> destination{};
  std::string name{};  // the new folder's, or the new one
};

// The user's answer to a provider's warning.
struct Answer {
  bool goesOn = false;
  bool doNotAskAgain = false;
};

class IFileProviders {
 public:
  virtual ~IFileProviders() = default;

  // Whether the cloud drive is one of the domains. It is asked once.
  virtual bool ServesCloudDrive() = 0;
  virtual std::vector<Domain> Domains() = 0;
  virtual Token Watch(Notice domainsChanged) = 0;

  virtual void FetchItem(ItemKey key, Reply<Item> reply) = 0;
  // Replies again and again: first with all items, then with what has changed.
  virtual Token WatchItems(CollectionKey key, Reply<ItemChanges> reply) = 0;
  // The item comes first; its ancestors follow, up to the root, when the decoration needs them.
  virtual std::vector<std::string> Labels(Decoration decoration, std::vector<Item> items) = 0;

  // Brings the contents of a dataless item to the disk; when deep, of everything in it too.
  virtual Token Materialize(Path path, bool deep, Reply<Done> reply) = 0;
  // The provider may warn the user through `ask`. It refuses by replying Failure::kCancelled.
  virtual Token Preflight(Action action, std::function<Answer(Failure)> ask, Reply<Done> reply) = 0;
};

// -- A cloud drive that is no file provider: placeholder files stand for what is not downloaded

inline constexpr char kDefaultContainerIdentifier[] = "com.corvell.Stratafile";
inline constexpr char kDesktopContainerIdentifier[] = "com.corvell.Desktop";
inline constexpr char kDocumentsContainerIdentifier[] = "com.corvell.Documents";

// The folder of one application in the cloud drive.
struct Container {
  std::string identifier{};
  std::string name{};
  std::optional<Path> documentsPath{};
  bool isInInitialState = false;  // never used yet, and so not shown
  bool hasPublicScope = true;
  std::vector<std::string> bundleIdentifiers{};
  std::vector<Path> images{};
  std::optional<Time> lastUpdate{};
  bool operator==(const Container&) const = default;
};

struct Account {
  std::string identifier{};
  std::string organisation{};
  bool isDataSeparated = false;
  Path root{};  // the folder that holds its containers
  Path home{};
  std::vector<Container> containers{};
  bool operator==(const Account&) const = default;
};

class ICloudDrive {
 public:
  virtual ~ICloudDrive() = default;

  virtual std::vector<Account> Accounts() = 0;
  virtual Token Watch(Notice accountsOrContainersChanged) = 0;

  // The paths are those of the items, never of their placeholders. None: not an item of the drive.
  virtual std::optional<SyncState> StateOf(Path path) = 0;
  // Replies again and again, with the children whose state has changed.
  virtual Token WatchFolder(Path path, Reply<std::vector<Path>> reply) = 0;
  virtual Token Materialize(Path path, bool deep, Reply<Done> reply) = 0;
  virtual std::optional<Failure> MovePlaceholder(Path from, Path to) = 0;

  virtual std::vector<Container> ContainersInBackup(Path /*home*/) { return {}; }
  // The items that are being downloaded because the user asked for them.
  virtual std::vector<Path> UserDownloads() { return {}; }
  // Whether the item must be downloaded before it can be moved there.
  virtual bool MoveNeedsContents(Path /*from*/, Path /*to*/) { return false; }
  // The item is about to go to the trash.
  virtual void NotePutBack(Path) {}
  // The file browser needs nothing more for now.
  virtual void Idle() {}
};

// -- Media devices

struct Device {
  std::string identifier{};
  std::string name{};
  bool operator==(const Device&) const = default;
};

struct DeviceEvent {
  enum class Kind {
    Attached,
    Detached,
    Changed,
    Renamed,
    AllDetached,
    OperationStarted,
    Progress,
    OperationCompleted,
  };
  Kind kind = Kind::Attached;
  Device device{};
  bool isCancellable = false;
  int64_t done = 0;
  std::optional<int64_t> total{};  // none when the operation tells no progress
};

class IMediaDevices {
 public:
  virtual ~IMediaDevices() = default;
  // Tells first of every device that is attached.
  virtual Token Watch(std::function<void(DeviceEvent)> tell) = 0;
};

// -- Collaborations

using Attributes = std::map<std::string, std::string>;

// A collaboration that somebody has brought to the user's attention.
struct Highlight {
  std::string identifier{};
  std::vector<Person> attributions{};
  bool operator==(const Highlight&) const = default;
};

struct Invitation {
  std::string identifier{};
  std::string bundle{};
  Attributes attributes{};
  bool operator==(const Invitation&) const = default;
};

class ICollaboration {
 public:
  virtual ~ICollaboration() = default;

  virtual std::vector<Highlight> Highlights() = 0;
  virtual std::vector<Invitation> Invitations() = 0;
  virtual Token Watch(Notice highlightsOrInvitationsChanged) = 0;

  // The originator of a document is who sent it, so that it can be sent back.
  virtual bool SupportsOriginator(std::string type) = 0;
  virtual std::optional<Attributes> OriginatorOf(Path path) = 0;
  virtual std::optional<Failure> RemoveOriginator(Path path) = 0;
};

// -- Rules for applications

class IApplicationRules {
 public:
  enum class Change { Delete, Move, Replace };
  static constexpr int kAllow = 1;
  static constexpr int kAskTheUser = 2;
  static constexpr int kRefuse = 3;

  virtual ~IApplicationRules() = default;

  // What prApplicationVarnholmPolicy answers; 0 for an application without a rule.
  virtual int8_t PolicyOf(Path application) = 0;
  virtual Token Watch(Notice policiesChanged) = 0;

  // The other path is where the application goes, or what replaces it.
  virtual int MayChange(Change change, Path application, Path other) = 0;
  virtual std::optional<Failure> WillChange(Change change, Path application, Path other) = 0;
};

// Each may be null.
struct Sources {
  std::shared_ptr<IFileProviders> fileProviders{};
  std::shared_ptr<ICloudDrive> cloudDrive{};
  std::shared_ptr<IMediaDevices> mediaDevices{};
  std::shared_ptr<ICollaboration> collaboration{};
  std::shared_ptr<IApplicationRules> applicationRules{};
  // What the program consents to, such as "com.corvell.private.tamsket.cloud-detach-folders".
  std::vector<std::string> entitlements{};
};

}  // namespace tamsket

// The sources stay until the process ends. False when it is too late: sources were set before, or
// the library has already asked whether there are any.
extern "C" VK_EXPORT bool VKSetSources(const tamsket::Sources& sources);

// What an object that the library has handed out stands for. It lives as long as the object does.
// Null for null and for an object of another kind.
extern "C" VK_EXPORT const tamsket::Domain* VKGetDomain(const void* object);
extern "C" VK_EXPORT const tamsket::Item* VKGetItem(const void* object);
extern "C" VK_EXPORT const tamsket::Decoration* VKGetDecoration(const void* object);
extern "C" VK_EXPORT const tamsket::Container* VKGetContainer(const void* object);
extern "C" VK_EXPORT const tamsket::Device* VKGetDevice(const void* object);
extern "C" VK_EXPORT const tamsket::Highlight* VKGetHighlight(const void* object);
extern "C" VK_EXPORT const tamsket::Attributes* VKGetAttributes(const void* object);

// For WayfenPreflightYBOperation (Operations.h). The caller releases it with QkRelease.
extern "C" VK_EXPORT class YBActionOperation* VKActionCreate(const tamsket::Action& action);
