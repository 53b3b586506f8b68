// A client in C: makes the URL of a folder, opens its store, and is woken on its own loop by a
// block that ran on a queue.

#include <poll.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <tamsket/Core.h>
#include <tamsket/Loop.h>
#include <tamsket/PropertyStore.h>

#define CHECK(condition)                                    \
  if (!(condition)) {                                       \
    fprintf(stderr, "line %d: %s\n", __LINE__, #condition); \
    exit(EXIT_FAILURE);                                     \
  }

static void OnMainLoop(void* info) {
  *(bool*)info = true;
}

static void OnQueue(void* info) {
  const VKBlock answer = {OnMainLoop, {info, NULL, NULL}};
  CHECK(VKDispatchQueueAsync(VKDispatchQueueGetMain(), &answer) == kStatusOK);
}

static void OpenStore(const char* folder) {
  const QkStringRef path = QkStringCreateWithBytes(folder, strlen(folder));
  const QkURLRef url = QkURLCreateWithFileSystemPath(path, true);
  CHECK(QkGetTypeID(url) == kQkTypeURL);
  const QkStringRef pathOfURL = QkURLCopyFileSystemPath(url);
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
  CHECK(poll(&loop, 1, 0) == 0);

  const VKDispatchQueueRef queue = VKDispatchQueueCreate("client");
  const VKBlock block = {OnQueue, {&hasRun, NULL, NULL}};
  CHECK(VKDispatchQueueAsync(queue, &block) == kStatusOK);
  QkRelease(queue);

  CHECK(poll(&loop, 1, -1) == 1 && !hasRun);
  CHECK(VKMainLoopRunDue() && hasRun);
  CHECK(poll(&loop, 1, 0) == 0);
}

int main(int argc, char** argv) {
  CHECK(argc == 2);
  CHECK(strcmp(QkStringGetBytes(kQkURLTagNamesKey, NULL), "ZvURLTagNamesKey") == 0);
  OpenStore(argv[1]);
  RunBlock();
  return EXIT_SUCCESS;
}
