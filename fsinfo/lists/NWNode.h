// TNWNode, what a record knows of a server, a share or a peer: the object that a browser found, and
// what that told when the record was made. Any thread may call.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <variant>

#include "foundation/String.h"
#include "platform/network/BrowserNode.h"
#include "platform/network/Endpoint.h"
#include "platform/objects/UnfairLock.h"

class TNWBrowser;
class ZbType;

inline ZvString* const kSkimletTypeIdentifier = "com.corvell.skimlet"_qk;

class TNWNode {
 public:
  enum Flag : uint16_t {
    kRoot = 1 << 0,
    kNeighborhood = 1 << 1,
    kServer = 1 << 2,
    kSharePoint = 1 << 3,
    kSupportsFileSharing = 1 << 4,
    kSupportsScreenSharing = 1 << 5,
    kRequiresAsk = 1 << 6,  // the owner of the disc has to agree
    kMounted = 1 << 7,
    kContainer = 1 << 8,
    kAll = 1 << 9,  // the entry that leads to all servers
    kSkimlet = 1 << 10,
    kUnmounting = 1 << 11,  // LATER(network browsers): NetworkNodeUnmount sets this.
  };

  explicit TNWNode(HqNodeRef node);
  explicit TNWNode(nw_endpoint_t endpoint);
  explicit TNWNode(std::shared_ptr<TNWBrowser> browser);  // the container of the endpoints
  TNWNode(const TNWNode& other);
  TNWNode& operator=(const TNWNode&) = delete;

  // Whether both stand for the same thing, in whatever state.
  bool operator==(const TNWNode& other) const;

  // Each is null unless the node was made from one.
  HqNodeRef GetHqNode() const;
  nw_endpoint_t GetEndpoint() const;
  std::shared_ptr<TNWBrowser> GetBrowser() const;

  const TString& KindString() const { return fFacts.kind; }
  const TString& UserName() const { return fFacts.userName; }
  const TString& SecondaryName() const { return fFacts.secondaryName; }
  ZbType* Type() const { return fFacts.type.get(); }  // may be null
  uint32_t Priority() const { return fFacts.priority; }

  bool Has(Flag flag) const { return fFlags & flag; }
  void Set(Flag flag, bool value);
  NetworkConnectionState ConnectionState() const { return fConnectionState; }
  void SetConnectionState(NetworkConnectionState state) { fConnectionState = state; }
  int32_t GetIndex() const { return fIndex; }
  void SetIndex(int32_t index) { fIndex = index; }
  TRef<IconRef> CopySidebarIconRef() const;
  void SetSidebarIconRef(TRef<IconRef> icon);

 private:
  struct Facts {
    TString kind;
    TString userName;
    TString secondaryName;
    TRef<ZbType*> type;
    uint32_t priority = 0;
  };

  const std::variant<TRef<HqNodeRef>, TRef<nw_endpoint_t>, std::shared_ptr<TNWBrowser>> fIdentity;
  Facts fFacts;  // set by the constructors
  std::atomic<uint16_t> fFlags = 0;
  std::atomic<NetworkConnectionState> fConnectionState = kNetworkNotConnected;
  std::atomic<int32_t> fIndex = 0;

  mutable UnfairLock fLock;
  TRef<IconRef> fSidebarIcon;  // guarded by fLock
};
