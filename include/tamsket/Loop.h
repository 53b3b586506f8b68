// Where the library calls its client back: on the program's main loop, or on a queue.
//
// The library runs no main loop. A program that has one polls VKMainLoopGetDescriptor there, and
// calls VKMainLoopRunDue when it is readable: g_unix_fd_add, QSocketNotifier and asyncio's
// add_reader all do. Give a GLib source g_source_set_can_recurse, or a dialog that a callback opens
// stops all events. A program without a loop hands over a queue of VKDispatchQueueCreate instead.
#pragma once

#include "tamsket/Export.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// What a callback needs to know. The library calls `retain` once when it keeps the context, and
// `release` once, on any thread, when it will not call back again. Either may be null.
typedef struct NodeClientContext {
  void* info;  // the callback's first argument
  void (*retain)(void* info);
  void (*release)(void* info);
} NodeClientContext;

// A block is a function with its context. The library copies it, so it may stand on the stack.
typedef struct VKBlock {
  void (*function)(void* info);
  NodeClientContext context;
} VKBlock;

// -- Queues. Any thread may use them.

// An object as those of Core.h. It runs its blocks one at a time and in order.
typedef VK_CLASS DispatchQueue* VKDispatchQueueRef;

// A queue that runs its blocks on threads of the library; the label, which may be null, is for
// diagnostics. Release it with QkRelease: the blocks that it has by then still run.
VK_EXPORT VKDispatchQueueRef VKDispatchQueueCreate(const char* label);

// The queue whose blocks VKMainLoopRunDue runs. It is borrowed, and lasts as long as the process.
VK_EXPORT VKDispatchQueueRef VKDispatchQueueGetMain(void);

// Adds the block and returns. kStatusNoValue without a queue, a block or its function.
VK_EXPORT VKStatus VKDispatchQueueAsync(VKDispatchQueueRef queue, const VKBlock* block);

// -- The main loop

// Readable while blocks of the main queue are due, and always the same. Only poll it: never read
// or close it. -1 when the process has no descriptor left.
VK_EXPORT int VKMainLoopGetDescriptor(void);

// Runs the blocks that are due now, not those that they add, and tells whether there were any. It
// never waits. Call it on the main thread; a block may call it again.
VK_EXPORT bool VKMainLoopRunDue(void);

// -- Autorelease scopes
//
// Some functions lend an object that nobody else holds. It lives until the innermost scope of the
// thread ends, and without a scope until the thread ends. Every block and callback runs in a scope
// of its own.

typedef uint64_t VKAutoreleaseScope;

// Scopes nest. End each on the thread that began it, the innermost first.
VK_EXPORT VKAutoreleaseScope VKAutoreleaseScopeBegin(void);
VK_EXPORT void VKAutoreleaseScopeEnd(VKAutoreleaseScope scope);

VK_END_C
