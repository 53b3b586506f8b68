// Handles of desktop services, as far as they must be held and passed on. All are counted objects
// of this layer. Their classes are defined with the services; where none exists, no such object
// does. Each handle moves to its service when that is built, and this header goes with the last.
#pragma once

#include "platform/objects/Object.h"

using PwQueryRef = class PwQuery*;

using ZxSessionRef = class ZxSession*;
using ZxDiskRef = class ZxDisk*;
using RzBackupMobileIteratorRef = class RzBackupMobileIterator*;

using SecTaskRef = class SecTask*;
