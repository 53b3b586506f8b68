// How clients read the struct behind an object.
#include "platform/sources/ActionOperation.h"

namespace {

// Gives clients a plain pointer to the struct inside an object, with one exported function for
// each struct type. Each getter only picks the type, and ValueOf does the lookup. VKActionCreate
// goes the other way and wraps a copy of an action in a new object.
template <class Value>
const Value* ValueBehind(const void* object) {
  return SourceObject<Value>::ValueOf(static_cast<QkTypeRef>(object));
}

}  // namespace

const tamsket::Domain* VKGetDomain(const void* object) {
  return ValueBehind<tamsket::Domain>(object);
}

const tamsket::Item* VKGetItem(const void* object) {
  return ValueBehind<tamsket::Item>(object);
}

const tamsket::Decoration* VKGetDecoration(const void* object) {
  return ValueBehind<tamsket::Decoration>(object);
}

const tamsket::Container* VKGetContainer(const void* object) {
  return ValueBehind<tamsket::Container>(object);
}

const tamsket::Device* VKGetDevice(const void* object) {
  return ValueBehind<tamsket::Device>(object);
}

const tamsket::Highlight* VKGetHighlight(const void* object) {
  return ValueBehind<tamsket::Highlight>(object);
}

const tamsket::Attributes* VKGetAttributes(const void* object) {
  return ValueBehind<tamsket::Attributes>(object);
}

// detach gives up the reference, so the caller has to release the object. The try block covers the
// whole body, so that a standard exception, such as one for lack of memory, reaches the client as
// null.
YBActionOperation* VKActionCreate(const tamsket::Action& action) try {
  return YBActionOperation::with(action).detach();
} catch (const std::exception&) {
  return nullptr;
}
