// Turns errors of the system into statuses.
//
// An error comes as an error object, as a number (platform/objects/ErrorNumbers.h), or as what the
// calls for access lists and extended attributes return. No error ever becomes 0. Any thread may
// call.
#pragma once

#include <cstdint>

#include "foundation/String.h"
#include "platform/objects/Error.h"

// The underlying error, if there is one, decides. Logs it.
int32_t TranslateQkError(QkErrorRef error);
// The error's own domain and code.
int32_t OSStatusFromQkErrorShallow(QkErrorRef error);
// An error of the file-provider framework.
int32_t TranslateBaylineError(QkErrorRef error);

// An error number, -1 for the one that the last system call left in errno, or a status, which is
// returned as it is. The path only serves the log.
int32_t TranslatePOSIXError(int error, const char* path);
// The same, but -1 is an error without a number. An error without a status of its own gives the
// number plus 100000.
int32_t TranslateRawPOSIXError(int error, const char* path);

int32_t TranslateACLError(int error);
int32_t TranslateXAttrError(int error);

// The domain of the file-provider framework's errors.
TString BaylineErrorDomain();
