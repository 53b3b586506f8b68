#include "foundation/OptionalErr.h"

#include <gtest/gtest.h>

#include "foundation/String.h"
#include "platform/objects/Error.h"

namespace {

using Result = wstd::optional_err<TString, int>;

TEST(OptionalErr, IsAnErrorUntilItHasAValue) {
  EXPECT_EQ(Result().error, -1);
  EXPECT_EQ(Result().value, "");
  EXPECT_EQ(Result("path").error, 0);

  const wstd::optional_err<ZvString*, TRef<ZvError*>> item;
  EXPECT_EQ(item.value, nullptr);
  EXPECT_TRUE(QkEqual(item.error->domain(), kQkErrorDomainOSStatus));
  EXPECT_EQ(item.error->code(), -1);
}

TEST(OptionalErr, GivesTheFallbackOnAnError) {
  EXPECT_EQ(Result("path").value_or("none"), "path");
  EXPECT_EQ(Result("path", -8050).value_or("none"), "none");
}

TEST(OptionalErr, MovedFromIsNoSuccess) {
  Result source("text", -8050);
  Result target(std::move(source));
  EXPECT_EQ(target.value, "text");
  EXPECT_EQ(source.value, "");
  EXPECT_EQ(source.error, -8050);

  Result& itself = target;
  target = std::move(itself);
  EXPECT_EQ(target.value, "text");
}

}  // namespace
