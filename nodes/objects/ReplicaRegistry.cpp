/*
 * Keeps a table from nodes to their living replicas, which FindOrAdd() fills and the replicas'
 * destructor clears. A replica holds its node, but the table holds the replica only weakly, so
 * clients alone decide how long it lives. TNode::CopyReplicas() turns the living ones into
 * handles.
 */
#include "nodes/objects/ReplicaRegistry.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

#include "nodes/objects/ObjectNodes.h"

namespace {

struct Entry {
  // Only compared, never followed, so it may point to anything or be null.
  const void* key;
  const WvReplicaNode* address;  // tells whose entry it is once the reference is empty
  TWeakRef<WvReplicaNode*> replica;
};

struct Registry {
  std::mutex lock;  // a replica's end takes it, so drop no replica under it
  std::unordered_map<const TNode*, std::vector<Entry>> entries;  // guarded by lock
  std::atomic<bool> isEmpty = true;                              // spares event delivery the lock
};

Registry& TheRegistry() {
  // Never deleted, so a replica that ends while the process exits still finds the lock and the
  // table.
  static auto& registry = *new Registry;
  return registry;
}

}  // namespace

WvReplicaNode::~WvReplicaNode() {
  // Members outlive the destructor's body, so _node is still there when RemoveReplica() asks for
  // the TNode.
  TReplicaRegistry::RemoveReplica(*this);
}

std::string WvReplicaNode::description() const {
  return WvNode::description() + " -> " + _node->description();
}

TRef<WvNode*> TReplicaRegistry::FindOrAdd(const WvNode& node, const void* key) {
  // A replica answers with the TNode of its original, which is how a replica of a replica ends up
  // under the original.
  const TNodePtr original = node.asTNode();
  Registry& registry = TheRegistry();
  TRef<WvReplicaNode*> replica;  // before the lock, which is then free when it is dropped
  const std::lock_guard guard(registry.lock);
  std::vector<Entry>& entries = registry.entries[original.get()];
  for (const Entry& entry : entries) {
    if (entry.key != key) continue;
    // Null if that replica is just ending. A new entry with the same key is then added beside the
    // old one.
    replica = entry.replica.get();
    if (replica) return replica;
  }
  replica = TAutoRef(new WvReplicaNode(WvNodeFromTNode(original)));
  entries.push_back({key, replica.get(), TWeakRef(replica.get())});
  registry.isEmpty = false;
  return replica;
}

WvNode::List TReplicaRegistry::CopyReplicas(const TNode& node) {
  Registry& registry = TheRegistry();
  WvNode::List replicas;
  if (registry.isEmpty) return replicas;
  const std::lock_guard guard(registry.lock);
  const auto found = registry.entries.find(&node);
  if (found == registry.entries.end()) return replicas;
  for (const Entry& entry : found->second) {
    if (TRef<WvReplicaNode*> replica = entry.replica.get()) replicas.push_back(std::move(replica));
  }
  return replicas;
}

void TReplicaRegistry::RemoveReplica(const WvReplicaNode& replica) {
  Registry& registry = TheRegistry();
  const std::lock_guard guard(registry.lock);
  const auto found = registry.entries.find(replica.asTNode());
  // Goes by address and not by key, so a successor with the same key keeps its entry.
  std::erase_if(found->second, [&](const Entry& entry) { return entry.address == &replica; });
  // An empty list must not stay behind, or a later node at the same address would find it.
  if (found->second.empty()) registry.entries.erase(found);
  registry.isEmpty = registry.entries.empty();
}

std::vector<TRef<NodeRef>> TNode::CopyReplicas() const {
  std::vector<TRef<NodeRef>> handles;
  for (const TRef<WvNode*>& replica : TReplicaRegistry::CopyReplicas(*this))
    handles.emplace_back(replica->nodeRef());
  return handles;
}
