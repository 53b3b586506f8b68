// The graph for benchmarks. It is opened once and stays open.
#pragma once

#include <filesystem>

#include "nodes/Node.h"
#include "nodes/globals/StartAndStop.h"

inline TNodePtr NodeInOpenGraph(const std::filesystem::path& path) {
  if (!TContext::IsOpen()) OpenGraph();
  TNodePtr node;
  TNode::GetNodeFromPath(TString(path.string()), node, kNoOptions);
  return node;
}
