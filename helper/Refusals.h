// Telling a lack of rights, against which more rights help, from a lock, against which they do not.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>

#include "fsinfo/FSInfo.h"
#include "fsinfo/Helper.h"
#include "helper/Job.h"

// That in place of a refusal when one of the items is locked, else the status itself.
int32_t RefusalOrLock(int32_t status, std::initializer_list<std::string> items);

// A path to the folder that an item lies in.
std::string FolderAround(const std::string& item);

// Calls `change` with a fresh record of the request's source. Only that item's own lock is told.
int32_t ChangeSource(const TJob& job, const std::function<int32_t(TFSInfo& item)>& change);
