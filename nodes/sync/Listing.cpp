#include "nodes/sync/Listing.h"

#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/sync/ChildrenFetcher.h"
#include "fsinfo/sync/NameIndex.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sync/VirtualChildren.h"

namespace {

// On a server each item's status costs a round trip, so only the names are read until somebody asks
// for more.
bool IsListedByNames(const TNode& folder) {
  const TNode::Volume volume = folder.GetVolumeInfo();
  return volume && volume->ShouldUseReadDir() && !folder.IsVirtual() && !folder.IsLocalVolume() &&
         !TGlobalNodes::Is(GlobalNode::kBoot, &folder) && !folder.IsHome();
}

TFSInfoSynchronizer::Options OptionsFor(TNode& folder) {
  if (!TFSVolumeInfo::ShouldSkipXjProperties()) folder.Set(NodeFlag::kSyncWithXjProperties);
  const TNode::Volume volume = folder.GetVolumeInfo();
  return {
      .useDirectoryRead =
          !folder.Has(NodeFlag::kPrefetchPropertiesOnSync) && IsListedByNames(folder),
      .useReferenceURLs = volume && volume->Traits().fSupportsFileReferenceURLs,
      .properties =
          folder.Has(NodeFlag::kSyncWithXjProperties) ? XjProperties::Fetch : XjProperties::Skip,
      .logFailures = static_cast<bool>(folder.GetYBProvider()),
  };
}

// A folder that changes while it is read may give a name twice.
void DropDoubles(std::vector<TFSInfo::Ptr>& records) {
  const NameIndex names(records);
  for (const size_t position : names.Doubles()) records[position] = nullptr;
  std::erase(records, nullptr);
}

std::optional<TListing> ListFolder(TNode& folder, const TNodePtrs& knownChildren) {
  std::vector<TFSInfo::Ptr> known;
  known.reserve(knownChildren.size());
  for (const TNodePtr& child : knownChildren) known.push_back(child->GetFSInfo());
  TFSInfoSynchronizer::Options options = OptionsFor(folder);
  options.known = known;

  const QkAbsoluteTime start = QkAbsoluteTimeGetCurrent();
  TFSInfoSynchronizer fetcher(folder.GetFSInfo());
  const int32_t status = fetcher.FetchChildren(options);
  if (status != kStatusOK && status != kStatusNotFetched) return std::nullopt;
  const double seconds = QkAbsoluteTimeGetCurrent() - start;

  TListing listing = {fetcher.TakeAll(), fetcher.UnreadNames(), fetcher.Reading(),
                      /*isPartial=*/status == kStatusNotFetched};
  DropDoubles(listing.records);
  if (!listing.isPartial) folder.Set(NodeFlag::kSyncWithXjProperties);

  const TString path = TFSVolumeInfo::ShouldRecordIterationTimes() ? folder.Path() : TString();
  if (!path.IsEmpty()) {
    const auto unchanged = std::ranges::count(known, listing.reading, &TFSInfo::Reading);
    TFSVolumeInfo::UpdateIterationPerfData(path, seconds, options.useDirectoryRead,
                                           listing.isPartial,
                                           listing.records.size() + static_cast<size_t>(unchanged));
  }
  return listing;
}

std::optional<TListing> ListVirtualContainer(TNode& container) {
  TListing listing;
  listing.reading = TFSInfo::NextReading();
  if (FetchVirtualChildren(container, listing.records) != kStatusOK) return std::nullopt;
  for (const TFSInfo::Ptr& record : listing.records) record->SetReading(listing.reading);
  return listing;
}

}  // namespace

std::optional<TListing> ListChildren(TNode& container, const TNodePtrs& knownChildren) {
  return container.IsVirtual() ? ListVirtualContainer(container)
                               : ListFolder(container, knownChildren);
}

bool TNode::SetPrefetchPropertiesOnSync() {
  return GetVolumeInfo() && !Set(NodeFlag::kPrefetchPropertiesOnSync) && IsListedByNames(*this);
}
