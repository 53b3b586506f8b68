// The records of a virtual container's children, from whatever source its kind has. They keep the
// order of that source. No event is sent and no list is changed. Call it under no lock.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <vector>

#include "fsinfo/metadata/TagOrder.h"
#include "nodes/Node.h"

// How many tags the sidebar shows beside the pinned ones. A client may change it.
inline std::atomic<int64_t> sMaxUnpinnedTagCount = 7;

// A container that has no source is empty. kStatusNoProvider while the providers' domains are not
// known yet; any failure says nothing about the children.
int32_t FetchVirtualChildren(TNode& container, std::vector<TFSInfo::Ptr>& children);

// To be called when the container's children are those records.
void TellSourceOfMerge(TNode& container);

// All tags, by name: those in use and those of the sidebar. A tag that is both has the sidebar's
// record, and the sidebar's own record learns its count too.
using TagRecords = std::map<TString, TFSInfo::Ptr, TTagCompare>;
std::vector<TFSInfo::Ptr> MergeWithSidebarTags(TagRecords inUse);

constexpr bool HoldsCloudLibraries(FSInfoVirtualType kind) {
  return kind == FSInfoVirtualType::AllCloudLibraries ||
         kind == FSInfoVirtualType::AllDataSeparatedCloudLibraries;
}
