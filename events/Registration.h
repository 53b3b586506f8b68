// One client's registration on one node: the options that it holds, and the pace of its wake-ups.
//
// It counts its references, and any thread may use it. It holds its node, and the node's notifier
// list holds it until its last option is unregistered.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "events/ClientNotifier.h"
#include "events/OptionCounts.h"
#include "events/Throttle.h"
#include "nodes/NodePtr.h"

// Holds the one lock under which registrations come and go, and a folder's first listing is said to
// begin and end. A thread may take it again. Never hold it together with a children list's lock.
class StRegistrationLock {
 public:
  StRegistrationLock();

 private:
  const std::lock_guard<std::recursive_mutex> fGuard;
};

class TVKNotifier : public TCounted<TVKNotifier> {
 public:
  // The notifier of a request or an operation has no node and no parent.
  static TRef<TVKNotifier*> Make(TClientChangeNotifier* client, const TNodePtr& node = {},
                                 const TNodePtr& registrationParent = {});

  TClientChangeNotifier* ClientNotifier() const { return fClientNotifier.get(); }  // may be null
  const TNodePtr& Node() const { return fNode; }
  // On whose behalf it was made: for a client the node itself, else the alias that follows the
  // node. Empty once that alias is gone.
  TNodePtr RegistrationParent() const;
  bool HasRegistrationParent(const TNode* node) const { return node == fParentIdentity; }

  bool Holds(NodeNotificationOptions option) const { return fCounts.Of(option) > 0; }
  int32_t RegistrationCount() const { return fCounts.Total(); }

  // Wakes the client on its own queue: now, or when the throttle allows. A client that has
  // unregistered by then is not called.
  void Tickle(bool force);

 private:
  friend class TNotifierList;
  friend TCounted;

  TVKNotifier(TClientChangeNotifier* client, const TNodePtr& node, const TNodePtr& parent);
  ~TVKNotifier();

  // How a planned wake-up finds its registration. It must not hold it: that would keep the node and
  // the client for seconds after the client has let go, and for good when its loop has ended.
  struct WeakLink {
    UnfairLock lock;
    TVKNotifier* registration;  // guarded by lock; null once it is gone
  };
  Block IfStillThere(void (TVKNotifier::*member)()) const;

  void WakeUp();
  void HandleDeferredTickle();

  const TRef<TClientChangeNotifier*> fClientNotifier;
  const TNodePtr fNode;
  // An alias holds its target, so the target must not hold the alias. It unregisters while it is
  // destroyed, when only its address still tells who it is.
  const TWeakNodePtr fRegistrationParent;  // empty when that is fNode
  const TNode* const fParentIdentity;

  TOptionCounts fCounts;
  const std::shared_ptr<WeakLink> fLink = std::make_shared<WeakLink>();
  // A client whose loop does not run must not find a wake-up for each interval since.
  std::atomic<bool> fIsWakeUpQueued = false;

  UnfairLock fTickleLock;
  TThrottle fThrottle;  // guarded by fTickleLock
};

// The registrations on a node at one moment, oldest first. It never changes; null stands for none.
using TNotifiers = std::shared_ptr<const std::vector<TRef<TVKNotifier*>>>;
