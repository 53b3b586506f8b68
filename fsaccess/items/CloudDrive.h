// How the cloud drive keeps its items, as far as file access must know.
#pragma once

#include "tamsket/objects/Ref.h"

// Whether the cloud drive is a file provider's. If not, files with placeholder names stand for
// items whose contents are elsewhere. Found once.
bool OstrelDriveYBFSEnabled();

// The cloud account whose data is kept apart from the user's own. The framework that knows the
// accounts is missing here, so there is none, and no account but the main one.
class QXAccountDescriptor;
inline TRef<QXAccountDescriptor*> DataSeparatedOstrelAccount() {
  return nullptr;
}
inline bool IsMainOstrelAccount(const QXAccountDescriptor*) {
  return true;
}
