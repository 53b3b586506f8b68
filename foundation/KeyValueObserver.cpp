#include "foundation/KeyValueObserver.h"

namespace {

class VK_TKeyValueObserverGlue final : public ZvObserver {
 public:
  explicit VK_TKeyValueObserverGlue(TKeyValueObserver::FunctionWithChange function)
      : fFunction(std::move(function)) {}

  void observeValueForKeyPath(QkStringRef, ZvObject*, ZvDictionary* change) override {
    fFunction(change);
  }

 private:
  const TKeyValueObserver::FunctionWithChange fFunction;
};

}  // namespace

TKeyValueObserver& TKeyValueObserver::operator=(TKeyValueObserver&& other) {
  if (this == &other) return *this;
  StopObserving();
  fObserver = std::move(other.fObserver);
  fObjectToObserve = std::move(other.fObjectToObserve);
  fKeyPathToObserve = std::move(other.fKeyPathToObserve);
  return *this;
}

void TKeyValueObserver::StartObserving(ZvObject* object, const TString& keyPath, Function function,
                                       unsigned long options) {
  StartObserving(
      object, keyPath, [call = std::move(function)](ZvDictionary*) { call(); }, options);
}

void TKeyValueObserver::StartObserving(ZvObject* object, const TString& keyPath,
                                       FunctionWithChange function, unsigned long options) {
  StopObserving();
  fObserver = TAutoRef<ZvObserver*>(new VK_TKeyValueObserverGlue(std::move(function)));
  fObjectToObserve = TWeakRef<ZvObject*>(object);
  fKeyPathToObserve = keyPath;
  ZvAddObserver(object, fObserver.get(), fKeyPathToObserve.Held(), options);
}

void TKeyValueObserver::StopObserving() {
  const TRef<ZvObject*> object = std::exchange(fObjectToObserve, {}).get();
  if (object) ZvRemoveObserver(object.get(), fObserver.get(), fKeyPathToObserve.Held());
  fObserver = nullptr;
  fKeyPathToObserve = TString();
}
