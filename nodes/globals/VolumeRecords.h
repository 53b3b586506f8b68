// What the graph gives to volume records: their roots, the stores of their folders, and queues.
#pragma once

// Call it before the first record is made, which would else never get them. Any thread may, and
// again.
void PrepareVolumeRecords();
