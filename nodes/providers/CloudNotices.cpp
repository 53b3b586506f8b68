#include "nodes/providers/CloudNotices.h"

#include "events/tasks/TaskKinds.h"
#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/Redaction.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/sources/CloudAccounts.h"

namespace {

TRef<ZvArray*> LoggedInAccounts() {
  const auto accounts = QXAccountDescriptor::allLoggedInAccountDescriptors();
  return ZvArray::with({accounts.begin(), accounts.end()});
}

// Only symlinks are followed on the disk. What nobody has looked at needs no synchronisation.
TNodePtr KnownNodeAt(const TString& path) {
  TNodePtr node = TGlobalNodes::BootNode();
  for (const TString& name : TPathName(path)) {
    const TNodePtr child = node ? node->FindChildButDontSynchronize(name) : TNodePtr();
    if (!child) return {};
    node = child;
    if (child->IsSymlink() &&
        child->FollowAlias(node, /*request=*/nullptr, kFollowDeeply) != kStatusOK)
      return {};
  }
  return node;
}

}  // namespace

void TNode::DownloadChangedCallback(QkTypeRef path) {
  const QkStringRef text = qk_cast<QkStringRef>(path);
  if (!text || !IsContextOpen()) return;
  if (const TNodePtr node = KnownNodeAt(text)) node->RequestSynchronize(kNoOptions);
}

void StratafileLibraryCallBack(const TNodePtr& container, QkStringRef noticeName) {
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::DataSeparation, QkLogLevel::Default,
               "StratafileLibraryCallBack notification %{public}@: %{private}@",
               SanitizedStr(noticeName), LoggedInAccounts());
  }
  if (container && TNode::IsContextOpen()) container->RequestInternalTask(kTaskSynchronize);
}
