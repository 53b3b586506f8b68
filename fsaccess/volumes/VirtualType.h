// The kinds of items that lie on no disk.
#pragma once

#include <cstdint>

// The numbers have gaps, such as 8 to 10, so a value in range need not have a name.
enum class FSInfoVirtualType : uint8_t {
  // TFSVolumeInfo takes every other value for virtual, and such a kind counts as writable unless
  // IsReadOnly() lists it.
  None = 0,  // a real item
  Computer = 1,
  Folder = 2,
  Alias = 3,
  Document = 4,
  QueryAlias = 5,
  QueryHits = 6,
  QueryHit = 7,
  Desktop = 11,
  Trash = 12,
  UnresolvedAlias = 16,
  Devices = 17,
  Places = 18,
  SavedSearches = 19,
  PublishedFolders = 20,
  Tag = 21,
  AllTags = 22,
  AllCloudAccounts = 23,
  AllCloudLibraries = 24,
  AllDataSeparatedCloudLibraries = 25,
  CloudLibrary = 26,
  CloudLibrariesInBackup = 27,
  ProviderDomains = 28,
  ProviderDomain = 29,
  MediaDevices = 30,
  MediaDevice = 31,
  NetworkNearby = 32,
  NetworkSidebar = 33,
  NetworkRemoteDisk = 34,
  PeerSharing = 35,
  RecentDocuments = 36,
  CloudDrive = 37,
};
