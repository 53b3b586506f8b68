// Many threads against one tree. `./endurance` asks for longer runs, also under the sanitizers.

#include <fcntl.h>
#include <unistd.h>

#include <map>
#include <random>
#include <set>
#include <thread>

#include "nodes/GraphTest.h"
#include "tests/ChangingTree.h"
#include "tests/NodeClient.h"
#include "tests/Processes.h"

namespace {

namespace fs = std::filesystem;

class RacesTest : public GraphTest {
 protected:
  using Random = std::mt19937;

  // Each thread takes that many steps.
  static void InThreads(int threads, int steps,
                        const std::function<void(Random&, int thread, int step)>& take) {
    // The threads are joined when this vector goes, so the references they capture stay valid and
    // the caller goes on only after the last step.
    std::vector<std::jthread> running;
    for (int thread = 0; thread < threads; ++thread) {
      running.emplace_back([&, thread] {
        // Seeded by the number of the thread, so its choices repeat from run to run, though the
        // interleaving does not.
        Random random(static_cast<unsigned>(thread));
        for (int step = 0; step < steps; ++step) {
          // One scope for each step, or autoreleased objects would pile up until the thread ends.
          const StAutoreleaseScope scope;
          take(random, thread, step);
        }
      });
    }
  }

  static std::string AnyName(Random& random) { return AnyPathIn("tree", random); }
  void ChangeTheDisk(Random& random) const { ChangeSomethingIn(At("tree"), random); }

  // A multiset, so that two nodes of the same name in one folder show up as a difference.
  static std::multiset<std::string> OnDisk(const std::string& folder) {
    std::multiset<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder)) names.insert(entry.path().filename());
    return names;
  }
  static std::multiset<std::string> InGraph(const TNodePtr& folder) {
    std::multiset<std::string> names;
    for (const TNodePtr& child : folder->CopyChildren()) names.insert(child->Name().Str());
    return names;
  }

  // Walks down from the node. Each folder is synchronized before its children are compared, and
  // the identifier is compared besides the path, since another item may have taken over the same
  // path. A failed ASSERT ends the walk of that branch only.
  void ExpectTreeAsOnDisk(const TNodePtr& node, const std::string& path) const {
    SCOPED_TRACE(path);
    EXPECT_EQ(node->Validate(), kStatusOK);
    EXPECT_EQ(node->Path(), Text(path));
    EXPECT_EQ(node->GetFSInfo()->GetObjectIdentifier(), Record(path)->GetObjectIdentifier());
    ASSERT_EQ(node->IsContainer(), fs::is_directory(path));
    if (!node->IsContainer()) return;
    EXPECT_EQ(Sync(node), kStatusOK);
    ASSERT_EQ(InGraph(node), OnDisk(path));
    for (const TNodePtr& child : node->CopyChildren())
      ExpectTreeAsOnDisk(child, path + "/" + child->Name().Str());
  }

  // Creates an empty file, and leaves the content of an existing one as it is.
  static void Make(const std::string& path) { close(open(path.c_str(), O_CREAT | O_WRONLY, 0644)); }
};

TEST_F(RacesTest, GraphAndDiskAgreeAfterEightThreads) {
  const TNodePtr tree = FolderNode("tree");
  // One set for each thread, so that filling them needs no lock. They also keep the nodes alive
  // for the check at the end.
  std::vector<std::set<TNodePtr>> met(8);
  InThreads(8, Runs(1500), [&](Random& random, int thread, int) {
    if (random() % 2) return ChangeTheDisk(random);
    const TNodePtr node = Node(AnyName(random));
    if (!node) return;
    met[thread].insert(node);
    switch (random() % 5) {
      case 0:
        Children(node);
        break;
      case 1:
        Sync(node);
        break;
      case 2:
        Sync(tree);
        break;
      case 3:
        node->RequestSynchronize(kSyncPopulate);
        break;
      default:
        // There are just four names, 'a' to 'd', so threads often want the same one.
        node->SetNameAndExtension(std::string(1, static_cast<char>('a' + random() % 4)),
                                  /*setExtensionHidden=*/false, /*extensionHidden=*/false, nullptr);
    }
    const TString path = node->Path();
    // An empty path is fine here: another thread may have removed the node since it was found.
    EXPECT_TRUE(path.IsEmpty() || path.BeginsWith(Text(At("tree/")))) << path.Str();
  });
  Settle();

  ExpectTreeAsOnDisk(tree, At("tree"));
  for (const std::set<TNodePtr>& nodes : met) {
    for (const TNodePtr& node : nodes) {
      // Nodes whose item is gone are passed over. For the others, a lookup by path must give the
      // very node met during the race, or the graph would hold two nodes for one item.
      if (node->Validate() != kStatusOK) continue;
      EXPECT_EQ(Node(node->Path().Str()), node) << "a second node for " << node->Name().Str();
    }
  }
}

