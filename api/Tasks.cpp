/*
 * Gives clients counted handles to requests, and lets them question or cancel the task of a
 * request. Creating and copying each hand out a reference, and disposing takes one back. The
 * getters share ReadTask, so a wrong handle gets a neutral answer.
 */
#include "tamsket/Tasks.h"

#include "api/Entry.h"
#include "events/tasks/NodeRequest.h"

namespace {

// What `read` gives for the task; `without` for a handle that is no task, or stands for none.
template <class T, class Read>
auto ReadTask(NodeTaskRef handle, const T& without, const Read& read) {
  return Entry([&]() -> T {
    const WvNodeTask* const object = obix_cast<WvNodeTask>(handle);
    return object && object->_nodeTask ? read(*object->_nodeTask) : without;
  });
}

}  // namespace

NodeRequestRef NodeCreateNewRequest(NodeNotifierRef notifier) {
  return Entry([&] { return TNodeRequest::Make(notifier).detach()->AsHandle(); });
}

NodeRequestRef NodeCopyRequest(NodeRequestRef request) {
  return Entry([&] {
    // The handle stays the same and only its count goes up, so each copy needs its own dispose.
    if (request) TNodeRequest::FromHandle(request)->AddPtrReference();
    return request;
  });
}

void NodeDisposeRequest(NodeRequestRef request) {
  Entry([&] { TAutoRef(TNodeRequest::FromHandle(request)); });
}

NodeTaskRef NodeRequestGetTask(NodeRequestRef request) {
  // The copied reference ends with this call. Without an open scope the pointer is good only while
  // the request keeps the object.
  const TRef<NodeTaskRef> task = TAutoRef(Entry(
      [&] { return request ? TNodeRequest::FromHandle(request)->CopyTaskObject() : nullptr; }));
  // Without a scope the request holds it, since clients that poll this call would gather
  // references.
  return StAutoreleaseScope::IsOpen() ? Lend(task) : task.get();
}

NodeTaskKind NodeTaskGetType(NodeTaskRef task) {
  return ReadTask(task, kTaskNone, [](const TNodeTask& read) { return read.Kind(); });
}

NodeRef NodeTaskGetNode(NodeTaskRef task) {
  return ReadTask(task, TNodePtr(), [](const TNodeTask& read) { return read.GetNode(); });
}

VKStatus NodeTaskGetStatus(NodeTaskRef task) {
  return ReadTask(task, kStatusNoValue, [](const TNodeTask& read) { return read.Status(); });
}

VKProperty NodeTaskGetProperty(NodeTaskRef task) {
  return ReadTask(task, prNullProperty, [](const TNodeTask& read) { return read.GetProperty(); });
}

void NodeTaskCancel(NodeTaskRef task) {
  Entry([&] {
    const WvNodeTask* const object = obix_cast<WvNodeTask>(task);
    // Makes the same two checks as ReadTask, which needs a value to give back.
    if (object && object->_nodeTask) object->_nodeTask->Cancel();
  });
}
