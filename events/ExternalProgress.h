// Follows the progress that is published for the items of an observed folder, so that the items
// show it. Any thread may call.
#pragma once

class TNode;

void SubscribeToPublishedProgress(TNode& folder);
void UnsubscribeFromPublishedProgress(TNode& folder);
