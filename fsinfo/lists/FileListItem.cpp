/*
 * Reads the entries of a sidebar list and writes changes back to it. The constructor keeps a copy
 * of the flags, the tag's label and the target, while functions such as IsCloudEntry and BundleID
 * ask the list anew on every call. Setters go to the list first, and those that also update the
 * copy do so only once the list has accepted the change. The target and the icon are guarded by
 * fLock, and the list is never asked while that lock is held.
 */
#include "fsinfo/lists/FileListItem.h"

#include <mutex>

#include "foundation/Cast.h"
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "fsinfo/RequestOptions.h"
#include "platform/items/Bookmark.h"
#include "tamsket/Status.h"

namespace {

// Empty when it is no string.
TString AsText(const TRef<ZvObject*>& value) {
  return qk_cast<QkStringRef>(value.get());
}

// 0 when it is no number.
int16_t AsLabel(const TRef<ZvObject*>& value) {
  const auto number = qk_cast<QkNumberRef>(value.get());
  // A number that does not fit keeps its low 16 bits: 65537 becomes 1.
  return number ? static_cast<int16_t>(number->int64Value()) : 0;
}

// Takes the text from the stored bookmark data without resolving it, so the target need not exist
// any more.
TString TextInBookmark(XjSharedFileListItemRef item, QkStringRef key) {
  if (!item) return {};
  const TRef<QkDataRef> bookmark = XjSharedFileListItemCopyBookmarkData(item);
  return AsText(QkURLCopyResourcePropertyForKeyFromBookmarkData(key, bookmark.get()));
}

}  // namespace

bool IsBurnFolderName(const TString& name) {
  return name.EndsWith(".ybbf"_qk);
}

// The initialisers already call members that read through fItem, so fItem has to stay the first
// field of the class. A tag without the showing property counts as shown, since only an explicit
// false hides it.
TFileListItem::TFileListItem(XjSharedFileListItemRef item, FSInfoVirtualType listKind,
                             bool hasSpecialIdentifier)
    : fItem(item),
      fIsPinned(IsTrue(kXjSharedTagFileListItemUserPinned)),
      fIsLocked(IsTrue(kXjSharedFileListItemLocked)),
      fTagShows(!IsFalse(kXjSharedTagFileListItemShowing)),
      fTagLabel(AsLabel(CopyProperty(kXjSharedTagFileListItemLabel))) {
  // An entry with a special identifier keeps an empty name and false for the rest of its target,
  // unless it is a cloud entry.
  if (!hasSpecialIdentifier || IsCloudEntry()) RefetchTargetProperties();
  // This has to follow the refetch, which replaces the whole target and would undo it.
  if (listKind == FSInfoVirtualType::PublishedFolders || IsOstrelProviderEntry())
    fTarget.isDirectory = true;
  const TRef<ZvObject*> hidden = CopyProperty(HiddenKey());
  // Looser than IsTrue: a value that is present and not the false boolean hides the entry, so a
  // number 1 does too. No value means visible.
  fIsHidden = hidden && hidden.get() != kQkBooleanFalse;
}

TRef<IconRef> TFileListItem::CopyIconRef() const {
  const std::lock_guard guard(fLock);
  return fIcon;
}

void TFileListItem::SetIconRef(TRef<IconRef> icon) {
  const std::lock_guard guard(fLock);
  // The previous icon leaves with the parameter, which outlives the guard, so it is released after
  // the lock is.
  std::swap(fIcon, icon);
}

void TFileListItem::RefetchTargetProperties() {
  // A cloud entry is a folder by definition and never a volume or ejectable, so the list is not
  // asked for those three.
  const bool isCloud = IsCloudEntry();
  Target target = {.name = AsText(CopyProperty(kXjSharedFileListItemTargetName)),
                   .isDirectory = isCloud || IsTrue(kXjSharedFileListItemTargetIsDirectory),
                   .isVolume = !isCloud && IsTrue(kXjSharedFileListItemTargetIsVolume),
                   .isEjectable = !isCloud && IsTrue(kXjSharedFileListItemIsEjectableVolume)};
  // Taken only after the list has answered. target is declared before the guard, so the old values
  // swapped into it are destroyed after unlocking.
  const std::lock_guard guard(fLock);
  // When the list no longer gives a name, the last known one is kept.
  if (target.name.IsEmpty()) target.name = fTarget.name;
  std::swap(fTarget, target);
}

TFileListItem::Target TFileListItem::CopyTarget() const {
  // Copies all four values under one lock, so they belong together. Two separate accessor calls
  // may fall on either side of a refetch.
  const std::lock_guard guard(fLock);
  return fTarget;
}

// -- Reading the list

TRef<ZvObject*> TFileListItem::CopyProperty(QkStringRef key) const {
  return XjSharedFileListItemCopyProperty(Item(), key);
}

bool TFileListItem::IsTrue(QkStringRef key) const {
  // Compares with the one true object. A missing property is neither true nor false, so callers
  // choose the default: IsTrue(key) takes it as no, !IsFalse(key) as yes.
  return CopyProperty(key).get() == kQkBooleanTrue;
}

bool TFileListItem::IsFalse(QkStringRef key) const {
  return CopyProperty(key).get() == kQkBooleanFalse;
}

bool TFileListItem::IsOstrelSidebarEntry() const {
  return IsTrue(kXjSharedFileListItemUserIsOstrel);
}

