#include "api/OperationsClient.h"

#include <semaphore.h>
#include <stdatomic.h>
#include <stddef.h>
#include <stdlib.h>

#define AT(type, member, offset) \
  _Static_assert(offsetof(type, member) == (offset), #type " has another layout")

AT(OperationRecord, source, 0);
AT(OperationRecord, destination, 8);
AT(OperationRecord, properties, 16);
AT(OperationRecord, requestedOperation, 24);
AT(OperationRecord, options, 28);
AT(OperationRecord, targetName, 32);
AT(OperationRecord, originalSourceParent, 544);
AT(OperationRecord, resolvedDestination, 552);
AT(OperationRecord, targetNode, 560);
AT(OperationRecord, completedOperation, 568);
AT(OperationRecord, conflicts, 572);
AT(OperationRecord, resolution, 576);
AT(OperationRecord, physicalSizeNeeded, 592);
AT(OperationRecord, logicalSize, 600);
AT(OperationRecord, itemCount, 608);
AT(OperationRecord, translocationChanged, 616);
AT(OperationRecord, needsAuthentication, 617);
_Static_assert(sizeof(OperationRecord) == 624, "");

AT(OperationIterator, first, 8);
AT(OperationIterator, next, 16);

AT(OperationStatus, currentItem, 4);
AT(OperationStatus, timeRemaining, 520);
AT(OperationStatus, userVisibleItemsTotal, 528);
AT(OperationStatus, userVisibleItemsCompleted, 536);
AT(OperationStatus, bytesTotal, 544);
AT(OperationStatus, bytesCompleted, 552);
AT(OperationStatus, fileSystemItemsTotal, 560);
AT(OperationStatus, fileSystemItemsCompleted, 568);
_Static_assert(sizeof(OperationStatus) == 576, "");

AT(OperationErrorRecord, operation, 4);
AT(OperationErrorRecord, resolution, 8);
AT(OperationErrorRecord, path, 12);
AT(OperationErrorRecord, readError, 1036);
AT(OperationErrorRecord, errorObject, 1040);
AT(OperationErrorRecord, conflictIterator, 1048);
AT(OperationErrorRecord, runningOperation, 1056);
_Static_assert(sizeof(OperationErrorRecord) == 1064, "");

AT(OperationOptionsBlock, cancelled, 8);
AT(OperationOptionsBlock, status, 16);
AT(OperationOptionsBlock, statusInterval, 28);
AT(OperationOptionsBlock, reply, 32);
AT(OperationOptionsBlock, eventQueue, 40);
AT(OperationOptionsBlock, wake, 48);
AT(OperationOptionsBlock, uniqueName, 56);
AT(OperationOptionsBlock, handler, 72);
_Static_assert(sizeof(OperationOptionsBlock) == 80, "");

AT(NodeMergeRecord, destinationNewerBytes, 16);
AT(NodeMergeRecord, onlyInSourceCount, 24);
AT(NodeMergeRecord, matchedBytes, 40);
AT(NodeMergeRecord, otherMetadataCount, 48);
AT(NodeMergeRecord, firstSourceConflict, 56);
AT(NodeMergeRecord, firstDestinationConflict, 64);
AT(NodeMergeRecord, canContinue, 72);
AT(NodeMergeRecord48, otherMetadataCount, 28);
AT(NodeMergeRecord48, firstSourceConflict, 32);
_Static_assert(sizeof(NodeMergeRecord) == 80 && sizeof(NodeMergeRecord72) == 72 &&
                   sizeof(NodeMergeRecord48) == 48,
               "");
_Static_assert(sizeof(NodeNameSyntaxHint) == 12, "");

// All that one operation needs. It is freed in the operation's last report.
typedef struct Copy {
  OperationRecord record;
  OperationIterator iterator;
  OperationOptionsBlock options;
  OperationStatus status;
  int questions;
} Copy;

static sem_t gEnds;
static atomic_int gFaults;

static void Expect(bool condition) {
  if (!condition) ++gFaults;
}

static OperationRecord* First(void* copy) {
  return &((Copy*)copy)->record;
}

static OperationRecord* Next(void* copy) {
  (void)copy;
  return NULL;
}

static void Answer(Copy* copy, OperationErrorRecord* question, OperationIterator* records) {
  ++copy->questions;
  Expect(question->error == kStatusOK && records);
  if (records) {
    const OperationRecord* const record = records->first(records->context);
    Expect(record == &copy->record && record->conflicts == kConflictNameTaken);
    copy->record.resolution = kResolutionReplace;
  } else {
    question->resolution = kResolutionCancel;
  }
  Expect(copy->options.reply != 0);
  Expect(NodeEventPostReply(copy->options.reply) == kStatusOK);
}

static void End(Copy* copy) {
  Expect(copy->questions == 1);
  if (copy->options.eventQueue) NodeDisposeEventQueue(copy->options.eventQueue);
  free(copy);
  sem_post(&gEnds);
}

// -- By handlers

static void OnStatus(void* copy, const OperationStatus* status) {
  (void)copy;
  Expect(status->stage != 0);
}
static void OnQuestion(void* copy, OperationErrorRecord* question, OperationIterator* records) {
  Answer(copy, question, records);
}
static void OnCompletion(void* copy) {
  End(copy);
}

// -- By events

static void OnEvent(NodeEventRef event) {
  NodeEventKind kind;
  void* info = NULL;
  OperationOptionsBlock* options = NULL;
  Expect(NodeEventGetKind(event, &kind) == kStatusOK);
  Expect(NodeEventGetMonitor(event, &options) == kStatusOK);
  Expect(NodeEventGetContextInfo(event, &info) == kStatusOK && info);
  Copy* const copy = info;
  if (kind == kEventOperationStatus) {
    Expect(options == &copy->options && copy->status.stage != 0);
  } else if (kind == kEventOperationConflicts || kind == kEventOperationError) {
    OperationErrorRecord* question = NULL;
    OperationIterator* records = NULL;
    Expect(NodeEventGetErrorRecord(event, &question) == kStatusOK);
    Expect(NodeEventGetOperationIterator(event, &records) == kStatusOK);
    Answer(copy, question, records);
  } else {
    Expect(kind == kEventOperationCompleted);
    End(copy);
  }
}

static void OnWake(OpaqueEventQueue queue) {
  NodeEventRef event;
  while (NodeEventGetNextEvent(&event, queue)) OnEvent(event);
}

static void Start(NodeRef item, NodeRef folder, bool withHandlers) {
  Copy* const copy = calloc(1, sizeof *copy);
  copy->record.source = item;
  copy->record.destination = folder;
  copy->record.requestedOperation = kOperationCopy;
  copy->iterator = (OperationIterator){copy, First, Next};
  copy->options.info = copy;
  copy->options.status = &copy->status;

  const OperationStatusBlock status = {OnStatus, {copy, NULL, NULL}};
  const OperationQuestionBlock question = {OnQuestion, {copy, NULL, NULL}};
  const VKBlock completion = {OnCompletion, {copy, NULL, NULL}};
  VKOperationHandlers handlers = {0};
  if (withHandlers) {
    handlers.status = &status;
    handlers.conflicts = &question;
    handlers.error = &question;
    handlers.completion = &completion;
  } else {
    copy->options.wake = OnWake;
    Expect(NodeNewEventQueue(&copy->options.eventQueue) == kStatusOK);
  }
  const OperationSelector selector = {&copy->iterator, &copy->options};
  OperationRef operation = NULL;
  Expect(NodeVKCreateOperation(&selector, &operation, &handlers, NULL, NULL, kOperationNoOptions) ==
         kStatusOK);
  Expect(NodeDisposeOperation(operation) == kStatusOK);
}

int CopyBothAtOnce(NodeRef first, NodeRef second, NodeRef folder) {
  sem_init(&gEnds, 0, 0);
  gFaults = 0;
  Start(first, folder, true);
  Start(second, folder, false);
  sem_wait(&gEnds);
  sem_wait(&gEnds);
  sem_destroy(&gEnds);
  return gFaults;
}
