// Copies files and folders into a folder: copy SOURCE... FOLDER
//
// It shows an operation from its start to its end: the records that say what is to be done, reports
// of the progress, questions about conflicts and errors, and cancelling with Ctrl-C. Its exit
// status is 1 unless everything was copied.

#include <poll.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/eventfd.h>
#include <sys/signalfd.h>
#include <tamsket/Tamsket.h>
#include <unistd.h>

// What the program and the operation share. It must stay until the operation has completed.
typedef struct Copy {
  OperationRecord* records;
  size_t count;
  size_t position;
  OperationOptionsBlock options;
  int completed;    // an eventfd: the operation has ended
  int interrupted;  // another: whoever waits for the user gives up
  int failures;
} Copy;

static OperationRecord* NextRecord(void* context) {
  Copy* const copy = context;
  return copy->position < copy->count ? &copy->records[copy->position++] : NULL;
}

static OperationRecord* FirstRecord(void* context) {
  ((Copy*)context)->position = 0;
  return NextRecord(context);
}

// -- Talking with the user. The library calls these on a thread of the operation's.

static void PrintName(NodeRef node) {
  QkStringRef name = NULL;
  NodeCopyPropertyAsQkString(node, prName, &name, NULL, kNoOptions);
  size_t length;
  const char* const bytes = QkStringGetBytes(name, &length);
  // A name must not move the cursor.
  for (size_t i = 0; i < length; ++i) putchar((unsigned char)bytes[i] < ' ' ? '?' : bytes[i]);
  QkRelease(name);
}

// The first letter of the user's answer, and 'c' when there will be none.
static char ReadAnswer(const Copy* copy) {
  char line[80];
  struct pollfd input[] = {{STDIN_FILENO, POLLIN, 0}, {copy->interrupted, POLLIN, 0}};
  fflush(stdout);
  if (poll(input, 2, -1) < 0 || input[1].revents) return 'c';
  const ssize_t length = read(STDIN_FILENO, line, sizeof line);
  return length > 0 ? line[0] : 'c';
}

static OperationResolution AskAboutRecord(const Copy* copy, const OperationRecord* record) {
  const bool isThere = record->conflicts & kConflictSameFolder;
  const bool isTaken = record->conflicts & kConflictNameTaken;
  const bool isFolder = NodeIsContainer(record->source);
  printf("\r\"");
  PrintName(record->source);
  if (!isThere && !isTaken) {
    printf("\" cannot be copied (conflict %#x). [s]kip or [c]ancel? ", record->conflicts);
  } else {
    printf("\" is there already. %s%s[k]eep both, [s]kip or [c]ancel? ",
           isThere ? "" : "[r]eplace, ", isTaken && isFolder ? "[m]erge, " : "");
  }
  while (true) {
    switch (ReadAnswer(copy)) {
      case 'r':
        if (isTaken) return kResolutionReplace;
        break;
      case 'm':
        if (isTaken && isFolder) return kResolutionMerge;
        break;
      case 'k':
        if (isThere || isTaken) return kResolutionKeepBoth;
        break;
      case 's':
        return kResolutionSkip;
      case 'c':
        return kResolutionCancel;
    }
    printf("? ");
  }
}

static void AnswerConflicts(void* info, OperationErrorRecord* question,
                            OperationIterator* records) {
  Copy* const copy = info;
  for (OperationRecord* each = records->first(records->context); each;
       each = records->next(records->context)) {
    if (!each->conflicts || each->resolution != kResolutionNone) continue;
    each->resolution = AskAboutRecord(copy, each);
    if (each->resolution != kResolutionCancel) continue;
    question->resolution = kResolutionCancel;
    break;
  }
  NodeEventPostReply(copy->options.reply);
}

static void AnswerError(void* info, OperationErrorRecord* question, OperationIterator* none) {
  (void)none;
  Copy* const copy = info;
  ++copy->failures;
  printf("\r%s: error %d. [s]kip it or [c]ancel? ", question->path, question->error);
  question->resolution = ReadAnswer(copy) == 's' ? kResolutionSkip : kResolutionCancel;
  if (question->resolution == kResolutionSkip) question->error = kStatusOK;  // go on with the rest
  NodeEventPostReply(copy->options.reply);
}

static void ShowStatus(void* info, const OperationStatus* status) {
  (void)info;
  if (status->stage != kStagePerforming) return;
  printf("\r%lld of %lld items, %.1f of %.1f MB ", (long long)status->userVisibleItemsCompleted,
         (long long)status->userVisibleItemsTotal, (double)status->bytesCompleted / 1e6,
         (double)status->bytesTotal / 1e6);
  fflush(stdout);
}

static void Complete(void* info) {
  eventfd_write(((Copy*)info)->completed, 1);
}