// One thread adds children to a folder while another removes the top of the tree. Whichever comes
// first for a child, it must end as removed and not stay behind in a branch that is gone.
TEST_F(RacesTest, NoNodeOutlivesTheRemovalOfAFolderAboveIt) {
  File("tree/a/b/c");
  const TFSInfo::Ptr record = Record("tree/a/b/c");
  for (int round = 0; round < 500; ++round) {
    const TNodePtr inner = Node("tree/a/b");
    TNodePtrs joined;
    // Set once the first child has been added, so that the removal starts amid the additions and
    // not before them.
    std::atomic<bool> isJoining = false;
    std::jthread lookUps([&] {
      for (int i = 0; i < 50; ++i) {
        // The children are copies of one record under the names "0" to "49"; no files of these
        // names are made.
        const TFSInfo::Ptr another = record->CopyFSInfo();
        another->SetItemName(std::to_string(i));
        TNodePtr child = TNode::CreateNode(inner, another, inner->GetVolumeInfo());
        inner->AddChild(child);
        joined.push_back(child);
        isJoining = true;
      }
    });
    const TNodePtr top = Node("tree");
    while (!isJoining) std::this_thread::yield();
    top->Remove(/*removeStoreProperties=*/false, /*events=*/nullptr);
    // `joined` belongs to the other thread until this point and may be read only after it.
    lookUps.join();
    ASSERT_TRUE(inner->IsRemoved());
    for (const TNodePtr& child : joined) ASSERT_TRUE(!child || child->IsRemoved());
  }
}

TEST_F(RacesTest, ClientsComeAndGoWhileTheLibraryClosesAndOpens) {
  Folder("tree");
  InThreads(8, Runs(300), [&](Random& random, int thread, int) {
    // Thread 0 does nothing but close and open the library; the other seven use it meanwhile. Each
    // close is followed by an open in the same step, so the library is open when the threads are
    // done.
    if (thread == 0) {
      Close();
      return Open();
    }
    ChangeTheDisk(random);
    const TNodePtr node = Node(AnyName(random));
    if (!node) return;
    NodeClient client;
    // The options run from 1 to 7, so at least one of the three low bits is set.
    client.Observe(node, NodeNotificationOptions{1 + static_cast<uint32_t>(random() % 7)});
    ChangeTheDisk(random);
    Children(node);
    client.RunWakeUps();
  });

  // A new client must still get events after all the closing and opening.
  NodeClient client;
  client.Observe(Node("tree"));
  Settle();
  File("tree/last");
  EXPECT_TRUE(client.WaitFor(kEventChildAdded, "last"));
}

