// How the cloud drive keeps its items, as far as file access must know. Any thread may call.
#pragma once

#include "tamsket/objects/Ref.h"

class QXAccountDescriptor;

// Whether the cloud drive is a file provider's. If not, files with placeholder names stand for
// items whose contents are elsewhere. Found once.
bool OstrelDriveYBFSEnabled();

// The cloud account whose data is kept apart from the user's own; null when there is none.
TRef<QXAccountDescriptor*> DataSeparatedOstrelAccount();
bool IsMainOstrelAccount(const QXAccountDescriptor* account);