// "letter.txt" becomes "letter 2.txt", then "letter 3.txt". The library tries each.
static VKStatus MakeUniqueName(const BrindaUniStr255* current, const BrindaUniStr255* suffix,
                               NodeNameSyntaxHint hint, BrindaUniStr255* name) {
  (void)hint;
  size_t length = current->length;
  if (length > suffix->length &&
      !memcmp(&current->unicode[length - suffix->length], suffix->unicode, 2u * suffix->length))
    length -= suffix->length;
  unsigned number = 2;
  if (length > 2 && current->unicode[length - 2] == ' ' && current->unicode[length - 1] >= '2' &&
      current->unicode[length - 1] < '9') {
    number = current->unicode[length - 1] - '0' + 1u;
    length -= 2;
  }
  if (length + 2 + suffix->length > 255 || number > 9) return kStatusNameTooLong;
  memmove(name->unicode, current->unicode, 2 * length);
  name->unicode[length++] = ' ';
  name->unicode[length++] = (uint16_t)('0' + number);
  memcpy(&name->unicode[length], suffix->unicode, 2u * suffix->length);
  name->length = (uint16_t)(length + suffix->length);
  return kStatusOK;
}

// -- The program

static NodeRef CopyNode(const char* name) {
  char* const path = realpath(name, NULL);
  const QkStringRef string = path ? QkStringCreateWithBytes(path, strlen(path)) : NULL;
  const NodeRef node = NodeCopyFromPathName(string, NULL, kNoOptions);
  if (!node) fprintf(stderr, "copy: there is no \"%s\" that you may read\n", name);
  QkRelease(string);
  free(path);
  return node;
}

// Waits for the end, and cancels when the user interrupts the program.
static void Run(Copy* copy, int signals) {
  const NodeClientContext context = {copy, NULL, NULL};
  const OperationStatusBlock status = {ShowStatus, context};
  const VKBlock completion = {Complete, context};
  const OperationQuestionBlock conflicts = {AnswerConflicts, context};
  const OperationQuestionBlock error = {AnswerError, context};
  VKOperationHandlers handlers = {NULL};
  handlers.status = &status;
  handlers.completion = &completion;
  handlers.conflicts = &conflicts;
  handlers.error = &error;

  OperationIterator iterator = {copy, FirstRecord, NextRecord};
  const OperationSelector selector = {&iterator, &copy->options};
  copy->options.statusInterval = 12;  // five times a second
  copy->options.uniqueName = MakeUniqueName;
  OperationRef operation = NULL;
  if (NodeVKCreateOperation(&selector, &operation, &handlers, NULL, NULL, kOperationNoOptions)) {
    ++copy->failures;
    return;
  }
  struct pollfd events[] = {{copy->completed, POLLIN, 0}, {signals, POLLIN, 0}};
  while (poll(events, 2, -1) >= 0 && !events[0].revents) {
    struct signalfd_siginfo interrupt;
    if (read(signals, &interrupt, sizeof interrupt) < 0) continue;
    eventfd_write(copy->interrupted, 1);
    NodeCancelOperation(operation);
  }
  NodeDisposeOperation(operation);
  putchar('\n');
}

int main(int argc, char** argv) {
  if (argc < 3) {
    fprintf(stderr, "usage: copy SOURCE... FOLDER\n");
    return EXIT_FAILURE;
  }
  // Blocked before the library starts its threads, which inherit that.
  sigset_t interrupts;
  sigemptyset(&interrupts);
  sigaddset(&interrupts, SIGINT);
  sigaddset(&interrupts, SIGTERM);
  sigprocmask(SIG_BLOCK, &interrupts, NULL);

  NodeContextOpen();
  Copy copy = {NULL};
  copy.count = (size_t)argc - 2;
  copy.records = calloc(copy.count, sizeof *copy.records);
  copy.completed = eventfd(0, EFD_CLOEXEC);
  copy.interrupted = eventfd(0, EFD_CLOEXEC);
  const NodeRef folder = CopyNode(argv[argc - 1]);
  bool isComplete = folder;
  for (size_t i = 0; i < copy.count; ++i) {
    copy.records[i].source = CopyNode(argv[i + 1]);
    copy.records[i].destination = folder;
    copy.records[i].requestedOperation = kOperationCopy;
    isComplete = isComplete && copy.records[i].source;
  }
  if (isComplete) Run(&copy, signalfd(-1, &interrupts, SFD_CLOEXEC));

  for (size_t i = 0; i < copy.count; ++i) {
    isComplete = isComplete && copy.records[i].completedOperation == kOperationCopy;
    NodeDisposeNodeRef(copy.records[i].source);
  }
  free(copy.records);
  NodeDisposeNodeRef(folder);
  NodeContextClose();
  return isComplete && !copy.failures ? EXIT_SUCCESS : EXIT_FAILURE;
}
