#include "tamsket/TestHooks.h"

bool VKRunTests() {
  return true;
}

int32_t VK_Unit_Tests() {
  return 0;
}

void VKSetSuppressMainThreadOpenPropertyStoreAssert(bool) {}
