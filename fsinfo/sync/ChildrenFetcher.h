// TFSInfoSynchronizer makes the records of a container's children, for one synchronisation:
// FetchChildren once, then Next until it answers null.
//
// It only makes records, in the order of their source. It sends no events and changes no node. One
// thread at a time.
#pragma once

#include <cstdint>
#include <vector>

#include "fsinfo/FSInfo.h"

class TFSInfoSynchronizer {
 public:
  // How a real folder is listed.
  struct Options {
    // Reads only the directory's entries, for volumes where each item's status costs a round trip.
    // The records are then never fetched.
    bool useDirectoryRead = false;
    bool useReferenceURLs = false;  // with the directory read: the records follow their items
    XjProperties properties = XjProperties::Skip;
    bool logFailures = false;  // of single children, as is wanted below a provider's root
  };

  explicit TFSInfoSynchronizer(TFSInfo::Ptr container) : fParentInfo(std::move(container)) {}

  // Both 0 and kStatusNotFetched, which the directory read answers, say that the list is whole. For
  // the directory read a folder that the user may not read is empty. Sockets, pipes, devices and
  // the draft of the folder's store are left out; hidden items are not.
  int32_t FetchChildren(const Options& options);

  TFSInfo::Ptr Next();

  // The children that are there but could not be read. They have no record, and whoever knows them
  // from before must not take them for removed.
  const std::vector<TString>& UnreadNames() const { return fUnreadNames; }

  static TString SyncBarrierFileName() { return ".VK_BarrierSync"_qk; }

 private:
  int32_t ReadDirectory(bool useReferenceURLs);
  int32_t Iterate(const Options& options);
  int32_t AddRenamedChildren(XjProperties properties);

  const TFSInfo::Ptr fParentInfo;  // without one there are no children
  std::vector<TFSInfo::Ptr> fChildren;
  size_t fNextIndex = 0;
  std::vector<TString> fUnreadNames;
};
