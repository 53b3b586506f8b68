// Error numbers as the whole system knows them. They stand in error objects, in stored records and
// in messages, so they never follow the machine, whose numbers above 34 mean other things.
#pragma once

// Unscoped, so that a number converts to the `int` of an error object, while the machine's `int`
// never passes for one of these. A number without a name here is the machine's own.
enum ErrorNumber : int {
  kNoError = 0,
  kEPERM = 1,
  kENOENT = 2,
  kEINTR = 4,
  kEIO = 5,
  kENXIO = 6,
  kEBADF = 9,
  kEDEADLK = 11,  // an item whose contents are elsewhere and may not be fetched
  kENOMEM = 12,
  kEACCES = 13,
  kEBUSY = 16,
  kEEXIST = 17,
  kEXDEV = 18,
  kENODEV = 19,
  kENOTDIR = 20,
  kEISDIR = 21,
  kEINVAL = 22,
  kENFILE = 23,
  kEMFILE = 24,
  kETXTBSY = 26,
  kEFBIG = 27,
  kENOSPC = 28,
  kEROFS = 30,
  kEMLINK = 31,
  kERANGE = 34,
  kEAGAIN = 35,  // also: another process holds the lock
  kELOOP = 40,   // also: a symbolic link where none was allowed
  kENOTSUP = 45,
  kENAMETOOLONG = 63,
  kENOTEMPTY = 66,
  kEDQUOT = 69,
  kEAUTH = 80,
  kECANCELED = 89,
  kENOATTR = 93,
};

// The number for a value of the machine's `errno`.
ErrorNumber ErrorNumberFromMachine(int number);

// The number for the current `errno`. Only the platform layer and the translation of statuses call
// it: file calls return their errors.
ErrorNumber LastErrorNumber();
