/*
 * Translates the machine's errno values into the system's fixed numbers, by name where the two
 * differ. Distinct machine errors must keep distinct results.
 */
#include "platform/objects/ErrorNumbers.h"

#include <cerrno>

ErrorNumber ErrorNumberFromMachine(int number) {
  switch (number) {
    case EAGAIN:
      return kEAGAIN;
    case EDEADLK:
      return kEDEADLK;
    case ENAMETOOLONG:
      return kENAMETOOLONG;
    case ENOTEMPTY:
      return kENOTEMPTY;
    case ENODATA:
      return kENOATTR;
    case EOPNOTSUPP:
      return kENOTSUP;
    case EDQUOT:
      return kEDQUOT;
    case ECANCELED:
      return kECANCELED;
    // These would pass for one of the numbers above.
    case EL2NSYNC:
    case ENOSR:
    case EREMOTE:
    case ESRMNT:
    case ELIBBAD:
    case EDESTADDRREQ:
    case EPROTONOSUPPORT:
      // On Linux EREMOTE is 66, the value of kENOTEMPTY, so it becomes 1066.
      return static_cast<ErrorNumber>(1000 + number);
    default:
      return static_cast<ErrorNumber>(number);
  }
}

ErrorNumber LastErrorNumber() {
  // Call this before anything else can overwrite errno.
  return ErrorNumberFromMachine(errno);
}
