/*
 * Walks arrays of numbers through the iterators and collects the values, to check order,
 * independent copies, dropped elements and the exception after a change.
 */
#include "foundation/ContainerIterator.h"

#include <gmock/gmock.h>

#include "platform/objects/Values.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TRef<ZvMutableArray*> Numbers(int count) {
  TRef<ZvMutableArray*> numbers = ZvMutableArray::withCapacity(0);
  for (int i = 0; i < count; ++i) numbers->addObject(ZvNumber::with(i).get());
  return numbers;
}

template <class Range>
std::vector<int64_t> Values(const Range& range) {
  std::vector<int64_t> values;
  for (ZvNumber* number : range) values.push_back(number->int64Value());
  return values;
}

// Holds because of iterator_concept; iterator_category claims only an input iterator, as
// dereferencing gives a pointer by value.
static_assert(std::ranges::forward_range<IDContainerIteratorAdaptor<ZvNumber>>);

TEST(ContainerIterator, WalksArraysInOrder) {
  EXPECT_THAT(Values(IDContainerIteratorAdaptor<ZvNumber>(Numbers(3).get())), ElementsAre(0, 1, 2));
  EXPECT_THAT(Values(IDContainerIteratorAdaptor<ZvNumber>(nullptr)), IsEmpty());
}

TEST(ContainerIterator, CopyGoesOnFromWhereItWasMade) {
  // The holder from Numbers is gone after this statement, and the range's own reference keeps the
  // array alive.
  const IDContainerIteratorAdaptor<ZvNumber> range(Numbers(9).get());
  const auto sixth = std::next(range.begin(), 6);
  auto copy = sixth;
  // Moves the copy alone: the iterators share the array, but each has its own position.
  ++copy;
  EXPECT_EQ((*sixth)->int64Value(), 6);
  EXPECT_EQ((*copy)->int64Value(), 7);
}

TEST(ContainerIterator, DropsTheFirstElements) {
  const TRef<ZvMutableArray*> numbers = Numbers(3);
  EXPECT_THAT(Values(make_drop_range<ZvNumber>(numbers.get(), 0)), ElementsAre(0, 1, 2));
  EXPECT_THAT(Values(make_drop_range<ZvNumber>(numbers.get(), 2)), ElementsAre(2));
  // The start is min(4, 3) = 3, which is the end, so the range is empty and does not begin beyond
  // it.
  EXPECT_THAT(Values(make_drop_range<ZvNumber>(numbers.get(), 4)), IsEmpty());
}

TEST(ContainerIterator, StepAfterAChangeThrows) {
  const TRef<ZvMutableArray*> numbers = Numbers(3);
  auto at = IDContainerIteratorAdaptor<ZvNumber>(numbers.get()).begin();
  // Changes the array's mutation count, which begin() had noted, so the step throws although there
  // is still an object at index 1.
  numbers->removeObjectAtIndex(2);
  EXPECT_THROW(++at, ZvException);
}

}  // namespace
