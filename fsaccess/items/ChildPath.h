// The path of an item that is about to be made in a folder.
#pragma once

#include "foundation/PathName.h"
#include "platform/files/Files.h"
#include "platform/items/URL.h"

// Empty when the folder has no path, or when the name would lead anywhere but to a child of it.
inline TString ChildPath(const TString& folder, const TString& name) {
  return folder.IsEmpty() || !Files::IsItemName(name.Utf8()) ? TString() : AppendPath(folder, name);
}

// No item may be put at a longer path, though the machine would take it: no record could name it.
inline bool FitsPathLimit(const TString& path) {
  return path.Utf8().size() < kQkPathLimit;
}
