// Notes when an operation began and when it had looked at its items, while operation timing is on
// (Log.h). For a debugger to read: nothing prints it. One timer belongs to one operation.
#pragma once

#include <cstdint>
#include <string>

class TNode;
class TQkURLInfo;

class TOperationTimer {
 public:
  TOperationTimer(const char* name, const TQkURLInfo* item);
  TOperationTimer(const char* name, TNode* node, bool enabled);

  void LogPreflightEnded();

 private:
  bool IsTiming() const;

  uint64_t fStart = 0;  // microseconds since the start of the machine
  uint64_t fPreflightEnd = 0;
  bool fPreflightEnded = false;
  bool fEnabled;
  std::string fName;
};
