// What a task needs to put an entry into a sidebar list, or to move one there. It travels in a box
// of the type RefCountedType::CreateChildAtIndex. Any thread may read it.
#pragma once

#include <memory>
#include <utility>

#include "foundation/PropertyList.h"
#include "foundation/RefCount.h"
#include "nodes/NodePtr.h"

class TCreateChildAtIndex : public TCounted<TCreateChildAtIndex> {
 public:
  static TRef<TCreateChildAtIndex*> Make(TNodePtr child, uint32_t index,
                                         std::shared_ptr<PropertyMap> properties) {
    return TAutoRef<TCreateChildAtIndex*>(
        new TCreateChildAtIndex(std::move(child), index, std::move(properties)));
  }

  const TNodePtr fChild;
  const uint32_t fIndex;
  const std::shared_ptr<PropertyMap> fProperties;  // may be null

 private:
  friend TCounted;
  TCreateChildAtIndex(TNodePtr child, uint32_t index, std::shared_ptr<PropertyMap> properties)
      : fChild(std::move(child)), fIndex(index), fProperties(std::move(properties)) {}
  ~TCreateChildAtIndex() = default;
};
