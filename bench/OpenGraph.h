// The graph for benchmarks. It is opened once and stays open.
#pragma once

#include <filesystem>

#include "nodes/Node.h"
#include "nodes/globals/StartAndStop.h"
#include "platform/system/ChildProcess.h"
#include "services/Services.h"

inline TNodePtr NodeInOpenGraph(const std::filesystem::path& path) {
  if (!TContext::IsOpen()) {
    SetProgramFolder(TAMSKET_PROGRAMS);
    InstallServices();
    OpenGraph();
  }
  TNodePtr node;
  TNode::GetNodeFromPath(TString(path.string()), node, kLookupSyncsResult);
  return node;
}
