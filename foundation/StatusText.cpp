#include "foundation/StatusText.h"

#include <cstring>

#include "platform/objects/ErrorNumbers.h"
#include "tamsket/Status.h"

namespace {

struct StatusText {
  int32_t status;
  const char* text;
};

constexpr StatusText kTexts[] = {
    {0, "Success"},
    {kStatusDiskFull, "Disk full"},
    {kStatusIOError, "Input or output error"},
    {kStatusNoMemory, "Not enough memory"},
    {kStatusTooManyOpenFiles, "Too many open files"},
    {kStatusNotFound, "No such file or folder"},
    {kStatusBusy, "Item in use, or folder not empty"},
    {kStatusExists, "Item exists"},
    {kStatusBadParameter, "Invalid argument"},
    {kStatusNotOpen, "File not open"},
    {kStatusNotPermitted, "File locked, or not permitted"},
    {kStatusReadOnlyVolume, "Read-only volume"},
    {kStatusCancelled, "Cancelled"},
    {kStatusFileTooLarge, "File too large"},
    {kStatusWrongKind, "Not a folder, or a folder"},
    {kStatusNameTooLong, "Name too long"},
    {kStatusQuotaExceeded, "Quota exceeded"},
    {kStatusNotSupported, "Not supported"},
    {kStatusNoAttribute, "No such attribute"},
    {kStatusNoAccessEntry, "No such access entry"},
    {kStatusAccessDenied, "Access denied"},
    {kStatusNotAuthenticated, "Not authenticated"},
    {kStatusCloudUnavailable, "Cloud unavailable"},
    {kStatusDataless, "Contents not on this machine"},
    {kStatusNoProvider, "No file provider"},
    {kStatusWrongType, "Value of another type"},
    {kStatusBufferTooSmall, "Buffer too small"},
    {kStatusNoValue, "Missing argument or value"},
};

// The machine's own text for one of our error numbers, null when it has none.
const char* TextOfErrorNumber(int number) {
  constexpr int kLastMachineNumber = 133;
  for (int machine = 1; machine <= kLastMachineNumber; ++machine) {
    if (ErrorNumberFromMachine(machine) == number) return strerrordesc_np(machine);
  }
  return nullptr;
}

}  // namespace

const char* HalvexStrError(int status) {
  for (const StatusText& known : kTexts) {
    if (known.status == status) return known.text;
  }
  // Errors without a status of their own stand above 100000.
  const char* const text = TextOfErrorNumber(status > 100000 ? status - 100000 : status);
  return text ? text : "Unknown status";
}
