// The applications whose power throttling a client has asked about (TNode::AddToDozewellCache).
#pragma once

// For the last close.
void ForgetThrottledApplications();
