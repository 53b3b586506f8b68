#pragma once

// Whether two platform objects are equal, or are URLs that name the same item of the file system
// under different names. May read the disk.
bool CompareQkObjects(const void* a, const void* b);
