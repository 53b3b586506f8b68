// tamsket-helper does for the library what needs other rights than the user has, and what is better
// done in a process of its own. It is started by the library, and talks over its standard input.
// What it may do as root is in docs/helper.md.
#include <cstdlib>
#include <string_view>

#include "foundation/Log.h"
#include "fsaccess/items/ResumableCopies.h"
#include "helper/Service.h"
#include "platform/system/ElevatedProgram.h"
#include "platform/system/Elevation.h"

int main(int argc, char** argv) {
  const bool isElevated = argc > 1 && std::string_view(argv[1]) == kElevatedArgument;
  OpenFile socket = TakeSocketFromParent();
  if (!socket || (isElevated && !ActForAskingUser(socket.descriptor()))) return EXIT_FAILURE;
  gIsHelperProgram = true;
  TClient& client = *new TClient(std::move(socket));  // threads may use it to the end
  WhenToldToEnd([&client] { client.End(); });
  TService(client, isElevated).Run();
  return EXIT_SUCCESS;
}
