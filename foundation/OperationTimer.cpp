#include "foundation/OperationTimer.h"

#include "foundation/Log.h"
#include "foundation/Time.h"

TOperationTimer::TOperationTimer(const char* name, const TQkURLInfo*)
    : TOperationTimer(name, nullptr, true) {}

TOperationTimer::TOperationTimer(const char* name, TNode*, bool enabled) : fEnabled(enabled) {
  if (!IsTiming()) return;
  if (name) fName = name;
  fStart = fPreflightEnd = TTime::MicrosecondsSinceStartup();
}

void TOperationTimer::LogPreflightEnded() {
  if (!IsTiming()) return;
  fPreflightEnd = TTime::MicrosecondsSinceStartup();
  fPreflightEnded = true;
}

bool TOperationTimer::IsTiming() const {
  return fEnabled && gOperationTimingEnabled;
}
