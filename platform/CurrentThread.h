// Questions about the calling thread.
#pragma once

#include <string>

// Whether it is the thread that the process began with.
bool IsMainThread();

// The functions it is in, one a line and the innermost first, without the call itself.
std::string CallStackText();
