/*
 * Follows tasks from their request to their end: what they tell once they are done, how a cancel
 * shows, and who shares a task object. The fixture owns one request without a notifier. Post
 * starts a task on it and returns the object the request has from then on, so it must be asked for
 * after the post.
 */
#include "tamsket/Tasks.h"

#include "api/ClientTest.h"
#include "tests/HeldQueue.h"

namespace {

class TasksTest : public ClientTest {
 protected:
  ~TasksTest() override { NodeDisposeRequest(fRequest); }

  NodeTaskRef Post(const TNodePtr& node, NodeTaskKind kind, Property property = prNullProperty) {
    EXPECT_EQ(node->RequestTask(kind, property, {}, fRequest, kNoOptions), kStatusPending);
    return NodeRequestGetTask(fRequest);
  }

  const NodeRequestRef fRequest = NodeCreateNewRequest(nullptr);
};

TEST_F(TasksTest, TellWhatTheyDoAndHowTheyEnded) {
  const TNodePtr file = FileNode("a");
  const NodeTaskRef task = Post(file, kTaskFetchProperty, prName);
  // Without waiting, the status below could still be that of a task under way.
  Settle();
  EXPECT_EQ(NodeTaskGetType(task), kTaskFetchProperty);
  EXPECT_EQ(NodeTaskGetProperty(task), prName);
  EXPECT_EQ(NodeTaskGetStatus(task), kStatusOK);
  EXPECT_EQ(TAutoRef(NodeTaskGetNode(task)), HandleOf(file));
}

TEST_F(TasksTest, DoNotRunOnceTheyAreCancelled) {
  const TNodePtr file = FileNode("a");
  NodeTaskRef task = nullptr;
  {
    // The task cannot start while its queue is held, so both states in this block are certain to
    // be seen.
    const HeldQueue held(file->GetVolumeInfo()->GetSynchingRuvoQueue());
    task = Post(file, kTaskFetchBookmarkData);
    EXPECT_EQ(NodeTaskGetStatus(task), kTaskQueued);
    NodeTaskCancel(task);
    EXPECT_EQ(NodeTaskGetStatus(task), kTaskCancelled);
  }
  EXPECT_EQ(NodeTaskGetStatus(task), kStatusCancelled);
  NodeTaskCancel(task);
  EXPECT_EQ(NodeTaskGetStatus(task), kStatusCancelled);
}

// One task object serves all who ask, and outlives the request for those who retain it.
TEST_F(TasksTest, BelongToTheirRequest) {
  const NodeRequestRef other = NodeCopyRequest(fRequest);
  EXPECT_EQ(other, fRequest);
  const TRef<NodeTaskRef> first = NodeRequestGetTask(fRequest);
  EXPECT_EQ(NodeRequestGetTask(other), first.get());
  // Gives back only the copy's reference, so fRequest can still be used below.
  NodeDisposeRequest(other);
  // As `first` is still held, the new object cannot have taken over its address, and different
  // pointers mean different objects.
  EXPECT_NE(Post(FileNode("a"), kTaskFetchProperty, prName), first.get());
}

TEST_F(TasksTest, AreNothingBeforeTheFirstCallAndForWrongHandles) {
  EXPECT_EQ(NodeRequestGetTask(nullptr), nullptr);
  EXPECT_EQ(NodeCopyRequest(nullptr), nullptr);
  const NodeTaskRef unused = NodeRequestGetTask(fRequest);
  ASSERT_TRUE(unused);
  // kQkNull is a real object of another type, so it tries the type check and not just the one for
  // null.
  for (const NodeTaskRef task : {unused, NodeTaskRef{}, reinterpret_cast<NodeTaskRef>(kQkNull)}) {
    EXPECT_EQ(NodeTaskGetType(task), kTaskNone);
    EXPECT_EQ(NodeTaskGetStatus(task), kStatusNoValue);
    EXPECT_EQ(NodeTaskGetProperty(task), prNullProperty);
    EXPECT_EQ(NodeTaskGetNode(task), nullptr);
    NodeTaskCancel(task);
  }
}

}  // namespace
