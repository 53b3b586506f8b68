// Statuses by name. A status is a signed 32-bit number, 0 for success; those that have no name here
// pass through.
#pragma once

#include <cstdint>

// -- Of the library's own

inline constexpr int32_t kStatusWrongVolumeFormat = -8000;
inline constexpr int32_t kStatusWrongVolumeCase = -8001;  // it tells upper from lower case, or not
inline constexpr int32_t kStatusWrongType = -8050;        // the value does not convert
inline constexpr int32_t kStatusNoProperty = -8051;  // the code is not known here, or has no value
inline constexpr int32_t kStatusNothingChanged = -8057;
inline constexpr int32_t kStatusNoItem = -8058;  // no such item or URL, or a bad name
inline constexpr int32_t kStatusNoPath = -8060;
inline constexpr int32_t kStatusNoOperation = -8062;     // also: an iterator has to step again
inline constexpr int32_t kStatusBufferTooSmall = -8063;  // its length then tells the size needed
inline constexpr int32_t kStatusBadName = -8069;
inline constexpr int32_t kStatusNoValue = -8072;      // an argument or a value is missing
inline constexpr int32_t kStatusLockRefused = -8075;  // an operation is at work there
inline constexpr int32_t kStatusSystemRestricted = -8079;
inline constexpr int32_t kStatusNotDeleted = -8081;  // it runs, or something inside it stays
inline constexpr int32_t kStatusFolderFinished = -8099;
inline constexpr int32_t kStatusEndOfWalk = -1417;

// -- Made from the errors of the system, see StatusTranslation.h

inline constexpr int32_t kStatusDiskFull = -34;
inline constexpr int32_t kStatusIOError = -36;  // also any error that says nothing more
inline constexpr int32_t kStatusNoMemory = -41;
inline constexpr int32_t kStatusTooManyOpenFiles = -42;
inline constexpr int32_t kStatusNotFound = -43;
inline constexpr int32_t kStatusBusy = -47;  // also a folder that is not empty
inline constexpr int32_t kStatusExists = -48;
inline constexpr int32_t kStatusBadParameter = -50;
inline constexpr int32_t kStatusNotOpen = -51;
inline constexpr int32_t kStatusNotPermitted = -54;  // also a file that somebody else has locked
inline constexpr int32_t kStatusReadOnlyVolume = -61;
inline constexpr int32_t kStatusCancelled = -128;
inline constexpr int32_t kStatusNoResource = -192;
inline constexpr int32_t kStatusResourceNotAdded = -194;
inline constexpr int32_t kStatusFileTooLarge = -1309;
inline constexpr int32_t kStatusWrongKind = -1407;  // a folder where none may be, or none
inline constexpr int32_t kStatusNameTooLong = -1410;
inline constexpr int32_t kStatusQuotaExceeded = -1425;
inline constexpr int32_t kStatusNotSupported = -1426;
inline constexpr int32_t kStatusNoAttribute = -1427;
inline constexpr int32_t kStatusNoAccessEntry = -1428;
inline constexpr int32_t kStatusAccessDenied = -5000;
inline constexpr int32_t kStatusNotAuthenticated = -5023;
inline constexpr int32_t kStatusCloudUnavailable = -8007;
inline constexpr int32_t kStatusDataless = -8013;  // the contents are elsewhere
inline constexpr int32_t kStatusNoProvider = -8017;
