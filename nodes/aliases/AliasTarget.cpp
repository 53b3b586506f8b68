/*
 * Keeps the target that a node has found for its alias, in the node's overflow under the info
 * lock. Each change goes through Exchange, which swaps the pointer under that lock and then, with
 * the lock free, updates the record, moves the registration, removes an old placeholder and sends
 * the event. A placeholder is a parentless node that stands in until the real target is known;
 * IsResolved tells the two apart. The members of TNode at the end read this state or pass changes
 * on to TAliasTarget.
 */
#include "nodes/aliases/AliasTarget.h"

#include "nodes/NodeOverflow.h"
#include "platform/threads/Dispatch.h"

namespace {

bool IsResolved(const TNodePtr& target) {
  return target && !target->IsUnresolved();
}

// A favourite's placeholder comes and goes unannounced.
bool IsNews(const TFSInfo& alias, const TNodePtr& old, const TNodePtr& target) {
  if (target) return IsResolved(target);
  // The target is being cleared. For most kinds that is news even if just a placeholder goes; for
  // these two a real target must have been there.
  const FSInfoVirtualType kind = alias.VirtualType();
  return (kind != FSInfoVirtualType::Places && kind != FSInfoVirtualType::CloudDrive) ||
         IsResolved(old);
}

void NoteWhetherTargetIsPackage(const TFSInfo& alias, const TNode& target) {
  // If the target is a symlink itself, its own target is asked, one step further and no more.
  alias.Set(RecordFlag::kPackage, TNode::IsDeferredForSymlink(&target, &TFSInfo::IsPackage));
}

void NoteKindOfTarget(const TFSInfo& alias, const TNode& target) {
  alias.Set(RecordFlag::kTargetIsContainer, target.IsContainer());
  NoteWhetherTargetIsPackage(alias, target);
  // What a placeholder says is a guess, so the flag stays and AliasIsContainer goes on looking.
  if (!target.IsUnresolved()) alias.Set(RecordFlag::kTargetUnknown, false);
}

TNodePtr GetUnresolvedNode(const TString& name, IconRef icon, const TCatalogInfo& catalog) {
  return TNode::CreateNode(
      {}, std::make_shared<TFSInfo>(FSInfoVirtualType::UnresolvedAlias, name, icon, catalog));
}

// From a queue, since the caller may hold a lock.
void FollowInBackground(TNodePtr link) {
  // The captured pointer keeps the node alive until the block has run.
  DispatchQueue::global(DispatchQueue::Priority::Default)->async([link = std::move(link)] {
    link->RequestTask(kTaskFetchProperty, prIsFolder, {}, /*request=*/nullptr, kNoOptions);
  });
}

}  // namespace

void TAliasTarget::Exchange(const TNodePtr* expected, const TNodePtr& target, bool notify) const {
  const TFSInfo::Ptr record = fAlias.GetFSInfo();
  // An item that has ceased to be an alias still lets go of its target.
  if (target && !record->IsAlias()) return;

  TNodePtr old;
  {
    const std::lock_guard guard(fAlias.InfoLock());
    // A node without an overflow has no target.
    const TNode* const current = fAlias.fOverflow ? fAlias.fOverflow->fAliasTarget.get() : nullptr;
    // Setting the same target again ends here, without an event or a new registration. With
    // `expected`, so does a call that another thread has forestalled.
    if (target == current || (expected && *expected != current)) return;
    // `old` lives to the end of the method, so if this was the last reference, the node is
    // destroyed after the lock is released.
    old = std::exchange(fAlias.Overflow().fAliasTarget, target);
  }

  if (target) NoteKindOfTarget(*record, *target);
  if (!record->IsQueryHit()) MoveRegistration();
  if (old && old->IsUnresolved()) old->RemoveSelf(/*events=*/nullptr);
  if (notify && IsNews(*record, old, target))
    fAlias.SendNotification(kEventPropertyChanged, &fAlias, prAliasTargetChanged);
}

