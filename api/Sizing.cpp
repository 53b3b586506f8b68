/*
 * Measures an item in one of two ways. A stored package size is used when there is one and the
 * client has no skip callback; otherwise the sizer walks the item and asks the client's callbacks
 * on the way. The results are written only on success, and only if the client has set their
 * version to 0.
 */
#include "tamsket/Sizing.h"

#include "api/Entry.h"
#include "fsaccess/walking/OperationSizer.h"
#include "nodes/sizing/PackageSize.h"

static_assert(sizeof(NodeSizingResultsV2) == 64 && offsetof(NodeSizingResultsV2, items) == 8);

VKStatus _NodeSizingV2(QkURLRef itemURL, QkURLRef destinationURL, const NodeClientContext* context,
                       NodeSizingResultsV2* results, NodeSizingCallbacks callbacks) {
  return Entry([&] {
    const auto item = qk_cast<QkURLRef>(itemURL);
    if (!item || !results || results->version != 0) return kStatusNoValue;

    // A stored size covers the whole package, so it cannot serve a client that may leave items
    // out. A size of 0 is a valid answer; anything negative leads to the walk.
    const int64_t known = callbacks.skip ? kSizeUnavailable : StoredPackageSize(item);
    if (known >= 0) {
      *results = {.version = 0,
                  .items = 1,
                  .visibleItems = 1,
                  .logicalBytes = known,
                  .estimatedBytes = known,
                  .physicalBytes = known,
                  .skippedItems = 0,
                  .folders = 1};
      return kStatusOK;
    }

    void* const info = context ? context->info : nullptr;
    TOperationSizer::SkipFilter skip;
    TOperationSizer::CancelHandler cancel;
    // Wrapped only when given, since the wrappers call the client's pointer without another check.
    if (callbacks.skip)
      skip = [=](QkURLRef each, QkURLRef folder) { return callbacks.skip(each, folder, info); };
    if (callbacks.cancel) cancel = [=] { return callbacks.cancel(info); };
    TOperationSizer::Totals totals;
    const VKStatus status = TOperationSizer::SizeItem(item, qk_cast<QkURLRef>(destinationURL),
                                                      std::move(skip), std::move(cancel), totals);
    if (status != kStatusOK) return status;
    *results = {.version = 0,
                .items = totals.fFSItems,
                .visibleItems = totals.fUserVisibleItems,
                .logicalBytes = totals.fLogicalBytes,
                .estimatedBytes = totals.fEstimatedBytes,
                .physicalBytes = totals.fPhysicalBytes,
                .skippedItems = totals.fSkippedItems,
                .folders = totals.fFolders};
    return kStatusOK;
  });
}
