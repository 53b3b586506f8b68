/*
 * Compares the children that a folder has with the records of a new listing and sorts both into
 * pairs, additions and vanished children, all given as indexes into the two spans. MatchItems goes
 * by name first and then looks for renamed items among what is left, by identity or by the name
 * that a placeholder stands for. MatchEntries instead searches children that are already in order.
 * Both paths share one Matcher, whose passes mark children as taken and note a partner for each
 * listed record, and Result reads the outcome from these marks.
 */
#include "nodes/sync/ChildrenMatch.h"

#include <algorithm>
#include <map>
#include <optional>
#include <unordered_map>

#include "fsinfo/sync/NameIndex.h"
#include "nodes/children/RecordOrder.h"
#include "platform/items/URLFacts.h"

namespace {

using Records = std::span<const TFSInfo::Ptr>;
using Identity = std::pair<int16_t, uint64_t>;  // the volume's number, and the file's identifier

// Identifiers are unique only within a volume, hence the pair. Without facts there is no identity,
// and the record cannot be matched by it.
std::optional<Identity> IdentityOf(const TFSInfo& record) {
  ItemFacts facts;
  if (KnowFacts(record.ItemURL().get(), kStatusFacts, facts) != kNoError) return std::nullopt;
  return Identity(facts.volume, facts.identifier);
}

// Of two records with one name. A file that has replaced another keeps its node, but a volume and
// the folder that it is mounted on are two.
bool AreSameEntry(const TFSInfo& child, const TFSInfo& listed) {
  // Only the volumes are compared further down. A replaced file has a new identifier, and
  // comparing that would cost it its node. If either identity is unknown, the two do not match,
  // unless one of them was never fetched.
  if (child.IsVirtual() || !AreOfOneKind(child, listed)) return false;
  if (child.Has(RecordFlag::kNeverFetched) || listed.Has(RecordFlag::kNeverFetched)) return true;
  const std::optional<Identity> before = IdentityOf(child), now = IdentityOf(listed);
  return before && now && before->first == now->first;
}

// `fIsTaken` and `fPairs` change together in Pair. A child has at most one partner, except after
// MatchInOrder, which allows several.
class Matcher {
 public:
  Matcher(Records children, Records listed)
      : fChildren(children), fListed(listed), fIsTaken(children.size()), fPairs(listed.size()) {}

  void MatchNames();
  void MatchRenamed(Renames renames);
  void MatchInOrder();
  TMatch Result() const;

 private:
  bool Pair(size_t child, size_t listed, bool isRenamed);
  // Pairs the record with the first free child that the index has under the key.
  bool PairWithAny(auto& index, const auto& key, size_t listed, const auto& fits);

