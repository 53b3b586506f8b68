// What this folder offers to the lower ones.
#pragma once

// Gives them the operations that clients start (operations/OperationMaker.h) and the helper program
// (fsinfo/Helper.h). Comes when the library opens. The helper program itself must not call it.
void InstallServices();
