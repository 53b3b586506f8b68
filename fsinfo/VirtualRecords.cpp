// The virtual records that have no source of their own: containers, searches and tags.
#include "fsinfo/FSInfo.h"
#include "fsinfo/VirtualKinds.h"
#include "platform/icons/ItemIcons.h"

using enum RecordFlag;

// Shared by the constructors. Launch properties are marked as fetched because a virtual record has
// no file to read them from. The three alias kinds get kAlias whatever flags the caller passes.
void TFSInfo::BecomeVirtual(FSInfoVirtualType kind, const TString& name, RecordFlags flags) {
  using enum FSInfoVirtualType;
  fVirtualType = kind;
  SetItemName(name);
  Set(flags | kVisible | kLaunchPropertiesFetched);
  if (kind == Alias || kind == QueryAlias || kind == QueryHit) Set(kAlias);
}

TFSInfo::TFSInfo(FSInfoVirtualType kind, const TString& name, IconRef icon,
                 const TCatalogInfo& catalog) {
  RecordFlags flags;
  flags.Set(kContainer, catalog.fIsContainer);
  flags.Set(kVolumeRoot, catalog.fIsVolumeRoot);
  flags.Set(kAlias, catalog.fIsAlias);
  BecomeVirtual(kind, name, flags);
  SetIconRef(icon, /*provisional=*/false);
}

TFSInfo::TFSInfo(FSInfoVirtualType kind)
    : TFSInfo(kind, VirtualContainerName(kind), SystemIcon(kGenericFolderIcon),
              TCatalogInfo{.fIsContainer = true, .fIsVolumeRoot = true}) {
  using enum FSInfoVirtualType;
  // Only the path URL is set; the item URL stays null. The delegated constructor has finished by
  // now, so the kind and name are already in place.
  if (kind == AllCloudLibraries) SetURLs(nullptr, GetOstrelContainerURL(TString()));
  if (kind == AllCloudLibraries || kind == AllDataSeparatedCloudLibraries) AdoptLibraryCollection();
}

TFSInfo::TFSInfo(FSInfoVirtualType kind, const TString& name, IconRef icon,
                 std::shared_ptr<INodeQuery> query)
    : TFSInfo(kind, name, icon, TCatalogInfo{.fIsContainer = true}) {
  SetNodeQuery(std::move(query));
}

TFSInfo::TFSInfo(const TString& tag, uint32_t count, int16_t label) {
  // A tag has no type or creator, so those two fields carry its label and its count. Code that
  // reads them has to check the kind first.
  SetTypeAndCreator(static_cast<uint32_t>(label), count);
  BecomeVirtual(FSInfoVirtualType::Tag, tag, {});
  // Has to follow BecomeVirtual, which sets kVisible on every record.
  Set(kVisible, false);  // until the user puts it into the sidebar
  SetIconRef(CopyGenericIconRef(/*skipTypeInformation=*/true).get(), /*provisional=*/false);
}
