// Dates, sizes and places that a record has from its provider or its cloud library rather than from
// the disk. Any thread may call.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/items/URL.h"
#include "platform/objects/Values.h"

class TFSInfo;
class YBItem;

// Of a cloud library; the missing date when nobody tells.
QkAbsoluteTime LibraryCreationDate(const TFSInfo& library);
QkAbsoluteTime LibraryModificationDate(const TFSInfo& library);

// -2 when the provider tells none.
int64_t DocumentSizeOf(const YBItem& item);

// What the provider knows better than the disk: the size of a file or package that is not
// downloaded, which is then final, and -2 for a dataless folder. Nothing without a provider item.
std::optional<int64_t> LogicalSizeFromProvider(const TFSInfo& record);

// Whether the record has a provider item, and that is the cloud drive's.
bool IsItemOfCloudDrive(const TFSInfo& record);

// The first storage URL of the record's provider domain; null without one.
TRef<QkURLRef> StorageURLOf(const TFSInfo& record);
