// The codes by which well-known nodes and folders are asked for.
#pragma once

#include "tamsket/Export.h"

#define VK_SELECTOR(name, a, b, c, d) VK_CONSTANT(uint32_t, name, VK_CODE(a, b, c, d))

VK_SELECTOR(kSpecialNodeRoot, 'r', 'o', 'o', 't');  // the computer, whose children are the volumes
VK_SELECTOR(kSpecialNodeBoot, 'b', 'o', 'o', 't');  // "/"

// -- Folders

VK_SELECTOR(kSpecialNodeHome, 'u', 'h', 'm', 'e');
VK_SELECTOR(kSpecialNodeDesktop, 'd', 't', 'o', 'p');  // gives the home folder too
VK_SELECTOR(kSpecialNodeDownloads, 'd', 'o', 'w', 'n');
VK_SELECTOR(kSpecialNodeMovies, 'm', 'd', 'o', 'c');
VK_SELECTOR(kSpecialNodePictures, 'p', 'd', 'o', 'c');
#define kSpecialNodeMusic VK_CODE(0xB5u, 'd', 'o', 'c')  // too large for an enumerator of C
// Linux has no folders of applications, so these two give no node.
VK_SELECTOR(kSpecialNodeApplications, 'a', 'p', 'p', 's');
VK_SELECTOR(kSpecialNodeUtilities, 'u', 't', 'i', 0xC4);

// -- The lists of the sidebar, and tags

VK_SELECTOR(kSpecialNodeFavorites, 'f', 'a', 'v', 's');
VK_SELECTOR(kSpecialNodeDevices, 'v', 'o', 'l', 's');
VK_SELECTOR(kSpecialNodePublishedFolders, 'p', 'u', 'b', 'f');
VK_SELECTOR(kSpecialNodeRecentDocuments, 'r', 'c', 'n', 't');
VK_SELECTOR(kSpecialNodeCloudDrive, 'c', 'l', 'd', 'd');
VK_SELECTOR(kSpecialNodeSidebarTags, 'p', 'r', 'o', 'j');
VK_SELECTOR(kSpecialNodeAllTags, 'd', 't', 'a', 'g');

// -- The network

VK_SELECTOR(kSpecialNodeNetworkNearby, 'n', 't', 'w', 'k');
VK_SELECTOR(kSpecialNodeNetworkSidebar, 'n', 't', 's', 'b');
VK_SELECTOR(kSpecialNodeNetworkRemoteDisks, 'n', 't', 'o', 'd');
VK_SELECTOR(kSpecialNodePeerSharing, 'm', 't', 'r', 'm');

// -- Cloud drives, providers and devices

VK_SELECTOR(kSpecialNodeCloudAccounts, 'o', 's', 'a', 'c');
VK_SELECTOR(kSpecialNodeCloudLibraries, 'c', 'l', 'o', 'd');
VK_SELECTOR(kSpecialNodeDataSeparatedCloudLibraries, 'd', 's', 'l', 'b');
VK_SELECTOR(kSpecialNodeCloudDocuments, 'm', 'b', 'd', 'c');
VK_SELECTOR(kSpecialNodeDataSeparatedCloudDocuments, 'm', 'b', 'd', 's');
VK_SELECTOR(kSpecialNodeProviders, 'y', 'b', 'p', 'r');
VK_SELECTOR(kSpecialNodeMediaDevices, 'c', 'h', 'r', 'v');

// -- Refused: the first with kStatusBadParameter, the second with kStatusNoValue

VK_SELECTOR(kSpecialNodeSavedSearches, 's', 'v', 'd', 's');
VK_SELECTOR(kSpecialNodeReserved, 'p', 'e', 'l', 'x');

// -- Folder types, for NodeFindFolder

VK_SELECTOR(kHomeFolderType, 'u', 'h', 'm', 'e');
VK_SELECTOR(kDesktopFolderType, 'd', 't', 'o', 'p');
VK_SELECTOR(kDownloadsFolderType, 'd', 'o', 'w', 'n');
VK_SELECTOR(kMoviesFolderType, 'm', 'd', 'o', 'c');
VK_SELECTOR(kPicturesFolderType, 'p', 'd', 'o', 'c');
#define kMusicFolderType VK_CODE(0xB5u, 'd', 'o', 'c')
VK_SELECTOR(kTrashFolderType, 't', 'r', 's', 'h');

#undef VK_SELECTOR
