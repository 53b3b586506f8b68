// A fixture for tests of the exported functions: GraphTest, with the library opened as a client
// opens it, and with handles.
#pragma once

#include <string>

#include "nodes/GraphTest.h"
#include "tamsket/Context.h"

// The handle of a node that somebody else holds, without a reference.
inline NodeRef Lend(const TNodePtr& node) {
  return TNode::AsNodeRef(node.get());
}

class ClientTest : public GraphTest {
 protected:
  void SetUp() override { ASSERT_EQ(NodeContextOpen(), kStatusOK); }

  // The handle of an item, of the test's folder without a name; null when there is none.
  TRef<NodeRef> Handle(const std::string& name = "") const { return HandleOf(Node(name)); }
  TRef<NodeRef> FileHandle(const std::string& name, const std::string& text = "") const {
    return HandleOf(FileNode(name, text));
  }
  TRef<NodeRef> FolderHandle(const std::string& name) const { return HandleOf(FolderNode(name)); }

  static TRef<NodeRef> HandleOf(const TNodePtr& node) { return TAutoRef(node.CopyAsNodeRef()); }
  static TNodePtr NodeOf(const TRef<NodeRef>& handle) {
    return TNode::NodeFromNodeRef(handle.get());
  }
  // The handle of an item whose node has left the graph.
  TRef<NodeRef> RemovedHandle(const std::string& name = "removed") const {
    const TNodePtr node = FileNode(name);
    node->Remove(/*removeStoreProperties=*/false, nullptr);
    return HandleOf(node);
  }
};
