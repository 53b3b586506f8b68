// Opening and closing the library, which each of its clients does. Any thread may call.
#pragma once

// After the first open the computer, the boot volume and the home folder have nodes, and changes
// are watched. The other volumes arrive in the background.
void OpenGraph();

// The last close writes the folder stores, stops watching, and lets go of the nodes that nobody
// observes. The well-known folders stay valid. A close without an open is ignored.
void CloseGraph();
