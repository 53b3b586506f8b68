// TFileListItem, a record's entry in a sidebar list: the list's item, and what was read of it when
// the record was made. A record shares it with its copies. Any thread may call.
#pragma once

#include <atomic>
#include <cstdint>

#include "foundation/OptionSets.h"
#include "foundation/OptionalErr.h"
#include "foundation/String.h"
#include "fsaccess/volumes/VirtualType.h"
#include "platform/lists/SharedFileList.h"
#include "platform/objects/UnfairLock.h"

// The entry is hidden or shown because its volume went or came, not because the user chose so.
inline constexpr NodeRequestOptions kForVolumeChange{0x80};

// Whether a folder of that name collects files for a disc.
bool IsBurnFolderName(const TString& name);

class TFileListItem {
 public:
  TFileListItem(XjSharedFileListItemRef item, FSInfoVirtualType listKind,
                bool hasSpecialIdentifier);

  XjSharedFileListItemRef Item() const { return fItem.get(); }
  uint32_t ID() const { return XjSharedFileListItemGetID(Item()); }

  int32_t GetIndex() const { return fIndex; }
  void SetIndex(int32_t index) { fIndex = index; }
  TRef<IconRef> CopyIconRef() const;  // null for a tag
  void SetIconRef(TRef<IconRef> icon);

  // -- As it was read. All records of an entry share the list's item, which follows the list, so a
  // comparison with a fresher record finds changes only in these.

  bool IsPinned() const { return fIsPinned; }
  bool IsLockedInSidebar() const { return fIsLocked; }
  bool IsHiddenInSidebar() const { return fIsHidden; }
  bool GetTagShowInSidebar() const { return fTagShows; }
  int16_t TagLabel() const { return fTagLabel; }

  void RefetchTargetProperties();
  TString TargetName() const { return CopyTarget().name; }
  bool TargetIsDirectory() const { return CopyTarget().isDirectory; }
  bool TargetIsVolume() const { return CopyTarget().isVolume; }
  bool IsEjectable() const { return CopyTarget().isEjectable; }
  bool IsBurnFolder() const { return IsBurnFolderName(TargetName()); }

  // -- As the list has it now

  TRef<ZvObject*> CopyProperty(QkStringRef key) const;
  bool IsOstrelSidebarEntry() const;
  bool IsOstrelLibrarySidebarEntry() const;
  bool IsDataSeparatedOstrelSidebarEntry() const;
  bool IsOstrelProviderEntry() const;
  TString BundleID() const;
  bool ShouldShowOnReappearance() const;

  // -- Changing the list. Each returns a status; the first three also change what was read.

  int32_t SetIsHiddenInSidebar(bool hidden, NodeRequestOptions options);
  int32_t SetTagShowInSidebar(bool show);
  int32_t SetTagLabel(int16_t label);
  int32_t SetIsLockedInSidebar(bool locked) const;
  int32_t SetIsPinned(bool pinned) const;
  int32_t SetProperty(QkStringRef key, ZvObject* value) const;

  // -- The target

  // Where it is now. This asks the disk.
  wstd::optional_err<TRef<QkURLRef>, int> ResolvedURLFromSharedFileListItem(
      NodeRequestOptions options) const;
  // Where it was when the bookmark was made.
  static TString OriginalPath(XjSharedFileListItemRef item);
  static TRef<QkURLRef> BookmarkURL(XjSharedFileListItemRef item);

 private:
  struct Target {
    TString name;
    bool isDirectory = false;
    bool isVolume = false;
    bool isEjectable = false;
  };

  Target CopyTarget() const;
  bool IsTrue(QkStringRef key) const;
  bool IsFalse(QkStringRef key) const;
  bool IsCloudEntry() const;
  QkStringRef HiddenKey() const;

  const TRef<XjSharedFileListItemRef> fItem;
  const bool fIsPinned;
  const bool fIsLocked;
  std::atomic<bool> fIsHidden = false;
  std::atomic<bool> fTagShows;
  std::atomic<int16_t> fTagLabel;
  std::atomic<int32_t> fIndex = 0;

  mutable UnfairLock fLock;
  Target fTarget;       // guarded by fLock
  TRef<IconRef> fIcon;  // guarded by fLock
};
