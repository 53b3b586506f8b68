// The members of nodes that only pass on to the observers.
#include "nodes/providers/CloudObservers.h"

#include "nodes/Node.h"

void TNode::SetShouldSyncUbiquityAttributes(bool observe) {
  if (IsVirtual() || Set(NodeFlag::kSyncUbiquityAttrs, observe) == observe) return;
  if (ICloudObservers* const observers = gCloudObservers) observers->CloudSwitchChanged(this);
}

void TNode::UnRegisterForUbiquityAttributes() {
  if (ICloudObservers* const observers = gCloudObservers)
    observers->UnRegisterForUbiquityAttributes(this);
}
