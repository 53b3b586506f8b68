// A fixture for tests of aliases, symlinks and sidebar entries in the graph.
#pragma once

#include "nodes/GraphTest.h"
#include "platform/items/AliasFile.h"
#include "platform/items/Bookmark.h"
#include "tests/HeldQueue.h"
#include "tests/NodeClient.h"

class AliasTest : public GraphTest {
 protected:
  // Makes an alias file, or turns an empty file into one. The target must exist.
  void WriteAlias(const std::string& name, const std::string& target) const {
    File(name);
    TRef<ZvData*> bookmark;
    ASSERT_FALSE(QkURLCreateBookmarkData(URL(target).get(), URL(name).get(), bookmark));
    ASSERT_FALSE(QkURLWriteBookmarkDataToFile(bookmark.get(), URL(name).get()));
  }
  TNodePtr AliasNode(const std::string& name, const std::string& target) const {
    WriteAlias(name, target);
    return Node(name);
  }
  TNodePtr LinkNode(const std::string& name, const std::string& target) const {
    MakeLink(name, target);
    return Node(name);
  }

  // Empty when the alias leads nowhere.
  static TNodePtr Follow(const TNodePtr& alias, NodeRequestOptions options = kNoOptions) {
    TNodePtr target;
    const int32_t status = alias->FollowAlias(target, /*request=*/nullptr, options);
    EXPECT_EQ(status == kStatusOK, static_cast<bool>(target)) << status;
    return target;
  }
};

// Holds up the tasks of a node's volume for as long as it lives.
class StQueuesHeld {
 public:
  explicit StQueuesHeld(const TNodePtr& node)
      : fProperties(node->GetVolumeInfo()->GetPropertyUpdateThread()->GetSynchingRuvoQueue()),
        fSync(node->GetVolumeInfo()->GetSynchingRuvoQueue()) {}

 private:
  const HeldQueue fProperties;
  const HeldQueue fSync;
};
