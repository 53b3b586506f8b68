// A client that knows a tree only from events, as a file browser does.
#include <unistd.h>

#include <future>
#include <map>
#include <set>

#include "api/ClientTest.h"
#include "events/ClientNotifier.h"
#include "platform/threads/RunLoop.h"
#include "tamsket/Tamsket.h"
#include "tests/ChangingTree.h"
#include "tests/Processes.h"

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Keeps a copy of a folder tree in fItems. Show fills it and registers for changes in each folder,
// events reach Follow through the queue, and Follow calls Show or Hide. The disk is read only to
// compare.
class MirrorTest : public ClientTest {
 protected:
  using Lines = std::set<std::string>;  // "/a/b" for a folder, "/a/c 12" for a file of 12 bytes

  void SetUp() override {
    ClientTest::SetUp();
    const NodeTickleBlock dispatchAll{[](void*, OpaqueEventQueue queue) {
                                        // Empties the queue at each wake-up, as one tickle may
                                        // stand for several events.
                                        for (NodeEventRef event;
                                             NodeEventGetNextEvent(&event, queue);)
                                          NodeDispatchEvent(event);
                                      },
                                      {}};
    const NodeEventHandlerBlock follow{
        [](void* test, NodeEventRef event) { static_cast<MirrorTest*>(test)->Follow(event); },
        {this, nullptr, nullptr}};
    fQueue = NodeNewEventQueueWithTickleBlock(&dispatchAll);
    fNotifier = TAutoRef(NodeNewChangeHandlerOnQueue(fQueue, &follow, nullptr, nullptr));
  }
  void TearDown() override {
    while (!fItems.empty()) Hide(fItems.begin()->first);
    fNotifier = nullptr;
    NodeDisposeEventQueue(fQueue);
    ClientTest::TearDown();
  }

  // Adds the item with all below it, or reads it again.
  void Show(NodeRef node, NodeRef folder) {
    const bool isFolder = NodeIsContainer(node);
    const auto known = fItems.find(node);
    const bool isNew = known == fItems.end() || known->second.isFolder != isFolder;
    // An item that turned from file to folder, or back, is removed first, which also drops its old
    // registration and children.
    if (isNew) Hide(node);
    QkStringRef name = nullptr;
    int64_t size = 0;
    NodeCopyPropertyAsQkString(node, prName, &name, nullptr, kNoOptions);
    if (!isFolder) NodeGetPropertyAsInt64(node, prLogicalSize, &size, nullptr, kNoOptions);
    fItems[node] = {node, folder, TString(TAutoRef(name)).Str(), isFolder, size};
    if (!isNew || !isFolder) return;

    // Registered before the children are read, so that one added in between is still reported. If
    // it is then seen twice, Show only reads it again.
    NodeRegisterChangeNotification(node, fNotifier.get(), kNotifyChildren);
    NodeIteratorRef children = nullptr;
    NodeNewIterator(node, &children, nullptr, kNoOptions);
    for (NodeRef each = NodeIteratorFirst(children); each; each = NodeIteratorNext(children))
      Show(TAutoRef(+each).get(), node);
    NodeDisposeIterator(children);
  }

  Lines Shown() const {
    Lines lines;
    for (const auto& [node, item] : fItems) {
      // The top has no folder and is left out, as it is on the disk's side.
      if (item.folder) lines.insert(PathOf(item) + (item.isFolder ? "" : SizeText(item.size)));
    }
    return lines;
  }
  static Lines OnDisk(const std::string& top) {
    Lines lines;
    for (const auto& entry : fs::recursive_directory_iterator(top)) {
      // Cuts off the top's own path: with "/t/tree" as top, "/t/tree/a/b" becomes "/a/b", the form
      // that PathOf builds.
      lines.insert(entry.path().string().substr(top.size()) +
                   (entry.is_directory() ? "" : SizeText(entry.file_size())));
    }
    return lines;
  }

 private:
  struct Item {
    TRef<NodeRef> node;
    // Not retained: the folder's own entry keeps it alive, and Hide removes the children along
    // with it.
    NodeRef folder;  // null for the top
    std::string name;
    bool isFolder;
    int64_t size;
  };

  void Hide(NodeRef node) {
    // Taken out of the map but held until the function returns, so the node outlives the calls
    // that still use it.
    const auto item = fItems.extract(node);
    if (!item) return;
    if (item.mapped().isFolder)
      NodeUnregisterChangeNotification(node, fNotifier.get(), kNotifyChildren);
    // Collected first, because each nested Hide erases from fItems and would upset a loop over it.
    std::vector<NodeRef> below;
    for (const auto& [other, itsItem] : fItems) {
      if (itsItem.folder == node) below.push_back(other);
    }
    for (const NodeRef child : below) Hide(child);
  }

  void Follow(NodeEventRef event) {
    NodeEventKind kind{};
    NodeRef copiedNode = nullptr, copiedFolder = nullptr;
    NodeEventGetKind(event, &kind);
    NodeEventCopyNode(event, &copiedNode);
    NodeEventCopyRegistrationParent(event, &copiedFolder);
    const TAutoRef node(copiedNode), folder(copiedFolder);
    const auto item = fItems.find(node.get());
    // An item is known only under the folder it now stands in. After a move from A to B, a late
    // deletion event from A finds folder B and is ignored.
    const bool isKnown = item != fItems.end() && item->second.folder == folder.get();
    if (kind == kEventChildAdded || (kind == kEventChildPropertyChanged && isKnown)) {
      Show(node.get(), folder.get());
    } else if (kind == kEventChildDeleted && isKnown) {
      Hide(node.get());
    }
  }

  static std::string SizeText(uint64_t size) { return " " + std::to_string(size); }
  // Climbs to the top, whose path is empty. It relies on every item's folder being in fItems too,
  // as at() throws otherwise.
  std::string PathOf(const Item& item) const {
    return item.folder ? PathOf(fItems.at(item.folder)) + "/" + item.name : "";
  }

  OpaqueEventQueue fQueue = 0;
  TRef<NodeNotifierRef> fNotifier;
  std::map<NodeRef, Item> fItems;
};

// A run is a burst of changes and the quiet after it.
TEST_F(MirrorTest, EqualsTheDiskWheneverThatIsQuiet) {
  Show(FolderHandle("tree").get(), nullptr);
  for (int run = 0; run < Runs(2); ++run) {
    const auto changes = std::async(std::launch::async, [&] {
      // Seeded with the run's number, so a run draws the same random numbers each time, though its
      // timing varies.
      std::mt19937 random(static_cast<unsigned>(run));
      for (int i = 0; i < 500; ++i) {
        ChangeSomethingIn(At("tree"), random);
        usleep(random() % 500);
      }
    });
    // Changes happen on another thread while this one keeps delivering events. The zero wait
    // merely asks whether they are finished.
    RunLoop::main()->runUntil([&] { return changes.wait_for(0s) == std::future_status::ready; });
    const Lines lines = OnDisk(At("tree"));
    RunLoop::main()->runUntil([&] { return Shown() == lines; });
    // Compares once more, so that a wait that ended without a match fails and prints both sets.
    ASSERT_EQ(Shown(), lines) << "run " << run;
  }
}

}  // namespace
