#include "helper/Job.h"

TRef<ZvArray*> TJob::Names(VrelKey<VrelList> key) const {
  const TRef<ZvMutableArray*> names = ZvMutableArray::withCapacity(0);
  for (const VrelData& name : Get(key)) names->addObject(HelperProtocol::NameFrom(name).get());
  return names;
}
