/*
 * Remembers a node's tags when a write opens and settles the consequences when it closes. The
 * constructor fetches the old tags, the caller reports a status, and the destructor acts on
 * success alone: it refreshes or notifies the node and then hands tags that were not there before
 * to the shared list.
 */
#include "nodes/properties/PropertySetterContext.h"

#include "foundation/Cast.h"
#include "fsaccess/items/TagEncoding.h"
#include "nodes/properties/TagBearer.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/lists/SharedFileList.h"

namespace {

// Sorts the names anew by TTagCompare, because set_difference needs both sides in the order it
// compares by. To it "OLD" and "old" are the same tag.
std::set<TString, TTagCompare> NamesOf(QkArrayRef tags) {
  const std::set<TString> names = TagEncoding::TagsFromAttributes(tags);
  return {names.begin(), names.end()};
}

}  // namespace

TNodePropertySetterContext::TNodePropertySetterContext(const TNodePtr& node, Property code,
                                                       const TPropertyReference& value)
    : fNode(node), fProperty(code), fValue(value) {
  if (!IsTagsProperty(code)) return;
  // The record then knows its tags, so its refresh finds the difference.
  const TFSInfo::Ptr record = TagBearerOf(*node)->GetFSInfo();
  fOldTags = NamesOf(record->CopyTagsAndAttributes(/*fetch=*/true).get());
}

TNodePropertySetterContext::~TNodePropertySetterContext() {
  if (fStatus != kStatusOK) return;
  const TFSInfo::Ptr record = fNode->GetFSInfo();
  // An item of a file list is announced directly and an ordinary one through a refresh; a query
  // hit gets neither here.
  if (record->GetFileListItem()) {
    fNode->SendNotification(kEventPropertyChanged, fNode, fProperty);
  } else if (!record->IsQueryHit()) {
    fNode->HandleSync(kRefreshRecord);
  }

  if (!IsTagsProperty(fProperty)) return;
  if (record->IsQueryHit() || record->VirtualType() == FSInfoVirtualType::CloudLibrary)
    fNode->SendNotification(kEventPropertyChanged, fNode, prWayfenTagAndAttrs);
  RegisterNewTags();
}

void TNodePropertySetterContext::RegisterNewTags() const {
  QkArrayRef tags = qk_cast<QkArrayRef>(fValue.As<QkArrayRef>().value);
  if (tags && fProperty == prWayfenTagAttrsLabel)  // a pair of the tags and the label
    tags = tags->count() > 0 ? qk_cast<QkArrayRef>(tags->objectAtIndex(0)) : nullptr;

  std::vector<TString> added;
  std::ranges::set_difference(NamesOf(tags), fOldTags, std::back_inserter(added), TTagCompare());
  if (added.empty()) return;
  if (const TRef<XjSharedFileListRef> list = TNode::GetProjectsFileList())
    TNode::AddNewTags(list.get(), added, tags);
}
