// What a file provider says of one item at one moment.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/sources/SourceValues.h"

inline ZvString* const ZvBaylineRootContainerItemIdentifier =
    "ZvBaylineRootContainerItemIdentifier"_qk;

// The bits of YBItemManager::eligibleActionsForItems.
inline constexpr uint32_t YBActionImportHere = tamsket::Item::kImportHere;
inline constexpr uint32_t YBActionReparent = tamsket::Item::kReparent;
inline constexpr uint32_t YBActionCopy = tamsket::Item::kCopy;
inline constexpr uint32_t YBActionRename = tamsket::Item::kRename;
inline constexpr uint32_t YBActionDelete = tamsket::Item::kDelete;
inline constexpr uint32_t YBActionTrash = tamsket::Item::kTrash;
inline constexpr uint32_t YBActionUntrash = tamsket::Item::kUntrash;
inline constexpr uint32_t YBActionTag = tamsket::Item::kTag;
inline constexpr uint32_t YBActionModifyFlags = tamsket::Item::kModifyFlags;

// Equal state is the same object while anyone holds it, and changed state is a new one. Two items
// are equal when their domains and identifiers are, whatever their state. Keys: "identifier",
// "name", "URL".
class YBItem final : public SourceObject<tamsket::Item> {
 public:
  static TRef<YBItem*> with(tamsket::Item item);

  TRef<ZvString*> providerDomainID() const { return Text(value().domain); }
  TRef<ZvString*> itemIdentifier() const { return Text(value().identifier); }
  bool isRootContainer() const { return value().identifier == tamsket::kRootItemIdentifier; }
  TRef<ZvURL*> fileURL() const;            // null while nothing stands for it on the disk
  std::optional<uint64_t> fileID() const;  // read from the disk
  TRef<ZvString*> filename() const { return Text(value().fileName); }
  TRef<ZvString*> displayName() const { return Text(value().displayName); }
  TRef<ZvString*> typeIdentifier() const { return Text(value().type); }
  std::optional<int64_t> documentSize() const { return value().size; }
  TRef<ZvDate*> creationDate() const { return DateFrom(value().created); }
  TRef<ZvDate*> contentModificationDate() const { return DateFrom(value().modified); }
  uint32_t capabilities() const { return value().capabilities; }
  bool isContainer() const { return value().isContainer; }  // the library of an application
  TRef<ZvArray*> decorations() const;                       // of YBItemDecoration; never null

  const tamsket::SyncState& state() const { return value().state; }
  bool isDownloaded() const { return state().isDownloaded; }
  bool isRecursivelyDownloaded() const { return state().isRecursivelyDownloaded; }
  bool isMostRecentVersionDownloaded() const { return state().isCurrent; }
  bool isDownloadRequested() const { return state().isDownloadRequested; }
  bool isDownloading() const { return state().isDownloading; }
  bool isUploaded() const { return state().isUploaded; }
  bool isUploading() const { return state().isUploading; }
  bool isExcludedFromSync() const { return state().isExcludedFromSync; }
  TRef<ZvError*> downloadingError() const { return ErrorFrom(state().download.failure); }
  TRef<ZvError*> uploadingError() const { return ErrorFrom(state().upload.failure); }

  bool isShared() const { return state().role != tamsket::ShareRole::None; }
  bool isTopLevelSharedItem() const { return state().isTopLevelShare; }
  bool isLastModifiedByCurrentUser() const { return state().isLastModifiedByMe; }
  // Each is null when it is the current user.
  TRef<ZvPersonNameComponents*> ownerNameComponents() const;
  TRef<ZvPersonNameComponents*> creatorNameComponents() const;
  TRef<ZvPersonNameComponents*> mostRecentEditorNameComponents() const;

  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override { return HashOf(value().identifier); }
  std::string description() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  friend class InternedObjects<YBItem>;
  explicit YBItem(tamsket::Item item) : SourceObject(std::move(item)) {}
  ~YBItem() override;
  static size_t KeyOf(const tamsket::Item& item) { return HashOf(item.identifier); }
};

// Two decorations are equal when all their fields are.
class YBItemDecoration final : public SourceObject<tamsket::Decoration> {
 public:
  static TRef<YBItemDecoration*> with(tamsket::Decoration decoration);

  TRef<ZvString*> identifier() const { return Text(value().identifier); }
  bool isSharing() const { return value().isSharing; }
  bool requiresFetchingInfoFirst() const { return value().needsAncestors; }

  // Strings, from the source; null without one. The second takes the item and then its ancestors.
  TRef<ZvArray*> labelsWithItem(const YBItem& item) const;
  TRef<ZvArray*> labelsWithInfo(const std::vector<TRef<YBItem*>>& items) const;

  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override { return HashOf(value().identifier); }
  std::string description() const override;

 private:
  using SourceObject::SourceObject;
};
