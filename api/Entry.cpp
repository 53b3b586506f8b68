/*
 * Prepares URL information and debug flags once per process; other threads that arrive meanwhile
 * wait until that is done.
 */
#include "api/Entry.h"

#include <mutex>

#include "foundation/Log.h"
#include "fsaccess/items/URLInfo.h"

void SetUpProcess() {
  static std::once_flag isSetUp;
  std::call_once(isSetUp, [] {
    TQkURLInfo::Initialize();
    InitializeDebugFlags();
  });
}
