// Calls a function whenever a property of a platform object changes, for as long as it lives.
//
// The function runs on the thread that made the change. It may still be running, or about to, when
// the observation ends on another thread, so it keeps what it needs. One observer belongs to one
// thread at a time.
#pragma once

#include <functional>
#include <vector>

#include "foundation/String.h"
#include "platform/objects/ObjectSide.h"
#include "platform/objects/Observing.h"

class TKeyValueObserver {
 public:
  using Function = std::function<void()>;
  using FunctionWithChange = std::function<void(ZvDictionary* change)>;

  TKeyValueObserver() = default;
  TKeyValueObserver(TKeyValueObserver&& other) = default;
  TKeyValueObserver& operator=(TKeyValueObserver&& other);
  ~TKeyValueObserver() { StopObserving(); }

  // Ends an earlier observation. The options are ZvKeyValueObservingOptions.
  void StartObserving(ZvObject* object, const TString& keyPath, Function function,
                      unsigned long options);
  void StartObserving(ZvObject* object, const TString& keyPath, FunctionWithChange function,
                      unsigned long options);
  void StopObserving();

  // Adds an observer to a list of them.
  template <class F>
  static void StartObserving(std::vector<TKeyValueObserver>& list, ZvObject* object,
                             const TString& keyPath, F function, unsigned long options) {
    TKeyValueObserver observer;
    observer.StartObserving(object, keyPath, std::move(function), options);
    list.push_back(std::move(observer));
  }

 private:
  TRef<ZvObserver*> fObserver;  // what the platform calls
  TWeakRef<ZvObject*> fObjectToObserve;
  TString fKeyPathToObserve;
};
