/*
 * Checks observers against a real graph, in two ways. One test runs the main loop until the client
 * has heard a call; the others count the registrations left on the nodes, where a start without
 * its matching stop would show. Between them they cover repeated starts, stops in parts, a node
 * whose observed folder is exchanged, the parent of a file, and logging.
 */
#include "tamsket/objects/NodeObserver.h"

#include "foundation/Log.h"
#include "nodes/GraphTest.h"
#include "nodes/objects/CloudLibraryNodes.h"
#include "nodes/objects/NotingObserver.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/threads/RunLoop.h"
#include "tests/LogRecorder.h"

namespace {

using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::HasSubstr;
using testing::Not;

class NodeObserverTest : public GraphTest {
 protected:
  TRef<WvNodeObserver*> ObserverOf(const TNodePtr& node) const {
    return WvNodeObserver::observerForWvNode(WvNodeFromTNode(node).get(), fClient);
  }
  // Events arrive through the main queue, so the loop has to run before the client can have noted
  // anything.
  bool Hears(const std::string& call) const {
    return RunLoop::main()->runUntil([&] { return fClient->HasHeard(call); });
  }

  const std::shared_ptr<NotingObserver> fClient = std::make_shared<NotingObserver>();
};

TEST_F(NodeObserverTest, HearsOnTheMainLoopUntilItStops) {
  const TNodePtr folder = FolderNode("d");
  const TRef<WvNodeObserver*> observer = ObserverOf(folder);
  observer->startObserving(kNotifyChildren);
  // Waited for before the file is made, so that the file comes as an addition to a folder that is
  // already listed.
  ASSERT_TRUE(Hears("listed d"));
  File("d/a");
  EXPECT_TRUE(Hears("added a"));

  observer->stopObserving(kNotifyChildren);
  EXPECT_EQ(folder->ChildRegistrationCount(), 0);
}

TEST_F(NodeObserverTest, StopsWhatItHasStartedThoughTheNodeIsObservedElsewhereByNow) {
  const auto container = QXContainer::with({.identifier = "app", .documentsPath = At("")});
  const TNodePtr library = TNode::CreateNode({}, std::make_shared<TFSInfo>(container.get()));
  const TRef<WvNode_OstrelAppLibrary*> object =
      obix_cast<WvNode_OstrelAppLibrary>(WvNodeFromTNode(library));
  const TNodePtr before = FolderNode("before");
  object->setDocumentsFolder(WvNodeFromTNode(before));

  const TRef<WvNodeObserver*> observer = ObserverOf(library);
  // One start with two options, which the two stops below end one at a time.
  observer->startObserving(kNotifyChildren | kNotifyDeepChildren);
  EXPECT_EQ(before->ChildRegistrationCount(), 1);
  // From here on the library names another folder. A stop that asked it again would leave the
  // registrations on before in place.
  object->setDocumentsFolder(WvNodeFromTNode(FolderNode("after")));
  observer->stopObserving(kNotifyChildren);
  EXPECT_EQ(before->ChildRegistrationCount(), 0);
  // The first stop takes only its own option; the deep registration stays until it is named.
  EXPECT_EQ(before->DeepChildRegistrationCount(), 1);
  observer->stopObserving(kNotifyDeepChildren);
  EXPECT_EQ(before->DeepChildRegistrationCount(), 0);
}

TEST_F(NodeObserverTest, TheCloudStatusOfAFileHasItsFolderObserved) {
  const TNodePtr folder = FolderNode("d");
  const TRef<WvNodeObserver*> ofFile = ObserverOf(FileNode("d/a"));
  // Two starts need two stops: after the first the folder is still observed for the file, after
  // the second it no longer is.
  for (int i = 0; i < 2; ++i) ofFile->startObserving(kNotifyCloudStatus);
  ofFile->stopObserving(kNotifyCloudStatus);
  EXPECT_GT(folder->ChildRegistrationCount(), 0);
  ofFile->stopObserving(kNotifyCloudStatus);
  EXPECT_EQ(folder->ChildRegistrationCount(), 0);

  const TRef<WvNodeObserver*> ofFolder = ObserverOf(folder);
  ofFolder->startObserving(kNotifyCloudStatus);
  // A folder that asks for its cloud status does not have its parent observed.
  EXPECT_EQ(Node()->ChildRegistrationCount(), 0);
  ofFolder->stopObserving(kNotifyCloudStatus);
}

TEST_F(NodeObserverTest, NeverLogsAName) {
  const TRef<WvNodeObserver*> observer = ObserverOf(FileNode("Divorce.txt"));
  SetLogWithVantlog(true);
  const LogRecorder log;
  // The lines are matched up to the class name, which shows that the node is described in the log,
  // and the last matcher that its file name is in none of them.
  observer->startObserving(kNotifySelf);
  observer->stopObserving(kNotifySelf);
  EXPECT_THAT(log.lines(), AllOf(Contains(HasSubstr("] startObserving <WvVKNode")),
                                 Contains(HasSubstr("] stopObserving <WvVKNode")),
                                 Each(Not(HasSubstr("Divorce")))));
}

TEST_F(NodeObserverTest, WithoutOptionsNothingIsRegisteredThatNoStopWouldFind) {
  const TNodePtr folder = FolderNode("d");
  ObserverOf(folder)->startObserving(NodeNotificationOptions());
  // Not even an empty list of notifiers was made for the folder.
  EXPECT_FALSE(folder->FindNotifierList());
}

TEST_F(NodeObserverTest, WithoutANodeItObservesNothing) {
  const TRef<WvNodeObserver*> observer = WvNodeObserver::observerForWvNode(nullptr, fClient);
  // Both calls do nothing: the start returns before it registers, and the stop finds no start to
  // undo.
  observer->startObserving(kNotifyChildren);
  observer->stopObserving(kNotifyChildren);
  EXPECT_THAT(observer->debugDescription(), HasSubstr("(null)"));
}

}  // namespace
