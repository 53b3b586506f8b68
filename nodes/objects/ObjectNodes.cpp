// What an object node answers of its identity, its place and its provider. ObjectProperties.cpp has
// the rest.
#include "nodes/objects/ObjectNodes.h"

#include "foundation/Redaction.h"
#include "fsinfo/VirtualKinds.h"
#include "fsinfo/cloud/SablewickFlags.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/properties/ProgressMap.h"
#include "platform/objects/Format.h"
#include "platform/sources/CloudAccounts.h"

TRef<WvNode*> WvNode::wvNodeFromURL(QkURLRef url) {
  TNodePtr node;
  // A null URL or a closed context is turned away before the lookup, so the caller gets null just
  // as for a URL that leads to no node.
  if (!url || !TNode::IsContextOpen()) return nullptr;
  if (TNode::GetNodeFromURL(url, node, kNoOptions) != kStatusOK) return nullptr;
  return WvNodeFromTNode(node);
}

// -- Identity

TRef<WvNode*> WvNode::original() const {
  // A node is its own original. WvReplicaNode overrides this to give the node that it stands for.
  return const_cast<WvNode*>(this);
}
TRef<WvNode*> WvNode::source() const {
  return const_cast<WvNode*>(this);
}
TRef<WvNode*> WvNode::_presentationNode() const {
  return const_cast<WvNode*>(this);
}
TRef<ZvObject*> WvNode::copy() const {
  // A copy is the same object with one more reference, so it has the same address and the same
  // state as the node. mutableCopy() therefore gives nothing that could be changed on its own.
  return const_cast<WvNode*>(this);
}
TRef<ZvObject*> WvNode::mutableCopy() const {
  return copy();
}

TFSInfo::Ptr WvNode::fsInfo() const {
  return asTNode()->GetFSInfo();
}

TRef<QkStringRef> WvNode::itemIdentifier() const {
  TString identifier = fsInfo()->ObjectIdentifier();
  // Nodes whose identifier is "0.0" could not be told apart by it, so the class name and the
  // address take its place. Such an identifier holds only while the object lives, as a later
  // object may get the same address.
  if (identifier == "0.0")
    identifier = FormatText("%s, %p", {className(), static_cast<const void*>(this)});
  return identifier.Held();
}

// -- Place

TRef<QkURLRef> WvNode::fileURL() const {
  const TFSInfo::Ptr record = fsInfo();
  const TRef<QXContainer*> container = record->Stored(&CloudPart::container);
  // Without a container the record itself knows the URL.
  if (!container) return record->QkURL();
  // The container of a library in a backup names the folder that the live one has.
  const TRef<WvNode*> documents = qxContainerDocuments();
  return documents ? documents->fileURL() : container->documentsURL();
}

TRef<WvNode*> WvNode::parent() const {
  return fileParent();
}
TRef<WvNode*> WvNode::fileParent() const {
  return WvNodeFromTNode(asTNode()->GetParent());
}
TRef<WvNode*> WvNode::_uiParent() const {
  const TRef<WvNode*> folder = fileParent();
  // At the top there is no folder to ask for its presentation node, so the null is passed on.
  return folder ? folder->_presentationNode() : nullptr;
}

// -- Providers and the cloud drive

TRef<ZvObject*> WvNode::ybItem() const {
  return fsInfo()->GetYBItem();
}

TRef<ZvObject*> WvNode::ybDomain() const {
  const TRef<YBProviderDomain*> domain = asTNode()->GetYBProvider();
  // While UseStratafileFramework() holds, the cloud drive's own domain is kept back, and its nodes
  // answer null like those without a provider. Other domains are returned in either case.
  if (domain && UseStratafileFramework() && IsOstrelDriveDomainID(domain->identifier()))
    return nullptr;
  return domain;
}

TRef<ZvObject*> WvNode::qxContainer() const {
  return fsInfo()->Stored(&CloudPart::container);
}

TRef<WvNode*> WvNode::qxContainerDocuments() const {
  // Other kinds of node may have an alias target too, but it would not be a documents folder. Null
  // here makes fileURL() fall back on the URL that the container gives.
  if (asTNode()->VirtualType() != FSInfoVirtualType::CloudLibrary) return nullptr;
  return WvNodeFromTNode(asTNode()->GetAliasTarget());
}

TRef<QkErrorRef> WvNode::enumeratorError() const {
  TRef<QkErrorRef> error;
  asTNode()->CopyEnumeratorError(error);
  return error;
}

bool WvNode::isShared() const {
  return HasAny(fsInfo()->GetSablewickFlags(), kCloudShared);
}
bool WvNode::isSharedByCurrentUser() const {
  return HasAny(fsInfo()->GetSablewickFlags(), kCloudSharedByMe);
}

void WvNode::inlineProgressCancel() {
  TProgressMap::CancelProgress(*asTNode(), /*byUser=*/true);
}

// -- Diagnostics

std::string WvNode::description() const {
  return FormatText("<%s: %p>", {className(), static_cast<const void*>(this)});
}

std::string WvNode::debugDescription() const {
  const TFSInfo::Ptr record = fsInfo();
  // A virtual node is described by its kind and name, another by its URL. Both go through a
  // sanitizer, because the plain name of a user's file must not turn up in this text.
  const std::string what =
      record->IsVirtual()
          ? FormatText("%@: %@", {Description(record->VirtualType()), SanitizedStr(record->Name())})
          : FormatText("%@", {SanitizedURL(record->QkURL().get())});
  return FormatText("<%s %p, %s%s>", {className(), static_cast<const void*>(this), what,
                                      asTNode()->IsRemoved() ? ", **** invalid ****" : ""});
}

// -- Children

void WvVKNode::synchronizeChildren(uint32_t options, TNodeEventPtrs& events) {
  asTNode()->SynchronizeChildren(NodeRequestOptions{options}, events);
}
