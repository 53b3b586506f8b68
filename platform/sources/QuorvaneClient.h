// Tells the rules for applications (tamsket::IApplicationRules) what is about to happen to one that
// may carry system extensions. Without such rules everything is allowed. Any thread may call.
#pragma once

#include "platform/items/URL.h"
#include "platform/objects/Error.h"

struct OSQuorvaneClient {
  enum class Answer { Allowed, AskTheUser, Refused };

  static Answer shouldDeleteAppAtURL(QkURLRef application);  // or move it to the trash
  static Answer shouldMoveAppAtURL(QkURLRef application, QkURLRef to);
  static Answer shouldReplaceAppAtURL(QkURLRef application, QkURLRef with);

  // An error forbids it.
  static TRef<QkErrorRef> willDeleteAppAtURL(QkURLRef application);
  static TRef<QkErrorRef> willReplaceAppAtURL(QkURLRef application, QkURLRef with);
};