// Registering takes other locks, so it cannot be part of the exchange. One thread at a time does
// it, until the registration is on the latest target; the others leave their change to that thread.
// A placeholder never changes, and gets none.
void TAliasTarget::MoveRegistration() const {
  // Say thread A is registering on X when thread B sets Y. B finds the flag set and returns; A
  // comes round, sees that X is observed but Y is the target, and moves on to Y.
  for (bool isMover = false;; isMover = true) {
    TNodePtr from;
    TNodePtr to;
    {
      const std::lock_guard guard(fAlias.InfoLock());
      TNodeOverflow& state = fAlias.Overflow();
      if (state.fIsMovingRegistration && !isMover) return;
      // The flag falls under the same lock that finds both targets equal. So a later change either
      // meets the flag and is picked up in the next round, or finds it down and makes its own
      // thread the mover.
      state.fIsMovingRegistration = state.fObservedTarget != state.fAliasTarget;
      if (!state.fIsMovingRegistration) return;
      to = state.fAliasTarget;
      from = std::exchange(state.fObservedTarget, to);
    }
    // Empty targets and placeholders are skipped on both sides, so each removal matches a
    // registration made earlier.
    if (IsResolved(from)) from->UnRegisterForInternalNotifications(&fAlias, kNotifySelf);
    if (IsResolved(to)) to->RegisterForInternalNotifications(&fAlias, kNotifySelf);
  }
}

void TAliasTarget::CompleteRecord(const TFSInfo& fresh) const {
  if (!fresh.IsAlias()) return;
  if (const TNodePtr target = fAlias.GetAliasTarget()) NoteWhetherTargetIsPackage(fresh, *target);
}

TNodePtr TAliasTarget::SetUnresolvedTarget() const {
  if (TNodePtr target = fAlias.GetAliasTarget()) return target;

  const TFSInfo::Ptr record = fAlias.GetFSInfo();
  TString name;
  TCatalogInfo catalog;
  // Real files and these two kinds have alias data that tells the target's name and kind; the
  // other virtual records have just their display name.
  if (!record->IsVirtual() || record->VirtualType() == FSInfoVirtualType::Places ||
      record->VirtualType() == FSInfoVirtualType::CloudDrive) {
    record->GetAliasInfoFrom(catalog.fIsVolumeRoot, catalog.fIsContainer, nullptr, &name);
  } else {
    name = record->DisplayName();
  }
  // Either source is enough to make the placeholder a container. For a symlink whose target is
  // unknown, the call also starts the search for it.
  catalog.fIsContainer |= fAlias.AliasIsContainer();
  TRef<IconRef> icon;
  fAlias.CopyIconRef(kLocalVolumesOnly, icon);

  const TNodePtr none;
  TNodePtr placeholder = GetUnresolvedNode(name, icon.get(), catalog);
  // Stored only if there is still no target; a real one found in the meantime is not overwritten.
  Exchange(&none, placeholder, /*notify=*/false);
  const TNodePtr target = fAlias.GetAliasTarget();
  return target ? target : placeholder;
}

// -- The members of nodes

TNodePtr TNode::GetAliasTarget() const {
  // The reference is copied under the lock, so the target stays alive for the caller even if it is
  // replaced right after.
  const std::lock_guard guard(InfoLock());
  return fOverflow ? fOverflow->fAliasTarget : TNodePtr();
}

void TNode::SetAliasTarget(const TNodePtr& target, bool notify) const {
  TAliasTarget(*this).Set(target, notify);
}

// Answers at once from the record. For a symlink whose target is not known yet that is
// provisional, and a task is started to find out.
bool TNode::AliasIsContainer() const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsSymlink() && record->Has(RecordFlag::kTargetUnknown)) {
    // A fresh record knows nothing of the target that the node has found already.
    if (const TNodePtr target = GetAliasTarget(); IsResolved(target)) {
      NoteKindOfTarget(*record, *target);
    } else {
      FollowInBackground(this);
    }
  }
  return record->Has(RecordFlag::kTargetIsContainer);
}

bool TNode::IsDeferredForSymlink(const TNode* node, bool (TFSInfo::*predicate)() const) {
  const TFSInfo::Ptr record = node->GetFSInfo();
  if (!record->IsSymlink()) return (*record.*predicate)();
  const TNodePtr target = node->GetAliasTarget();
  // Without a resolved target the answer is no, whatever the predicate would say of the symlink
  // itself.
  return IsResolved(target) && (*target->GetFSInfo().*predicate)();
}
