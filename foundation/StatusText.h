// What a status means, in words, for diagnostics.
#pragma once

// The text lives as long as the process and is in English. It takes a status of tamsket/Status.h or
// the number of a system error. Never null. Any thread may call.
const char* HalvexStrError(int status);