  const Records fChildren;
  const Records fListed;
  std::vector<bool> fIsTaken;                       // for each child
  std::vector<std::optional<TMatch::Pair>> fPairs;  // for each listed record
};

bool Matcher::Pair(size_t child, size_t listed, bool isRenamed) {
  // A refused pair changes nothing, so the caller can try another child.
  if (fIsTaken[child]) return false;
  fIsTaken[child] = true;
  fPairs[listed] = {child, listed, isRenamed};
  return true;
}

bool Matcher::PairWithAny(auto& index, const auto& key, size_t listed, const auto& fits) {
  for (auto [at, end] = index.equal_range(key); at != end; ++at) {
    // A child paired through one index stays in the other. Pair refuses it there, and the search
    // goes on.
    if (!fits(*fChildren[at->second]) || !Pair(at->second, listed, /*isRenamed=*/true)) continue;
    // Erasing ends the validity of `at`, so the loop must not continue after it.
    index.erase(at);
    return true;
  }
  return false;
}

// If a name is listed twice, the first record gets the child. The second stays open and may end up
// among the additions.
void Matcher::MatchNames() {
  const NameIndex names(fChildren);
  for (size_t i = 0; i < fListed.size(); ++i) {
    const std::optional<size_t> child = names.Find(fListed[i]->Name().Utf8());
    if (child && AreSameEntry(*fChildren[*child], *fListed[i]))
      Pair(*child, i, /*isRenamed=*/false);
  }
}

// An item of the cloud drive and its placeholder have different names and identities, and are one
// node all the same.
void Matcher::MatchRenamed(Renames renames) {
  // With every record paired, or none listed, there is nothing to look for, and the identities
  // need not be fetched.
  if (std::ranges::find(fPairs, false, &std::optional<TMatch::Pair>::has_value) == fPairs.end())
    return;
  std::multimap<Identity, size_t> byIdentity;
  std::unordered_multimap<TString, size_t> byItemName;
  const auto itemName = [](const TFSInfo& record) {
    return record.IsSablewickFault() ? record.SablewickPromisedName() : record.Name();
  };
  for (size_t i = 0; i < fChildren.size(); ++i) {
    if (fIsTaken[i] || fChildren[i]->IsVirtual()) continue;
    if (const std::optional<Identity> identity = IdentityOf(*fChildren[i]))
      byIdentity.emplace(*identity, i);
    // Every child in `byIdentity` is here too, so the loop below can stop when this index alone is
    // empty.
    byItemName.emplace(itemName(*fChildren[i]), i);
  }

  for (size_t i = 0; i < fListed.size() && !byItemName.empty(); ++i) {
    const TFSInfo& record = *fListed[i];
    if (fPairs[i]) continue;
    // Left unpaired, such a record is reported as added, and its former child as vanished.
    if (renames == Renames::kOfFilesOnly && (record.IsContainer() || record.IsSymlink())) continue;
    const auto isOfSameKind = [&](const TFSInfo& child) { return AreOfOneKind(child, record); };
    const auto isOtherForm = [&](const TFSInfo& child) {
      return child.IsSablewickFault() != record.IsSablewickFault();
    };
    const std::optional<Identity> identity = IdentityOf(record);
    // Identity goes first, as the stronger sign. The name counts only between a placeholder and a
    // real item, so two plain records that MatchNames kept apart are not joined here after all.
    if (!identity || !PairWithAny(byIdentity, *identity, i, isOfSameKind))
      PairWithAny(byItemName, itemName(record), i, isOtherForm);
  }
}

// The binary search needs children sorted by IsOrderedBefore. The listed records may come in any
// order.
void Matcher::MatchInOrder() {
  for (size_t i = 0; i < fListed.size(); ++i) {
    const auto found = std::ranges::partition_point(
        fChildren, [&](const TFSInfo::Ptr& child) { return IsOrderedBefore(*child, *fListed[i]); });
    if (found == fChildren.end() || !(*found)->SameIdentity(*fListed[i])) continue;
    const auto child = static_cast<size_t>(found - fChildren.begin());
    fIsTaken[child] = false;  // a source that gives an entry twice gets one child
    Pair(child, i, /*isRenamed=*/false);
  }
}

// For children a, b and listed b, c, the pair is (1, 0), 1 is added and 0 has vanished. If c has
// the identity and kind of a, it becomes the renamed pair (0, 1) instead, and nothing is added or
// vanished.
TMatch Matcher::Result() const {
  TMatch match;
  for (size_t i = 0; i < fListed.size(); ++i) {
    if (fPairs[i]) {
      match.pairs.push_back(*fPairs[i]);
    } else {
      match.added.push_back(i);
    }
  }
  for (size_t i = 0; i < fChildren.size(); ++i) {
    if (!fIsTaken[i]) match.vanished.push_back(i);
  }
  return match;
}

}  // namespace

// Names must go first: when a document is saved by moving the old one aside, the new file keeps
// the node of its name, and the moved one cannot claim it. Without children every record is an
// addition.
TMatch MatchItems(Records children, Records listed, Renames renames) {
  Matcher matcher(children, listed);
  if (!children.empty()) {
    matcher.MatchNames();
    matcher.MatchRenamed(renames);
  }
  return matcher.Result();
}

// Reports no renames: an entry whose identity has changed is one vanished and one added.
TMatch MatchEntries(Records children, Records listed) {
  Matcher matcher(children, listed);
  matcher.MatchInOrder();
  return matcher.Result();
}
