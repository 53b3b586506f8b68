/*
 * Keeps the process's browsers in one Network object and counts how often each node is open in
 * each browser. `lock` guards the stored browsers and is held just to read or replace them, while
 * `openLock` guards the counts and stays held during calls to openNode and closeNode. Opening and
 * closing use the browser that the caller passes, not the stored ones.
 */
#include "fsinfo/lists/NetworkBrowsers.h"

#include <map>
#include <mutex>
#include <utility>

#include "tamsket/Status.h"

namespace {

struct Browsers {
  TRef<HqBrowserRef> nearby;
  TRef<HqBrowserRef> remoteDisk;
  TRef<HqBrowserRef> skimlet;
  std::shared_ptr<TNWBrowser> endpoints;
};

// Owns both objects, so the bare pointers in the map's key stay valid and their addresses cannot
// be used again while the entry exists.
struct OpenNode {
  TRef<HqBrowserRef> browser;
  TRef<HqNodeRef> node;
  int32_t count = 0;
};

struct Network {
  UnfairLock lock;
  Browsers browsers;  // guarded by lock

  // Also held while a browser opens or closes a node, so that the two do not overtake each other.
  std::mutex openLock;
  // LATER(network browsers): IsBrowserOpen, for which an entry stays when its count is 0.
  std::map<std::pair<HqBrowserRef, HqNodeRef>, OpenNode> openNodes;  // guarded by openLock
};

Network& TheNetwork() {
  // Never deleted, so it outlasts static destructors and threads that still run at exit.
  static auto& network = *new Network;
  return network;
}

Browsers CopyBrowsers() {
  const std::lock_guard guard(TheNetwork().lock);
  return TheNetwork().browsers;
}

// The old one is released by the caller, outside the lock.
template <class T>
T Exchange(T& stored, std::type_identity_t<T> value) {
  const std::lock_guard guard(TheNetwork().lock);
  return std::exchange(stored, std::move(value));
}

}  // namespace

TRef<HqBrowserRef> CopyNetworkBrowserRef(FSInfoVirtualType kind) {
  switch (kind) {
    case FSInfoVirtualType::NetworkNearby:
    case FSInfoVirtualType::NetworkSidebar:
      return CopyBrowsers().nearby;
    case FSInfoVirtualType::NetworkRemoteDisk:
      return CopyBrowsers().remoteDisk;
    case FSInfoVirtualType::PeerSharing:
      return CopyBrowsers().skimlet;
    default:
      return nullptr;
  }
}

TRef<HqBrowserRef> SetNetworkNearbyBrowserRef(HqBrowserRef browser) {
  Network& network = TheNetwork();
  const std::lock_guard guard(network.lock);
  // Check and store happen under one lock, so two threads that race here get the same browser.
  if (!network.browsers.nearby) network.browsers.nearby = browser;
  return network.browsers.nearby;
}

TRef<HqBrowserRef> SetNetworkRemoteDiskBrowserRef(HqBrowserRef browser) {
  Exchange(TheNetwork().browsers.remoteDisk, browser);
  return browser;
}

TRef<HqBrowserRef> SetSkimletBrowserRef(HqBrowserRef browser) {
  Exchange(TheNetwork().browsers.skimlet, browser);
  return browser;
}

std::shared_ptr<TNWBrowser> SkimletBrowser() {
  return CopyBrowsers().endpoints;
}

void SetSkimletBrowser(std::shared_ptr<TNWBrowser> browser) {
  Exchange(TheNetwork().browsers.endpoints, std::move(browser));
}

int32_t BrowserOpenNode(HqBrowserRef browser, HqNodeRef node, QkStringRef protocol,
                        unsigned long flags, bool& opened) {
  Network& network = TheNetwork();
  const std::lock_guard guard(network.openLock);
  OpenNode& open =
      network.openNodes.try_emplace({browser, node}, OpenNode{browser, node}).first->second;
  // While the node is open, a further open succeeds at once, and its protocol and flags go unused.
  const int32_t status = open.count == 0 ? browser->openNode(node, protocol, flags) : kStatusOK;
  // The count rises only on success: 0 to 1 sets `opened`, 1 to 2 does not, and a failure leaves
  // 0, so the next open tries again.
  opened = status == kStatusOK && ++open.count == 1;
  return status;
}

int32_t BrowserCloseNode(HqBrowserRef browser, HqNodeRef node, bool& closed) {
  Network& network = TheNetwork();
  const std::lock_guard guard(network.openLock);
  const auto open = network.openNodes.find({browser, node});
  // A close without an open leaves the count alone and returns kStatusOK.
  closed = open != network.openNodes.end() && open->second.count > 0 && --open->second.count == 0;
  return closed ? browser->closeNode(node) : kStatusOK;
}

void EndNetworkBrowsing() {
  Network& network = TheNetwork();
  const Browsers browsers = Exchange(network.browsers, {});
  // Declared outside the block so that its references are released after openLock.
  decltype(network.openNodes) openNodes;
  {
    const std::lock_guard guard(network.openLock);
    openNodes.swap(network.openNodes);
    for (const auto& [key, open] : openNodes) {
      // Called once per node, however high its count, and before the browsers are invalidated.
      if (open.count > 0) open.browser->closeNode(open.node.get());
    }
  }
  for (const TRef<HqBrowserRef>& browser :
       {browsers.nearby, browsers.remoteDisk, browsers.skimlet}) {
    if (browser) browser->invalidate();
  }
}
