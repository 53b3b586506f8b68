// Lists a folder, and then tells what changes in it until it is interrupted: watch [FOLDER]
//
// It shows all that a file browser needs of the library: a node, its children, their properties,
// and events that arrive on a loop of the program's own.

#include <poll.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/signalfd.h>
#include <tamsket/Tamsket.h>
#include <time.h>

// A text property on the terminal, where a file's name must not begin a line or move the cursor.
static void PrintText(NodeRef node, VKProperty property, int width) {
  QkStringRef text = NULL;
  NodeCopyPropertyAsQkString(node, property, &text, NULL, kNoOptions);
  size_t length;
  const char* const bytes = QkStringGetBytes(text, &length);
  for (size_t i = 0; i < length; ++i) {
    const unsigned char byte = (unsigned char)bytes[i];
    putchar(byte < ' ' || byte == 127 ? '?' : byte);
    if ((byte & 0xC0) != 0x80) --width;  // bytes that go on with a character take no room
  }
  printf("%*s", width > 0 ? width : 0, "");
  QkRelease(text);
}

static void PrintItem(NodeRef item) {
  int64_t size = 0;
  QkAbsoluteTime changed = 0;
  char date[32] = "";
  // Counting what a folder holds may take long. A symlink to one has a size of its own.
  if (NodeIsAlias(item) || !NodeIsContainer(item))
    NodeGetPropertyAsInt64(item, prLogicalSize, &size, NULL, kNoOptions);
  NodeGetPropertyAsQkAbsoluteTime(item, prModificationDate, &changed, NULL, kNoOptions);
  const time_t seconds = (time_t)(changed + kQkAbsoluteTimeIntervalSince1970);
  strftime(date, sizeof date, "%Y-%m-%d %H:%M", localtime(&seconds));

  PrintText(item, prName, 40);
  putchar(' ');
  PrintText(item, prKind, 30);
  printf(" %12lld  %s\n", (long long)size, date);
}

// The names as UTF-16. A file browser would ask its toolkit to order them by the user's language.
static int16_t CompareNames(size_t length1, const uint16_t* name1, size_t length2,
                            const uint16_t* name2) {
  for (size_t i = 0; i < length1 && i < length2; ++i) {
    if (name1[i] != name2[i]) return name1[i] < name2[i] ? -1 : 1;
  }
  return (int16_t)((length1 > length2) - (length1 < length2));
}

static int CompareItems(const void* a, const void* b) {
  return NodeStringCompare(*(const NodeRef*)a, *(const NodeRef*)b, prName, CompareNames);
}

static void ListChildren(NodeRef folder) {
  NodeIteratorRef children = NULL;
  NodeNewIterator(folder, &children, NULL, kNoOptions);
  NodeRef* const items = calloc(NodeIteratorSize(children) + 1, sizeof *items);
  size_t count = 0;
  for (NodeRef item = NodeIteratorFirst(children); item; item = NodeIteratorNext(children))
    items[count++] = item;
  NodeDisposeIterator(children);

  qsort(items, count, sizeof *items, CompareItems);
  for (size_t i = 0; i < count; ++i) {
    PrintItem(items[i]);
    NodeDisposeNodeRef(items[i]);
  }
  free(items);
}

static const char* WhatHappened(NodeEventKind kind) {
  switch (kind) {
    case kEventChildAdded:
      return "added";
    case kEventChildPropertyChanged:
      return "changed";
    case kEventChildDeleted:
    case kEventDeleted:
      return "removed";
    default:
      return NULL;
  }
}

// The library calls this from VKMainLoopRunDue. Several properties of an item often change at once,
// each with an event of its own.
static void TakeEvents(OpaqueEventQueue queue) {
  NodeRef last = NULL;
  NodeEventRef event;
  while (NodeEventGetNextEvent(&event, queue)) {
    NodeEventKind kind;
    NodeRef item = NULL;
    NodeEventGetKind(event, &kind);
    NodeEventCopyNode(event, &item);
    const char* const what = WhatHappened(kind);
    if (what && (item != last || kind != kEventChildPropertyChanged)) {
      printf("%-8s ", what);
      PrintText(item, prName, 0);
      putchar('\n');
    }
    NodeDisposeNodeRef(last);
    last = item;
  }
  NodeDisposeNodeRef(last);
}

static NodeRef CopyFolder(const char* name) {
  char* const path = realpath(name, NULL);
  if (!path) return NULL;
  const QkStringRef string = QkStringCreateWithBytes(path, strlen(path));
  const NodeRef node = NodeCopyFromPathName(string, NULL, kNoOptions);
  QkRelease(string);
  free(path);
  Permissions granted = kPermissionBrowse;
  NodeGetPermissions(node, &granted);
  if (NodeIsContainer(node) && granted == kPermissionBrowse) return node;
  NodeDisposeNodeRef(node);
  return NULL;
}

int main(int argc, char** argv) {
  const char* const name = argc > 1 ? argv[1] : ".";
  setvbuf(stdout, NULL, _IOLBF, 0);

  // Blocked before the library starts its threads, which inherit that.
  sigset_t interrupts;
  sigemptyset(&interrupts);
  sigaddset(&interrupts, SIGINT);
  sigaddset(&interrupts, SIGTERM);
  sigprocmask(SIG_BLOCK, &interrupts, NULL);

  NodeContextOpen();
  const NodeRef folder = CopyFolder(name);
  if (!folder) {
    fprintf(stderr, "watch: there is no folder \"%s\" that you may read\n", name);
    NodeContextClose();
    return EXIT_FAILURE;
  }

  // Register first and list afterwards, and no change is missed.
  const NodeClientContext noContext = {NULL, NULL, NULL};
  OpaqueEventQueue queue;
  NodeNewEventQueue(&queue);
  const NodeNotifierRef notifier = NodeNewChangeNotifier(queue, TakeEvents, noContext);
  NodeRegisterChangeNotification(folder, notifier, kNotifyChildren);
  ListChildren(folder);

  struct pollfd loop[] = {{VKMainLoopGetDescriptor(), POLLIN, 0},
                          {signalfd(-1, &interrupts, SFD_CLOEXEC), POLLIN, 0}};
  while (poll(loop, 2, -1) >= 0 && !loop[1].revents) VKMainLoopRunDue();

  NodeUnregisterChangeNotification(folder, notifier, kNotifyChildren);
  NodeDisposeNotifier(notifier);
  NodeDisposeEventQueue(queue);
  NodeDisposeNodeRef(folder);
  NodeContextClose();
  return EXIT_SUCCESS;
}
