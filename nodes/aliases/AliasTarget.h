// TAliasTarget changes the target of one alias, with the registration and the event that go with
// that. Any thread may call, under no lock.
#pragma once

#include "nodes/Node.h"

class TAliasTarget {
 public:
  // Holds no reference, so that a node's destructor can use it.
  explicit TAliasTarget(const TNode& alias) : fAlias(const_cast<TNode&>(alias)) {}

  void Set(const TNodePtr& target, bool notify) const { Exchange(nullptr, target, notify); }
  // Clears the target without an event, unless another thread has replaced it meanwhile.
  void Forget(const TNodePtr& target) const { Exchange(&target, {}, /*notify=*/false); }
  // While there is no target, puts in a placeholder that looks as the target is thought to. Gives
  // the one or the other, even if another thread clears it at once.
  TNodePtr SetUnresolvedTarget() const;

  // Only the target tells whether an alias stands for a package. A new reading of the alias learns
  // it here, so that it does not differ from the old one in that.
  void CompleteRecord(const TFSInfo& fresh) const;

 private:
  // With `expected`, only while that is the target.
  void Exchange(const TNodePtr* expected, const TNodePtr& target, bool notify) const;
  void MoveRegistration() const;

  TNode& fAlias;
};
