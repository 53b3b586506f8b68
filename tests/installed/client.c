// A client in C: makes the URL of a folder, opens its store, and is woken on its own loop by a
// block that ran on a queue. Then it joins GLib's loop, lists the folder, sees a new file arrive,
// and copies it.

#include <glib-unix.h>
#include <poll.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <tamsket/Children.h>
#include <tamsket/Context.h>
#include <tamsket/Core.h>
#include <tamsket/Events.h>
#include <tamsket/Loop.h>
#include <tamsket/Node.h>
#include <tamsket/Operations.h>
#include <tamsket/Properties.h>
#include <tamsket/PropertyStore.h>
#include <unistd.h>

// Exercises the C interface from end to end and exits with failure at the first check that does
// not hold. The steps in main depend on their order: RunBlock drives the library's loop by hand
// while nothing else listens to its descriptor, JoinGLib then hands that descriptor to GLib and
// creates the loop that WatchFolder runs, and CopyFile copies the file that WatchFolder made.
// CHECK evaluates its condition in every build, so calls with effects may stand inside it.
#define CHECK(condition)                                    \
  if (!(condition)) {                                       \
    fprintf(stderr, "line %d: %s\n", __LINE__, #condition); \
    exit(EXIT_FAILURE);                                     \
  }

static void OnMainLoop(void* info) {
  *(bool*)info = true;
}

// Runs on the queue and only passes the flag on: OnMainLoop sets it once the main loop runs its
// due blocks. RunBlock and CopyFile both wait for that second step.
static void OnQueue(void* info) {
  const VKBlock answer = {OnMainLoop, {info, NULL, NULL}};
  CHECK(VKDispatchQueueAsync(VKDispatchQueueGetMain(), &answer) == kStatusOK);
}

static void OpenStore(const char* folder) {
  const QkStringRef path = QkStringCreateWithBytes(folder, strlen(folder));
  const QkURLRef url = QkURLCreateWithFileSystemPath(path, true);
  CHECK(QkGetTypeID(url) == kQkTypeURL);
  const QkStringRef pathOfURL = QkURLCopyFileSystemPath(url);
  // The path must come back byte for byte as it was given.
  CHECK(strcmp(QkStringGetBytes(pathOfURL, NULL), folder) == 0);

  const PropertyStoreRef store = _CopyPropertyStoreWithURL(url);
  CHECK(store);
  _ReleasePropertyStore(store);
  QkRelease(pathOfURL);
  QkRelease(url);
  QkRelease(path);
}

static void RunBlock(void) {
  bool hasRun = false;
  struct pollfd loop = {VKMainLoopGetDescriptor(), POLLIN, 0};
  // Nothing may be due yet, or the wake-up below would prove nothing about the block.
  CHECK(poll(&loop, 1, 0) == 0);

  const VKDispatchQueueRef queue = VKDispatchQueueCreate("client");
  const VKBlock block = {OnQueue, {&hasRun, NULL, NULL}};
  CHECK(VKDispatchQueueAsync(queue, &block) == kStatusOK);
  // Released while the block may still be waiting; the poll below relies on its running all the
  // same.
  QkRelease(queue);

  // Waits without a limit. The flag is still false here because a readable descriptor only
  // announces the block; VKMainLoopRunDue runs it.
  CHECK(poll(&loop, 1, -1) == 1 && !hasRun);
  CHECK(VKMainLoopRunDue() && hasRun);
  // Running what was due must also leave the descriptor unreadable, or a loop that polls it would
  // spin.
  CHECK(poll(&loop, 1, 0) == 0);
}

// The byte 0xFF occurs in no valid UTF-8, so this checks that names survive as bytes. The dot ends
// the hex escape.
static const char kNotUTF8[] = "\xff.txt";
static GMainLoop* gLoop;

static void MakeFile(const char* folder, const char* name) {
  char* const path = g_build_filename(folder, name, NULL);
  FILE* const file = fopen(path, "w");
  CHECK(file && fclose(file) == 0);
  g_free(path);
}

static bool IsNamed(NodeRef node, const char* name) {
  QkStringRef text = NULL;
  CHECK(NodeCopyPropertyAsQkString(node, prName, &text, NULL, kNoOptions) == kStatusOK);
  const bool isNamed = strcmp(QkStringGetBytes(text, NULL), name) == 0;
  QkRelease(text);
  return isNamed;
}

// Expects exactly one child, so it has to run before "new" is made in the folder.
static void ListFolder(NodeRef folder) {
  NodeIteratorRef children = NULL;
  CHECK(NodeNewIterator(folder, &children, NULL, kNoOptions) == kStatusOK);
  const NodeRef child = NodeIteratorFirst(children);
  CHECK(IsNamed(child, kNotUTF8) && !NodeIteratorNext(children));
  NodeDisposeNodeRef(child);
  NodeDisposeIterator(children);
}

static void TakeEvents(OpaqueEventQueue queue) {
  NodeEventRef event;
  // Empties the queue, since one wake-up may stand for several events. Kinds other than an added
  // child are taken and passed over.
  while (NodeEventGetNextEvent(&event, queue)) {
    NodeEventKind kind;
    NodeRef node = NULL;
    CHECK(NodeEventGetKind(event, &kind) == kStatusOK);
    CHECK(NodeEventCopyNode(event, &node) == kStatusOK);
    if (kind == kEventChildAdded && IsNamed(node, "new")) g_main_loop_quit(gLoop);
    NodeDisposeNodeRef(node);
  }
}

static gboolean OnDescriptor(gint descriptor, GIOCondition condition, gpointer data) {
  (void)descriptor, (void)condition, (void)data;
  VKMainLoopRunDue();
  // Any other answer would remove the source, and no later wake-up would arrive.
  return G_SOURCE_CONTINUE;
}

static void JoinGLib(void) {
  GSource* const source = g_unix_fd_source_new(VKMainLoopGetDescriptor(), G_IO_IN);
  g_source_set_callback(source, G_SOURCE_FUNC(OnDescriptor), NULL, NULL);
  // Lets the source be dispatched again while its own callback is still running, in case that
  // callback runs the loop itself.
  g_source_set_can_recurse(source, TRUE);
  g_source_attach(source, NULL);
  // The context has held its own reference since the attach.
  g_source_unref(source);
  gLoop = g_main_loop_new(NULL, FALSE);
}

// The caller owns the node and must dispose of it.
static NodeRef CopyNode(const char* path) {
  const QkStringRef text = QkStringCreateWithBytes(path, strlen(path));
  const NodeRef node = NodeCopyFromPathName(text, NULL, kNoOptions);
  CHECK(node);
  QkRelease(text);
  return node;
}

static void WatchFolder(const char* path) {
  MakeFile(path, kNotUTF8);
  CHECK(NodeContextOpen() == kStatusOK);
  const NodeRef folder = CopyNode(path);
  OpaqueEventQueue queue;
  CHECK(NodeNewEventQueue(&queue) == kStatusOK);
  const NodeClientContext noContext = {NULL, NULL, NULL};
  const NodeNotifierRef notifier = NodeNewChangeNotifier(queue, TakeEvents, noContext);
  // Registered before "new" is made, so that its arrival is announced.
  CHECK(NodeRegisterChangeNotification(folder, notifier, kNotifyChildren) == kStatusOK);

  ListFolder(folder);
  MakeFile(path, "new");
  // Returns only when TakeEvents has seen "new"; there is no time limit.
  g_main_loop_run(gLoop);

  // Taken down in reverse: the registration goes before its notifier, and the notifier before its
  // queue.
  CHECK(NodeUnregisterChangeNotification(folder, notifier, kNotifyChildren) == kStatusOK);
  NodeDisposeNotifier(notifier);
  CHECK(NodeDisposeEventQueue(queue) == kStatusOK);
  NodeDisposeNodeRef(folder);
  CHECK(NodeContextClose() == kStatusOK);
}

// With NoRecord this makes a list of one: the first function hands back the record it was given,
// the second ends the list with null.
static OperationRecord* OnlyRecord(void* record) {
  return record;
}

static OperationRecord* NoRecord(void* record) {
  (void)record;
  return NULL;
}

static void CopyFile(const char* path) {
  char* const file = g_build_filename(path, "new", NULL);
  char* const folder = g_build_filename(path, "folder", NULL);
  CHECK(g_mkdir_with_parents(folder, 0700) == 0);
  CHECK(NodeContextOpen() == kStatusOK);
  OperationRecord record = {0};
  record.requestedOperation = kOperationCopy;
  record.source = CopyNode(file);
  record.destination = CopyNode(folder);

  OperationIterator records = {&record, OnlyRecord, NoRecord};
  OperationOptionsBlock options = {0};
  const OperationSelector selector = {&records, &options};
  bool hasEnded = false;
  // OnQueue sends the news on to the main loop, so hasEnded changes while the wait below iterates
  // GLib's context. That wait also keeps the record, the options and the handlers, all locals,
  // alive until the copy has ended.
  const VKBlock completion = {OnQueue, {&hasEnded, NULL, NULL}};
  VKOperationHandlers handlers = {0};
  handlers.completion = &completion;
  OperationRef operation = NULL;
  CHECK(NodeVKCreateOperation(&selector, &operation, &handlers, NULL, NULL, kOperationNoOptions) ==
        kStatusOK);
  while (!hasEnded) g_main_context_iteration(NULL, TRUE);
  CHECK(record.completedOperation == kOperationCopy);

  NodeDisposeOperation(operation);
  NodeDisposeNodeRef(record.source);
  NodeDisposeNodeRef(record.destination);
  CHECK(NodeContextClose() == kStatusOK);
  g_free(folder);
  g_free(file);
}

// The argument must be the absolute path of an existing, empty folder: ListFolder expects no child
// but its own file, and CopyFile uses the path after the working directory has changed.
int main(int argc, char** argv) {
  CHECK(argc == 2);
  CHECK(strcmp(QkStringGetBytes(kQkURLTagNamesKey, NULL), "ZvURLTagNamesKey") == 0);
  OpenStore(argv[1]);
  RunBlock();
  JoinGLib();
  WatchFolder(argv[1]);
  // The library finds its helper program beside itself, however the loader has found the library.
  CHECK(chdir("/") == 0);
  CopyFile(argv[1]);
  return EXIT_SUCCESS;
}
