// The super root bears the computer's name, and follows it.
#include "platform/system/ComputerName.h"

#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"

TString TGlobalNodes::ComputerName() {
  return VhDynamicStoreCopyComputerName();
}

TString TNode::ComputerName() {
  return TGlobalNodes::ComputerName();
}

void TNode::ComputerNameChangedCallback() {
  TGlobalNodes::RootNode()->RequestInternalTask(kTaskSyncComputerName);
}

void TNode::HandleSyncComputerName() {
  const TNodePtr root = TGlobalNodes::RootNode();
  const TString name = ComputerName();
  if (name != root->Name()) root->SetComputerName(name);
  // The devices have an entry for the computer.
  if (const TNodePtr devices = TGlobalNodes::DevicesNode()) devices->HandleSync(kNoOptions);
}
