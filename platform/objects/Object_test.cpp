/*
 * Checks when counted objects die: with their last reference, at the end of an autorelease scope,
 * and while weak references to them are read. Each Witness raises a counter in its destructor, so
 * a count of exactly one also rules out a second destruction.
 */
#include "platform/objects/Object.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/objects/ObjectSide.h"
#include "platform/objects/String.h"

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
    // This must leave the count balanced: with one release too many, clearing a would destroy the
    // object that b still holds.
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

// Holds itself once more while it goes, and leaves a weak reference behind.
class Careless final : public Witness {
 public:
  Careless(int& gone, TWeakRef<ZvObject*>& left) : Witness(gone), fLeft(left) {}
  ~Careless() override {
    // The count is already marked as going, so this retain and release start no second delete.
    const TRef<ZvObject*> self(this);
    fLeft = TWeakRef<ZvObject*>(this);
    EXPECT_EQ(fLeft.get(), nullptr);
  }

 private:
  TWeakRef<ZvObject*>& fLeft;
};

TEST(Object, DestructorMayHoldTheObjectForAMoment) {
  int gone = 0;
  TWeakRef<ZvObject*> left;
  TRef<Careless*>{TAutoRef(new Careless(gone, left))};
  EXPECT_EQ(gone, 1);
  EXPECT_EQ(left.get(), nullptr);
}

TEST(Object, WeakReferenceMayBeReadWhileTheObjectGoes) {
  for (int round = 0; round < 200; ++round) {
    int gone = 0;
    TRef<Witness*> object{TAutoRef(new Witness(gone))};
    // Spins until the weak reference turns null. Either thread may drop the last reference, so the
    // counter is read only after the join.
    std::thread reader([weak = TWeakRef<Witness*>(object.get())] {
      while (weak.get()) {
      }
    });
    object = nullptr;
    reader.join();
    EXPECT_EQ(gone, 1);
  }
}

}  // namespace
