#include "tamsket/PropertyList.h"

#include "api/Entry.h"
#include "foundation/RefCount.h"

void NodePropertyListRelease(PropertyListRef list) {
  Entry([&] {
    if (list && TRefCount::Release(ToPropertyList(list)->fCount)) delete ToPropertyList(list);
  });
}
