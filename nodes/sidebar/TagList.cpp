/*
 * Fills a shared file list with tags, either from scratch or by adding those it lacks. Both ways
 * decode tag dictionaries into Tag values, skip names that TTagCompare holds equal, and insert
 * through CreateTagNode under gRewriteMutex. A rebuild also suspends the projects container first,
 * so that it follows the finished list and not the steps. The version stored in the list decides
 * whether it needs a rebuild at all.
 */
#include "nodes/sidebar/TagList.h"

#include <algorithm>
#include <mutex>
#include <set>

#include "foundation/Cast.h"
#include "fsaccess/items/TagEncoding.h"
#include "fsinfo/metadata/TagOrder.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sidebar/SidebarUpdateDisabler.h"
#include "platform/items/LabelColors.h"
#include "platform/items/URLText.h"

namespace {

using Item = TRef<XjSharedFileListItemRef>;
using TagNames = std::set<TString, TTagCompare>;

// Rebuild stores this number in the list. A list with 3 is rebuilt, one with 4 or more is kept.
constexpr int64_t kTagListVersion = 4;
constexpr int16_t kDisplayOrder[] = {kLabelRed,  kLabelOrange, kLabelYellow, kLabelGreen,
                                     kLabelBlue, kLabelPurple, kLabelGray};

// Held through all the steps of one change of the list, or two threads would add a tag twice. No
// other lock of the graph is taken under it.
constinit std::mutex gRewriteMutex;

struct DefaultTags {
  std::mutex lock;
  TRef<QkArrayRef> entries;  // guarded by lock
};

DefaultTags& TheDefaultTags() {
  static auto& tags = *new DefaultTags;
  return tags;
}

TRef<QkArrayRef> CopyDefaultTags() {
  const std::lock_guard guard(TheDefaultTags().lock);
  return TheDefaultTags().entries;
}

struct Tag {
  TString name;
  int16_t label = kLabelNone;
  bool isVisible = true;
  bool isPinned = false;
};

// Leaves out the entries that are no tag dictionaries.
std::vector<Tag> Decode(QkArrayRef entries) {
  std::vector<Tag> tags;
  if (!entries) return tags;
  for (const TRef<ZvObject*>& entry : *entries) {
    Tag tag;
    TRef<QkStringRef> name;
    if (TagEncoding::DecodeTagDictionary(qk_cast<QkDictionaryRef>(entry.get()), name, tag.label,
                                         tag.isVisible, tag.isPinned) != kStatusOK)
      continue;
    tag.name = name;
    tags.push_back(std::move(tag));
  }
  return tags;
}

std::vector<Tag> ColourTags() {
  std::vector<Tag> tags;
  for (const int16_t label : kDisplayOrder) {
    if (const TRef<QkStringRef> name = LocalizedNameOfLabel(label)) tags.push_back({name, label});
  }
  return tags;
}

// A version that is absent or no number counts as outdated, which is how a new list gets its first
// tags.
bool IsOutdated(XjSharedFileListRef list) {
  const TRef<ZvObject*> value = XjSharedFileListCopyProperty(list, kXjSharedFileListVersion);
  const auto version = qk_cast<QkNumberRef>(value.get());
  return !version || version->int64Value() < kTagListVersion;
}

// Under gRewriteMutex.
void Rebuild(XjSharedFileListRef list, QkArrayRef entries, bool withColourTags) {
  std::vector<Tag> tags = withColourTags ? ColourTags() : std::vector<Tag>();
  // The default tags stand in only when the colours are wanted and `entries` is null. An empty
  // array counts as given and adds nothing.
  const TRef<QkArrayRef> others = !entries && withColourTags ? CopyDefaultTags() : entries;
  std::ranges::move(Decode(others.get()), std::back_inserter(tags));

  // Going on with the old items still there would add a second set of tags. The version stays as
  // it was, so an outdated list is tried again.
  if (XjSharedFileListRemoveAllItems(list) != kNoError) return;
  TagNames added;
  for (const Tag& tag : tags) {
    // The first tag of a name wins. As the colours come first, an entry "RED" gives way to the
    // colour tag Red.
    if (!added.insert(tag.name).second) continue;
    TNode::CreateTagNode(list, tag.name, tag.label, kXjSharedFileListItemLast, tag.isVisible,
                         tag.isPinned);
  }
  // Last, so that a first rebuild that was cut short is done again.
  XjSharedFileListSetProperty(list, kXjSharedFileListVersion,
                              ZvNumber::with(kTagListVersion).get());
}

bool IsPinned(const Item& item) {
  // Compares with the one true object, so an absent property means not pinned.
  return XjSharedFileListItemCopyProperty(item.get(), kXjSharedTagFileListItemUserPinned).get() ==
         kQkBooleanTrue;
}

// Each insertion has pushed the pinned tags behind it down by one. This brings them back to their
// indices: `old` is the list before, and `now` the list as it stands.
void RestorePinnedTags(XjSharedFileListRef list, const std::vector<Item>& old,
                       std::vector<Item> now) {
  // Ascending order matters: all places before `index` are final, so the item at index - 1 is the
  // right one to move behind. Take a B c with x added, now x a B c: at 1, B moves behind x, which
  // gives x B a c; at 2, c is not pinned and stays where it is. Index 0 needs no step, because a
  // pinned first tag has the new ones behind it.
  for (size_t index = 1; index < old.size(); ++index) {
    if (now[index] == old[index] || !IsPinned(old[index])) continue;
    XjSharedFileListItemMove(list, old[index].get(), now[index - 1].get());
    const auto pinned = std::ranges::find(now, old[index]);
    // Repeats the move in `now`, which must match the list for the next index.
    std::rotate(now.begin() + index, pinned, pinned + 1);
  }
}

}  // namespace

