// TUniqueNamer asks the client for another name when the one for a new item is taken.
//
// The client forms the names; this keeps what it needs to know in between. Copies share the
// client's context, and need a seed of their own. One thread at a time may use one.
#pragma once

#include <memory>
#include <variant>

#include "foundation/ClientBlock.h"
#include "foundation/String.h"
#include "fsaccess/items/NameSource.h"
#include "tamsket/UniqueNames.h"

// The same for every item.
inline constexpr NodeNameSyntaxHint kNameSyntax = {
    .maximumLength = 255, .reserved1 = 1, .reserved2 = 1};

class TUniqueNamer final : public INameSource {
 public:
  // A null callback gives kStatusNoValue for every name. The context may be null.
  explicit TUniqueNamer(NodeUniqueNameCallback callback) : fCallback(callback) {}
  TUniqueNamer(NodeUniqueNameStringCallback callback, const NodeClientContext* context);

  void SetSeed(const TString& seed, const TString& nameForSuffix) override;
  // `name` is as it is to stand on the disk, and after a failure the former one.
  int32_t NextUniqueName(TString& name) override;

 private:
  int32_t Ask(NodeUniqueNameCallback callback);
  int32_t Ask(NodeUniqueNameStringCallback callback);

  std::variant<NodeUniqueNameCallback, NodeUniqueNameStringCallback> fCallback;
  std::shared_ptr<THeldClientContext> fContext;
  TString fBaseName;
  TString fCurrentName;
  TString fSuffix;
};
