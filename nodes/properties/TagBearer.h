// Whose tags a node shows.
#pragma once

#include "nodes/Node.h"

inline bool IsTagsProperty(Property code) {
  return code == prWayfenTagAndAttrs || code == prWayfenTagAttrsLabel;
}

// The node itself, but a cloud library shows those of its folder once that is known.
inline TNodePtr TagBearerOf(const TNode& node) {
  const bool isLibrary = node.VirtualType() == FSInfoVirtualType::CloudLibrary;
  const TNodePtr folder = isLibrary ? node.GetAliasTarget() : TNodePtr();
  return folder ? folder : TNodePtr(&node);
}
