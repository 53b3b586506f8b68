#include "foundation/OptionalErr.h"

#include "platform/Error.h"

template <>
TRef<ZvError*> wstd::unset_error<TRef<ZvError*>>() {
  return ZvError::with(kQkErrorDomainOSStatus, -1);
}
