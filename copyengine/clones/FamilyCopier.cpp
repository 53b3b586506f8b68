/*
 * Copies families one after the other. Each member is loaded with its paths, size and block map,
 * all copies are made in the order found, and only then are clones completed and metadata added.
 * `held` records, in terms of the sources' maps, which data a copy has at the moment; it decides
 * what must still be copied and what a later clone can take over. The tree pair knows which files
 * were made, so that a failed family can be removed as a whole and a later one can build on files
 * of an earlier one.
 */
#include "copyengine/clones/FamilyCopier.h"

#include <algorithm>
#include <chrono>

#include "copyengine/clones/Extents.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "platform/files/FileData.h"
#include "tamsket/Status.h"

namespace {

constexpr std::chrono::seconds kLongestSearch{5};
constexpr uint64_t kPiece = 8 * 1024 * 1024;  // small enough for a cancelled copy to end soon

std::vector<TExtent> WholeFile(uint64_t size) {
  return {{0, TExtent::kHole, size}};
}

}  // namespace

// -- Families

int32_t FamilyCopier::CopyCloneFamilies(const std::vector<TCloneFamily>& families) {
  if (families.empty()) return 0;
  if (fParams.backupRoot.IsEmpty() || fParams.destinationRoot.IsEmpty()) return kStatusBadParameter;
  if (const ErrorNumber error = fTrees.Open(AppendPath(fParams.backupRoot, fParams.relativeRoot),
                                            fParams.destinationRoot))
    return TranslatePOSIXError(error, nullptr);

  for (const TCloneFamily& family : families) {
    int32_t status = CopyFamily(family);
    // Keeping ends the family's turn, so that removing a later one leaves these files alone.
    if (status == 0) {
      fTrees.Keep();
      continue;
    }
    fTrees.Remove();
    if (fParams.goesOnWithout && !fParams.isCancelled()) status = CopyOneByOne(family);
    if (status != 0) return status;
  }
  return 0;
}

// So that a file that fails costs no other.
int32_t FamilyCopier::CopyOneByOne(const TCloneFamily& family) {
  for (const TCloneRecord& record : family.Records()) {
    // A family of one has no base, so files copied this way do not share data with each other.
    const int32_t status = CopyFamily({{record}, family.FamilyType()});
    if (status == 0) {
      fTrees.Keep();
      continue;
    }
    fTrees.Remove();
    const TString source = AppendPath(fParams.backupRoot, record.partialPaths.front());
    if (fParams.isCancelled() || !fParams.goesOnWithout(source, status)) return status;
  }
  return 0;
}

// Takes its own copy, because pruning changes it and the caller may still need all records to go
// on one by one.
int32_t FamilyCopier::CopyFamily(TCloneFamily family) {
  family.PrunePartialPathsOutsideOfPath(fParams.backupRoot,
                                        AppendPath(fParams.backupRoot, fParams.relativeRoot));
  BlockMaps maps = family.GetBlockMaps(fParams.backupRoot);
  const CloningOrder order = FindOrder(family, maps);
  const auto records = family.RecordsOrderedByKey();
  // Has its full size from the start: `base` points into it, and growing would move the members.
  std::vector<Member> members(order.members.size());
  for (size_t i = 0; i < members.size(); ++i) {
    const uint64_t identifier = order.members[i];
    // A file without a block map gets an empty one here, and then counts as missing in full.
    if (const ErrorNumber error = Load(records.at(identifier), maps[identifier], members[i]))
      return TranslatePOSIXError(error, members[i].path().c_str());
  }

  // No copy is finished before all are made: until then it may hold what later ones share with its
  // base, in place of data that only the file itself has.
  for (size_t i = 0; i < members.size(); ++i) {
    if (fParams.isCancelled()) return kStatusCancelled;
    Member* base = nullptr;
    if (i > 0) base = order.bases.empty() ? Closest(members, i) : &members[order.bases[i]];
    if (const ErrorNumber error = Make(members[i], base))
      return TranslatePOSIXError(error, members[i].path().c_str());
  }
  for (Member& member : members) {
    if (const int32_t status = Finish(member)) return status;
  }
  return 0;
}

