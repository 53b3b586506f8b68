// The coordinator with which this library claims items, under the one purpose that all its claims
// share.
#pragma once

#include "platform/coordination/FileCoordinator.h"

inline TRef<ZvFileCoordinator*> NewFileCoordinator() {
  TRef<ZvFileCoordinator*> coordinator = ZvFileCoordinator::make();
  coordinator->setPurposeIdentifier("com.corvell.tamsket.copyengine"_qk);
  return coordinator;
}