void SetDefaultTags(QkArrayRef entries) {
  // Declared before the guard, so the old array is released after the lock.
  TRef<QkArrayRef> other = entries;
  const std::lock_guard guard(TheDefaultTags().lock);
  std::swap(TheDefaultTags().entries, other);
}

void ResetTagListIfOutdated(XjSharedFileListRef list) {
  // Spares a current list the suspension and the lock. The check is repeated under the lock
  // because another thread may have rebuilt the list in the meantime.
  if (!IsOutdated(list)) return;
  // Must be declared before the guard: it then ends after it, and requests the synchronisation
  // when gRewriteMutex is free again.
  const TSidebarUpdateDisabler disabler(TGlobalNodes::ProjectsNode());
  const std::lock_guard guard(gRewriteMutex);
  if (IsOutdated(list)) Rebuild(list, /*entries=*/nullptr, /*withColourTags=*/true);
}

void TNode::ResetTagList(XjSharedFileListRef list, QkArrayRef entries, bool withColourTags) {
  const TSidebarUpdateDisabler disabler(TGlobalNodes::ProjectsNode());
  const std::lock_guard guard(gRewriteMutex);
  Rebuild(list, entries, withColourTags);
}

Item TNode::CreateTagNode(XjSharedFileListRef list, const TString& name, int16_t label,
                          XjSharedFileListItemRef after, bool visible, bool pinned) {
  // The name becomes the path of the URL, with its slashes kept: "To do/100%" gives
  // To%20do/100%25.
  const TString text = "x-corvell-wayfentag:" + EncodedURLPath(name.Utf8());
  const TRef<ZvURL*> url = ZvURL::withString(text.Held());
  if (!list || !url) return nullptr;

  // A label that the caller gives wins over one found by name. If neither exists, the null below
  // leaves the label property out.
  if (label == kLabelNone) label = TFSInfo::LabelNumberForLegacyTagName(name);
  const TRef<ZvDictionary*> properties = ZvDictionary::with(
      {{kXjSharedFileListItemHidden, QkBooleanWith(!visible)},
       {kXjSharedTagFileListItemUserPinned, QkBooleanWith(pinned)},
       {kXjSharedTagFileListItemLabel, label != kLabelNone ? ZvNumber::with(label) : nullptr}});
  return XjSharedFileListInsertItemURL(list, after, name.Held(), url.get(), properties.get());
}

// Gives true only if a tag went in, so false stands for an unreadable list as well as for names
// that are all present.
bool TNode::AddNewTags(XjSharedFileListRef list, const std::vector<TString>& names,
                       QkArrayRef entries) {
  const std::vector<Tag> described = Decode(entries);
  const std::lock_guard guard(gRewriteMutex);
  const std::optional<XjSharedFileListSnapshot> old = XjSharedFileListCopySnapshot(list);
  if (!old) return false;
  TagNames present;
  for (const Item& item : old->items)
    present.insert(XjSharedFileListItemCopyDisplayName(item.get()));

  // The new tags go in as one run, before the first tag that is not pinned.
  std::vector<Item> now = old->items;
  // With A pinned in A b c, this is the place of b, and x goes in behind A.
  auto place = std::ranges::find_if_not(now, IsPinned);
  for (const TString& name : names) {
    // Names added in this loop count as present too, so x and X in one call make one tag.
    if (!present.insert(name).second) continue;
    const auto tag = std::ranges::find(described, name, &Tag::name);
    const Item item = CreateTagNode(
        list, name, tag != described.end() ? tag->label : kLabelNone,
        place == now.begin() ? kXjSharedFileListItemBeforeFirst : std::prev(place)->get(),
        /*visible=*/true, /*pinned=*/false);
    // The insertion invalidates `place`, so it is taken anew, behind the new tag; the next name
    // then follows this one. After a failed insertion it stays, and the other names are still
    // tried.
    if (item) place = std::next(now.insert(place, item));
  }
  if (now.size() == old->items.size()) return false;
  RestorePinnedTags(list, old->items, std::move(now));
  return true;
}

TRef<NodeRef> TNode::CopyNodeWithTagName(const TString& name) {
  // Callers get null both without a container of tags and for an unknown name.
  const TNodePtr tags = TGlobalNodes::ProjectsNode();
  if (!tags) return nullptr;
  return TAutoRef<NodeRef>(tags->FindChildButDontSynchronize(name).CopyAsNodeRef());
}

TRef<ZvObject*> TNode::CopyTagQuery() {
  // LATER(searches): the query of SetUpDiscoveredTagsQuery. Nothing starts one so far.
  return nullptr;
}
