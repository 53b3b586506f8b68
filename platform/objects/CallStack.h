#pragma once

#include <string>

// The functions that the calling thread is in, one a line and the innermost first.
std::string CallStackText();
