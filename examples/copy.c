// Copies files and folders into a folder: copy SOURCE... FOLDER
//
// It shows an operation from its start to its end: the records that say what is to be done, reports
// of the progress, questions about conflicts and errors, and cancelling with Ctrl-C. Its exit
// status is 1 unless everything was copied.

#include <ctype.h>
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
  OperationRef operation;
  int completed;    // an eventfd: the operation has ended
  int interrupted;  // another: whoever waits for the user gives up
  int failures;
} Copy;

// Wakes whoever polls the eventfd.
static void Tell(int descriptor) {
  const uint64_t one = 1;
  if (write(descriptor, &one, sizeof one) < 0) abort();
}

static OperationRecord* NextRecord(void* context) {
  Copy* const copy = context;
  return copy->position < copy->count ? &copy->records[copy->position++] : NULL;
}

static OperationRecord* FirstRecord(void* context) {
  ((Copy*)context)->position = 0;
  return NextRecord(context);
}

// -- Talking with the user. The library calls these on a thread of the operation's.

// Begins a question about an item, in place of the progress. A name must not move the cursor.
static void PrintItem(const char* name) {
  printf("\r\033[K\"");
  for (; *name; ++name) putchar((unsigned char)*name < ' ' || *name == 127 ? '?' : *name);
  putchar('"');
}

// The first letter of the next line, and 'c' when there will be none.
static char ReadAnswer(const Copy* copy) {
  struct pollfd input[] = {{STDIN_FILENO, POLLIN, 0}, {copy->interrupted, POLLIN, 0}};
  char answer = '\0';
  char letter = '\0';
  fflush(stdout);
  while (letter != '\n') {
    if (poll(input, 2, -1) < 0 || input[1].revents || read(STDIN_FILENO, &letter, 1) != 1)
      return 'c';
    if (!answer) answer = letter;
  }
  return answer;
}

static bool CanMerge(const Copy* copy, const OperationRecord* record) {
  NodeMergeRecord merge;
  merge.size = sizeof merge;
  if (!NodeCopyMergeRecord(copy->operation, record, &merge)) return false;
  QkRelease(merge.firstSourceConflict);
  QkRelease(merge.firstDestinationConflict);
  return true;
}

static OperationResolution AskAboutRecord(const Copy* copy, const OperationRecord* record) {
  // Another name helps against these, and nothing against the others.
  const OperationConflict ofNames =
      kConflictNameTaken | kConflictNameTakenByCopy | kConflictSameFolder | kConflictHoldsSource;
  const bool canKeepBoth = !(record->conflicts & ~ofNames);
  const bool canReplace = record->conflicts == kConflictNameTaken;
  const bool canMerge = canReplace && CanMerge(copy, record);

  QkStringRef name = NULL;
  NodeCopyPropertyAsQkString(record->source, prName, &name, NULL, kNoOptions);
  PrintItem(QkStringGetBytes(name, NULL));
  QkRelease(name);
  if (canKeepBoth) {
    printf(" is there already. %s%s[k]eep both, ", canReplace ? "[r]eplace, " : "",
           canMerge ? "[m]erge, " : "");
  } else {
    printf(" cannot be copied (conflict %#x). ", record->conflicts);
  }
  printf("[s]kip or [c]ancel? ");
  while (true) {
    const char answer = ReadAnswer(copy);
    if (answer == 'r' && canReplace) return kResolutionReplace;
    if (answer == 'm' && canMerge) return kResolutionMerge;
    if (answer == 'k' && canKeepBoth) return kResolutionKeepBoth;
    if (answer == 's') return kResolutionSkip;
    if (answer == 'c') return kResolutionCancel;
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
  PrintItem(*question->path ? question->path : "The copy");  // as when the helper program has died
  printf(": error %d. [s]kip it or [c]ancel? ", question->error);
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
  Tell(((Copy*)info)->completed);
}

// "letter.txt" becomes "letter 2.txt", then "letter 3.txt". The library asks until one is free.
static VKStatus MakeUniqueName(const BrindaUniStr255* current, const BrindaUniStr255* suffix,
                               NodeNameSyntaxHint hint, BrindaUniStr255* name) {
  size_t length = name->length;  // of the name that was wanted
  const size_t suffixSize = suffix->length * sizeof *suffix->unicode;
  if (length > suffix->length &&
      !memcmp(&name->unicode[length - suffix->length], suffix->unicode, suffixSize))
    length -= suffix->length;

  unsigned number = 1;
  if (length < current->length && current->unicode[length] == ' ') {
    number = 0;
    for (size_t i = length + 1; i < current->length && isdigit(current->unicode[i]); ++i)
      number = 10 * number + current->unicode[i] - '0';
  }
  char digits[16];
  snprintf(digits, sizeof digits, " %u", number + 1);
  if (length + strlen(digits) + suffix->length > hint.maximumLength) return kStatusNameTooLong;
  for (const char* each = digits; *each; ++each) name->unicode[length++] = (uint16_t)*each;
  memcpy(&name->unicode[length], suffix->unicode, suffixSize);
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
  if (NodeVKCreateOperation(&selector, &copy->operation, &handlers, NULL, NULL,
                            kOperationNoOptions)) {
    ++copy->failures;
    return;
  }
  struct pollfd events[] = {{copy->completed, POLLIN, 0}, {signals, POLLIN, 0}};
  while (poll(events, 2, -1) < 0 || !events[0].revents) {
    struct signalfd_siginfo interrupt;
    if (read(signals, &interrupt, sizeof interrupt) < 0) continue;
    Tell(copy->interrupted);
    NodeCancelOperation(copy->operation);
  }
  uint64_t count;  // now the records are the program's again
  if (read(copy->completed, &count, sizeof count) < 0) abort();
  NodeDisposeOperation(copy->operation);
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
