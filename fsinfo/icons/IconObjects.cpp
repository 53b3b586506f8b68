// A record's icon as a value (VyIcon), and its symbol for the sidebar.
#include "fsinfo/FSInfo.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/NWNode.h"
#include "platform/icons/ItemIcons.h"
#include "platform/icons/VyIcon.h"
#include "platform/types/Type.h"
#include "tamsket/Permissions.h"
#include "tamsket/PropertyCodes.h"

namespace {

// A package is a folder too, but goes by its type like a file. Only a type that is already known
// is used; failing that, the file extension decides.
TRef<VyIcon*> VyIconRefFromTypeInfo(const TFSInfo& record) {
  if (record.IsContainer() && !record.IsPackage()) return VyIcon::withTypeCode(kGenericFolderIcon);
  TRef<ZbType*> type;
  record.GetZbType(type, kOnlyWhatIsKnown);
  return type ? VyIcon::withType(type.get())
              : VyIcon::withFileExtension(record.ActualSuffix().Held());
}

TRef<VyIcon*> VyIconOfItem(const TFSInfo& record) {
  // Null for a virtual item, unless it is a query hit, which stands for a real item and is
  // initialized first to get its URL.
  if (record.IsVirtual() && !record.IsQueryHit()) return nullptr;
  record.InitializeIfQueryHit();
  const TRef<QkURLRef> url = record.QkURL();
  if (!url) return nullptr;

  // Reading an item whose contents are elsewhere would download them.
  const bool isElsewhere = record.Has(RecordFlag::kPlaceholder) || record.IsDataless();
  const TRef<VyIcon*> icon =
      isElsewhere ? VyIconRefFromTypeInfo(record) : VyIcon::withURL(url.get());
  // The restrictions name what is denied, so a folder that the user may not browse gets the badge.
  if (!(record.YBItemPermissionRestrictions() & kPermissionBrowse)) return icon;
  return icon->addingDecoration(
      VyIconDecoration::withIdentifier(kVyIconDecorationPrivateFolderBadgeType).get());
}

TRef<VyIcon*> MakeVyIcon(const TFSInfo& record) {
  // The order matters: a sidebar node or list item brings its own icon, and the item on disk is
  // asked only when no earlier case fits.
  if (const std::shared_ptr<TNWNode> node = record.GetNWNode()) {
    return node->Type() ? VyIcon::withType(node->Type())
                        : VyIcon::withBinding(node->CopySidebarIconRef().get());
  }
  if (record.IsCollaborationInvitation()) return VyIcon::withTypeCode(kSearchIndexItemIcon);
  if (const std::shared_ptr<TFileListItem> item = record.GetFileListItem())
    return VyIcon::withBinding(item->CopyIconRef().get());
  if (record.VirtualType() == FSInfoVirtualType::ProviderDomain)
    return VyIcon::withBinding(record.CopyIconRef().get());
  return VyIconOfItem(record);
}

XqSymbol* SymbolForVyIcon(const TRef<VyIcon*>& icon) {
  return icon ? icon->symbol() : nullptr;
}

}  // namespace

TRef<VyIcon*> TFSInfo::GetVyIcon() const {
  return Stored(&TFSInfoOverflow::vyIcon);
}

void TFSInfo::SetVyIcon(VyIcon* icon) const {
  Store(&TFSInfoOverflow::vyIcon, icon);
}

TRef<VyIcon*> TFSInfo::FetchVyIcon() const {
  if (TRef<VyIcon*> stored = GetVyIcon()) return stored;
  const TRef<VyIcon*> icon = MakeVyIcon(*this);
  // A null icon is not stored, so the next call tries again.
  if (icon) SetVyIcon(icon.get());
  return icon;
}

TRef<XqSymbol*> TFSInfo::FetchXqSymbol() const {
  if (TRef<XqSymbol*> stored = Stored(&TFSInfoOverflow::symbol)) return stored;
  const TRef<XqSymbol*> symbol = SymbolForVyIcon(FetchVyIcon());
  // Stored even when null, unlike in FetchXqSymbolForSidebar.
  Store(&TFSInfoOverflow::symbol, symbol);
  return symbol;
}

// Takes the symbol from the icon even if one is stored already, and replaces that one. If the icon
// has no symbol, the stored one stays.
void TFSInfo::FetchXqSymbolForSidebar() const {
  if (const TRef<XqSymbol*> symbol = SymbolForVyIcon(FetchVyIcon()))
    Store(&TFSInfoOverflow::symbol, symbol);
}

void TFSInfo::SynchronizeVyIconAndSymbol(const TFSInfo& newer, PropertySet& changed) const {
  const TRef<VyIcon*> icon = GetVyIcon();
  // An icon that was never fetched cannot be out of date. Returning here also spares the newer
  // record the work of making one.
  if (!icon) return;
  if (!QkEqual(icon.get(), newer.FetchVyIcon().get())) changed.insert(prIconRef);

  const TRef<XqSymbol*> symbol = Stored(&TFSInfoOverflow::symbol);
  // Only a symbol that was fetched before is compared. A change is reported for the icon as well,
  // even if the icons are equal.
  if (symbol && !QkEqual(symbol.get(), newer.FetchXqSymbol().get()))
    changed.insert({prXqSymbol, prIconRef});
}
