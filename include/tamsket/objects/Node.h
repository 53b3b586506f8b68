// Nodes as objects, for clients in C++20. The object is also the node's handle (NodeRef).
//
// While the library is closed no node is found, and none has children.
//
// Any thread may call. No method reports a status: what cannot be read is null, 0 or false. On the
// main thread a value that may be slow to fetch is not waited for. It is fetched in the background,
// and the node's observers hear of it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "tamsket/Events.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/Status.h"
#include "tamsket/objects/Object.h"

// The library's own. Clients only pass them on.
class TFSInfo;
class TFSVolumeInfo;
class TNode;
class TNodeEventPtrs;
class TNodePtr;

class WvFolderNodeSizingDelegate;
class WvFolderSize;
class WvNodeIterator;
class WvNodeObserverProtocol;

class VK_EXPORT WvNode : public ZvObject {
 public:
  using List = std::vector<TRef<WvNode*>>;

  static constexpr int tamsketAPIVersion() { return 449; }

  // Open the library for a file manager, and close it. Context.h has more.
  static void start();
  static VKStatus end();

  // The item with all that it holds, counted now and on this thread, however long that takes. The
  // delegate may be null. `forCopyInto`, if not null, is a folder: the space on disk is then what a
  // copy takes on the volume of that folder.
  static TRef<WvFolderSize*> sizeFolder(QkURLRef folder, QkURLRef forCopyInto = nullptr,
                                        WvFolderNodeSizingDelegate* delegate = nullptr);

  static WvNode* nodeFromNodeRef(NodeRef handle) { return reinterpret_cast<WvNode*>(handle); }
  static TRef<WvNode*> wvNodeFromURL(QkURLRef url);

  // The containers of the cloud drive's libraries and the folders of the user's own files there,
  // for the personal account and for the managed one.
  static TRef<WvNode*> OstrelLibrariesContainer();
  static TRef<WvNode*> OstrelDefaultContainer();
  static TRef<WvNode*> dataSeparatedOstrelLibrariesContainer();
  static TRef<WvNode*> dataSeparatedOstrelDefaultContainer();
  static TRef<WvNode*> providerDomainsContainer();

  // -- Identity

  NodeRef nodeRef() const { return reinterpret_cast<NodeRef>(const_cast<WvNode*>(this)); }
  virtual TNode* asTNode() const = 0;
  virtual std::string className() const = 0;
  virtual TRef<WvNode*> original() const;  // of a replica, else this node
  virtual TRef<WvNode*> source() const;    // of a proxy, else this node
  virtual TRef<WvNode*> _presentationNode() const;
  virtual TRef<QkStringRef> itemIdentifier() const;
  std::shared_ptr<TFSInfo> fsInfo() const;

  // A copy is the node itself.
  TRef<ZvObject*> copy() const override;
  TRef<ZvObject*> mutableCopy() const override;

  // -- Place

  virtual TRef<QkURLRef> fileURL() const;
  virtual TRef<WvNode*> parent() const;
  virtual TRef<WvNode*> fileParent() const;
  virtual TRef<WvNode*> _uiParent() const;

  // -- What it is

  virtual TRef<QkStringRef> displayName() const;
  virtual TRef<QkStringRef> fileName() const;
  virtual TRef<ZvObject*> contentType() const;
  virtual TRef<QkStringRef> typeIdentifier() const;
  virtual bool isFolder() const;  // a package is none
  virtual bool isPackage() const;
  virtual bool isVisible() const;
  virtual bool isTrashed() const;
  virtual bool requiresForcedSyncing() const;  // its volume does not report changes

  // Each takes the bits that are asked about, and answers those that hold.
  virtual uint64_t nodeIs(uint64_t attributes) const;
  virtual uint32_t volumeIs(uint32_t attributes) const;
  virtual uint32_t nodePermissions(uint32_t permissions) const;

  // -- Dates, sizes and tags

  virtual TRef<QkDateRef> creationDate() const;
  virtual TRef<QkDateRef> contentModificationDate() const;
  virtual TRef<QkDateRef> lastUsedDate() const;
  virtual TRef<QkDateRef> fetchLastUsedDate(bool synchronous) const;
  virtual TRef<QkNumberRef> documentSize() const;  // -1 when it is not known
  // Of the visible ones: negative while it is not known, and null for a file.
  virtual TRef<QkNumberRef> childItemCount() const;
  // Null when it has none. Each tag has the keys "label", its name, and "color", a number.
  virtual TRef<QkArrayRef> tags() const;
  virtual TRef<QkArrayRef> fetchTags(bool synchronous) const;

  // -- Providers and the cloud drive

  virtual TRef<ZvObject*> ybItem() const;
  virtual TRef<ZvObject*> ybDomain() const;
  virtual TRef<ZvObject*> qxContainer() const;
  virtual TRef<WvNode*> qxContainerDocuments() const;
  virtual TRef<QkErrorRef> enumeratorError() const;
  virtual TRef<QkArrayRef> itemDecorations() const;
  virtual TRef<ZvObject*> ownerNameComponents() const;
  virtual bool isShared() const;
  virtual bool isSharedByCurrentUser() const;
  virtual bool isTopLevelSharedItem() const;
  virtual void inlineProgressCancel();

  // -- Any property, by its code (PropertyCodes.h)

  virtual TRef<QkNumberRef> propertyAsNumber(VKProperty code) const;  // 0 when it was not read
  virtual TRef<QkDateRef> propertyAsDate(VKProperty code) const;      // likewise
  virtual TRef<QkStringRef> propertyAsString(VKProperty code) const;
  virtual TRef<QkArrayRef> propertyAsArray(VKProperty code) const;  // waits on no thread
  virtual TRef<QkDictionaryRef> propertyAsDictionary(VKProperty code) const;
  virtual TRef<ZvObject*> propertyAsZvObject(VKProperty code) const;
  virtual bool propertyAsBool(VKProperty code) const;

  // -- Diagnostics. Names and paths in them are redacted.

  std::string description() const override;  // class and address
  virtual std::string debugDescription() const;
  std::string redactedDescription() const { return debugDescription(); }
  std::string longDescription() const { return debugDescription(); }

  // For debuggers. The library keeps no list of its objects, so these show none.
  static List _allInstances() { return {}; }
  static List _allRootInstances() { return {}; }
  static void _forEachNodeDeep(void (* /*visit*/)(WvNode*)) {}
  List _debugChildren() const { return {}; }

 protected:
  WvNode() = default;
};

// Every node of the graph. It holds the library's node in itself: the two are one allocation.
class VK_EXPORT WvVKNode : public WvNode {
 public:
  TNode* asTNode() const final;
  std::string className() const override;

  // Without `synchronous`, a folder that was never listed is listed in the background.
  virtual TRef<WvNodeIterator*> iteratorIncludingInvisibleItems(bool includeInvisible,
                                                                bool synchronous) const;
  virtual void synchronizeChildren(uint32_t options, TNodeEventPtrs& events);

  // What an observer of this node registers with, and how it hears of their events. The functions
  // of Events.h read an event.
  virtual List nodesToObserve() const;
  virtual void dispatchEvent(NodeEventRef event, WvNodeObserverProtocol& observer);

 protected:
  WvVKNode(const TNodePtr& parent, std::shared_ptr<TFSInfo> record,
           std::shared_ptr<TFSVolumeInfo> volume);
  ~WvVKNode() override;

 private:
  friend class TNode;

  alignas(8) std::byte _node[72];
};
