/*
 * Lets a client post blocks to dispatch queues, drive the main loop from its own event loop and
 * bracket work in autorelease scopes. Each function checks what it must and passes on to the class
 * behind it.
 */
#include "tamsket/Loop.h"

#include "api/Entry.h"
#include "foundation/Cast.h"
#include "foundation/ClientBlock.h"
#include "platform/threads/RunLoop.h"

static_assert(sizeof(NodeClientContext) == 24 && offsetof(NodeClientContext, retain) == 8 &&
              offsetof(NodeClientContext, release) == 16);
static_assert(sizeof(VKBlock) == 32 && offsetof(VKBlock, context) == 8);

VKDispatchQueueRef VKDispatchQueueCreate(const char* label) {
  return Entry([&] { return DispatchQueue::make(label ? label : ""); });
}

VKDispatchQueueRef VKDispatchQueueGetMain() {
  return DispatchQueue::main();
}

VKStatus VKDispatchQueueAsync(VKDispatchQueueRef queue, const VKBlock* block) try {
  // A refused block is turned away before TClientBlock is made from it, so the client's retain
  // function isn't called.
  if (!obix_cast<DispatchQueue>(queue) || !block || !block->function) return kStatusNoValue;
  queue->async(TClientBlock(*block));
  return kStatusOK;
} catch (const std::bad_alloc&) {
  return kStatusNoMemory;
}

int VKMainLoopGetDescriptor() {
  return RunLoop::main()->descriptor();
}

bool VKMainLoopRunDue() {
  return RunLoop::main()->runDue();
}

VKAutoreleaseScope VKAutoreleaseScopeBegin() {
  return StAutoreleaseScope::Begin();
}

void VKAutoreleaseScopeEnd(VKAutoreleaseScope scope) {
  StAutoreleaseScope::End(scope);
}