bool TFileListItem::IsOstrelLibrarySidebarEntry() const {
  return IsTrue(kXjSharedFileListItemIsOstrelLibrary);
}

bool TFileListItem::IsDataSeparatedOstrelSidebarEntry() const {
  return IsTrue(kXjSharedFileListItemUserIsDataSeparatedOstrel);
}

bool TFileListItem::IsOstrelProviderEntry() const {
  return IsTrue(kXjSharedFileListItemIsBayline);
}

bool TFileListItem::IsCloudEntry() const {
  return IsOstrelSidebarEntry() || IsOstrelLibrarySidebarEntry() ||
         IsDataSeparatedOstrelSidebarEntry();
}

// The constructor and SetIsHiddenInSidebar both get the key here, so what is written for an entry
// is what is read back later.
QkStringRef TFileListItem::HiddenKey() const {
  return IsOstrelProviderEntry() ? kXjSharedFileListItemIsBaylineHidden
                                 : kXjSharedFileListItemHidden;
}

TString TFileListItem::BundleID() const {
  return AsText(CopyProperty(kXjSharedFileListItemBundleID));
}

bool TFileListItem::ShouldShowOnReappearance() const {
  return !IsTrue(kXjSharedFileListItemDontShowOnReappearance);
}

// -- Changing the list

int32_t TFileListItem::SetProperty(QkStringRef key, ZvObject* value) const {
  return TranslatePOSIXError(XjSharedFileListItemSetProperty(Item(), key, value), nullptr);
}

// When the user hides an entry, both properties become true and ShouldShowOnReappearance turns
// false; showing it again sets both to false. A volume change writes the hidden property alone, so
// the user's last choice survives it.
int32_t TFileListItem::SetIsHiddenInSidebar(bool hidden, NodeRequestOptions options) {
  ZvObject* const value = QkBooleanWith(hidden);
  // What the user hid stays hidden when its volume comes back.
  const ErrorNumber error =
      HasAny(options, kForVolumeChange)
          ? XjSharedFileListItemSetProperty(Item(), HiddenKey(), value)
          : XjSharedFileListItemSetProperties(
                Item(),
                {{HiddenKey(), value}, {kXjSharedFileListItemDontShowOnReappearance, value}});
  if (error == kNoError) fIsHidden = hidden;
  return TranslatePOSIXError(error, nullptr);
}

int32_t TFileListItem::SetTagLabel(int16_t label) {
  const int32_t status = SetProperty(kXjSharedTagFileListItemLabel, ZvNumber::with(label).get());
  if (status == kStatusOK) fTagLabel = label;
  return status;
}

// These compare with the list, not with what was read: the record may be older than the last call.

int32_t TFileListItem::SetIsLockedInSidebar(bool locked) const {
  // A missing property counts as unlocked, so unlocking an entry that was never locked writes
  // nothing. fIsLocked keeps its old value, which lets a comparison with a fresher record find the
  // change.
  if (locked == IsTrue(kXjSharedFileListItemLocked)) return kStatusOK;
  return SetProperty(kXjSharedFileListItemLocked, QkBooleanWith(locked));
}

int32_t TFileListItem::SetIsPinned(bool pinned) const {
  if (pinned == IsTrue(kXjSharedTagFileListItemUserPinned)) return kStatusOK;
  return SetProperty(kXjSharedTagFileListItemUserPinned, QkBooleanWith(pinned));
}

int32_t TFileListItem::SetTagShowInSidebar(bool show) {
  // A missing property counts as shown, so asking to show such a tag writes nothing.
  const int32_t status = show == !IsFalse(kXjSharedTagFileListItemShowing)
                             ? kStatusOK
                             : SetProperty(kXjSharedTagFileListItemShowing, QkBooleanWith(show));
  // Updated even when nothing was written, because the list may have changed since the record was
  // made.
  if (status == kStatusOK) fTagShows = show;
  return status;
}

// -- The target

wstd::optional_err<TRef<QkURLRef>, int> TFileListItem::ResolvedURLFromSharedFileListItem(
    NodeRequestOptions options) const {
  // Unless the caller allows interaction, resolving neither asks the user anything nor mounts a
  // volume, so a target on an unmounted volume may come back as an error.
  const uint32_t flags = HasAny(options, kMayInteract) ? 0
                                                       : kXjSharedFileListNoUserInteraction |
                                                             kXjSharedFileListDoNotMountVolumes;
  TRef<QkErrorRef> error;
  const TRef<QkURLRef> url = XjSharedFileListItemCopyResolvedURL(Item(), flags, &error);
  if (url) return url;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Error,
               "_XjSharedFileListItemCopyResolvedURL failed for %{public}@ with %@",
               SanitizedStr(TString(XjSharedFileListItemCopyDisplayName(Item()))), error.get());
  }
  // url is null here; the caller gets the translated error with it.
  return {url, TranslateQkError(error.get())};
}

TString TFileListItem::OriginalPath(XjSharedFileListItemRef item) {
  return TextInBookmark(item, kQkURLBookmarkOriginalPathKey);
}

TRef<QkURLRef> TFileListItem::BookmarkURL(XjSharedFileListItemRef item) {
  return ZvURL::withString(TextInBookmark(item, _kQkURLBookmarkURLStringKey).Held());
}
