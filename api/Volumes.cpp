/*
 * Answers questions about the volume that a node lies on, and ejects or unmounts it. Functions
 * that take a handle apart do so inside Entry, where Weak or Valid turns it into a node or null.
 * The yes-or-no questions all go through Is to VolumeIs, so a failure there reads as "no".
 * Ejecting and unmounting first refuse unfit nodes and then share Leave, which acts at once or
 * through a request.
 */
#include "tamsket/Volumes.h"

#include "api/Entry.h"
#include "fsaccess/volumes/VolumeInfo.h"

namespace {

// `answer` goes in as the attribute asked about and comes back as what holds of it, so zero means
// no.
bool Is(NodeRef node, VolumeAttributes attribute) {
  VolumeAttributes answer = attribute;
  return VolumeIs(node, &answer) == kStatusOK && answer != 0;
}

// Null stands both for no node and for a node without a volume; callers need not tell them apart.
TNode::Volume VolumeOf(const TNode* node) {
  return node ? node->GetVolumeInfo() : nullptr;
}

// Runs the node's function now, or by a task of the request.
VKStatus Leave(TNode& node, int32_t (TNode::*leave)(), NodeTaskKind kind, NodeRequestRef request) {
  // Without a request the caller gets the real result. With one, kStatusOK only says that the task
  // was requested, and the outcome is found in the request's task.
  if (!request) return (node.*leave)();
  node.RequestTask(kind, prNullProperty, {}, request, kNoOptions);
  return kStatusOK;
}

}  // namespace

NodeRef NodeCopyVolume(NodeRef handle) {
  return Entry([&] {
    const TNode* const node = Valid(handle);
    return node ? node->GetVolume(/*byNumber=*/true) : TNodePtr();
  });
}

// -- Questions

VKStatus VolumeIs(NodeRef handle, VolumeAttributes* attributes) {
  return Entry([&] {
    // Checked before the handle, so a null pointer gives kStatusNoValue even with a bad handle.
    if (!attributes) return kStatusNoValue;
    const TNode* const node = Weak(handle);
    return node ? node->VolumeIs(*attributes) : kStatusNoItem;
  });
}

bool VolumeIsLocal(NodeRef node) {
  return Is(node, kVolumeAttributeLocal);
}
bool VolumeIsEjectable(NodeRef node) {
  return Is(node, kVolumeAttributeEjectable);
}
bool VolumeIsUnmountable(NodeRef node) {
  return Is(node, kVolumeAttributeUnmountable);
}
bool VolumeHasNoVolumeSizes(NodeRef node) {
  return Is(node, kVolumeAttributeNoSizes);
}
bool VolumeIsReadOnly(NodeRef node) {
  return Is(node, kVolumeAttributeReadOnly);
}
bool VolumeSupportsACLs(NodeRef node) {
  return Is(node, kVolumeAttributeAccessLists);
}

QkStringRef VolumeCopyTrashPath(NodeRef node, bool create) {
  return Entry([&]() -> TRef<QkStringRef> {
    const TNode::Volume volume = VolumeOf(Weak(node));
    const TString path = volume ? volume->TrashPath(create) : TString();
    return path.IsEmpty() ? nullptr : path.Held();
  });
}

bool NodeOnSamePhysicalDevice(NodeRef a, NodeRef b) {
  return Entry([&] {
    // Equal handles need no lookup. Two nulls are left out here and end as false.
    if (a && a == b) return true;
    const TNode::Volume volume = VolumeOf(Valid(a));
    const TNode::Volume other = VolumeOf(Valid(b));
    return volume && other && volume->SamePhysicalDevice(other.get());
  });
}

uint16_t VolumeGetRole(NodeRef) {
  return 0;
}

VKStatus VolumeCopyVolumeGroupIdentifier(NodeRef node, QkStringRef* identifier) {
  return Entry([&] {
    if (!identifier) return kStatusNoValue;
    *identifier = nullptr;
    // The identifier stays null even on success; the status tells only whether the node has a
    // volume.
    return VolumeOf(Weak(node)) ? kStatusOK : kStatusNoSuchThing;
  });
}

// -- Leaving

VKStatus NodeVolumeEject(NodeRef handle, const void*, NodeRequestRef request) {
  return Entry([&] {
    if (!handle) return kStatusNoValue;
    TNode* const node = Valid(handle);
    if (!node) return kStatusNoItem;
    if (node->IsVirtual()) return kStatusNoValue;
    return Leave(*node, &TNode::VolumeEject, kTaskEjectVolume, request);
  });
}

VKStatus NodeVolumeUnmount(NodeRef handle, const void*, NodeRequestRef request) {
  return Entry([&] {
    if (!handle) return kStatusNoValue;
    TNode* const node = Valid(handle);
    if (!node) return kStatusNoItem;
    // Servers and share points can be unmounted although they are virtual, whereas NodeVolumeEject
    // refuses every virtual node.
    if (node->IsVirtual() && !node->IsServer() && !node->IsSharePoint()) return kStatusNoValue;
    return Leave(*node, &TNode::VolumeUnmount, kTaskUnmountVolume, request);
  });
}
