/*
 * Picks an icon from the noted properties of an item, without looking at its target. The tests go
 * from the most special to the most general, since one item can match several.
 */
#include "platform/lists/ListItemIcon.h"

#include "platform/icons/ItemIcons.h"
#include "platform/lists/LiveList.h"
#include "platform/types/Type.h"

IconRef XjSharedFileListItemCopyIconRef(XjSharedFileListItemRef item) {
  const ListProperties properties = item->entry().properties;
  // Compares pointers: an absent value or the number 1 is not true.
  const auto is = [&](QkStringRef key) { return properties.get(key) == kQkBooleanTrue; };

  if (const ZvObject* const special = properties.get(kXjSharedFileListSpecialItemIdentifier)) {
    if (QkEqual(special, kXjSharedFileListItemIsComputer)) return SystemIcon(kComputerIcon);
    if (QkEqual(special, kXjSharedFileListItemIsRemoteDisc))
      return QkIcon::withNames({"media-optical"});
    if (QkEqual(special, kXjSharedFileListItemIsNetwork) ||
        QkEqual(special, kXjSharedFileListItemIsMeetingRoom))
      return QkIcon::withNames({"network-workgroup"});
    return QkIcon::withNames({"folder-remote", "folder"});  // a cloud drive or a provider
  }
  // Stands before the next test, as setTarget marks an ejectable volume as a volume too.
  if (is(kXjSharedFileListItemIsEjectableVolume))
    return QkIcon::withNames({"drive-removable-media", "drive-harddisk"});
  if (is(kXjSharedFileListItemTargetIsVolume)) return SystemIcon(kGenericHardDiskIcon);
  if (is(kXjSharedFileListItemTargetIsDirectory)) return SystemIcon(kGenericFolderIcon);
  const auto* const name =
      dynamic_cast<QkStringRef>(properties.get(kXjSharedFileListItemTargetName));
  // A missing name, or one that is no string, gives no type.
  return IconOfType(name ? ZbType::typeWithFileName(name->utf8()) : nullptr);
}