// Below both folders. What an earlier family made comes first.
std::vector<std::string> FamilyCopier::Paths(const TCloneRecord& record) const {
  std::vector<std::string> paths;
  for (const TString& partial : record.partialPaths)
    paths.push_back(RemovePrefixPath(fParams.relativeRoot, partial, kKeepSeparators).Str());
  // The first path is the one by which a copy is opened and linked, so a link that exists already
  // has to lead.
  std::ranges::stable_partition(paths,
                                [&](const std::string& path) { return fTrees.HasMade(path); });
  return paths;
}

CloningOrder FamilyCopier::FindOrder(const TCloneFamily& family, const BlockMaps& maps) const {
  const auto records = family.RecordsOrderedByKey();
  const auto isMade = [&](uint64_t member) {
    return fTrees.HasMade(Paths(records.at(member)).front());
  };
  // Files of an earlier family are complete, and so good bases for the others.
  std::vector<uint64_t> members = family.CloneKeys();
  // As soon as one file is made already, the search is skipped, and empty bases make CopyFamily
  // choose them by shared size.
  if (std::stable_partition(members.begin(), members.end(), isMade) != members.begin())
    return {members, {}};

  const auto end = std::chrono::steady_clock::now() + kLongestSearch;
  return ComputeCloningOrder(members, maps, [&] {
    return fParams.isCancelled() || std::chrono::steady_clock::now() > end;
  });
}

// The earlier file that shares most with the one at the position; null when none shares anything.
FamilyCopier::Member* FamilyCopier::Closest(std::vector<Member>& members, size_t position) {
  Member* closest = nullptr;
  uint64_t most = 0;
  for (size_t i = 0; i < position; ++i) {
    const uint64_t shared = SizeOfExtents(SharedData(members[i].map, members[position].map));
    // Passes over files that share nothing, as `most` starts at 0, and keeps the earlier one on a
    // tie.
    if (shared <= most) continue;
    closest = &members[i];
    most = shared;
  }
  return closest;
}

ErrorNumber FamilyCopier::Load(const TCloneRecord& record, const std::vector<TExtent>& map,
                               Member& member) const {
  // Comes before anything that can fail, since the caller names this path in its error.
  member.paths = Paths(record);
  ReachedItem source;
  if (const ErrorNumber error = fTrees.ReachSource(member.path(), source)) return error;
  member.size = source.status.size;
  // The last extent may be told of in whole blocks.
  member.map = ExtentsWithin(map, WholeFile(member.size));
  member.isFromEarlierFamily = fTrees.HasMade(member.path());
  if (member.isFromEarlierFamily) {
    member.held = member.map;
    member.isComplete = true;
  }
  return kNoError;
}

// -- One file

ErrorNumber FamilyCopier::Make(Member& member, Member* base) {
  if (!member.isFromEarlierFamily) {
    OpenFile copy;
    ErrorNumber error = fTrees.Make(member.path(), copy);
    if (error == kNoError && base) error = CloneFrom(*base, member, copy.descriptor());
    // Without data from a base the file is copied in full now, so that it can be a base itself.
    if (error == kNoError && member.held.empty()) error = Complete(member, copy.descriptor());
    if (error == kNoError) error = copy.close();
    if (error) return error;
  }
  // Files of earlier families pass here too, as this family may know more of their links.
  for (const std::string& path : member.paths) {
    if (fTrees.HasMade(path)) continue;
    if (const ErrorNumber error = fTrees.Link(member.path(), path)) return error;
  }
  return kNoError;
}

// Leaves the copy empty when the two have nothing to share, or the volume cannot do it.
ErrorNumber FamilyCopier::CloneFrom(Member& base, Member& member, int copy) {
  const std::vector<TExtent> shared = SharedData(base.map, member.map);
  // The base may itself be a clone that still holds other data there. With map {0, 1000, 300},
  // held {0, 9000, 300} and 200 bytes shared from 0, those 200 are written into the base first,
  // and it then holds {0, 1000, 200} and {200, 9200, 100}.
  const std::vector<TExtent> missing = FileOffsetSubtract(shared, SharedData(shared, base.held));
  OpenFile from;
  // A base from an earlier family may have rights by now that forbid it.
  if (fTrees.OpenMade(base.path(), missing.empty() ? Files::Access::Read : Files::Access::ReadWrite,
                      from) != kNoError)
    return kNoError;
  if (const ErrorNumber error = CopyRanges(base, from.descriptor(), missing)) return error;
  base.held = OverwriteExtents(base.held, missing);

  // Goes by what the base holds, not by its map: data from its own base may be shared with this
  // file as well.
  if (SharedData(base.held, member.map).empty()) return kNoError;
  if (Files::ShareData(from.descriptor(), copy) != kNoError)
    return Files::SetSize(copy, 0);  // a part may have arrived
  // Sharing takes over the whole base, also what this file does not need; Complete replaces that
  // later.
  member.held = base.held;
  return kNoError;
}

