#include "foundation/Activity.h"

#include "foundation/Log.h"
#include "platform/objects/Exception.h"

void ExceptionSafeBlock(const Block& block) {
  try {
    block();
  } catch (const ZvException& exception) {
    // The program may never run a main loop, and then this line is all that tells of it.
    if (LogWithVantlogEnabled())
      LogMessage(TLogCategory::General, QkLogLevel::Error, "Exception in a block: %{public}s",
                 exception.what());
    DispatchQueue::main()->async([exception] { throw exception; });
  }
}
