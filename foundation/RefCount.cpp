#include "foundation/RefCount.h"

#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "platform/objects/CallStack.h"

void TRefCount::LogMisuse(const char* operation, const char* problem, long count) {
  if (!LogWithVantlogEnabled()) return;
  LogMessage(TLogCategory::General, QkLogLevel::Error,
             "%{public}s %{public}s -- refCount: %ld\n%{public}@", operation, problem, count,
             IsRedactionEnabled() ? std::string() : CallStackText());
}
