// Nodes that a client makes, for C++20.
#pragma once

#include <string>

#include "tamsket/objects/Node.h"

// A folder outside the graph that no file stands behind. A client derives from it and overrides
// what its node is to answer.
class VK_EXPORT WvCustomNode : public WvVKNode {
 public:
  // The name of the client's class is also the node's name.
  explicit WvCustomNode(std::string className = "WvCustomNode");

  std::string className() const override;

 private:
  const std::string _className;
};

// LATER(client interface): _WvProxyNode and WvCompoundNode.
