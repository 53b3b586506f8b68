// For a program that runs as root for an ordinary user, who must gain nothing by it but what the
// program does.
//
// The user, and all others, can change the folders that the program works in at any moment. So it
// follows no symlink, on any volume: in a mount namespace of its own, all volumes refuse them.
// Files::TrustedPath resolves those above an item before the work begins.
#pragma once

// Before any thread starts. `socket` leads to the process that has asked polkit for this program.
// From then on new items belong to that process's user, whose home is $HOME, and no file of that
// user's has a say in how the program works. False when anything of that fails, or the system lets
// users link to files of others (fs.protected_hardlinks): the program must then do nothing.
bool ActForAskingUser(int socket);

// Before each piece of work, for the volumes that were mounted since. False as above.
bool RefuseSymlinksOnNewVolumes();
