// What a client asks of an operation that runs already: to create, rename or tag another item, or
// to set other permissions.
#pragma once

#include <memory>
#include <optional>

#include "foundation/PropertyList.h"
#include "fsaccess/items/UniqueNamer.h"
#include "nodes/NodePtr.h"
#include "platform/files/FileSecurity.h"
#include "tamsket/Operations.h"

struct TSuboperationRequest {
  NodeSuboperation kind = 0;
  TRef<QkFileSecurityRef> security{};
  TString name{};
  std::optional<TUniqueNamer> uniqueNamer{};
  TNodePtr node{};
  std::shared_ptr<const PropertyMap> properties{};
};
