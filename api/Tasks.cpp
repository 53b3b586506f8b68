#include "tamsket/Tasks.h"

#include "api/Entry.h"
#include "events/tasks/NodeRequest.h"

void NodeDisposeRequest(NodeRequestRef request) {
  Entry([&] { TAutoRef(TNodeRequest::FromHandle(request)); });
}
