// Diagnostics about file providers. The arguments are computed whether or not diagnostics are on,
// so a call that sanitises a name or a path on a busy road asks LogWithVantlogEnabled first.
#pragma once

#include "foundation/Log.h"
#include "foundation/Redaction.h"

template <class... Arguments>
void LogAboutProvider(QkLogLevel level, const char* format, const Arguments&... arguments) {
  if (LogWithVantlogEnabled()) LogMessage(TLogCategory::YBProvider, level, format, arguments...);
}
