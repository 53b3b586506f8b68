// Tells the rules for applications (tamsket::IApplicationRules) what is about to happen to one that
// may carry system extensions. Without such rules everything is allowed. Any thread may call.
#pragma once

#include "platform/items/URL.h"
#include "platform/objects/Error.h"

// LATER(operations that clients start): the questions that pass on MayChange.
struct OSQuorvaneClient {
  // An error forbids it.
  static TRef<QkErrorRef> willDeleteAppAtURL(QkURLRef application);
  static TRef<QkErrorRef> willReplaceAppAtURL(QkURLRef application, QkURLRef with);
};
