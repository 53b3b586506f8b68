/*
 * Makes and disposes of descriptors, which own their data; failure and disposal leave an empty
 * one, so that disposing of it again is allowed.
 */
#include "tamsket/Descriptor.h"

VKStatus ZqCreateDesc(uint32_t type, const void* bytes, size_t length, ZqDesc* out) {
  if (!out) return kStatusNoValue;
  *out = {kZqTypeNull, nullptr};
  if (!bytes && length > 0) return kStatusNoValue;
  const QkDataRef data = QkDataCreate(bytes, length);
  if (!data) return kStatusNoMemory;
  *out = {type, data};
  return kStatusOK;
}

void ZqDisposeDesc(ZqDesc* descriptor) {
  if (!descriptor) return;
  QkRelease(descriptor->data);
  *descriptor = {kZqTypeNull, nullptr};
}
