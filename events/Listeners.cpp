// The members of TNode that concern those who observe it.

#include "events/NotifierList.h"
#include "events/tasks/ExternalSources.h"
#include "events/tasks/NodeTask.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/NodeOverflow.h"

namespace {

// The count at which support ends: a node with 127 registrations still has it, one with 128 does
// not.
constexpr uint32_t kMaximumKQueueRegistrations = 128;

// A node without a list has had no registrations, so the count is 0.
uint32_t CountOf(const TNotifierList* list, NodeNotificationOptions option) {
  return list ? list->Count(option) : 0;
}

}  // namespace

// -- Registrations

TNotifierList* TNode::FindNotifierList() const {
  // Makes no list, so that asking about a node that nobody observes adds nothing to it.
  const std::lock_guard guard(InfoLock());
  return fOverflow ? fOverflow->fNotifierList.get() : nullptr;
}

TNotifierList& TNode::GetNotifierList() {
  // The list is looked for and made under one lock, so two threads that come first together get
  // the same one. The reference is used after the lock is released, so the list must stay in place
  // once it is made.
  const std::lock_guard guard(InfoLock());
  std::shared_ptr<TNotifierList>& list = Overflow().fNotifierList;
  if (!list) list = std::make_shared<TNotifierList>(*this);
  return *list;
}

uint32_t TNode::ChildRegistrationCount() const {
  return CountOf(FindNotifierList(), kNotifyChildren);
}

uint32_t TNode::DeepChildRegistrationCount() const {
  return CountOf(FindNotifierList(), kNotifyDeepChildren);
}

int32_t TNode::RegisterChangeNotification(TClientChangeNotifier* client,
                                          NodeNotificationOptions options) {
  if (!client) return kStatusNoValue;
  // Strips the folder options from an alias without an error: the registration still takes place
  // with what remains.
  if (IsAlias()) options &= ~TNotifierList::kFolderOptions;
  GetNotifierList().Register(*client, this, options);
  return kStatusOK;
}

int32_t TNode::UnregisterChangeNotification(TClientChangeNotifier* client,
                                            const TNodePtr& registrationParent,
                                            NodeNotificationOptions options) {
  if (!client) return kStatusNoValue;
  // The outcome is not reported, so giving up a registration that never existed also returns
  // kStatusOK.
  GetNotifierList().Unregister(*client, registrationParent.get(), options);
  return kStatusOK;
}

void TNode::CarryRegistrationsToNewParent() {
  if (TNotifierList* const list = FindNotifierList()) list->FollowToNewParent();
}

// -- Changes that a source has reported

void TNode::HandleListeners(NodeRequestOptions options) {
  // Comes before the request, so that whoever reads the free space after the sync does not get the
  // old figure.
  if (const Volume volume = GetVolumeInfo()) volume->InvalidateFeeSpaceAndCapacityOfContainer();
  RequestSynchronize(options);
}

void TNode::HandleRecursiveListeners() {
  // Done even if nobody wants the sizes now, so that a later reader does not take the old ones for
  // valid.
  SetSizesAreValid(false);
  if (!GetFSInfo()->Has(RecordFlag::kSizesWanted)) return;

  const TNodePtr parent = GetParent();
  // A deep observer of the parent counts as well as one of the folder itself, since it is shown
  // the sizes of the parent's children.
  const bool isObserved = (parent && parent->DeepChildRegistrationCount() > 0) ||
                          DeepChildRegistrationCount() > 0 || Has(NodeFlag::kPackageSizesWanted);
  if (!isObserved) return;
  PostFolderSizingTaskRequest(std::make_shared<TNodeTask>(this, kTaskSizeFolder, prLogicalSize,
                                                          TPropertyValue(), kNoOptions),
                              /*force=*/false);
}

bool TNode::FSNotificationsSupported() const {
  const Volume volume = GetVolumeInfo();
  if (!volume) return false;
  const VolumeTraits& traits = volume->Traits();
  // Remote events count only for a volume that is not local: a local one without notifications is
  // unsupported even if it has the remote trait.
  const bool isSupported =
      traits.fSupportsNotifications || (!traits.fIsLocal && traits.fSupportsRemoteEvents);
  return isSupported && KQueueRegistrationCount() < kMaximumKQueueRegistrations;
}
