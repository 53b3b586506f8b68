// Where the user's own files lie in the cloud drive, given the root of its domain or account.
#pragma once

#include "platform/items/URL.h"

TRef<ZvURL*> DefaultContainerURL(QkURLRef root);
