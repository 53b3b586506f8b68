// tamsket-helper does for the library what needs other rights than the user has, and what is better
// done in a process of its own. It is started by the library, and talks over its standard input.
#include <cstdlib>

#include "foundation/Log.h"
#include "fsaccess/items/ResumableCopies.h"
#include "helper/Service.h"
#include "platform/system/ChildProcess.h"

int main() {
  OpenFile socket = TakeSocketFromParent();
  if (!socket) return EXIT_FAILURE;
  gIsHelperProgram = true;
  TClient& client = *new TClient(std::move(socket));  // threads may use it to the end
  WhenToldToEnd([&client] { client.End(); });
  TService(client, /*isElevated=*/false).Run();
  return EXIT_SUCCESS;
}