// A run is a change. Two files in five stay; the others are renamed and deleted again.
TEST_F(RacesTest, ObservedFoldersEndAsOnDiskAndAnnounceEachFileOnce) {
  // With 20,000 changes there are 20 folders, and each of the four threads takes 20,000 / 12 =
  // 1,666 steps. A file that stays costs two changes, creation and write, and the others two more,
  // which makes 3.2 on average.
  const int changes = Runs(20'000);
  const int count = changes / 1000;
  NodeClient client;
  TNodePtrs folders;
  std::vector<int> descriptors;  // they stay good while the folder above is renamed
  for (int i = 0; i < count; ++i) {
    const std::string name = "above/" + std::to_string(i);
    client.Observe(folders.emplace_back(FolderNode(name)));
    ASSERT_TRUE(client.WaitFor(kEventSyncCompleted, folders.back()));
    descriptors.push_back(open(At(name).c_str(), O_DIRECTORY));
  }
  client.Observe(Node());
  ASSERT_TRUE(client.WaitFor(kEventSyncCompleted, Node()));

  std::string above = "above";
  const int steps = changes / 12;  // of four threads, each of about three changes
  InThreads(4, steps, [&](Random& random, int thread, int step) {
    const int folder = descriptors[random() % descriptors.size()];
    // Thread and step make the name unique, such as "3-17", so no two threads touch the same file.
    const std::string name = std::to_string(thread) + "-" + std::to_string(step);
    const bool stays = step % 5 < 2;
    // The prefix marks the files that stay; the count of announcements below goes by it.
    const std::string first = (stays ? "stays " : "new ") + name;
    const int file = openat(folder, first.c_str(), O_CREAT | O_WRONLY, 0644);
    EXPECT_EQ(write(file, "x", 1), 1);
    close(file);
    if (!stays) {
      renameat(folder, first.c_str(), folder, name.c_str());
      unlinkat(folder, name.c_str(), 0);
    }
    // Only thread 0 touches `above`, so it needs no lock; the others reach the folders by
    // descriptor. With 1,666 steps the period is 416, and the folder is renamed at steps 1, 417,
    // 833, 1249 and 1665.
    if (thread == 0 && step % (steps / 4) == 1) {
      const std::string old = std::exchange(above, "above " + name);
      fs::rename(At(old), At(above));
    }
  });
  for (const int descriptor : descriptors) close(descriptor);

  size_t files = 0;
  for (int i = 0; i < count; ++i) {
    const auto names = OnDisk(At(above + "/" + std::to_string(i)));
    // Changes reach the graph with a delay. The ASSERT after the wait repeats the comparison to
    // show both sets if the wait was in vain. The nodes are those from before the renames, which
    // must have followed their folders.
    client.WaitUntil([&] { return InGraph(folders[i]) == names; });
    ASSERT_EQ(InGraph(folders[i]), names) << "folder " << i;
    files += names.size();
  }
  Settle();

  std::map<TNodePtr, int> announced;
  for (const SeenEvent& event : client.Take()) {
    if (event.kind == kEventChildAdded && event.node->Name().BeginsWith("stays")) {
      // A second announcement of a file fails here, a missing one in the comparison with `files`
      // below.
      EXPECT_EQ(++announced[event.node], 1) << event;
    }
  }
  EXPECT_EQ(announced.size(), files);
}

// A run is a write. They fill the kernel's queue of changes.
TEST_F(RacesTest, NewFilesAreSeenAmidAFloodOfWrites) {
  const TNodePtr folder = FolderNode("logs");
  NodeClient client;
  client.Observe(folder);
  ASSERT_TRUE(client.WaitFor(kEventSyncCompleted, folder));

  const int logs[] = {open(At("logs/a").c_str(), O_CREAT | O_WRONLY, 0644),
                      open(At("logs/b").c_str(), O_CREAT | O_WRONLY, 0644)};
  InThreads(2, Runs(100'000) / 2, [&](Random&, int thread, int step) {
    EXPECT_EQ(write(logs[step % 2], "x", 1), 1);  // in turn, or the kernel would merge the notices
    // With 50,000 steps for each thread, thread 0 makes 500 files between the writes. These are
    // what must not get lost.
    if (thread == 0 && step % 100 == 0) Make(At("logs/" + std::to_string(step)));
  });
  for (const int log : logs) close(log);

  const auto names = OnDisk(At("logs"));
  client.WaitUntil([&] { return InGraph(folder) == names; });
  EXPECT_EQ(InGraph(folder), names);
}

}  // namespace