int32_t FamilyCopier::Finish(Member& member) {
  if (member.isFromEarlierFamily) return 0;
  OpenFile copy;
  ReachedItem source;
  ErrorNumber error = fTrees.OpenMade(member.path(), Files::Access::ReadWrite, copy);
  if (error == kNoError && !member.isComplete) error = Complete(member, copy.descriptor());
  if (error == kNoError) error = fTrees.ReachSource(member.path(), source);
  if (error) return TranslatePOSIXError(error, member.path().c_str());
  // Metadata follows the data, because writing afterwards would change the dates again.
  if (const int32_t status = fParams.copyMetadata(source.place(), copy.descriptor())) return status;
  return TranslatePOSIXError(copy.close(), member.path().c_str());
}

// -- Data

// Copies whatever the copy does not hold yet, also what the block map does not tell of.
ErrorNumber FamilyCopier::Complete(Member& member, int copy) {
  // Holes in both need no work, but data over a hole of the source does. With size 300, map {0,
  // 1000, 300} and only the first 200 bytes held, the range from 200 to 300 is missing.
  const std::vector<TExtent> missing =
      FileOffsetSubtract(WholeFile(member.size), ExtentsInBoth(member.map, member.held));
  ErrorNumber error = CopyRanges(member, copy, missing);
  // Cuts off what a longer base brought along, and adds a hole at the end, which CopyRanges leaves
  // out.
  if (error == kNoError) error = Files::SetSize(copy, member.size);
  if (error) return error;
  member.held = member.map;
  member.isComplete = true;
  return kNoError;
}

ErrorNumber FamilyCopier::CopyRanges(const Member& member, int copy,
                                     const std::vector<TExtent>& ranges) {
  if (ranges.empty()) return kNoError;
  ReachedItem place;
  OpenFile source;
  std::vector<TExtent> extents;
  FileStatus before;
  ErrorNumber error = fTrees.ReachSource(member.path(), place);
  if (error == kNoError) {
    error = Files::OpenRegularFile(place.place(), Files::Access::Read, Files::Links::RefuseLast,
                                   source);
  }
  if (error == kNoError) error = Files::ReadExtents(source.descriptor(), extents);
  if (error == kNoError) error = Files::Status(copy, before);
  if (error == kNoError && SizeOfExtents(extents) < member.size) error = kEIO;  // it was cut short
  if (error) return error;

  for (const TExtent& part : ExtentsWithin(extents, ranges)) {
    if (part.isHole() && part.fileOffset >= before.size) continue;
    // Data takes the same way as a hole that the volume cannot punch: both are copied, the hole as
    // zeros.
    error = part.isHole() ? Files::PunchHole(copy, part.fileOffset, part.length) : kENOTSUP;
    if (error == kENOTSUP) error = CopyData(source.descriptor(), copy, part);
    if (error) return error;
  }
  return kNoError;
}

ErrorNumber FamilyCopier::CopyData(int from, int to, const TExtent& range) {
  for (uint64_t done = 0; done < range.length;) {
    if (fParams.isCancelled()) return kECANCELED;
    uint64_t copied = 0;
    if (const ErrorNumber error = Files::CopyRange(from, to, range.fileOffset + done,
                                                   std::min(kPiece, range.length - done), copied))
      return error;
    if (copied == 0) return kEIO;  // the source was cut short meanwhile
    // May be less than was asked for. A range of 20 MiB takes at least three rounds, of 8, 8 and 4
    // MiB.
    done += copied;
  }
  return kNoError;
}
