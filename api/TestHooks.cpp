#include "tamsket/TestHooks.h"

bool VKRunTests() {
  return true;
}

void VKSetSuppressMainThreadOpenPropertyStoreAssert(bool) {}
