/*
 * Gives fixed answers to the test hooks: nothing is run, checked or switched.
 */
#include "tamsket/TestHooks.h"

bool VKRunTests() {
  return true;
}

int32_t VK_Unit_Tests() {
  return 0;
}

VKStatus _VK_testBackupImmutableBit() {
  return kStatusBadParameter;
}

VKStatus _VK_testBackupAppendBit() {
  return kStatusBadParameter;
}

void VKSetSuppressMainThreadOpenPropertyStoreAssert(bool) {}
