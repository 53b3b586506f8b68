// Calls every exported function with null arguments: before the library is first opened, while it
// is open, and after it was closed. Then again with handles, and null for all else, such as the
// outputs. A call may refuse or do nothing, but it returns: the last name on stderr is that of one
// that does not.

#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>
#include <type_traits>

#include "every_header.h"

namespace {

// Stands for each node, when there is one. It need not be a node.
NodeRef gNode = nullptr;
bool gIsOpen = false;
std::string gFolder;

QkStringRef CreateString(const std::string& text) {
  return QkStringCreateWithBytes(text.data(), text.size());
}

QkURLRef CreateURL(const std::string& path) {
  return QkURLCreateWithFileSystemPath(CreateString(path), false);
}

NodeRef CopyNode(const std::string& path) {
  return NodeCopyFromPathName(CreateString(path), nullptr, kNoOptions);
}

// Each call gets handles of its own, since it may drop them. The others are left to the process.
template <class T>
T Handle(T) {
  return T{};
}
NodeRef Handle(NodeRef) {
  QkRetain(gNode);
  return gNode;
}
QkStringRef Handle(QkStringRef) {
  return CreateString("name");
}
QkURLRef Handle(QkURLRef) {
  return CreateURL(gFolder);
}
QkDataRef Handle(QkDataRef) {
  return QkDataCreate("data", 4);
}
PropertyListRef Handle(PropertyListRef) {
  return NodeNewPropertyList();
}
PropertyStoreRef Handle(PropertyStoreRef) {
  return _CopyPropertyStoreWithURL(CreateURL(gFolder));
}
NodeIteratorRef Handle(NodeIteratorRef) {
  return NewVolumeIterator();
}
NodeNotifierRef Handle(NodeNotifierRef) {
  return NodeNewChangeNotifier(NodeNewEventQueueWithTickleBlock(nullptr), nullptr, {});
}
NodeRequestRef Handle(NodeRequestRef) {
  return NodeCreateNewRequest(nullptr);
}

template <class T>
auto Argument() {
  const std::remove_cvref_t<T> null{};
  return gNode ? Handle(null) : null;
}

template <class Result, class... Arguments>
void Call(const char* name, Result (*function)(Arguments...)) {
  // Given a node, these unmount the disk that this runs on, or delete what the other calls need.
  const std::string_view called = name;
  if (gNode && (called.ends_with("VolumeEject") || called.ends_with("VolumeUnmount") ||
                called.starts_with("VK_DeleteItem") || called == "DeleteNode"))
    return;

  std::fprintf(stderr, "%s\n", name);
  if constexpr (std::is_same_v<Result, NodeRef>) {
    const NodeRef node = function(Argument<Arguments>()...);
    const bool mayFindOne = gNode || (gIsOpen && sizeof...(Arguments) == 0);
    if (node && !mayFindOne) std::abort();
  } else {
    function(Argument<Arguments>()...);
  }
}

void CallAll(const char* how, NodeRef node = nullptr) {
  std::fprintf(stderr, "-- %s\n", how);
  gNode = node;
#define CALL(function) Call(#function, function);
#include "every_call.h"
#undef CALL
  gNode = nullptr;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return EXIT_FAILURE;
  gFolder = argv[1];
  const std::string path = gFolder + "/file";

  CallAll("before the first open");
  NodeContextOpen();
  gIsOpen = true;
  CallAll("open");

  const NodeRef folder = CopyNode(gFolder);
  const NodeRef file = CopyNode(path);
  if (!folder || !file) return EXIT_FAILURE;
  CallAll("with a folder", folder);
  CallAll("with a file", file);
  std::remove(path.c_str());
  _NodeSyncSync(file);
  CallAll("with a file that is gone", file);
  const void* const text = CreateString("text");
  CallAll("with a string for a node", static_cast<NodeRef>(const_cast<void*>(text)));

  NodeContextClose();
  gIsOpen = false;
  CallAll("closed");
  CallAll("closed, with a folder", folder);
  return EXIT_SUCCESS;
}
