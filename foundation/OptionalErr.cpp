#include "foundation/OptionalErr.h"

#include "platform/objects/Error.h"

template <>
TRef<ZvError*> wstd::unset_error<TRef<ZvError*>>() {
  return ZvError::with(kQkErrorDomainOSStatus, -1);
}
