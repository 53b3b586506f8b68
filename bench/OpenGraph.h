// The graph for benchmarks. It is opened once and stays open.
#pragma once

#include <filesystem>

#include "nodes/Node.h"
#include "nodes/globals/StartAndStop.h"

inline TNodePtr NodeInOpenGraph(const std::filesystem::path& path) {
  {
    const std::lock_guard guard(TContext::ContextMutex());
    if (!TContext::IsOpen() && TContext::CountOpen()) StartGraph();
  }
  TNodePtr node;
  TNode::GetNodeFromPath(TString(path.string()), node, kNoOptions);
  return node;
}
