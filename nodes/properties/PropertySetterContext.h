// Makes the write of a property visible. Open one before writing, by whatever means, and give it
// the status. When it closes after a success, observers hear what has changed, and tags that the
// write has introduced join the list of tags.
#pragma once

#include <set>

#include "fsinfo/metadata/TagOrder.h"
#include "nodes/Node.h"

class TNodePropertySetterContext {
 public:
  // The value must outlive the context.
  TNodePropertySetterContext(const TNodePtr& node, Property code, const TPropertyReference& value);
  ~TNodePropertySetterContext();
  TNodePropertySetterContext(const TNodePropertySetterContext&) = delete;
  TNodePropertySetterContext& operator=(const TNodePropertySetterContext&) = delete;

  void SetStatus(int32_t status) { fStatus = status; }  // 0 until then

 private:
  void RegisterNewTags() const;

  const TNodePtr fNode;
  const Property fProperty;
  const TPropertyReference& fValue;
  std::set<TString, TTagCompare> fOldTags;
  int32_t fStatus = kStatusOK;
};
