// What stands around the body of every exported function.
//
//   VKStatus NodeValidate(NodeRef node) {
//     return Entry([&] { return TNode::Validate(Weak(node)); });
//   }
//
// The body runs in a process that is set up, and in an autorelease scope of its own. What it
// returns in a holder goes to the client with a reference. No exception gets out: the client then
// receives a status, or null, false or 0 from a function without one.
//
// A client may have cast any object to a handle. Weak and Valid see to that for nodes, qk_cast and
// obix_cast (foundation/Cast.h) for all others.
#pragma once

#include <new>
#include <type_traits>
#include <utility>

#include "foundation/Cast.h"
#include "nodes/objects/ObjectNodes.h"

// Null also when the node's item has left the graph.
inline TNode* Valid(NodeRef handle) {
  TNode* const node = Weak(handle);
  return TNode::Validate(node) == kStatusOK ? node : nullptr;
}

// For what finds or lists nodes. A client may hold a node for longer than the library is open, but
// containers that are listed then would stay empty at the next open.
inline TNode* WhileOpen(NodeRef handle) {
  return TNode::IsContextOpen() ? Weak(handle) : nullptr;
}

// Makes a result the client's: a holder gives up its reference.
template <class T>
T HandOver(T value) {
  return value;
}
template <class T>
requires requires(T held) {
  held.detach();
}
auto HandOver(T held) {
  return held.detach();
}
inline NodeRef HandOver(const TNodePtr& node) {
  return node.CopyAsNodeRef();
}

// Reads the switches of the process, once. Some functions serve clients that never open a context.
void SetUpProcess();

template <class Body>
auto Entry(const Body& body) noexcept {
  using Returned = std::invoke_result_t<Body>;
  constexpr auto run = [](const Body& theBody) {
    SetUpProcess();
    const StAutoreleaseScope scope;
    if constexpr (std::is_void_v<Returned>) {
      theBody();
    } else {
      return HandOver(theBody());
    }
  };
  using Result = std::invoke_result_t<decltype(run), const Body&>;
  const auto failure = [](VKStatus status) {
    if constexpr (std::is_same_v<Result, VKStatus>) {
      return status;
    } else {
      return Result();
    }
  };
  try {
    return run(body);
  } catch (const std::bad_alloc&) {
    return failure(kStatusNoMemory);
  } catch (...) {
    return failure(kStatusNoOperation);
  }
}

// Lends the client an object that it does not own. Call this in the client's own autorelease scope:
// outside Entry.
template <class T>
T Lend(TRef<T> object) noexcept try {
  return QkAutorelease(std::move(object));
} catch (...) {
  return nullptr;
}
