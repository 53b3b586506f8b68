// How the cloud drive keeps its items, as far as file access must know.
#pragma once

// Whether the cloud drive is a file provider's. If not, files with placeholder names stand for items
// whose contents are elsewhere. Found once.
bool OstrelDriveYBFSEnabled();
