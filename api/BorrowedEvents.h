// The events that this thread has read while no autorelease scope was open. Nothing else would end
// their life before the thread ends.
//
// An event stays for its round: until the thread reads the same queue again after it found it
// empty, or disposes of the queue. What this thread has read is no business of the others, so one
// of them may dispose of the queue meanwhile. The events then stay until this thread begins a round
// that shows that it is done with them, or ends.
//
// Letting events go runs clients' callbacks, which may call any of these functions.
#pragma once

#include "tamsket/Events.h"

namespace BorrowedEvents {

// Before the thread reads the queue outside of every scope.
void BeginRound(OpaqueEventQueue queue);
// False when the thread is ending, and keeps nothing any more.
bool Keep(OpaqueEventQueue queue, NodeEventRef event);
// The queue was found empty, in a scope or not.
void EndRound(OpaqueEventQueue queue);
// The thread has disposed of the queue.
void Forget(OpaqueEventQueue queue);

}  // namespace BorrowedEvents
