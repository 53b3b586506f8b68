// What the graph does when the first client opens the library, and when the last one closes it.
// The caller holds the context mutex and has already changed the open count.
#pragma once

// Afterwards the computer, the boot volume and the home folder have nodes, and changes are watched.
// The other volumes arrive in the background.
void StartGraph();

// Writes the folder stores, stops watching, and lets go of the nodes that nobody observes. The
// well-known folders stay valid.
void StopGraph();
