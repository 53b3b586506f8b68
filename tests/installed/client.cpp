// A client in C++: its own class lives in a collection of the library, and goes with it. It
// registers its sources, derives a node of its own, lists a folder and sees a new file arrive.

#include <poll.h>
#include <tamsket/Sources.h>
#include <tamsket/objects/CustomNodes.h>
#include <tamsket/objects/FolderSize.h>
#include <tamsket/objects/NodeIterator.h>
#include <tamsket/objects/NodeObserver.h>

#include <cstdlib>
#include <fstream>
#include <string>

namespace {

// Runs three checks in turn and turns the first failure into a failing exit status. A custom node
// is asked for its overridden answers, then a folder is listed and watched through an observer
// driven by a poll loop, and last an object is left to an array as its only owner. The destructor
// of that object sets this flag, which main reads before and after it drops the array.
bool gIsGone = false;

class Answer final : public ZvObject {
 public:
  ~Answer() override { gIsGone = true; }

  TRef<ZvObject*> valueForKey(std::string_view key) const override {
    return key == "self" ? const_cast<Answer*>(this) : ZvObject::valueForKey(key);
  }
};

class Basket final : public WvCustomNode {
 public:
  Basket() : WvCustomNode("Basket") {}
  bool isPackage() const override { return true; }
};

bool OverridesWhatTheLibraryAsks() {
  const TRef<WvNode*> node = TAutoRef(new Basket);
  return !node->isFolder() && node->className() == "Basket" &&
         dynamic_cast<WvVKNode*>(WvNode::nodeFromNodeRef(node->nodeRef()));
}

class Listener final : public _WvNullObserver {
 public:
  void nodeOpenSyncCompleted(WvNode*) override { isListed = true; }
  void childNodesAdded(const WvNode::List& children) override { added = NameOf(children[0]); }

  static std::string NameOf(const TRef<WvNode*>& node) {
    return QkStringGetBytes(node->fileName().get(), nullptr);
  }

  bool isListed = false;
  std::string added;
};

// Tests the condition before each poll, so work already done costs no wait. The poll has no
// timeout: if the condition never comes true, the program hangs rather than fails.
void RunLoopUntil(const auto& condition) {
  pollfd loop = {VKMainLoopGetDescriptor(), POLLIN, 0};
  while (!condition()) {
    poll(&loop, 1, -1);
    VKMainLoopRunDue();
  }
}

// The folder must start out empty, since the listing has to hold exactly one child.
bool ListsAFolderAndSeesANewFile(const std::string& path) {
  // The byte 0xff occurs in no valid UTF-8, so the name must come back byte for byte.
  const std::string notUTF8 = "\xff.txt";
  // The temporary stream closes at the end of the statement, so all 5 bytes are written before the
  // size is taken.
  std::ofstream(path + "/" + notUTF8) << "12345";
  const TRef<QkStringRef> text = TAutoRef(QkStringCreateWithBytes(path.data(), path.size()));
  const TRef<QkURLRef> url = TAutoRef(QkURLCreateWithFileSystemPath(text.get(), true));

  WvNode::start();
  const TRef<WvNode*> folder = WvNode::wvNodeFromURL(url.get());
  const auto listener = std::make_shared<Listener>();
  const auto observer = WvNodeObserver::observerForWvNode(folder.get(), listener);
  observer->startObserving(kNotifyChildren);
  // The new file is made only after this wait, so the first name that childNodesAdded stores must
  // be its own.
  RunLoopUntil([&] { return listener->isListed; });
  const auto children = WvNodeIterator::iteratorForWvNode(folder.get(), true);
  const bool isWhole = Listener::NameOf(children->first()) == notUTF8 && !children->next() &&
                       WvNode::sizeFolder(url.get())->logicalBytes() == 5;

  std::ofstream(path + "/new");
  RunLoopUntil([&] { return !listener->added.empty(); });
  observer->stopObserving(kNotifyChildren);
  return isWhole && listener->added == "new" && WvNode::end() == kStatusOK;
}

}  // namespace

int main(int argc, char** argv) {
  if (!VKSetSources({}) || VKSetSources({})) return EXIT_FAILURE;

  if (!OverridesWhatTheLibraryAsks()) return EXIT_FAILURE;
  if (argc != 2 || !ListsAFolderAndSeesANewFile(argv[1])) return EXIT_FAILURE;

  const void* const answer = new Answer;
  TRef<QkArrayRef> array = TAutoRef(QkArrayCreate(&answer, 1));
  // Gives up the reference from new, which leaves the array's as the last.
  QkRelease(answer);
  const bool answers = TAutoRef(QkCopyValueForKey(answer, "self")) == answer;
  if (!answers || VKGetItem(answer) || QkCopyValueForKey(answer, "other") || gIsGone)
    return EXIT_FAILURE;
  array = nullptr;
  return gIsGone ? EXIT_SUCCESS : EXIT_FAILURE;
}
