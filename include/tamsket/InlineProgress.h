// The dictionary of prInlineProgress: how far the copy or transfer of an item has come.
#pragma once

#include "tamsket/Core.h"

VK_BEGIN_C

// A number: one of these three.
VK_EXPORT extern const QkStringRef kNodeInlineProgressStateKey;
VK_CONSTANT(int8_t, kNodeInlineProgressEnded, 0);
VK_CONSTANT(int8_t, kNodeInlineProgressStarted, 2);  // and has not got anywhere yet
VK_CONSTANT(int8_t, kNodeInlineProgressRunning, 3);

// Numbers. Percentages go from 0 to 100, and the estimate is in seconds.
VK_EXPORT extern const QkStringRef kNodeInlineProgressPercentageDoneKey;
VK_EXPORT extern const QkStringRef kNodeInlineProgressTotalSizeKey;
VK_EXPORT extern const QkStringRef kNodeInlineProgressCompletedSizeKey;
VK_EXPORT extern const QkStringRef kNodeInlineProgressTimeEstimateKey;
VK_EXPORT extern const QkStringRef kNodeDownloadProgressPercentageDoneKey;
VK_EXPORT extern const QkStringRef kNodeDownloadProgressTotalSizeKey;
VK_EXPORT extern const QkStringRef kNodeDownloadCompletedSizeKey;
VK_EXPORT extern const QkStringRef kNodeUploadProgressPercentageDoneKey;
VK_EXPORT extern const QkStringRef kNodeUploadProgressTotalSizeKey;
VK_EXPORT extern const QkStringRef kNodeUploadCompletedSizeKey;

// Booleans.
VK_EXPORT extern const QkStringRef kNodeInlineProgressCancellableKey;
VK_EXPORT extern const QkStringRef kNodeInlineProgressPausableKey;
VK_EXPORT extern const QkStringRef kNodeInlineProgressUserDownloadKey;  // the user asked for it

// A picture of the item. It may be absent.
VK_EXPORT extern const QkStringRef kNodeInlineProgressImageKey;

// A string: one of the three below. It may be absent.
VK_EXPORT extern const QkStringRef kNodeInlineProgressOperationTypeKey;
VK_EXPORT extern const QkStringRef kNodeInlineProgressCopyOperation;
VK_EXPORT extern const QkStringRef kNodeInlineProgressUbiquityOperation;  // with the cloud
VK_EXPORT extern const QkStringRef kNodeInlineProgressSkimletOperation;   // with another machine

// Reserved: the dictionary does not say which way a transfer goes.
VK_EXPORT extern const QkStringRef kNodeInlineProgressSubOperationTypeKey;
VK_EXPORT extern const QkStringRef kNodeInlineProgressUbiquityDownloadSubOperation;
VK_EXPORT extern const QkStringRef kNodeInlineProgressUbiquityUploadSubOperation;

VK_END_C
