/*
 * Deletes items by node or by URL, and removes old items from trash folders. The bodies run in
 * Entry; for the URL functions ErrorOf then turns the status into an error that the client owns,
 * or into null on success. A list of URLs ends at its first failure, whereas the cleaning of
 * trashes goes on to the last folder and reports the first failure.
 */
#include "tamsket/Deletion.h"

#include <span>

#include "api/Entry.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/Helper.h"
#include "operations/NodeDelete.h"
#include "platform/objects/Error.h"

namespace {

// This runs after the Entry of the deletion has returned. Making the error needs an Entry of its
// own, which stops exceptions and hands the reference to the client.
QkErrorRef ErrorOf(VKStatus status) {
  if (status == kStatusOK) return nullptr;
  return Entry([&] { return ZvError::with(kQkErrorDomainOSStatus, status); });
}

// Null for whatever is no application, and for an application without such a container.
TRef<QkStringRef> ContainerOf(const TFSInfo& item) {
  const std::shared_ptr<TQkURLInfo> application =
      item.IsApplication() ? item.GetNewFilePathQkURLInfo() : nullptr;
  return application ? application->ContainerURLForTemplateApplication() : nullptr;
}

}  // namespace

VKStatus DeleteNode(NodeRef handle) {
  return Entry([&] {
    // A node whose item has already left the graph counts as no item.
    const TNodePtr node = Valid(handle);
    return node ? DeleteItemOfNode(node, {}) : kStatusNoItem;
  });
}

// -- By URL

QkErrorRef VK_DeleteItem(QkURLRef item) {
  return VK_DeleteItemDeep(item, /*deleteLocked=*/false, /*deleteBusy=*/false);
}

QkErrorRef VK_DeleteItemDeep(QkURLRef url, bool deleteLocked, bool deleteBusy) {
  return ErrorOf(Entry([&] {
    TFSInfo item;
    if (const VKStatus status = item.initialize(qk_cast<QkURLRef>(url), XjProperties::Fetch))
      return status;
    return item.Delete(MakeHelper(/*elevated=*/false).get(), deleteLocked, deleteBusy);
  }));
}

QkErrorRef VK_DeleteItemsDeep(QkArrayRef urls, bool deleteLocked, bool deleteBusy) {
  return ErrorOf(Entry([&] {
    const auto array = qk_cast<QkArrayRef>(urls);
    // Null and objects that are no array both end here.
    if (!array) return kStatusNoValue;
    const std::unique_ptr<IHelper> helper = MakeHelper(/*elevated=*/false);
    for (const auto& url : *array) {
      TFSInfo item;
      VKStatus status = item.initialize(qk_cast<QkURLRef>(url.get()), XjProperties::Fetch);
      if (status != kStatusOK) return status;
      // The application tells where its data are, but they go after it: it may have to stay.
      const TRef<QkStringRef> container = ContainerOf(item);
      status = item.Delete(helper.get(), deleteLocked, deleteBusy);
      // Items before this one stay deleted, and those after it are not touched.
      if (status != kStatusOK) return status;
      TQkURLInfo::DeleteContainerForTemplateApplication(container.get());
    }
    return kStatusOK;
  }));
}

// -- Trashes

VKStatus NodeRemoveTrashItemsOlderThanDate(uint32_t count, const NodeRef* folders,
                                           QkAbsoluteTime date) {
  return Entry([&]() -> VKStatus {
    if (!folders) return kStatusNoValue;
    const std::unique_ptr<IHelper> helper = MakeHelper(/*elevated=*/false);
    if (!helper) return kStatusAccessDenied;
    if (const VKStatus status = helper->ConnectAsUser()) return status;
    VKStatus firstFailure = kStatusOK;
    for (const NodeRef handle : std::span(folders, count)) {
      const TNode* const folder = Valid(handle);
      // Null handles, nodes that are gone and virtual nodes are passed over and do not count as
      // failures.
      if (!folder || folder->IsVirtual()) continue;
      const VKStatus status = helper->RemoveTrashItemsOlderThanDate(folder->Path(), date);
      // Only the first failure is kept: the results OK, kStatusIOError, OK give kStatusIOError.
      if (firstFailure == kStatusOK) firstFailure = status;
    }
    return firstFailure;
  });
}
