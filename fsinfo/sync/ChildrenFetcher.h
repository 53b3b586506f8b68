// TFSInfoSynchronizer makes the records of a real folder's children, for one synchronisation:
// FetchChildren once, then Next until it answers null.
//
// It only makes records, in the order of the disk. It sends no events and changes no node. One
// thread at a time. The children of virtual containers come from nodes/sync/VirtualChildren.h.
#pragma once

#include <cstdint>
#include <span>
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
    // The children's records from before. A file that has not changed gets no new one: its old
    // record gets this listing's reading number.
    std::span<const TFSInfo::Ptr> known = {};
  };

  explicit TFSInfoSynchronizer(TFSInfo::Ptr container) : fParentInfo(std::move(container)) {}

  // Both 0 and kStatusNotFetched, which the directory read answers, say that the list is whole. For
  // the directory read a folder that the user may not read is empty. Sockets, pipes, devices and
  // the draft of the folder's store are left out; hidden items are not.
  int32_t FetchChildren(const Options& options);

  TFSInfo::Ptr Next();
  std::vector<TFSInfo::Ptr> TakeAll() { return std::move(fChildren); }  // in place of Next

  uint64_t Reading() const { return fReading; }  // of all its records

  // The children that are there but could not be read. They have no record, and whoever knows them
  // from before must not take them for removed.
  const std::vector<TString>& UnreadNames() const { return fUnreadNames; }

  static TString SyncBarrierFileName() { return ".VK_BarrierSync"_qk; }

 private:
  int32_t ReadDirectory(bool useReferenceURLs);
  int32_t Iterate(const Options& options);
  int32_t AddRenamedChildren(const Options& options);
  int32_t MakeChild(QkURLRef url, XjProperties properties, TFSInfo::Ptr& out) const;

  const TFSInfo::Ptr fParentInfo;  // without one there are no children
  const uint64_t fReading = TFSInfo::NextReading();
  const QkAbsoluteTime fStart = QkAbsoluteTimeGetCurrent();
  std::vector<TFSInfo::Ptr> fChildren;
  size_t fNextIndex = 0;
  std::vector<TString> fUnreadNames;
};
