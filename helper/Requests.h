// The requests that the helper knows, and who carries them out.
#pragma once

#include <string>

#include "helper/Job.h"

// Whether root may do it when the user is refused.
enum class Elevation : uint8_t { Never, WhenRefused };

struct RequestKind {
  const char* name;
  const char* lateReply;  // null when the request is answered at once
  Elevation elevation;
  int32_t (*run)(TJob& job);  // returns a status
};

// Null for a name that is unknown.
const RequestKind* FindRequest(const std::string& name);

// -- Copying.cpp

int32_t CreatePlaceholder(TJob& job);
int32_t CopyItem(TJob& job);  // also moves it

// -- Deleting.cpp

int32_t DeleteItem(TJob& job);
int32_t AbortResumableCopy(TJob& job);
int32_t DeleteBackup(TJob& job);

// -- Trash.cpp

int32_t EmptyTrash(TJob& job);
int32_t RemoveOldTrash(TJob& job);
int32_t RepairTrash(TJob& job);

// -- Moving.cpp

int32_t Rename(TJob& job);
int32_t MoveAndRename(TJob& job);

// -- NewItems.cpp

int32_t CreateFolder(TJob& job);
int32_t CreateAlias(TJob& job);

// -- RootMetadata.cpp

int32_t SetRootMetadata(TJob& job);

// -- Sizing.cpp

int32_t SizeItem(TJob& job);
int32_t CreateIconFile(TJob& job);

// -- Marks.cpp

int32_t SetLabel(TJob& job);
int32_t SetTags(TJob& job);
int32_t SetAppCategories(TJob& job);
int32_t RemoveIconFile(TJob& job);

// -- SharedAttributes.cpp

int32_t RemoveSharedAttributes(TJob& job);

// -- Permissions.cpp

int32_t SetChildPermissions(TJob& job);
