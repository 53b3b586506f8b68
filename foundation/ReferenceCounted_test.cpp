#include "foundation/ReferenceCounted.h"

#include <gmock/gmock.h>

#include "foundation/RefCount.h"
#include "tests/LogRecorder.h"
#include "tests/Unredacted.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The smallest class that counts itself.
class Counted {
 public:
  explicit Counted(bool& gone) : fGone(gone) {}
  ~Counted() { fGone = true; }
  void AddPtrReference() { TRefCount::Retain(fCount); }
  void RemovePtrReference() {
    if (TRefCount::Release(fCount)) delete this;
  }

 private:
  std::atomic<int32_t> fCount = 1;
  bool& fGone;
};

}  // namespace

template <>
struct TRetainReleasePolicy<Counted*> : CountedRetainReleasePolicy<Counted> {};

namespace {

TEST(RefCount, RefusesObjectsThatAreGone) {
  std::atomic<int> gone = 0;
  EXPECT_FALSE(TRefCount::Retain(gone));
  EXPECT_FALSE(TRefCount::Release(gone));
  EXPECT_EQ(gone, 0);

  std::atomic<long> noObject = -1;
  EXPECT_FALSE(TRefCount::Retain(noObject));
  EXPECT_FALSE(TRefCount::Release(noObject));
  EXPECT_EQ(noObject, -1);
}

TEST(RefCount, OnlyTheLastReleaseSaysSo) {
  std::atomic<int> count = 1;
  EXPECT_TRUE(TRefCount::Retain(count));
  EXPECT_FALSE(TRefCount::Release(count));
  EXPECT_TRUE(TRefCount::Release(count));
  EXPECT_EQ(count, 0);
}

TEST(RefCount, ShortCountThatOverflowsNeverFreesItsObject) {
  std::atomic<short> count = 32767;
  EXPECT_TRUE(TRefCount::Retain(count));
  EXPECT_EQ(count, -32768);
  EXPECT_FALSE(TRefCount::Retain(count));
  EXPECT_FALSE(TRefCount::Release(count));
}

TEST(RefCount, LogsMisuse) {
  const LogRecorder log;
  std::atomic<short> count = 0;
  TRefCount::Retain(count);
  TRefCount::Release(count);
  count = 32767;
  TRefCount::Retain(count);
  TRefCount::Retain(count);
  EXPECT_THAT(log.lines(), ElementsAre("General 3: Release overrelease -- refCount: 0\n",
                                       "General 3: Retain overflowed -- refCount: -32768\n",
                                       "General 3: Retain on bad object. -- refCount: -32768\n"));
}

TEST(RefCount, LogsTheCallsThatLedToMisuseWhereTheyMayBeShown) {
  const Unredacted unredacted;
  const LogRecorder log;
  std::atomic<int> count = 0;
  TRefCount::Release(count);
  EXPECT_THAT(log.lines(), ElementsAre(HasSubstr("foundation_tests")));
}

TEST(ReferenceCounted, BoxKeepsItsObject) {
  bool gone = false;
  TRef<Counted*> notifier{TAutoRef(new Counted(gone))};
  TRef<TReferenceCounted*> box = TReferenceCounted::Make(RefCountedType::Notifier, notifier.get());
  const TRef<TReferenceCounted*> second = box;
  EXPECT_EQ(box->Object(), notifier.get());

  notifier = nullptr;
  box = nullptr;
  EXPECT_FALSE(gone);
  TRef<TReferenceCounted*>(second.get());
  EXPECT_FALSE(gone);
}

TEST(ReferenceCounted, ObjectGoesWithItsLastBox) {
  bool gone = false;
  { TReferenceCounted::Make(RefCountedType::Notifier, TAutoRef(new Counted(gone)).get()); }
  EXPECT_TRUE(gone);
}

TEST(ReferenceCounted, BoxMayBeEmpty) {
  const auto box = TReferenceCounted::Make<Counted>(RefCountedType::Notifier, nullptr);
  EXPECT_EQ(box->Object(), nullptr);
}

}  // namespace
