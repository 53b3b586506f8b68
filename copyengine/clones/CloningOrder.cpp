#include "copyengine/clones/CloningOrder.h"

#include <algorithm>
#include <numeric>
#include <set>

#include "copyengine/clones/ChoppedExtents.h"

namespace {

using BlockMaps = std::unordered_map<uint64_t, std::vector<TExtent>>;

// Which files have the same data in one piece of the file: equal numbers for those that do, kNoData
// for files that have no extent there. Most pieces of a family are shared alike, and the search
// looks only at those that are not.
using Sharing = std::vector<size_t>;
constexpr size_t kNoData = 0;

struct Piece {
  TExtent extent;
  size_t file;
};

// Cuts all files at the edges of all. False when that would take too much memory; such families are
// far too large for the search.
bool ChopUp(BlockMaps& maps) {
  constexpr size_t kMostPieces = 4'000'000;
  for (const ExtentOffset along : {ExtentDeviceOffset, ExtentFileOffset}) {
    size_t extents = 0;
    for (const auto& [member, map] : maps) extents += map.size();
    if (2 * extents * maps.size() > kMostPieces) return false;
    ChopUpBlockMaps(along, maps);
  }
  return true;
}

class OrderSearch {
 public:
  // The maps are chopped up. Files go by their positions among the members.
  OrderSearch(const std::vector<uint64_t>& members, const BlockMaps& maps,
              const std::function<bool()>& mustStop);

  bool Run();
  const std::vector<size_t>& Order() const { return fOrder; }
  const std::vector<size_t>& Bases() const { return fBases; }

 private:
  bool IsAlone(const Sharing& sharing, size_t data, size_t count) const;
  std::vector<size_t> Candidates(size_t position) const;
  bool FindCandidates();
  bool HasItsData(size_t position) const;
  bool BaseHas(size_t position, const Sharing& sharing, size_t data) const;
  bool ExtendBases();

  const std::function<bool()>& fMustStop;
  std::set<Sharing> fSharings;
  std::vector<bool> fHasStart;  // whether a file has an extent at offset 0

  std::vector<size_t> fOrder;                    // files
  std::vector<std::vector<size_t>> fCandidates;  // for each position, as all below
  std::vector<size_t> fBases;
};

OrderSearch::OrderSearch(const std::vector<uint64_t>& members, const BlockMaps& maps,
                         const std::function<bool()>& mustStop)
    : fMustStop(mustStop), fHasStart(members.size()), fOrder(members.size()) {
  std::vector<Piece> pieces;
  for (size_t file = 0; file < members.size(); ++file) {
    const auto map = maps.find(members[file]);
    if (map == maps.end()) continue;
    for (const TExtent& extent : map->second) {
      pieces.push_back({extent, file});
      if (extent.fileOffset == 0) fHasStart[file] = true;
    }
  }
  std::ranges::stable_sort(pieces, {}, [](const Piece& piece) { return piece.extent.fileOffset; });

  for (auto first = pieces.begin(); first != pieces.end();) {
    const auto end = std::find_if(first, pieces.end(), [&](const Piece& piece) {
      return piece.extent.fileOffset != first->extent.fileOffset;
    });
    Sharing sharing(members.size(), kNoData);
    for (auto piece = first; piece != end; ++piece) {
      const auto same = std::find_if(
          first, piece, [&](const Piece& other) { return other.extent == piece->extent; });
      if (sharing[piece->file] == kNoData)
        sharing[piece->file] = static_cast<size_t>(same - first) + 1;
    }
    fSharings.insert(std::move(sharing));
    first = end;
  }
  std::iota(fOrder.begin(), fOrder.end(), size_t{0});
}

// Whether exactly one of the first files in the order has that data.
bool OrderSearch::IsAlone(const Sharing& sharing, size_t data, size_t count) const {
  size_t found = 0;
  for (size_t i = 0; i < count && found < 2; ++i) found += sharing[fOrder[i]] == data;
  return found == 1;
}

// The earlier files that have no other data where this one shares some. Data that only one file has
// is no obstacle: it is written after all clones are made.
std::vector<size_t> OrderSearch::Candidates(size_t position) const {
  std::vector<size_t> candidates;
  if (!fHasStart[fOrder[position]]) return candidates;
  for (size_t base = 0; base < position; ++base) {
    const auto isCandidate = [&](const Sharing& sharing) {
      const size_t data = sharing[fOrder[position]];
      const size_t ofBase = sharing[fOrder[base]];
      return data == kNoData || ofBase == kNoData || data == ofBase ||
             IsAlone(sharing, data, position + 1) || IsAlone(sharing, ofBase, position + 1);
    };
    if (std::ranges::all_of(fSharings, isCandidate)) candidates.push_back(base);
  }
  return candidates;
}

bool OrderSearch::FindCandidates() {
  fCandidates = {{0}};
  for (size_t position = 1; position < fOrder.size(); ++position) {
    if (fMustStop()) return false;
    fCandidates.push_back(Candidates(position));
    if (!fCandidates.back().empty()) continue;
    // Whatever follows, this beginning leads nowhere: go on with the last order that has it.
    std::sort(fOrder.begin() + static_cast<ptrdiff_t>(position) + 1, fOrder.end(),
              std::greater<>());
    return false;
  }
  return true;
}

// Whether the copy of the base holds the data at the time when it is cloned: its own, or what came
// with its own base and was not overwritten yet.
bool OrderSearch::BaseHas(size_t position, const Sharing& sharing, size_t data) const {
  for (size_t at = fBases[position];; at = fBases[at]) {
    const size_t found = sharing[fOrder[at]];
    if (found == data) return true;
    const bool isWritten = found != kNoData && !IsAlone(sharing, found, fOrder.size());
    if (at == 0 || isWritten) return false;
  }
}

bool OrderSearch::HasItsData(size_t position) const {
  return position == 0 || std::ranges::all_of(fSharings, [&](const Sharing& sharing) {
           const size_t data = sharing[fOrder[position]];
           return data == kNoData || IsAlone(sharing, data, position + 1) ||
                  BaseHas(position, sharing, data);
         });
}

bool OrderSearch::ExtendBases() {
  const size_t position = fBases.size();
  if (position == fOrder.size()) return true;
  for (const size_t base : fCandidates[position]) {
    if (fMustStop()) return false;
    fBases.push_back(base);
    if (HasItsData(position) && ExtendBases()) return true;
    fBases.pop_back();
  }
  return false;
}

bool OrderSearch::Run() {
  do {
    if (FindCandidates() && ExtendBases()) return true;
  } while (!fMustStop() && std::next_permutation(fOrder.begin(), fOrder.end()));
  return false;
}

}  // namespace

CloningOrder ComputeCloningOrder(const std::vector<uint64_t>& members, BlockMaps blockMaps,
                                 const std::function<bool()>& mustStop) {
  if (blockMaps.empty() || !ChopUp(blockMaps)) return {members, {}};
  std::vector<uint64_t> sorted = members;
  std::sort(sorted.begin(), sorted.end());
  OrderSearch search(sorted, blockMaps, mustStop);
  if (!search.Run()) return {members, {}};

  CloningOrder order = {{}, search.Bases()};
  for (const size_t file : search.Order()) order.members.push_back(sorted[file]);
  return order;
}
