// The registrations on one node, and what they add up to. The first that holds an option switches
// that option's source on, and the last one switches it off.
//
// A node makes its list on first need and keeps it to its end. Any thread may call.
#pragma once

#include "events/Registration.h"
#include "events/tasks/ExternalSources.h"

class TNotifierList {
 public:
  // The options that only a container takes.
  static constexpr NodeNotificationOptions kFolderOptions =
      kNotifyChildren | kNotifyDeepChildren | kNotifyChildMetadata;

  explicit TNotifierList(TNode& node) : fNode(node) {}

  // Call these three under no lock. Options that do not apply to the node are ignored, and so are
  // those that a registration gives back without holding them.
  void Register(TClientChangeNotifier& client, const TNodePtr& registrationParent,
                NodeNotificationOptions options);
  void Unregister(const TClientChangeNotifier& client, const TNode* registrationParent,
                  NodeNotificationOptions options);
  void FollowToNewParent();

  TNotifiers Notifiers() const;
  // A client without an event queue finds its registration whatever that one's parent is.
  TRef<TVKNotifier*> FindRegistration(const TClientChangeNotifier& client,
                                      const TNode* registrationParent) const;

  // How often the option is held, by all registrations together.
  int32_t Count(NodeNotificationOptions option) const { return fCounts.Of(option); }

  ExternalRegistration& External() { return fExternalRegistration; }

 private:
  void AnnounceRunningPopulation(TVKNotifier& registration);
  void RequestChildren(NodeNotificationOptions options);
  void ForgetSizes();
  void SwitchSources(NodeNotificationOptions options);
  [[nodiscard]] TNodePtrs CountInParent();

  // Each gives the list that it has replaced.
  [[nodiscard]] TNotifiers AddNotifier(TVKNotifier* registration);
  [[nodiscard]] TNotifiers RemoveNotifier(TVKNotifier* registration);
  [[nodiscard]] TNotifiers Exchange(std::vector<TRef<TVKNotifier*>> registrations);

  TNode& fNode;

  // Changed under the registration lock.
  TOptionCounts fCounts;
  int32_t fItemObserverRegistrations = 0;
  TWeakNodePtr fCountingParent;  // the folder that counts the node among its registered children

  ExternalRegistration fExternalRegistration;

  mutable UnfairLock fLock;
  TNotifiers fNotifiers;  // guarded by fLock; replaced under the registration lock
};

// Null when nobody is registered on the node.
TNotifiers NotifiersOf(const TNode& node);
