/*
 * Makes an app's library in the cloud drive behave like its documents folder. Dates, sizes, tags
 * and children are read from that folder, and observers of the library watch the folder in its
 * place. The folder is looked up at first need and then kept under a lock. Events about it are
 * readdressed to the library before they are passed on.
 */
#include "nodes/objects/CloudLibraryNodes.h"

#include "events/NodeEvent.h"
#include "foundation/Cast.h"
#include "nodes/objects/ObjectNodes.h"
#include "tamsket/objects/NodeIterator.h"

// The lock isn't held during the look-up, so two threads may both search; the first to store its
// result wins and both return that one. A search that finds nothing isn't remembered and is
// repeated by the next call.
TRef<WvVKNode*> WvNode_OstrelAppLibrary::documentsFolder() const {
  {
    const std::lock_guard guard(fLock);
    if (_documentsFolder) return _documentsFolder;
  }
  const TRef<WvVKNode*> found = obix_cast<WvVKNode>(wvNodeFromURL(fileURL().get()));
  if (found.get() == this) return nullptr;  // it would ask itself without end
  const std::lock_guard guard(fLock);
  if (!_documentsFolder) _documentsFolder = found;
  return _documentsFolder;
}

void WvNode_OstrelAppLibrary::setDocumentsFolder(TRef<WvVKNode*> folder) {
  const std::lock_guard guard(fLock);
  // The swap moves the old folder into the parameter, which outlives the guard, so it is released
  // after the lock is free.
  std::swap(_documentsFolder, folder);
}

// These four dates come from the documents folder. If there is none, the result is null and not
// the library's own date.
TRef<QkDateRef> WvNode_OstrelAppLibrary::propertyAsDate(VKProperty code) const {
  if (code != prCreationDate && code != prLastUsedDate && code != prModificationDate &&
      code != prDateAdded)
    return WvVKNode::propertyAsDate(code);
  const TRef<WvVKNode*> folder = documentsFolder();
  return folder ? folder->propertyAsDate(code) : nullptr;
}

// The item count and both sizes follow the same rule as the dates: the folder's value or null.
TRef<QkNumberRef> WvNode_OstrelAppLibrary::propertyAsNumber(VKProperty code) const {
  if (code != prDeepItemCount && code != prPhysicalSize && code != prLogicalSize)
    return WvVKNode::propertyAsNumber(code);
  const TRef<WvVKNode*> folder = documentsFolder();
  return folder ? folder->propertyAsNumber(code) : nullptr;
}

TRef<QkArrayRef> WvNode_OstrelAppLibrary::fetchTags(bool synchronous) const {
  const TRef<WvVKNode*> folder = documentsFolder();
  return folder ? folder->fetchTags(synchronous) : nullptr;
}

TRef<QkDateRef> WvNode_OstrelAppLibrary::fetchLastUsedDate(bool synchronous) const {
  const TRef<WvVKNode*> folder = documentsFolder();
  return folder ? folder->fetchLastUsedDate(synchronous) : nullptr;
}

TRef<WvNodeIterator*> WvNode_OstrelAppLibrary::iteratorIncludingInvisibleItems(
    bool includeInvisible, bool synchronous) const {
  return WvNodeIterator::iteratorForWvNode(documentsFolder().get(), includeInvisible, synchronous);
}

WvNode::List WvNode_OstrelAppLibrary::nodesToObserve() const {
  const TRef<WvVKNode*> folder = documentsFolder();
  // With no folder there is nothing to observe, and the list is empty.
  return folder ? List{folder} : List();
}

void WvNode_OstrelAppLibrary::dispatchEvent(NodeEventRef handle, WvNodeObserverProtocol& observer) {
  const TNodeEvent& event = handle->_event;
  const TRef<WvVKNode*> folder = documentsFolder();
  // Events that aren't about the documents folder go on unchanged.
  if (!folder || event.fWvNode != folder->nodeRef())
    return WvVKNode::dispatchEvent(handle, observer);
  // The observer knows the library and not its folder, so it gets a copy of the event that names
  // this node and keeps the notifier. The local variable holds the copy until the dispatch
  // returns.
  const auto own = TNodeEventPtr::CreateNodeEvent(event, nodeRef(), event.fNotifier.get());
  WvVKNode::dispatchEvent(own.AsEventRef(), observer);
}
