// A client in C++: its own class lives in a collection of the library, and goes with it. It
// registers its sources, and derives a node of its own.

#include <tamsket/Sources.h>
#include <tamsket/objects/CustomNodes.h>
#include <tamsket/objects/Object.h>

#include <cstdlib>

namespace {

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

}  // namespace

int main() {
  if (!VKSetSources({}) || VKSetSources({})) return EXIT_FAILURE;

  if (!OverridesWhatTheLibraryAsks()) return EXIT_FAILURE;

  const void* const answer = new Answer;
  TRef<QkArrayRef> array = TAutoRef(QkArrayCreate(&answer, 1));
  QkRelease(answer);
  const bool answers = TAutoRef(QkCopyValueForKey(answer, "self")) == answer;
  if (!answers || VKGetItem(answer) || QkCopyValueForKey(answer, "other") || gIsGone)
    return EXIT_FAILURE;
  array = nullptr;
  return gIsGone ? EXIT_SUCCESS : EXIT_FAILURE;
}
