// Calls every exported function with null arguments: before the library is first opened, while it
// is open, and after it was closed. While it is open, once more with a node for each node. A call
// may refuse or do nothing, but it returns. The last name on stderr is that of one that does not.

#include <tamsket/Context.h>
#include <tamsket/Node.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string_view>
#include <type_traits>

#include "every_header.h"

namespace {

NodeRef gNode = nullptr;

template <class T>
auto Argument() {
  using Value = std::remove_cvref_t<T>;
  if constexpr (std::is_same_v<Value, NodeRef>) {
    return NodeCopyNodeRef(gNode);  // for those that drop it; the others leave it to the process
  } else {
    return Value{};
  }
}

template <class Result, class... Arguments>
void Call(const char* name, Result (*function)(Arguments...)) {
  // Given a node, NodeVolumeEject and its like unmount the disk that this runs on.
  const std::string_view called = name;
  if (gNode && (called.ends_with("VolumeEject") || called.ends_with("VolumeUnmount"))) return;

  std::fprintf(stderr, "%s\n", name);
  if constexpr (std::is_same_v<Result, NodeRef>) {
    const NodeRef node = function(Argument<Arguments>()...);
    const bool asksForNothing = sizeof...(Arguments) > 0 && !gNode;
    if (node && asksForNothing) std::abort();
  } else {
    function(Argument<Arguments>()...);
  }
}

void CallAll(const char* when) {
  std::fprintf(stderr, "-- %s\n", when);
#define CALL(function) Call(#function, function);
#include "every_call.h"
#undef CALL
}

NodeRef CopyNode(const char* path) {
  const QkStringRef text = QkStringCreateWithBytes(path, std::strlen(path));
  const NodeRef node = NodeCopyFromPathName(text, nullptr, kNoOptions);
  QkRelease(text);
  return node;
}

}  // namespace

int main(int argc, char** argv) {
  CallAll("before the first open");
  NodeContextOpen();
  CallAll("open");
  for (int i = 1; i < argc; ++i) {
    gNode = CopyNode(argv[i]);
    if (!gNode) return EXIT_FAILURE;
    CallAll(argv[i]);
    gNode = nullptr;
  }
  NodeContextClose();
  CallAll("closed");
  return EXIT_SUCCESS;
}
