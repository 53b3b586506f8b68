// Starts a second copy of the running program, as root: polkit asks an administrator for that, as
// the action of the program says. What the copy does first is in ElevatedProgram.h.
#pragma once

#include <memory>

#include "platform/system/ChildProcess.h"

// The argument that tells the copy what it is.
inline constexpr char kElevatedArgument[] = "--elevated";
// What the child returns when the administrator has dismissed the question. When polkit refuses, or
// there is none, it returns something else.
inline constexpr int kQuestionDismissed = 126;

// The child is the copy once the question is answered; end it to withdraw the question. To be
// called from the main thread: pkexec gives up when the thread that has started it ends.
//
// EPERM when the program could be changed by anybody but root, who would then run what others have
// written, and for root itself, which gains nothing.
ErrorNumber StartElevatedCopy(std::unique_ptr<ChildProcess>& copy, OpenFile& socket);
