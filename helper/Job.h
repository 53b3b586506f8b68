// One request of the client, while the helper carries it out.
#pragma once

#include <algorithm>
#include <vector>

#include "foundation/OptionSets.h"
#include "foundation/String.h"
#include "helper/Client.h"
#include "helper/Placeholders.h"
#include "platform/objects/Collections.h"
#include "services/HelperProtocol.h"

// What the helper knows beside the request: from the handshake, and from the requests before.
struct HelperState {
  bool isElevated = false;  // it runs as root, for the user's own helper
  bool mayAuthenticate = false;
  bool canBeElevated = true;  // until it turns out that nobody can be asked

  // What is done so far. It goes on over the records of one operation.
  int64_t bytesCompleted = 0;
  int64_t visibleItemsCompleted = 0;
  int64_t itemsCompleted = 0;

  Placeholders placeholders;
  // Those that the elevated copy has made. It alone may use or remove them.
  std::vector<FileStatus> elevatedPlaceholders;
  bool IsElevatedPlaceholder(const FileStatus& item) const {
    return std::ranges::any_of(elevatedPlaceholders,
                               [&](const FileStatus& each) { return each.IsSameItem(item); });
  }
};

class TJob {
 public:
  TJob(const VrelMessage& request, TClient& itsClient, HelperState& itsState, VrelMessage& itsReply)
      : client(itsClient), state(itsState), reply(itsReply), fRequest(request) {}

  template <class T>
  T Get(VrelKey<T> key) const {
    return fRequest.get(key);
  }
  TString Text(VrelKey<std::string> key) const {
    return TString(ZvString::withFileName(fRequest.get(key)));
  }
  template <class T>
  bool Has(VrelKey<T> key) const {
    return fRequest.has(key);
  }
  TRef<ZvArray*> Names(VrelKey<VrelList> key) const;
  OperationOptions Options() const {
    return static_cast<OperationOptions>(Get(HelperProtocol::kProcessOptions));
  }

  // From now on the elevated copy must not begin anew when a right is missing.
  void MustNotBeRepeated() { fIsRepeatable = false; }
  bool IsRepeatable() const { return fIsRepeatable; }
  // Whether it begins anew there when a right is missing. The client is not asked about that then.
  bool MayGetRights() const {
    return fIsRepeatable && !state.isElevated && state.canBeElevated &&
           (state.mayAuthenticate || Get(HelperProtocol::kNeedsAuthentication));
  }

  TClient& client;
  HelperState& state;
  VrelMessage& reply;

 private:
  const VrelMessage& fRequest;
  bool fIsRepeatable = true;
};
