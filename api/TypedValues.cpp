/*
 * Connects the typed getters and setters to the places that hold values. A node may leave an
 * answer to a task and say that it is pending, while a list answers at once. A node that is gone
 * gives kStatusNoItem, and a missing list kStatusNoValue.
 */
#include "api/TypedValues.h"

#include "events/tasks/NodeRequest.h"

ReadAnswer NodeValues::Read(VKProperty code, TPropertyReference value) const {
  const TNode* const found = Weak(node);
  if (!found) return {kStatusNoItem};
  if (code == prDisplayName && found->IsRemoved()) code = prName;
  ReadAnswer answer;
  answer.status = found->GetProperty(Property{code}, value, request, options, &answer.isPending);
  return answer;
}

VKStatus NodeValues::Write(VKProperty code, const TPropertyReference& value) const {
  // The entry of a volume that is gone can still be hidden in the sidebar.
  TNode* const found = code == prHideInWayfenSidebar ? Weak(node) : Valid(node);
  if (!found) return kStatusNoItem;
  // Writing to the super root succeeds without storing anything.
  if (found == TNode::GetSuperRootNode()) return kStatusOK;
  return found->SetProperty(Property{code}, value, request, /*notify=*/true, options);
}

ReadAnswer KnownNodeValues::Read(VKProperty code, TPropertyReference value) const {
  const TRef<TNodeRequest*> request = TNodeRequest::Make(/*notifier=*/nullptr);
  ReadAnswer answer = NodeValues{node, request->AsHandle()}.Read(code, value);
  // A pending answer can be a guess with status 0, which Get would hand out as final. The changed
  // status keeps it from the client.
  if (answer.isPending && answer.status == kStatusOK) answer.status = kStatusPending;
  return answer;
}

ReadAnswer ListValues::Read(VKProperty code, TPropertyReference value) const {
  if (!list) return {kStatusNoValue};
  const PropertyMap& values = *ToPropertyList(list)->fMap;
  const auto found = values.find(Property{code});
  return {found == values.end() ? kStatusNoProperty : value.SetAs(found->second)};
}

VKStatus ListValues::Write(VKProperty code, const TPropertyReference& value) const {
  if (!list) return kStatusNoValue;
  // Replaces the value if the list already has one for this code.
  ToPropertyList(list)->fMap->insert_or_assign(Property{code}, TPropertyValue(value));
  return kStatusOK;
}
