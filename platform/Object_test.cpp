/*
 * Checks when objects die: with their last reference, at the end of their autorelease scope, and
 * as seen through weak references. Witness raises a counter of the test in its destructor, so the
 * counter must outlive the object.
 */
#include "platform/Object.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/ObjectSide.h"
#include "platform/String.h"

namespace {

// Tells when it goes.
class Witness : public ZvObject {
 public:
  explicit Witness(int& gone) : fGone(gone) {}
  ~Witness() override { ++fGone; }

 private:
  int& fGone;
};

TEST(Object, GoesWithItsLastReference) {
  int gone = 0;
  {
    TRef<Witness*> a{TAutoRef(new Witness(gone))};
    TRef<Witness*> b = a;
    // Assigning a reference its own object must leave the count right; b still holds the object
    // after a lets go.
    a = a.get();
    a = nullptr;
    EXPECT_EQ(gone, 0);
  }
  EXPECT_EQ(gone, 1);
}

TEST(Object, AutoreleasedObjectsLiveUntilTheirScopeEnds) {
  int gone = 0;
  {
    StAutoreleaseScope outer;
    QkAutorelease(TRef<Witness*>(TAutoRef(new Witness(gone))));
    {
      StAutoreleaseScope inner;
      QkAutorelease(TRef<Witness*>(TAutoRef(new Witness(gone))));
      EXPECT_EQ(gone, 0);
    }
    EXPECT_EQ(gone, 1);
  }
  EXPECT_EQ(gone, 2);
}

TEST(Object, WeakReferenceIsNullOnceTheObjectIsGone) {
  int gone = 0;
  TRef<Witness*> object{TAutoRef(new Witness(gone))};
  const TWeakRef<Witness*> weak(object.get());
  EXPECT_EQ(weak.get(), object);
  object = nullptr;
  EXPECT_EQ(gone, 1);
  EXPECT_EQ(weak.get(), nullptr);
}

TEST(Object, WeakReferenceMayBeReadWhileTheObjectGoes) {
  for (int round = 0; round < 200; ++round) {
    int gone = 0;
    TRef<Witness*> object{TAutoRef(new Witness(gone))};
    std::thread reader([weak = TWeakRef<Witness*>(object.get())] {
      while (weak.get()) {
      }
    });
    object = nullptr;
    // The reader ends only after it has seen null, so join() would hang if the weak reference
    // never emptied.
    reader.join();
    EXPECT_EQ(gone, 1);
  }
}

}  // namespace
