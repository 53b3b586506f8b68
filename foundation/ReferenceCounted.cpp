#include "foundation/ReferenceCounted.h"

#include "foundation/RefCount.h"

void TReferenceCounted::AddPtrReference() {
  TRefCount::Retain(fCount);
}

void TReferenceCounted::RemovePtrReference() {
  if (TRefCount::Release(fCount)) delete this;
}
