// What a provider's item forbids on its node, and the labels that it adds.
#include "fsaccess/items/SpecialDates.h"
#include "nodes/Node.h"
#include "nodes/providers/ProviderLog.h"
#include "platform/sources/ProviderItem.h"
#include "platform/sources/Replies.h"
#include "tamsket/Permissions.h"

namespace {

bool IsBeingCopied(const YBItem& item) {
  const TRef<ZvDate*> created = item.creationDate();
  return created && created->absoluteTime() == kBusyFolderDate;
}

// The item, then those above it as far as the root or a node without one.
std::vector<TRef<YBItem*>> WithAncestors(const TNode& node, const TRef<YBItem*>& item) {
  std::vector<TRef<YBItem*>> items = {item};
  for (TNodePtr above = node.GetParent(); above && !items.back()->isRootContainer();
       above = above->GetParent()) {
    TRef<YBItem*> next = above->GetYBItem();
    if (!next) break;
    items.push_back(std::move(next));
  }
  return items;
}

}  // namespace

uint32_t TNode::ApplyYBItemRestrictions(uint32_t permissions) const {
  const TFSInfo::Ptr record = GetFSInfo();
  uint32_t forbidden = record->YBItemPermissionRestrictions();
  const TRef<YBItem*> item =
      permissions & forbidden & kPermissionRead ? record->GetYBItem() : nullptr;
  if (item && IsBeingCopied(*item)) {
    forbidden &= ~kPermissionRead;
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::CopyEngine, QkLogLevel::Default,
                 "Unreadable YBItem found with busy creation date, forcing read capability to "
                 "match local file: %@",
                 item);
    }
  }
  return permissions & ~forbidden;
}

TRef<ZvArray*> TNode::CopyDecorationLabels(const YBItemDecoration* decoration) const {
  const TRef<YBItem*> item = GetYBItem();
  if (!item || !decoration) return nullptr;
  const TRef<ZvArray*> labels = decoration->requiresFetchingInfoFirst()
                                    ? decoration->labelsWithInfo(WithAncestors(*this, item))
                                    : decoration->labelsWithItem(*item);
  if (!labels) {
    LogAboutProvider(
        QkLogLevel::Error,
        "Failed to get labels for decorations: %{public}@ for item: %{public}@ error: %{public}@",
        decoration, item, ErrorFrom(UnansweredFailure()));
  }
  return labels;
}
