/*
 * Measures a folder through TOperationSizer and puts its totals and status into one result object.
 * A failure does not throw or return null: the object then carries an error, which callers have to
 * look at before they use the numbers.
 */
#include "tamsket/objects/FolderSize.h"

#include "fsaccess/walking/OperationSizer.h"
#include "platform/objects/Error.h"
#include "tamsket/objects/Node.h"

WvFolderSize::~WvFolderSize() = default;

TRef<WvFolderSize*> WvNode::sizeFolder(QkURLRef folder, QkURLRef forCopyInto,
                                       WvFolderNodeSizingDelegate* delegate) {
  // Without a delegate both callbacks answer false, so nothing is left out and the count runs to
  // its end. The delegate is held as a plain pointer and must live until the call returns.
  const auto skip = [=](QkURLRef item, QkURLRef parent) {
    return delegate && delegate->WvNodeSizingSkip(item, parent);
  };
  const auto cancel = [=] { return delegate && delegate->WvNodeSizingCancel(); };
  TOperationSizer::Totals totals;
  const int32_t status = TOperationSizer::SizeItem(folder, forCopyInto, skip, cancel, totals);

  TRef<WvFolderSize*> size = TAutoRef(new WvFolderSize);
  if (status != kStatusOK) size->_error = ZvError::with(kQkErrorDomainOSStatus, status);
  size->_totalItems = totals.fFSItems;
  size->_userVisibleItems = totals.fUserVisibleItems;
  size->_logicalBytes = totals.fLogicalBytes;
  size->_physicalBytes = totals.fPhysicalBytes;
  size->_skippedItemCount = totals.fSkippedItems;
  size->_folderCount = totals.fFolders;
  return size;
}
