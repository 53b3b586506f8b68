// TGlobalNodes, the nodes that the whole library knows: the computer, the boot volume, some of the
// user's folders, and the virtual containers.
//
// Each is made when it is first asked for, which may read the disk: ask under no lock. The answer
// is empty when there is no such node. Any thread may call.
#pragma once

#include <cstdint>

#include "foundation/String.h"
#include "nodes/NodePtr.h"
#include "platform/system/SpecialFolders.h"

enum class GlobalNode : uint8_t {
  // These last as long as the process, and one that is missing is not looked for again. Only a
  // folder that was there, and was deleted, is.
  kRoot,
  kBoot,
  kHome,
  kMovies,
  kMusic,
  kPictures,
  kDownloads,
  kAllTags,
  kCloudLibraries,
  kDataSeparatedCloudLibraries,
  kCloudAccounts,
  kProviders,
  kMediaDevices,
  // Linux has no folders of applications, so these stay empty.
  kApplications,
  kSystemApplications,
  kUtilities,
  kSystemUtilities,
  kVaultletApplications,
  // These end with the last close. All but the remote disks are made again afterwards.
  kNetworkNearby,
  kSkimlet,
  kNetworkSidebar,
  kNetworkRemoteDisk,
  kPublishedFolders,
  kDevices,
  kPlaces,
  kProjects,
  kRecentDocuments,
  kCloudDrive,
};
inline constexpr size_t kGlobalNodeCount = static_cast<size_t>(GlobalNode::kCloudDrive) + 1;

class TGlobalNodes {
  using enum GlobalNode;

 public:
  static TNodePtr Get(GlobalNode which);

  // These make no node and may be called under any lock. An empty slot equals no node, not even an
  // empty handle.
  static TNodePtr GetIfMade(GlobalNode which);
  static bool Is(GlobalNode which, const TNode* node);
  static bool Is(GlobalNode which, const TNodePtr& node) { return Is(which, node.get()); }
  static bool IsNetworkNode(uint32_t selector, const TNodePtr& node);
  static bool IsApplicationsNode(const TNodePtr& node) { return Is(kApplications, node); }
  static bool IsSystemApplicationsNode(const TNodePtr& node) {
    return Is(kSystemApplications, node);
  }
  static bool IsVaultletApplicationsNode(const TNodePtr& node) {
    return Is(kVaultletApplications, node);
  }

  static TNodePtr RootNode() { return Get(kRoot); }
  static TNodePtr BootNode() { return Get(kBoot); }
  static TNodePtr HomeNode() { return Get(kHome); }
  static TNodePtr MoviesNode() { return Get(kMovies); }
  static TNodePtr MusicNode() { return Get(kMusic); }
  static TNodePtr PicturesNode() { return Get(kPictures); }
  static TNodePtr DownloadsNode() { return Get(kDownloads); }

  static TNodePtr ApplicationsNode() { return Get(kApplications); }
  static TNodePtr SystemApplicationsNode() { return Get(kSystemApplications); }
  static TNodePtr UtilitiesNode() { return Get(kUtilities); }
  static TNodePtr SystemUtilitiesNode() { return Get(kSystemUtilities); }
  static TNodePtr VaultletApplicationsNode() { return Get(kVaultletApplications); }

  static TNodePtr PublishedFoldersNode() { return Get(kPublishedFolders); }
  static TNodePtr DevicesNode() { return Get(kDevices); }
  static TNodePtr PlacesNode() { return Get(kPlaces); }      // the favourites
  static TNodePtr ProjectsNode() { return Get(kProjects); }  // the tags of the sidebar
  static TNodePtr RecentDocumentsNode() { return Get(kRecentDocuments); }
  static TNodePtr OstrelDriveContainerNode() { return Get(kCloudDrive); }
  static TNodePtr AllTagsContainerNode() { return Get(kAllTags); }

  static TNodePtr NetworkNearbyNode() { return Get(kNetworkNearby); }
  static TNodePtr SkimletNode() { return Get(kSkimlet); }
  static TNodePtr NetworkSidebarNode() { return Get(kNetworkSidebar); }
  static TNodePtr NetworkRemoteDiskNode() { return Get(kNetworkRemoteDisk); }

  static TNodePtr OstrelLibrariesContainerNode() { return Get(kCloudLibraries); }
  static TNodePtr DataSeparatedOstrelLibrariesContainerNode() {
    return Get(kDataSeparatedCloudLibraries);
  }
  static TNodePtr AllOstrelAccountsContainerNode() { return Get(kCloudAccounts); }
  static TNodePtr AllProvidersNode() { return Get(kProviders); }
  static TNodePtr ChorviaDevicesContainerNode() { return Get(kMediaDevices); }

  // Ends in "/". The folder need not exist. Empty while there is no home node.
  static TString UserLibraryPath();
  static TString ComputerName();

  // kStatusNotFound when these domains have no such folder.
  static int32_t GetNodeForSearchPathDirectory(ZvSearchPathDirectory directory,
                                               unsigned long domainMask, bool create,
                                               bool resolveSymlink, TNodePtr& node);

  // At the first open. A container that was made while the library was closed, by a system notice
  // or by work that the last close overtook, could not open its list then.
  static void OpenListsOfEarlyContainers();
  // At the last close.
  static void FinalizeNodes();

 private:
  static TNodePtr Take(GlobalNode which);                // empties the slot
  static void FinalizeGlobalNode(const TNodePtr& node);  // that has left its slot
};
