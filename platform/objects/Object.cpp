#include "platform/objects/Object.h"

#include <vector>

#include "platform/objects/ObjectSide.h"

namespace {

constinit EndlessObject<ZvNull> gNull;

// Set once the thread has no autorelease stack any more. What the last destructors autorelease then
// stays.
constinit thread_local bool tThreadEnded = false;

// Objects waiting for the end of a scope. The thread's own end is the outermost scope.
class AutoreleaseStack {
 public:
  ~AutoreleaseStack() {
    ReleaseFrom(0);
    tThreadEnded = true;
  }

  void Push(const ZvObject* owned) { fObjects.push_back(owned); }
  size_t Begin() {
    ++fOpenScopes;
    return fObjects.size();
  }
  void End(size_t start) {
    ReleaseFrom(start);
    if (fOpenScopes > 0) --fOpenScopes;
  }
  bool HasScope() const { return fOpenScopes > 0; }

 private:
  // A destructor may autorelease more objects: they belong to the scope that is ending.
  void ReleaseFrom(size_t start) {
    while (fObjects.size() > start) {
      const ZvObject* object = fObjects.back();
      fObjects.pop_back();
      QkRelease(object);
    }
  }

  std::vector<const ZvObject*> fObjects;
  size_t fOpenScopes = 0;
};

thread_local AutoreleaseStack tAutoreleased;

}  // namespace

constinit ZvNull* const kQkNull = &gNull.value;

void QkRetain(const void* pointer) {
  if (!pointer) return;
  const auto* object = static_cast<const ZvObject*>(pointer);
  if (object->fCount.load(std::memory_order_relaxed) >= ZvObject::kEndless) return;
  object->fCount.fetch_add(ZvObject::kOneReference, std::memory_order_relaxed);
}

void QkRelease(const void* pointer) {
  if (!pointer) return;
  const auto* object = static_cast<const ZvObject*>(pointer);
  if (object->fCount.load(std::memory_order_relaxed) >= ZvObject::kEndless) return;
  const int64_t before =
      object->fCount.fetch_sub(ZvObject::kOneReference, std::memory_order_acq_rel);
  if (before >= 2 * ZvObject::kOneReference) return;
  // What the destructor calls may hold the object for a moment: that must not free it again.
  object->fCount.store(ZvObject::kGoing | (before & ZvObject::kHasSide), std::memory_order_relaxed);
  delete object;
}

QkTypeID ZvObject::typeID() const {
  return kQkTypeObject;
}
bool ZvObject::isEqual(QkTypeRef other) const {
  return this == other;
}
size_t ZvObject::hash() const {
  return reinterpret_cast<uintptr_t>(this) >> 4;
}
std::string ZvObject::description() const {
  return "<object>";
}
TRef<ZvObject*> ZvObject::copy() const {
  return nullptr;
}
TRef<ZvObject*> ZvObject::mutableCopy() const {
  return nullptr;
}
TRef<ZvObject*> ZvObject::valueForKey(std::string_view) const {
  return nullptr;
}

ZvObject::~ZvObject() {
  if (fCount.load(std::memory_order_relaxed) & kHasSide) ObjectSide::Remove(this);
}

size_t StAutoreleaseScope::Begin() {
  return tThreadEnded ? 0 : tAutoreleased.Begin();
}
void StAutoreleaseScope::End(size_t start) {
  if (!tThreadEnded) tAutoreleased.End(start);
}
bool StAutoreleaseScope::IsOpen() {
  return !tThreadEnded && tAutoreleased.HasScope();
}

void detail::Autorelease(const ZvObject* owned) {
  if (!tThreadEnded) tAutoreleased.Push(owned);
}

bool QkEqual(const void* a, const void* b) {
  return a == b || (a && b && static_cast<QkTypeRef>(a)->isEqual(static_cast<QkTypeRef>(b)));
}

QkTypeID ZvNull::typeID() const {
  return kTypeID;
}
std::string ZvNull::description() const {
  return "<null>";
}
TRef<ZvObject*> ZvNull::copy() const {
  return kQkNull;
}
