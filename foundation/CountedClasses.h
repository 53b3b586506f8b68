// The system's own counted classes, and how TRef holds them.
//
// They are defined in higher folders; here they are only named, so that lower code can hold and
// pass them on. Code that retains or releases one needs its definition.
#pragma once

#include "tamsket/objects/Ref.h"

class OpaqueNodeRequest;  // the handle of a TNodeRequest
class OpaquePropertyListRef;
class TClientChangeNotifier;
class TCountedChildCreator;
class TCreateChildAtIndex;
class TNodeRequest;
class TOperation;
class TOperationErrorRecord;
class TReferenceCounted;
class TVKNotifier;

// The rule of every class that counts its references itself.
template <class T>
struct CountedRetainReleasePolicy {
  static void Retain(T* object) { object->AddPtrReference(); }
  static void Release(T* object) { object->RemovePtrReference(); }
};

template <>
struct TRetainReleasePolicy<TClientChangeNotifier*>
    : CountedRetainReleasePolicy<TClientChangeNotifier> {};
template <>
struct TRetainReleasePolicy<TCountedChildCreator*>
    : CountedRetainReleasePolicy<TCountedChildCreator> {};
template <>
struct TRetainReleasePolicy<TCreateChildAtIndex*>
    : CountedRetainReleasePolicy<TCreateChildAtIndex> {};
template <>
struct TRetainReleasePolicy<TNodeRequest*> : CountedRetainReleasePolicy<TNodeRequest> {};
template <>
struct TRetainReleasePolicy<TOperation*> : CountedRetainReleasePolicy<TOperation> {};
template <>
struct TRetainReleasePolicy<TOperationErrorRecord*>
    : CountedRetainReleasePolicy<TOperationErrorRecord> {};
template <>
struct TRetainReleasePolicy<TReferenceCounted*> : CountedRetainReleasePolicy<TReferenceCounted> {};
template <>
struct TRetainReleasePolicy<TVKNotifier*> : CountedRetainReleasePolicy<TVKNotifier> {};
